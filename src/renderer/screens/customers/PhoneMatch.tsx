import { Latin } from "#ui/components/Latin.tsx";
import { matchedPart } from "#ui/screens/customers/matched-part.ts";

/** A phone number as stored, with the searched digits in bold. */
export function PhoneMatch({ phone, typedDigits }: { readonly phone: string; readonly typedDigits: string }) {
  const [start, end] = matchedPart(phone, typedDigits);
  return (
    <Latin>
      {phone.slice(0, start)}
      <b className="font-title text-foreground">{phone.slice(start, end)}</b>
      {phone.slice(end)}
    </Latin>
  );
}
