import Delete from "lucide-react/icons/delete";
import { useState } from "react";
import type { ProductUnit } from "#shared/constants/products.ts";
import { Button } from "#ui/components/Button.tsx";
import { useSelectedText } from "#ui/components/caret.ts";
import { useCountry } from "#ui/components/country.ts";
import { FieldError } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { KEYPAD_ROWS, type KeypadKey, parseLength, pressKey } from "#ui/features/goods/length.ts";
import { unitWord } from "#ui/features/goods/QuantityText.tsx";
import { fill } from "#ui/strings/fill.ts";
import { unitText } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";
import { formatQuantity } from "#ui/utils/amounts.ts";

interface LengthFieldProps {
  readonly id: string;
  /** As typed. Read it with `parseLength`. */
  readonly value: string;
  readonly onChange: (text: string) => void;
  readonly unit: ProductUnit;
  readonly precision: number;
  /** What the length is for, after the question. */
  readonly purpose?: string | undefined;
  readonly invalid: boolean;
  readonly disabled?: boolean;
  readonly autoFocus?: boolean;
  readonly quick?: readonly number[];
  readonly keypad?: boolean;
}

export function LengthField(props: LengthFieldProps) {
  const { id, value, onChange, unit, precision, invalid, disabled = false, quick = [] } = props;
  const t = useStrings();
  const country = useCountry();
  /** What was typed here. After any other text, a quick length for one, the keypad begins a new number. */
  const [typed, setTyped] = useState<string>();
  const selection = useSelectedText();
  const length = parseLength(value, precision, country);
  const unitLabel = unitText(unit, t);
  const hintId = `${id}-hint`;
  const hasHint = invalid || precision > 0;
  function type(text: string) {
    selection.release();
    setTyped(text);
    onChange(text);
  }
  /** The length is written as the sizes beside it, also after ۷/۵. */
  function leave() {
    selection.release();
    if (length !== undefined && String(length) !== value) type(String(length));
  }
  return (
    <div className="flex min-w-0 flex-col gap-near">
      <label htmlFor={id} className="text-xs font-label text-muted-foreground">
        {fill(t.goodsLengthAsk, { unit: unitWord(unit, t) })}
        {props.purpose && <span className="font-title text-foreground"> {props.purpose}</span>}
      </label>
      <div className="flex items-center gap-near">
        <Input
          id={id}
          dir="ltr"
          inputMode="decimal"
          autoComplete="off"
          autoFocus={props.autoFocus}
          disabled={disabled}
          aria-invalid={invalid}
          aria-describedby={hasHint ? hintId : undefined}
          className="h-target max-w-40 text-lg! font-title"
          value={value}
          onChange={(event) => type(event.currentTarget.value)}
          onBlur={leave}
          {...selection.handlers}
        />
        {unitLabel && <span className="text-muted-foreground">{unitLabel}</span>}
      </div>
      {/* Under the keypad it would be out of sight. */}
      {hasHint && (
        <div id={hintId} className="text-xs leading-5 text-muted-foreground">
          {invalid ? <FieldError>{lengthErrorText(precision, t)}</FieldError> : lengthHintText(precision, unitLabel, t)}
        </div>
      )}
      <QuickLengthChips
        lengths={quick}
        current={length}
        unitLabel={unitLabel}
        label={t.goodsQuickLengths}
        disabled={disabled}
        onPick={(length) => {
          setTyped(undefined);
          onChange(String(length));
        }}
      />
      {props.keypad && (
        <Keypad
          hasPoint={precision > 0}
          disabled={disabled}
          onPress={(key) => type(pressKey(value === typed ? value : "", key, precision))}
        />
      )}
    </div>
  );
}

const lengthHintText = (precision: number, unit: string, t: Strings): string =>
  precision === 1 ? fill(t.goodsLengthHintOne, { unit }) : fill(t.goodsLengthHint, { unit, places: precision });

function lengthErrorText(precision: number, t: Strings): string {
  if (precision === 0) return t.goodsPiecesError;
  return precision === 1 ? t.goodsLengthErrorOne : fill(t.goodsLengthError, { places: precision });
}

interface QuickLengthChipsProps {
  readonly lengths: readonly number[];
  readonly current: number | undefined;
  readonly unitLabel: string;
  readonly label: string;
  readonly disabled: boolean;
  readonly onPick: (length: number) => void;
}

function QuickLengthChips({ lengths, current, unitLabel, label, disabled, onPick }: QuickLengthChipsProps) {
  if (lengths.length === 0) return null;
  return (
    <div role="group" aria-label={label} className="flex flex-wrap gap-near">
      {lengths.map((length) => (
        <Button
          key={length}
          variant="outline"
          size="sm"
          className="gap-tight rounded-full"
          aria-pressed={length === current}
          disabled={disabled}
          onClick={() => onPick(length)}
        >
          <Latin>{formatQuantity(length)}</Latin> {unitLabel}
        </Button>
      ))}
    </div>
  );
}

interface KeypadProps {
  readonly hasPoint: boolean;
  readonly disabled: boolean;
  readonly onPress: (key: KeypadKey) => void;
}

/** For touch screens. The keys have the same positions in every language, and leave the focus in the input. */
function Keypad({ hasPoint, disabled, onPress }: KeypadProps) {
  const t = useStrings();
  return (
    <div role="group" aria-label={t.goodsKeypad} dir="ltr" className="grid w-full max-w-88 grid-cols-3 gap-tight">
      {KEYPAD_ROWS.flat().map((key) =>
        key === "." && !hasPoint ? (
          <span key={key} />
        ) : (
          <Button
            key={key}
            variant="outline"
            tabIndex={-1}
            disabled={disabled}
            aria-label={key === "delete" ? t.goodsKeypadDelete : undefined}
            className="h-target text-lg after:hidden"
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => onPress(key)}
          >
            {key === "delete" ? <Delete className="size-5 mirrored" /> : key}
          </Button>
        ),
      )}
    </div>
  );
}
