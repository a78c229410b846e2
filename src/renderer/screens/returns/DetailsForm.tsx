import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { MAX_STOCK_NOTE_LENGTH, MAX_STOCK_QUANTITY } from "#shared/constants/stock.ts";
import { smallestQuantityStep } from "#shared/utils/quantities.ts";
import { Field } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { NumberStepper } from "#ui/components/NumberStepper.tsx";
import { dispositionOf, needsNote, reasonChange, sourceLabel } from "#ui/screens/returns/cart.ts";
import { DispositionChoice, MethodChoice, ReasonChoice } from "#ui/screens/returns/choices.tsx";
import { priceProblem, type RefundDetails } from "#ui/screens/returns/unlinked-form.ts";
import { fill } from "#ui/strings/fill.ts";
import { unitText } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { formatMoney } from "#ui/utils/amounts.ts";

interface DetailsFormProps {
  readonly details: RefundDetails;
  readonly disabled: boolean;
  readonly onChange: (change: Partial<RefundDetails>) => void;
}

export function DetailsForm({ details, disabled, onChange }: DetailsFormProps) {
  const t = useStrings();
  const { piece } = details;
  const { currencyCode } = piece.price;
  const amt = formatMoney(piece.price);
  const problem = priceProblem(details);
  const priceError =
    problem && { zero: t.urPriceZero, high: fill(t.urPriceTooHigh, { amt }), too_large: t.urTotalTooLarge }[problem];
  const priceLabel = fill(t.urRefundEach, { currency: SUPPORTED_CURRENCIES[currencyCode].symbol });
  return (
    <>
      <div className="flex items-center gap-near">
        <div className="min-w-0 flex-1">
          <bdi className="font-title">{sourceLabel(piece)}</bdi>
          <p className="text-xs text-muted-foreground">
            <Latin>{piece.variant.sku}</Latin> · {fill(t.urPriceToday, { amt })}
          </p>
        </div>
        <NumberStepper
          label={t.orderGarmentQuantity}
          value={details.quantity}
          min={smallestQuantityStep(piece.precision)}
          max={MAX_STOCK_QUANTITY}
          precision={piece.precision}
          disabled={disabled}
          onChange={(quantity) => onChange({ quantity })}
        />
        {unitText(piece.product.unit, t)}
      </div>
      <Field label={priceLabel} required error={priceError}>
        <div className="w-60">
          <MoneyInput
            autoFocus
            label={priceLabel}
            currencyCode={currencyCode}
            invalid={problem !== undefined}
            disabled={disabled}
            value={details.unitPrice}
            onChange={(unitPrice) => onChange({ unitPrice })}
          />
        </div>
        {!problem && <p className="text-xs leading-5 text-muted-foreground">{t.urPriceHint}</p>}
      </Field>
      <ReasonChoice
        label={t.retReason}
        value={details.reason}
        disabled={disabled}
        onChange={(reason) => onChange(reasonChange(reason, details))}
      />
      <div className="grid grid-cols-[3fr_2fr] items-start gap-field">
        <DispositionChoice
          label={t.urWhatBecomes}
          value={dispositionOf(details)}
          disabled={disabled}
          onChange={(disposition) => onChange({ disposition })}
        />
        <MethodChoice
          label={t.urPaidBackBy}
          value={details.method}
          disabled={disabled}
          onChange={(method) => onChange({ method })}
        />
      </div>
      <Field
        label={details.reason === "other" ? t.retOtherNote : t.urNote}
        required={details.reason === "other"}
        error={needsNote(details) ? t.retNeedNote : undefined}
        reserveError
      >
        <Input
          maxLength={MAX_STOCK_NOTE_LENGTH}
          aria-invalid={needsNote(details)}
          disabled={disabled}
          value={details.note}
          onValueChange={(note) => onChange({ note })}
        />
      </Field>
    </>
  );
}
