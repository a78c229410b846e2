import { Link } from "react-router";
import type { CustomerRefusal } from "#ui/db/customers/refusal.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** What to do about a customer that head office refused. The record and the sync screen give the same advice. */
export function CustomerRefusalAdvice({ phoneHolder }: CustomerRefusal) {
  const t = useStrings();
  if (!phoneHolder) return <p>{t.customerRefused}</p>;
  return (
    <p>
      {t.customerRefusedPhone}{" "}
      <Link
        to={pathTo(ROUTES.customerRecord, { customerId: phoneHolder.id })}
        className="font-title underline underline-offset-4"
      >
        <bdi>{phoneHolder.name}</bdi>
      </Link>
    </p>
  );
}
