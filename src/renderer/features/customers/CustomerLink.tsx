import { Link } from "react-router";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { cn } from "#ui/components/cn.ts";
import { isOpenTo, useRouteAccess } from "#ui/routes/navigation.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";

/** A customer's name. It links to the record if the user may open that. */
export function CustomerLink({ id, name, className }: Pick<Customer, "id" | "name"> & { readonly className?: string }) {
  const text = <bdi className="font-title wrap-anywhere">{name}</bdi>;
  if (!isOpenTo(ROUTES.customerRecord, useRouteAccess())) return text;
  return (
    <Link
      to={pathTo(ROUTES.customerRecord, { customerId: id })}
      className={cn("underline underline-offset-4", className)}
    >
      {text}
    </Link>
  );
}
