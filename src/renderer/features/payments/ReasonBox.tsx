import CornerDownLeft from "lucide-react/icons/corner-down-left";
import { type KeyboardEvent, useId, useRef, useState } from "react";
import { MAX_REASON_LENGTH } from "#shared/constants/field-limits.ts";
import { Button } from "#ui/components/Button.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Textarea } from "#ui/components/Input.tsx";
import { Kbd } from "#ui/components/Kbd.tsx";
import { fill } from "#ui/strings/fill.ts";
import { useLanguage } from "#ui/strings/language.tsx";

interface ReasonBoxProps {
  readonly label: string;
  readonly value: string;
  readonly onChange: (value: string) => void;
  /** Shown in the empty box. Tab, End or the arrow towards the end of the line takes it. */
  readonly suggestion?: string | undefined;
  readonly placeholder?: string;
  readonly disabled: boolean;
  readonly autoFocus?: true;
}

/** A reason that is required. */
export function ReasonBox({ label, value, onChange, suggestion, placeholder, disabled, autoFocus }: ReasonBoxProps) {
  const { t, direction } = useLanguage();
  const box = useRef<HTMLTextAreaElement>(null);
  const hintId = useId();
  const [isDismissed, setDismissed] = useState(false);
  const [announcement, announce] = useState("");
  const offered = value === "" && !disabled && !isDismissed ? suggestion : undefined;

  function accept(text: string) {
    onChange(text);
    announce(t.reasonSuggestionUsed);
    box.current?.focus();
  }

  function onKeyDown(event: KeyboardEvent) {
    if (!offered || event.nativeEvent.isComposing || event.altKey || event.ctrlKey || event.metaKey) return;
    if (event.key === "Escape") {
      event.stopPropagation();
      setDismissed(true);
      announce(t.reasonSuggestionHidden);
    } else if (
      !event.shiftKey &&
      ["Tab", "End", direction === "rtl" ? "ArrowLeft" : "ArrowRight"].includes(event.key)
    ) {
      event.preventDefault();
      accept(offered);
    }
  }

  return (
    <div>
      <Field label={label} required>
        <div className="relative grid">
          <Textarea
            ref={box}
            {...{ value, disabled, autoFocus, onKeyDown }}
            required
            rows={2}
            maxLength={MAX_REASON_LENGTH}
            placeholder={offered ? undefined : placeholder}
            aria-describedby={offered && hintId}
            onChange={(event) => {
              onChange(event.currentTarget.value);
              announce("");
              setDismissed(false);
            }}
          />
          {offered && (
            <span
              aria-hidden
              className="pointer-events-none absolute start-3 top-1.5 flex items-center gap-near text-muted-foreground"
            >
              {offered} <Kbd>Tab</Kbd>
            </span>
          )}
        </div>
      </Field>
      <div className="mt-tight flex min-h-6 items-center justify-between gap-near">
        <p className="text-xs text-muted-foreground">{value.trim() === "" && t.paymentVoidReasonRequired}</p>
        {offered && (
          <Button variant="ghost" size="xs" onClick={() => accept(offered)}>
            <CornerDownLeft className="mirrored" />
            {t.reasonUseSuggestion}
          </Button>
        )}
      </div>
      <p id={hintId} hidden>
        {offered && fill(t.reasonSuggestionHintKeys, { text: offered })}
      </p>
      <p aria-live="polite" className="sr-only">
        {announcement}
      </p>
    </div>
  );
}
