import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { money } from "#shared/utils/money.ts";
import { Alert, AlertTitle } from "#ui/components/Alert.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import type { PartialSave } from "#ui/db/payments/outcome.ts";
import { paymentMethodLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Which payments or refunds of a visit were saved, and which were not. Belongs in a `DialogMessage`. */
export function PartialSaveNotice({
  partial,
  currencyCode,
}: {
  readonly partial: PartialSave;
  readonly currencyCode: CurrencyCode;
}) {
  const t = useStrings();
  return (
    <Alert variant="warning" role="presentation">
      <TriangleAlert />
      <div>
        <AlertTitle>{t.paymentPartialSaved}</AlertTitle>
        <ul className="list-disc ps-5">
          {partial.saved.map(({ clientPaymentId, method, amount, receipt }) => (
            <li key={clientPaymentId}>
              {paymentMethodLabel(method, t)} <MoneyText money={money(amount, currencyCode)} /> ·{" "}
              {t.paymentReceiptNumber} <Latin className="font-mono">{receipt}</Latin>
            </li>
          ))}
        </ul>
        <AlertTitle>{t.paymentPartialNotSaved}</AlertTitle>
        <ul className="list-disc ps-5">
          {partial.notSaved.map((method, index) => (
            // Refunds off several receipts can share a method.
            <li key={`${method} ${index}`}>{paymentMethodLabel(method, t)}</li>
          ))}
        </ul>
        <p>{t.paymentPartialRetry}</p>
      </div>
    </Alert>
  );
}
