import type { OrderBill } from "#shared/business/orders/order-bill.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Row } from "#ui/components/Row.tsx";
import { taxWordsFor } from "#ui/features/payments/tax-words.ts";
import { salesTaxRateText } from "#ui/papers/wording.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface BillProps {
  readonly bill: OrderBill;
}

/** Leads from the sum of an order's garments to its total, which the caller shows. */
export function BillRows({ bill: { subtotal, discount, taxOnTop } }: BillProps) {
  const t = useStrings();
  const words = taxWordsFor(t, subtotal.currencyCode);
  return (
    <>
      <Row label={t.orderSubtotal} value={<MoneyText money={subtotal} />} />
      {discount.amount > 0 && (
        <Row label={t.orderDiscount} value={<MoneyText money={discount} sign="−" className="text-destructive" />} />
      )}
      {taxOnTop?.excl && <Row label={words.valueExcl} value={<MoneyText money={taxOnTop.excl} />} />}
      {taxOnTop?.byRate?.map(({ ratePercent, tax }) => (
        <Row
          key={ratePercent}
          label={<AtRate words={words.salesTax} ratePercent={ratePercent} />}
          value={<MoneyText money={tax} />}
        />
      ))}
      {taxOnTop && !taxOnTop.byRate && <Row label={words.salesTax} value={<MoneyText money={taxOnTop.tax} />} />}
    </>
  );
}

/** The tax that the total holds. */
export function IncludedTaxRows({ bill: { taxIncluded, total } }: BillProps) {
  const words = taxWordsFor(useStrings(), total.currencyCode);
  return taxIncluded.map(({ ratePercent, tax }) => (
    <Row
      key={ratePercent}
      label={<AtRate words={words.includes} ratePercent={ratePercent} />}
      value={<MoneyText money={tax} />}
    />
  ));
}

const AtRate = ({ words, ratePercent }: { readonly words: string; readonly ratePercent: number }) => (
  <>
    {words} <Latin>{salesTaxRateText(ratePercent)}</Latin>
  </>
);
