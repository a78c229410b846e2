import type { CustomerRefusal } from "#ui/db/customers/refusal.ts";
import { CustomerLink } from "#ui/features/customers/CustomerLink.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/** What to do about a customer that head office refused. The record and the sync screen give the same advice. */
export function CustomerRefusalAdvice({ phoneHolder, isContested }: CustomerRefusal) {
  const t = useStrings();
  if (!phoneHolder) return <p>{isContested ? t.customerContested : t.customerRefused}</p>;
  return (
    <p>
      {t.customerRefusedPhone} <CustomerLink {...phoneHolder} />
    </p>
  );
}
