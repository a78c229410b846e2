import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { ReactNode } from "react";
import type { OrderTotals } from "#shared/business/orders/order-totals.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { useStrings } from "#ui/strings/language.tsx";

interface OwedNoticeProps {
  readonly totals: OrderTotals | undefined;
  /** The button that takes what the customer owes. */
  readonly collect?: ReactNode;
  /** The button that gives back what the shop owes. */
  readonly refund?: ReactNode;
}

/** Names what the customer or the shop still owes. Shows nothing when the order is settled. */
export function OwedNotice({ totals, collect, refund }: OwedNoticeProps) {
  const t = useStrings();
  if (!totals) return null;
  const { computedBalanceDue: due, computedOverpaidAmount: overpaid } = totals;
  if (due.amount === 0 && overpaid.amount === 0) return null;
  const isDue = due.amount > 0;
  return (
    <Alert variant="warning" role="status">
      <TriangleAlert />
      <div className="flex items-center justify-between gap-field">
        <p>
          <MoneyText money={isDue ? due : overpaid} className="block text-2xl leading-none *:first:font-figure" />{" "}
          {isDue ? t.shelvesOwes : t.shelvesOverpaid}
        </p>
        {isDue ? collect : refund}
      </div>
    </Alert>
  );
}
