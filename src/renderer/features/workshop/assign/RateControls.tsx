/*
 * Lets the user set what the artisan is paid for one hand-over, starting from the standing terms
 * of each garment. RateControls picks the controls by pay mode: an agreed amount per garment, a
 * rate-card figure per garment, or one switchable one-off rate for the whole batch. All of them
 * edit the same PayForm, which the parent owns, by passing a changed copy to `onChange`. Agreed
 * and card figures are keyed by garment id, while the one-off figures and the note are shared by
 * the batch. AmountField and NoteField are the boxes that the three have in common.
 */
import { pieceRateLinesTotal } from "#shared/business/pay/artisan-pay.ts";
import type { StandingPayTerms } from "#shared/business/pay/pay-terms.ts";
import { type CurrencyCode, SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { MAX_LONG_TEXT_LENGTH } from "#shared/constants/field-limits.ts";
import { Button } from "#ui/components/Button.tsx";
import { Caption } from "#ui/components/Caption.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import type { MoneyInputProps } from "#ui/components/money-input-props.ts";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { NumberEntryInput } from "#ui/components/NumberEntryInput.tsx";
import { Switch } from "#ui/components/Switch.tsx";
import type { PayForm, PayMode } from "#ui/features/workshop/assign/pay-form.ts";
import type { GarmentToPay } from "#ui/features/workshop/assign/usePayTerms.ts";
import { Percent } from "#ui/features/workshop/Percent.tsx";
import { PieceRateBreakdown } from "#ui/features/workshop/PieceRateBreakdown.tsx";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface RateControlsProps {
  readonly mode: PayMode;
  readonly garments: readonly GarmentToPay[];
  readonly currencyCode: CurrencyCode;
  /**
   * Decides here only whether a caption about permission appears; `isLocked` is what disables the
   * inputs.
   */
  readonly maySetRate: boolean;
  readonly isLocked: boolean;
  readonly form: PayForm;
  readonly onChange: (form: PayForm) => void;
}

/** Sets the pay for this hand-over alone, in the way that suits how the artisan is paid. */
export function RateControls(props: RateControlsProps) {
  if (props.mode === "salary") return null;
  if (props.mode === "agreed") return <AgreedControls {...props} />;
  // The remaining modes share OneOffControls, which asks for a percentage when the mode is
  // "commission" and for an amount per piece otherwise.
  return props.mode === "card" ? <CardControls {...props} /> : <OneOffControls {...props} />;
}

/**
 * Each box copies `agreed` and replaces its own garment's key alone, so the amounts typed for the
 * others survive. Only the first box asks for focus.
 */
function AgreedControls(props: RateControlsProps) {
  const t = useStrings();
  const { garments, currencyCode, isLocked, form, onChange } = props;
  const label = garments.length > 1 ? t.designAgreedAmountForLabel : t.designAgreedAmountLabel;
  return (
    <>
      {garments.map(({ id, number }, at) => (
        <AmountField
          key={id}
          label={label}
          garment={number}
          currencyCode={currencyCode}
          disabled={isLocked}
          autoFocus={at === 0}
          value={form.agreed[id]}
          onChange={(amount) => onChange({ ...form, agreed: { ...form.agreed, [id]: amount } })}
        />
      ))}
      <NoteField {...props} />
    </>
  );
}

function CardControls(props: RateControlsProps) {
  const t = useStrings();
  const { garments, maySetRate, isLocked, form } = props;
  // One changed figure is enough to open the note for the batch. Until then the note is locked and
  // a hint says why, unless everything is locked anyway. The narrower `isLocked` has to follow the
  // spread of `props` below, or the original value would win.
  const isChanged = garments.some((garment) => differsFromStanding(garment, form));
  return (
    <>
      {garments.map((garment) => (
        <CardRow key={garment.id} garment={garment} {...props} />
      ))}
      {!maySetRate && <Caption>{t.designOneOffNeedsPermission}</Caption>}
      <NoteField
        {...props}
        isLocked={isLocked || !isChanged}
        hint={isLocked || isChanged ? undefined : t.designNoteNeedsChange}
      />
    </>
  );
}

/**
 * A key missing from `card` means that the standing rate is untouched, whereas a key holding
 * undefined means that the box was emptied. With a standing rate of 210, no key or a typed 210
 * gives false; 250 or an emptied box gives true. Without a standing rate an emptied box gives
 * false, as both sides are undefined.
 */
const differsFromStanding = ({ id, standing }: GarmentToPay, { card }: PayForm): boolean =>
  id in card && card[id] !== standing.pieceRate?.amount;

function CardRow({
  garment,
  garments,
  currencyCode,
  isLocked,
  form,
  onChange,
}: RateControlsProps & { readonly garment: GarmentToPay }) {
  const t = useStrings();
  const { id, number, quantity, standing } = garment;
  const { pieceRate, cardLines = [] } = standing;
  // Separates this garment's figure from the others. The button below hands back `otherFigures` to
  // remove the key altogether, because a key set to undefined would read as an emptied box and not
  // as the standing rate.
  const { [id]: typed, ...otherFigures } = form.card;
  // A total of 0 means that the card's lines do not account for the piece rate. The breakdown then
  // gets no rate, and a standing rate, if there is one, is captioned as the flat fallback.
  const isPricedByCard = pieceRateLinesTotal(cardLines) > 0;
  // Catches an amount of 0 as well as a missing one, and the warning below names these lines to
  // the user.
  const unpriced = cardLines.filter(({ amount }) => !amount).map(({ label }) => label);
  return (
    <div className="grid gap-tight">
      <div className="flex items-end gap-near *:first:flex-1">
        <AmountField
          label={garments.length > 1 ? t.designCardPieceForLabel : t.designCardPieceLabel}
          garment={number}
          currencyCode={currencyCode}
          disabled={isLocked}
          autoFocus={garment === garments[0] && !pieceRate}
          value={id in form.card ? typed : pieceRate?.amount}
          onChange={(amount) => onChange({ ...form, card: { ...form.card, [id]: amount } })}
        />
        {pieceRate && differsFromStanding(garment, form) && (
          <Button
            variant="outline"
            size="sm"
            disabled={isLocked}
            onClick={() => onChange({ ...form, card: otherFigures })}
          >
            {t.designCardUseFigure}
          </Button>
        )}
      </div>
      <PieceRateBreakdown lines={cardLines} pieceRate={isPricedByCard ? pieceRate : undefined} quantity={quantity} />
      {pieceRate && !isPricedByCard && (
        <Caption>
          {t.designCardFlatFallback} <MoneyText money={pieceRate} />
        </Caption>
      )}
      {unpriced.length > 0 && (
        <p className="text-xs text-warning">
          {t.designCardUnpricedLead} <bdi>{unpriced.join(" · ")}</bdi> — {t.designCardUnpricedTail}
        </p>
      )}
    </div>
  );
}

/**
 * Turning the switch off hides the boxes but leaves `percent` and `piece` in the form, so a filled
 * figure does not mean that a one-off rate is in force; `isOneOff` tells that. For a batch, the
 * standing rate on show is that of the first garment.
 */
function OneOffControls(props: RateControlsProps) {
  const t = useStrings();
  const { mode, garments, currencyCode, maySetRate, isLocked, form, onChange } = props;
  const isBatch = garments.length > 1;
  return (
    <>
      <p>
        <span className="text-muted-foreground">{t.designStandardRateLabel}</span>{" "}
        <StandingRate standing={garments[0]?.standing} />
      </p>
      <label className="flex items-center gap-near">
        <Switch
          disabled={isLocked}
          checked={form.isOneOff}
          onCheckedChange={(isOneOff) => onChange({ ...form, isOneOff })}
        />
        {isBatch ? t.designOneOffToggleBatch : t.designOneOffToggle}
      </label>
      {!maySetRate && <Caption>{t.designOneOffNeedsPermission}</Caption>}
      {form.isOneOff && (
        <div className="grid grid-cols-2 items-start gap-field">
          {mode === "commission" ? (
            <PercentField {...props} />
          ) : (
            <AmountField
              autoFocus
              label={isBatch ? t.designOneOffPieceLabelBatch : t.designOneOffPieceLabel}
              currencyCode={currencyCode}
              disabled={isLocked}
              value={form.piece}
              onChange={(piece) => onChange({ ...form, piece })}
            />
          )}
          <NoteField {...props} />
        </div>
      )}
    </>
  );
}

function StandingRate({ standing }: { readonly standing: StandingPayTerms | undefined }) {
  const t = useStrings();
  // A commission comes before a piece rate, and 0 percent counts as a standing rate because the
  // test is for undefined.
  if (standing?.commissionRate !== undefined) return <Percent rate={standing.commissionRate} className="font-title" />;
  if (!standing?.pieceRate) return t.designNoStandingRate;
  return (
    <>
      <MoneyText money={standing.pieceRate} /> {t.designPerPieceWord}
    </>
  );
}

/**
 * The box works in percent, while the stored commission rate is a fraction: 12.5 typed here ends
 * up as 0.125.
 */
const PERCENT = { decimals: 2, max: 100 };

function PercentField({ garments, isLocked, form, onChange }: RateControlsProps) {
  const t = useStrings();
  return (
    <Field label={garments.length > 1 ? t.designOneOffPercentLabelBatch : t.designOneOffPercentLabel} required>
      <NumberEntryInput
        autoFocus
        unit="%"
        limits={PERCENT}
        disabled={isLocked}
        value={form.percent}
        onChange={(percent) => onChange({ ...form, percent })}
      />
    </Field>
  );
}

/** `label` is a template, with slots for the garment's number and the currency. */
function AmountField({ label: template, garment = "", ...box }: MoneyInputProps & { readonly garment?: string }) {
  // The template was taken out of `box` under another name, so spreading `box` below cannot put it
  // back over the filled label.
  const label = fill<"garment" | "currency">(template, {
    garment,
    currency: SUPPORTED_CURRENCIES[box.currencyCode].symbol,
  });
  return (
    <Field label={label} required>
      <MoneyInput label={label} {...box} />
    </Field>
  );
}

/**
 * There is one note for the whole hand-over, and whichever controls show this box write the same
 * `form.note`.
 */
function NoteField({ form, onChange, isLocked, hint }: RateControlsProps & { readonly hint?: string | undefined }) {
  const t = useStrings();
  return (
    <div className="grid gap-tight">
      <Field label={t.designRateNoteLabel}>
        <Input
          maxLength={MAX_LONG_TEXT_LENGTH}
          disabled={isLocked}
          value={form.note}
          onChange={(event) => onChange({ ...form, note: event.currentTarget.value })}
        />
      </Field>
      {hint && <Caption>{hint}</Caption>}
    </div>
  );
}
