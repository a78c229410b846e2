import { formatCustomerNumber } from "#shared/business/orders/order-number.ts";
import { Latin } from "#ui/components/Latin.tsx";

export const CustomerNumber = (customer: Parameters<typeof formatCustomerNumber>[0]) => (
  <Latin className="shrink-0 font-mono text-xs text-muted-foreground">{formatCustomerNumber(customer)}</Latin>
);
