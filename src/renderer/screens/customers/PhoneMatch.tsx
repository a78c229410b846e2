/*
 * Cuts a stored phone number at the two bounds from `matchedPart` and sets the middle piece in
 * bold.
 */
import { Latin } from "#ui/components/Latin.tsx";
import { matchedPart } from "#ui/screens/customers/matched-part.ts";
import type { CustomerListModel } from "#ui/screens/customers/useCustomerList.ts";

type PhoneMatchProps = Pick<CustomerListModel, "typedDigits" | "typedKey"> & { readonly phone: string };

/** A phone number as stored, with the searched digits in bold. */
export function PhoneMatch({ phone, typedDigits, typedKey }: PhoneMatchProps) {
  // Bounds 2 and 5 cut `0123456789` into `01`, `234` and `56789`; equal bounds leave nothing bold.
  const [start, end] = matchedPart(phone, typedDigits, typedKey);
  return (
    <Latin>
      {phone.slice(0, start)}
      <b className="font-title text-foreground">{phone.slice(start, end)}</b>
      {phone.slice(end)}
    </Latin>
  );
}
