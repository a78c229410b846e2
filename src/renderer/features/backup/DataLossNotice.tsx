import TriangleAlert from "lucide-react/icons/triangle-alert";
import { type ReactNode, useSyncExternalStore } from "react";
import { formatOrderNumber, formatReceiptNumber } from "#shared/business/orders/order-number.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Alert, AlertTitle } from "#ui/components/Alert.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { dataLoss, lastNumbersHeld$ } from "#ui/db/open/data-loss.ts";
import { useStream } from "#ui/hooks/streams.ts";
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
  const { brandId, deviceCode } = useBoot().terminal;
  const issued = useDataLoss();
  const held = useStream(lastNumbersHeld$, brandId && issued && { ...issued, brandId, deviceCode });
  if (!issued || !held) return null;
  const { lastIssuedOrderNumber: order = 0, lastIssuedPaymentNumber: receipt = 0 } = issued;
  if (order <= held.order && receipt <= held.receipt) return <p>{t.dataLossNumbersHere}</p>;
  // Before anything has come back from head office, nobody knows where the missing ones begin.
  const isEmpty = held.order === 0 && held.receipt === 0;
  const range = (last: number, lastHeld: number, format: (number: number) => string) => {
    if (last <= lastHeld) return "—";
    const numbers = isEmpty || last === lastHeld + 1 ? [last] : [lastHeld + 1, last];
    return <Latin className="whitespace-nowrap">{numbers.map(format).join(" – ")}</Latin>;
  };
  return (
    <p>
      {fillNodes(isEmpty ? t.dataLossBody : t.dataLossMissing, {
        order: range(order, held.order, (orderNumber) => formatOrderNumber({ deviceCode, orderNumber })),
        receipt: range(receipt, held.receipt, (paymentNumber) => formatReceiptNumber({ deviceCode, paymentNumber })),
      })}
    </p>
  );
}
