import Minus from "lucide-react/icons/minus";
import Plus from "lucide-react/icons/plus";
import { type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { MAX_STOCK_QUANTITY } from "#shared/constants/stock.ts";
import { quantizeQuantity, smallestQuantityStep } from "#shared/utils/quantities.ts";
import { readNumber } from "#shared/utils/typed-number.ts";
import { useCountry } from "#ui/components/country.ts";
import { HoldButton } from "#ui/components/HoldButton.tsx";
import { InputGroup, InputGroupInput } from "#ui/components/InputGroup.tsx";
import { useNumberBox } from "#ui/components/useNumberBox.tsx";
import { numberRefusalText } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface NumberStepperProps {
  readonly value: number;
  /** What `onChange` reported as unreadable before the box was last closed. */
  readonly unread?: string | undefined;
  /** While the text is `unread`, the quantity is the one from before. */
  readonly onChange: (quantity: number, unread: string | undefined) => void;
  /** At least one step of the precision. */
  readonly min: number;
  readonly max?: number | undefined;
  readonly disabled?: boolean | undefined;
  /** The box's accessible name, and the end of both buttons' names. */
  readonly label: string;
  /** How many decimals a quantity may have. */
  readonly precision?: number | undefined;
}

/** A quantity between a minus and a plus button. Minus is on the left in every language, as on a number line. */
export function NumberStepper({
  value,
  unread,
  onChange,
  min,
  max = MAX_STOCK_QUANTITY,
  disabled = false,
  label,
  precision = 0,
}: NumberStepperProps) {
  const t = useStrings();
  const country = useCountry();
  const limits = { decimals: precision, min, max };
  const box = useNumberBox({
    value,
    unread,
    onChange: (quantity = value, text) => onChange(quantity, text),
    read(text) {
      const reading = readNumber(text, { kind: "quantity", country, ...limits });
      // Where there may be none, an emptied box means none.
      return reading.kind === "empty" && min === 0 ? { kind: "value", value: 0 } : reading;
    },
    write: String,
    explain: (reason) => numberRefusalText(reason, { example: "2.5", ...limits }, t),
    isRequired: true,
  });

  // While a button is held, each step builds on the previous one, even if that has not rendered yet.
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });

  const clamp = (quantity: number) => Math.min(max, Math.max(min, quantizeQuantity(quantity, precision)));

  function step(direction: 1 | -1): boolean {
    const next = clamp(latest.current + direction * smallestQuantityStep(precision));
    if (next === latest.current) return false;
    latest.current = next;
    box.forgetDraft();
    onChange(next, undefined);
    return true;
  }

  function stepByKey(event: KeyboardEvent) {
    box.inputProps.onKeyDown(event);
    if (event.key !== "ArrowUp" && event.key !== "ArrowDown") return;
    event.preventDefault();
    step(event.key === "ArrowUp" ? 1 : -1);
  }

  return (
    <div className="grid w-fit gap-tight">
      <InputGroup dir="ltr" className="h-target w-fit min-w-max">
        {/* First in the DOM, so that a surrounding label targets the input and not a step button. */}
        <InputGroupInput
          inputMode={precision > 0 ? "decimal" : "numeric"}
          aria-label={label}
          aria-describedby={box.messageId}
          aria-invalid={box.isRefused}
          disabled={disabled}
          className="order-2 w-12 flex-none rounded-none border-x border-border px-0 text-center! text-base! font-title"
          {...box.inputProps}
          onKeyDown={stepByKey}
        />
        <HoldButton
          className="order-1 size-target rounded-control"
          aria-label={`${t.stepperDecrease} — ${label}`}
          disabled={disabled}
          isAtLimit={value <= min}
          onStep={() => step(-1)}
        >
          <Minus />
        </HoldButton>
        <HoldButton
          className="order-3 size-target rounded-control"
          aria-label={`${t.stepperIncrease} — ${label}`}
          disabled={disabled}
          isAtLimit={value >= max}
          onStep={() => step(1)}
        >
          <Plus />
        </HoldButton>
      </InputGroup>
      {box.message}
    </div>
  );
}
