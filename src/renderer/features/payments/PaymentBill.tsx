import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { money } from "#shared/utils/money.ts";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Separator } from "#ui/components/Separator.tsx";
import { Row, Rows } from "#ui/features/payments/Row.tsx";
import { taxWordsFor } from "#ui/features/payments/tax-words.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { fitsLargeType } from "#ui/utils/amounts.ts";

/** An order's figures, in minor units. */
export interface PaymentSummary {
  readonly customerName: string;
  readonly garmentCount: number;
  readonly subtotal: number;
  readonly discount: number;
  readonly total: number;
  /** The money received so far, without any rounding. */
  readonly amountPaid: number;
  /** Shown only without `taxByRate`. */
  readonly taxOnTop?: number | undefined;
  readonly taxExcl?: number | undefined;
  /** `rate` is text, with its percent sign. */
  readonly taxByRate?: readonly { readonly rate: string; readonly tax: number }[] | undefined;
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
  const { total, discount, amountPaid, taxExcl, taxOnTop = 0, taxByRate = [], cashRounding = 0 } = summary;
  const words = taxWordsFor(t, currencyCode);
  const figure = (amount: number, sign?: string) => <MoneyText money={money(amount, currencyCode)} sign={sign} />;
  const isPartPaid = amountPaid > 0;
  const owed = isPartPaid ? balanceDue : total;
  return (
    <>
      <Rows className="mt-screen grid-cols-[auto_1fr] [&_dd]:text-end">
        <Row label={t.paymentCustomer} value={<bdi className="font-title wrap-anywhere">{summary.customerName}</bdi>} />
        <Row label={t.orderGarments} value={summary.garmentCount} numeric />
      </Rows>
      <Separator className="my-field" />
      <Rows>
        <Row label={t.orderSubtotal} value={figure(summary.subtotal)} />
        {discount > 0 && <Row label={t.orderDiscount} value={figure(discount, "−")} />}
        {taxExcl !== undefined && <Row label={words.valueExcl} value={figure(taxExcl)} />}
        {taxByRate.map(({ rate, tax }) => (
          <Row
            key={rate}
            label={
              <>
                {words.salesTax} <Latin>{rate}</Latin>
              </>
            }
            value={figure(tax)}
          />
        ))}
        {taxByRate.length === 0 && taxOnTop > 0 && <Row label={words.salesTax} value={figure(taxOnTop)} />}
        {isPartPaid && <Row label={t.orderPayable} value={figure(total)} strong />}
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
