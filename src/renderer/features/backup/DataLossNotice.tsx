import TriangleAlert from "lucide-react/icons/triangle-alert";
import { type ReactNode, useSyncExternalStore } from "react";
import { formatOrderNumber, formatPayoutNumber, formatReceiptNumber } from "#shared/business/orders/order-number.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { useReplication } from "#ui/boot/replication.ts";
import { Alert, AlertTitle } from "#ui/components/Alert.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { dataLoss, lastNumbersHeld$ } from "#ui/db/open/data-loss.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { useIsCompared } from "#ui/hooks/useIsCompared.ts";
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
  const isCompared = useIsCompared();
  const isArriving = useReplication().connection.state === "online" && !isCompared;
  if (!issued || !held) return null;
  const orderText = (orderNumber: number) => formatOrderNumber({ deviceCode, orderNumber });
  const receiptText = (paymentNumber: number) => formatReceiptNumber({ deviceCode, paymentNumber });
  const payoutText = (payoutNumber: number) => formatPayoutNumber({ deviceCode, payoutNumber });
  const { lastIssuedOrderNumber: order = 0, lastIssuedPaymentNumber: receipt = 0 } = issued;

  // Until all that head office has is here, nobody knows where the missing ones begin.
  if (isArriving || Object.values(held).every((number) => number === 0)) {
    const last = (number: number, text: (number: number) => string) => <Numbers>{number ? text(number) : "—"}</Numbers>;
    return <p>{fillNodes(t.dataLossBody, { order: last(order, orderText), receipt: last(receipt, receiptText) })}</p>;
  }
  const missing = (
    [
      [t.dataLossOrders, held.order, order, orderText],
      [t.dataLossReceipts, held.receipt, receipt, receiptText],
      [t.dataLossPayouts, held.payout, issued.lastIssuedDesignerPayoutNumber ?? 0, payoutText],
    ] as const
  ).filter(([, lastHeld, last]) => last > lastHeld);
  if (missing.length === 0) return <p>{t.dataLossNumbersHere}</p>;
  return (
    <p>
      {t.dataLossMissing}
      {missing.map(([template, lastHeld, last, text]) => {
        const numbers = [...new Set([lastHeld + 1, last])].map(text).join(" – ");
        return <span key={template}> {fillNodes(template, { numbers: <Numbers>{numbers}</Numbers> })}</span>;
      })}{" "}
      {t.dataLossMissingHint}
    </p>
  );
}

const Numbers = ({ children }: { readonly children: string }) => (
  <Latin className="whitespace-nowrap">{children}</Latin>
);
