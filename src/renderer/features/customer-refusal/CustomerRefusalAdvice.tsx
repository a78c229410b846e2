import { Link } from "react-router";
import type { CustomerRefusal } from "#ui/db/customers/refusal.ts";
import { isOpenTo, useRouteAccess } from "#ui/routes/navigation.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** What to do about a customer that head office refused. The record and the sync screen give the same advice. */
export function CustomerRefusalAdvice({ phoneHolder }: CustomerRefusal) {
  const t = useStrings();
  const mayOpenCustomer = isOpenTo(ROUTES.customerRecord, useRouteAccess());
  if (!phoneHolder) return <p>{t.customerRefused}</p>;
  const name = <bdi className="font-title">{phoneHolder.name}</bdi>;
  return (
    <p>
      {t.customerRefusedPhone}{" "}
      {mayOpenCustomer ? (
        <Link
          to={pathTo(ROUTES.customerRecord, { customerId: phoneHolder.id })}
          className="underline underline-offset-4"
        >
          {name}
        </Link>
      ) : (
        name
      )}
    </p>
  );
}
