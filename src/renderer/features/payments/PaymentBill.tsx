import type { OrderBill } from "#shared/business/orders/order-bill.ts";
import type { countPieces } from "#shared/business/orders/order-rules.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { money } from "#shared/utils/money.ts";
import { cn } from "#ui/components/cn.ts";
import { type AmountSign, MoneyText } from "#ui/components/MoneyText.tsx";
import { Row, Rows } from "#ui/components/Row.tsx";
import { Separator } from "#ui/components/Separator.tsx";
import { BillRows } from "#ui/features/payments/BillRows.tsx";
import { useStrings } from "#ui/strings/language.tsx";
import { fitsLargeType } from "#ui/utils/amounts.ts";

export interface PaymentSummary {
  readonly customerName: string;
  readonly pieces: ReturnType<typeof countPieces>;
  /** As text. */
  readonly promisedDay?: string | undefined;
  readonly bill: OrderBill;
  /** The money received so far, without any rounding. In minor units, as is the rounding. */
  readonly amountPaid: number;
  /** The rounding already taken on the order. */
  readonly cashRounding?: number | undefined;
}

interface PaymentBillProps {
  readonly summary: PaymentSummary;
  readonly balanceDue: number;
  readonly currencyCode: CurrencyCode;
}

/** The order's totals. The amount that the customer still owes is last and largest. */
export function PaymentBill({ summary, balanceDue, currencyCode }: PaymentBillProps) {
  const t = useStrings();
  const { bill, pieces, amountPaid, cashRounding = 0 } = summary;
  const figure = (amount: number, sign?: AmountSign) => <MoneyText money={money(amount, currencyCode)} sign={sign} />;
  const isPartPaid = amountPaid > 0;
  const owed = isPartPaid ? balanceDue : bill.total.amount;
  return (
    <>
      <Rows className="mt-screen grid-cols-[auto_1fr] [&_dd]:text-end">
        <Row label={t.paymentCustomer} value={<bdi className="font-title wrap-anywhere">{summary.customerName}</bdi>} />
        {pieces.garments > 0 && <Row label={t.orderGarments} value={pieces.garments} numeric />}
        {pieces.goods > 0 && <Row label={t.orderGoods} value={pieces.goods} numeric />}
        {summary.promisedDay && <Row label={t.orderPromisedDate} value={<bdi>{summary.promisedDay}</bdi>} />}
      </Rows>
      <Separator className="my-field" />
      <Rows>
        <BillRows bill={bill} />
        {isPartPaid && <Row label={t.orderPayable} value={<MoneyText money={bill.total} />} strong />}
        {cashRounding > 0 && <Row label={t.orderCashRounding} value={figure(cashRounding, "−")} />}
        {isPartPaid && <Row label={t.orderAmountPaid} value={figure(amountPaid)} />}
      </Rows>
      <dl className="mt-auto pt-screen">
        <dt className="font-title">{isPartPaid ? t.orderBalanceDue : t.orderPayable}</dt>
        <dd>
          <MoneyText
            money={money(owed, currencyCode)}
            className={cn(
              "[&>:first-child]:font-figure [&>:nth-child(2)]:text-lg",
              fitsLargeType(owed) ? "text-3xl" : "text-xl",
            )}
          />
        </dd>
      </dl>
    </>
  );
}
