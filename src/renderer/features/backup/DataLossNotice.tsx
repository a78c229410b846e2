import TriangleAlert from "lucide-react/icons/triangle-alert";
import { type ReactNode, useSyncExternalStore } from "react";
import { formatOrderNumber, formatReceiptNumber } from "#shared/business/orders/order-number.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Alert, AlertTitle } from "#ui/components/Alert.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { dataLoss } from "#ui/db/open/data-loss.ts";
import { fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

export const useDataLoss = () => useSyncExternalStore(dataLoss.subscribe, dataLoss.get);

interface NoticeProps {
  readonly className?: string;
  /** Buttons. */
  readonly children?: ReactNode;
}

/** Renders nothing unless the till has lost its database and no manager has dealt with it yet. */
export function DataLossNotice({ className, children }: NoticeProps) {
  const t = useStrings();
  if (!useDataLoss()) return null;
  return (
    <Alert variant="destructive" role="status" className={className}>
      <TriangleAlert />
      <div className="flex items-center gap-field">
        <div className="flex-1">
          <AlertTitle>{t.dataLossTitle}</AlertTitle>
          <LastNumbers />
        </div>
        {children}
      </div>
    </Alert>
  );
}

/** Says what may be missing, for comparing with the papers that were printed. */
export function LastNumbers() {
  const t = useStrings();
  const { deviceCode } = useBoot().terminal;
  const { lastIssuedOrderNumber: orderNumber, lastIssuedPaymentNumber: paymentNumber } = useDataLoss() ?? {};
  const order = orderNumber ? formatOrderNumber({ deviceCode, orderNumber }) : "—";
  const receipt = paymentNumber ? formatReceiptNumber({ deviceCode, paymentNumber }) : "—";
  const whole = (number: string) => <Latin className="whitespace-nowrap">{number}</Latin>;
  return <p>{fillNodes(t.dataLossBody, { order: whole(order), receipt: whole(receipt) })}</p>;
}
