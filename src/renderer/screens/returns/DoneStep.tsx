import { from } from "rxjs";
import { formatReceiptNumber } from "#shared/business/orders/order-number.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { resolvePrintLanguage } from "#shared/printing/print-strings.ts";
import { Button } from "#ui/components/Button.tsx";
import { Kbd } from "#ui/components/Kbd.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import type { OrderCustomer } from "#ui/db/customers/same-customer.ts";
import { readPaperBuyer } from "#ui/db/tax/standing.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { useActiveStore } from "#ui/hooks/frame.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { returnSlipFor } from "#ui/papers/return-slips.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { PrintAgain, Recorded } from "#ui/screens/returns/Recorded.tsx";
import { SlipPreview } from "#ui/screens/returns/SlipPreview.tsx";
import type { RecordedVisit, SlipPrinter } from "#ui/screens/returns/useSlipPrint.ts";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { paymentMethodLabel, pieceLabel } from "#ui/strings/labels.ts";
import { useLanguage, useStrings } from "#ui/strings/language.tsx";
import { formatMoney } from "#ui/utils/amounts.ts";

interface DoneStepProps {
  readonly brand: Brand;
  readonly visit: RecordedVisit;
  readonly printer: SlipPrinter;
  readonly onNext: () => void;
}

const paperBuyer$ = (database: TillDatabase, order: OrderCustomer) => from(readPaperBuyer(database, order));

export function DoneStep({ brand, visit, printer, onNext }: DoneStepProps) {
  const { t, language: spoken } = useLanguage();
  const language = resolvePrintLanguage(spoken);
  const store = useActiveStore();
  const { brandId, customerId, customerPhone } = visit.order;
  const buyer = useTolerantStream("the buyer on a return slip", paperBuyer$, { brandId, customerId, customerPhone });
  const { record } = visit;
  return (
    <div className="mx-auto grid w-full max-w-260 grid-cols-[minmax(0,1fr)_22rem] items-start gap-screen">
      <div className="grid gap-group">
        <Recorded reference={record.referenceNumber} printer={printer}>
          <MoneyLines {...visit} />
          <GoodsLines {...visit} />
        </Recorded>
        <div className="flex flex-wrap gap-near">
          <Button autoFocus onClick={onNext}>
            {t.retNextReturn}
            <Kbd>Enter</Kbd>
          </Button>
          <PrintAgain printer={printer} onClick={() => printer.printReturn(visit)} />
          <ButtonLink variant="outline" to={pathTo(ROUTES.orderSummary, { orderId: record.orderId })}>
            {t.retOpenTicket}
          </ButtonLink>
        </div>
      </div>
      <SlipPreview slip={returnSlipFor({ brand, store, language, ...buyer, ...visit })} language={language} />
    </div>
  );
}

function MoneyLines({ record: { payments, settlement, totals } }: RecordedVisit) {
  const t = useStrings();
  if (payments.length === 0) {
    const amt = formatMoney(totals.balanceDueAfter);
    return (
      <li className="font-title">{settlement.kind === "collect" ? fill(t.retOldDebtStays, { amt }) : t.retEvenDone}</li>
    );
  }
  return payments.map((payment) => (
    <li key={payment.id}>
      {fillNodes(payment.type === "refund" ? t.retRefundedLine : t.retCollectedLine, {
        amt: <MoneyText money={payment.amount} className="text-xl *:first:font-figure" />,
        method: paymentMethodLabel(payment.method, t),
        receipt: <Latin>{formatReceiptNumber(payment)}</Latin>,
      })}
    </li>
  ));
}

function GoodsLines({ record: { entries, exchangeLines, windowOverride }, garments }: RecordedVisit) {
  const t = useStrings();
  const unitOf = (orderDetailId: string) => garments.find(({ id }) => id === orderDetailId)?.goodsLine?.unit ?? "pcs";
  const name = windowOverride?.approvedByName;
  const r = <bdi>{windowOverride?.reason}</bdi>;
  return (
    <>
      {entries.map(({ entry, orderDetailId, ...piece }) => (
        <li key={entry.id}>
          {fillNodes(entry.disposition === "restock" ? t.retRestocked : t.retWrittenOff, {
            q: <QuantityText quantity={entry.quantity} unit={unitOf(orderDetailId)} />,
            piece: <bdi>{pieceLabel(piece)}</bdi>,
          })}
        </li>
      ))}
      {exchangeLines.map(({ goodsLine, returnEntryIds }) => (
        <li key={returnEntryIds.join()}>
          {fillNodes(t.retHandedOver, {
            piece: (
              <span>
                <bdi>{pieceLabel(goodsLine)}</bdi> ×{" "}
                <QuantityText quantity={goodsLine.quantity} unit={goodsLine.unit} />
              </span>
            ),
          })}
        </li>
      ))}
      {windowOverride && (
        <li className="wrap-anywhere">
          {name ? fillNodes(t.retOverrideKeptBy, { name, r }) : fillNodes(t.retOverrideKept, { r })}
        </li>
      )}
    </>
  );
}
