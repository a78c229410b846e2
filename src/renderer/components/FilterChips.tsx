import Check from "lucide-react/icons/check";
import X from "lucide-react/icons/x";
import { type ReactNode, useRef } from "react";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { ToggleGroup, ToggleGroupItem, toggleVariants } from "#ui/components/ToggleGroup.tsx";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface FilterChipsProps {
  readonly label: string;
  readonly options: readonly { readonly value: string; readonly label: string }[];
  readonly value: readonly string[];
  readonly onChange: (chosen: string[]) => void;
}

/** A multiple-choice filter. */
export function FilterChips({ label, options, value, onChange }: FilterChipsProps) {
  const t = useStrings();
  const group = useRef<HTMLDivElement>(null);
  const isOn = value.length > 0;

  function clear() {
    onChange([]);
    // The button is about to disappear, so the focus moves to another one in the group.
    group.current?.querySelector("button")?.focus();
  }

  return (
    <ChipFrame isOn={isOn} caption={label} chosen={value.length}>
      <ToggleGroup
        ref={group}
        multiple
        aria-label={label}
        value={[...value]}
        onValueChange={onChange}
        spacing={1.5}
        className="flex-wrap"
      >
        {options.map((option) => (
          <ToggleGroupItem key={option.value} value={option.value} variant="outline" className={CHIP}>
            <OptionCheck />
            {option.label}
          </ToggleGroupItem>
        ))}
      </ToggleGroup>
      <Button
        variant="ghost"
        size="icon-sm"
        aria-label={fill(t.filterClearGroup, { label })}
        className={cn("-mx-tight w-6", !isOn && "invisible")}
        onClick={clear}
      >
        <X />
      </Button>
    </ChipFrame>
  );
}

interface FilterToggleProps {
  readonly group?: string | undefined;
  readonly label: ReactNode;
  readonly pressed: boolean;
  readonly onPressedChange: (pressed: boolean) => void;
}

/** A filter that is on or off. */
export function FilterToggle({ group, label, pressed, onPressedChange }: FilterToggleProps) {
  return (
    <ChipFrame isOn={pressed} caption={group}>
      <button
        type="button"
        aria-pressed={pressed}
        className={cn(toggleVariants({ variant: "outline" }), CHIP)}
        onClick={() => onPressedChange(!pressed)}
      >
        <OptionCheck />
        {label}
      </button>
    </ChipFrame>
  );
}

interface ChipFrameProps {
  readonly isOn: boolean;
  readonly caption: string | undefined;
  /** The number of chips that are on, where there are several. */
  readonly chosen?: number;
  readonly children: ReactNode;
}

/** Everything that a press adds has its room before: the next chip would move under the hand. */
function ChipFrame({ isOn, caption, chosen, children }: ChipFrameProps) {
  return (
    <div
      className={cn(
        "flex items-center gap-near rounded-card border border-dashed border-input px-near py-tight",
        isOn && "border-solid border-primary",
        // The border groups the chips with their caption, so it is hidden when there is none.
        !caption && "border-transparent px-0",
      )}
    >
      {caption && (
        <span
          data-widest={chosen === undefined ? caption : `${caption} · 0`}
          className={cn(
            "ps-tight text-xs text-muted-foreground",
            "after:invisible after:block after:h-0 after:overflow-hidden after:font-title after:content-[attr(data-widest)]",
            isOn && "font-title text-foreground",
          )}
        >
          {caption}
          {isOn && chosen !== undefined && (
            <>
              {" · "}
              <Latin>{formatNumber(chosen)}</Latin>
            </>
          )}
        </span>
      )}
      {children}
    </div>
  );
}

/** 38 px high, with a 44 px touch target. */
const CHIP = "group/chip h-9.5 rounded-full px-4.5 after:-inset-y-0.75 aria-pressed:font-text";

/** Shows that a chip is on without relying on colour. */
const OptionCheck = () => (
  <Check className="absolute start-0.75 hidden size-3 stroke-3 group-aria-pressed/chip:block" />
);
