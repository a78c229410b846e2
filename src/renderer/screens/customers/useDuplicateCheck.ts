import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { customerWithPhone$ } from "#ui/db/customers/phones.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";

/** Who has the typed phone number already. The writers ask again, so a failing look-up lets nobody through. */
export function useDuplicateCheck(phone: string, exceptId?: string): Customer | undefined {
  const { brandId } = useBoot().terminal;
  const question = brandId && phone.trim() !== "" && { brandId, phone, exceptId };
  return useTolerantStream("who has a phone number", customerWithPhone$, question);
}
