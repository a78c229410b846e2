import { type ReactNode, useId } from "react";
import { Checkbox } from "#ui/components/Checkbox.tsx";
import { cn } from "#ui/components/cn.ts";
import { RadioGroupItem } from "#ui/components/RadioGroup.tsx";

interface ChoiceProps {
  /** A radio belongs in a `RadioGroup`, which holds the value; `checked` then only styles the card. */
  readonly kind: "radio" | "checkbox";
  readonly checked: boolean;
  /** Called by checkboxes only. */
  readonly onChange?: ((checked: boolean) => void) | undefined;
  readonly disabled?: boolean | undefined;
  readonly label: string;
  readonly detail?: ReactNode;
  readonly value?: string | undefined;
  /** Shown under the label while the option is chosen. */
  readonly children?: ReactNode;
}

export function Choice({
  kind,
  checked,
  onChange,
  disabled = false,
  label,
  detail,
  value = label,
  children,
}: ChoiceProps) {
  const id = useId();
  return (
    <div
      className={cn(
        "flex min-w-0 flex-col rounded-control border border-input bg-card transition-colors duration-(--motion-press)",
        "has-focus-visible:outline-(length:--ring-width) has-focus-visible:outline-offset-(--ring-gap) has-focus-visible:outline-ring has-focus-visible:outline-solid",
        disabled && "opacity-48",
        checked ? "border-primary bg-selected inset-ring inset-ring-primary" : !disabled && "hover:bg-accent",
      )}
    >
      <label
        htmlFor={id}
        className={cn("flex min-h-13 flex-1 items-start gap-2.5 px-field py-near", disabled && "cursor-not-allowed")}
      >
        {kind === "radio" ? (
          <RadioGroupItem id={id} value={value} disabled={disabled} className={MARK} />
        ) : (
          <Checkbox
            id={id}
            checked={checked}
            disabled={disabled}
            onCheckedChange={(next) => onChange?.(next)}
            className={MARK}
          />
        )}
        <span className="min-w-0 flex-1">
          <span className={cn("block text-sm font-label wrap-anywhere", checked && "font-title")}>{label}</span>
          {detail !== undefined && (
            // The direction is set on the inner span. On the block, "start" would mean left in every language.
            <span className="block text-xs text-muted-foreground">
              <span dir="auto">{detail}</span>
            </span>
          )}
        </span>
      </label>
      {checked && children !== undefined && (
        <div data-slot="choice-details" className="mx-px border-t px-field py-near">
          {children}
        </div>
      )}
    </div>
  );
}

/** Aligned with the label's first line. It has no outline because the whole card shows the focus. */
const MARK = "mt-[0.21875rem] outline-none";
