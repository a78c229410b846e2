import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { customerWithPhone$ } from "#ui/db/customers/phones.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";

/** Returns the customer who already has this number. The writers check again, so a failed read here is harmless. */
export function useDuplicateCheck(phone: string, exceptId?: string): Customer | undefined {
  const { brandId } = useBoot().terminal;
  const lookup = brandId && phone.trim() !== "" && { brandId, phone, exceptId };
  return useTolerantStream("who has a phone number", customerWithPhone$, lookup);
}
