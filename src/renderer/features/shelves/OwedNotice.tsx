import TriangleAlert from "lucide-react/icons/triangle-alert";
import Undo2 from "lucide-react/icons/undo-2";
import { type ReactNode, useState } from "react";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { OrderRefund } from "#ui/features/payments/OrderRefund.tsx";
import { useMoneyRefusal } from "#ui/features/payments/useMoneyRefusal.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface OwedNoticeProps {
  readonly view: OrderView | null | undefined;
  readonly brand: Brand | undefined;
  readonly disabled: boolean;
  /** The button that takes what the customer owes. */
  readonly collect?: ReactNode;
  readonly onRefunded?: () => void;
}

/**
 * Names what the customer or the shop still owes, and gives back what the shop does, or says whom to ask. Shows nothing for
 * a settled order.
 */
export function OwedNotice({ view, brand, disabled, collect, onRefunded }: OwedNoticeProps) {
  const t = useStrings();
  const paymentRefusal = useMoneyRefusal("payment.record");
  const refundRefusal = useMoneyRefusal("payment.refund");
  const [isRefunding, setRefunding] = useState(false);
  if (!view) return null;
  const { computedBalanceDue: due, computedOverpaidAmount: overpaid } = view.totals;
  const isDue = due.amount > 0;
  const refusal = isDue ? paymentRefusal : refundRefusal;
  const refund = (
    <Button disabled={disabled} onClick={() => setRefunding(true)}>
      <Undo2 className="mirrored" />
      {t.paymentRefundAction}
    </Button>
  );
  return (
    <>
      {(isDue || overpaid.amount > 0) && (
        <Alert variant="warning" role="status">
          <TriangleAlert />
          <div className="flex items-center justify-between gap-field">
            <p>
              <MoneyText money={isDue ? due : overpaid} className="block text-2xl leading-none *:first:font-figure" />{" "}
              {isDue ? t.shelvesOwes : t.shelvesOverpaid}
              {refusal && <span className="block text-xs">{refusal}</span>}
            </p>
            {!refusal && (isDue ? collect : refund)}
          </div>
        </Alert>
      )}
      {isRefunding && brand && (
        <OrderRefund
          {...{ view, brand }}
          onRefunded={() => {
            setRefunding(false);
            onRefunded?.();
          }}
          onClose={() => setRefunding(false)}
        />
      )}
    </>
  );
}
