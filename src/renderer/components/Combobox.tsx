import { Combobox as KitCombobox } from "@base-ui/react/combobox";
import Check from "lucide-react/icons/check";
import ChevronDown from "lucide-react/icons/chevron-down";
import X from "lucide-react/icons/x";
import type { ReactNode } from "react";
import { cn, type PartProps } from "#ui/components/cn.ts";
import { FLOATING_ITEM, FLOATING_LIST_SIZE, FLOATING_SURFACE, type Placement } from "#ui/components/floating.ts";
import { InputGroup, InputGroupAddon, InputGroupButton, InputGroupInput } from "#ui/components/InputGroup.tsx";
import { useStrings } from "#ui/strings/language.tsx";

export const Combobox = KitCombobox.Root;

interface ComboboxInputProps extends PartProps<typeof KitCombobox.Input> {
  readonly showTrigger?: boolean;
  readonly showClear?: boolean;
  readonly children?: ReactNode;
}

export function ComboboxInput({
  className,
  children,
  disabled = false,
  showTrigger = true,
  showClear = false,
  ...props
}: ComboboxInputProps) {
  return (
    <KitCombobox.InputGroup render={<InputGroup className={cn("w-auto", className)} />}>
      <KitCombobox.Input render={<InputGroupInput disabled={disabled} />} {...props} />
      {(showTrigger || showClear) && (
        <InputGroupAddon align="inline-end">
          {showTrigger && (
            <InputGroupButton
              size="icon-xs"
              data-slot="input-group-button"
              disabled={disabled}
              render={<ComboboxTrigger />}
              className="in-[:has(>[data-slot=combobox-clear])]:hidden active:bg-transparent data-popup-open:bg-transparent"
            />
          )}
          {showClear && <ComboboxClear disabled={disabled} />}
        </InputGroupAddon>
      )}
      {children}
    </KitCombobox.InputGroup>
  );
}

function ComboboxTrigger({ className, children, ...props }: PartProps<typeof KitCombobox.Trigger>) {
  return (
    <KitCombobox.Trigger data-slot="combobox-trigger" className={className} {...props}>
      {children}
      <ChevronDown className="pointer-events-none size-4 text-muted-foreground" />
    </KitCombobox.Trigger>
  );
}

function ComboboxClear(props: PartProps<typeof KitCombobox.Clear>) {
  const t = useStrings();
  return (
    <KitCombobox.Clear
      data-slot="combobox-clear"
      aria-label={t.filterClear}
      render={<InputGroupButton variant="ghost" size="icon-xs" className="data-popup-open:bg-transparent" />}
      {...props}
    >
      <X className="pointer-events-none" />
    </KitCombobox.Clear>
  );
}

export function ComboboxContent({
  className,
  side = "bottom",
  sideOffset = 4,
  align = "start",
  alignOffset = 0,
  ...props
}: PartProps<typeof KitCombobox.Popup> & Placement) {
  return (
    <KitCombobox.Portal>
      <KitCombobox.Positioner className="z-50" {...{ side, sideOffset, align, alignOffset }}>
        <KitCombobox.Popup
          data-slot="combobox-content"
          className={cn(FLOATING_SURFACE, FLOATING_LIST_SIZE, "p-1.5 data-empty:hidden", className)}
          {...props}
        />
      </KitCombobox.Positioner>
    </KitCombobox.Portal>
  );
}

export function ComboboxList({ className, ...props }: PartProps<typeof KitCombobox.List>) {
  return (
    <KitCombobox.List
      data-slot="combobox-list"
      className={cn(
        "max-h-[min(15.75rem,calc(var(--available-height,100dvh)-2.25rem))] overflow-y-auto overscroll-contain outline-none",
        "scroll-py-tight [scrollbar-width:none] data-empty:p-0",
        className,
      )}
      {...props}
    />
  );
}

export function ComboboxItem({ className, children, ...props }: PartProps<typeof KitCombobox.Item>) {
  return (
    <KitCombobox.Item
      data-slot="combobox-item"
      className={cn(FLOATING_ITEM, "data-selected:font-title in-data-[slot=combobox-content]:ps-8", className)}
      {...props}
    >
      {children}
      <KitCombobox.ItemIndicator className="absolute start-2.5 text-primary">
        <Check />
      </KitCombobox.ItemIndicator>
    </KitCombobox.Item>
  );
}
