/*
 * Styles Base UI's radio group and its items. The group keeps track of the choice and lays the
 * items out in a grid; an item is a ring that fills with colour once Base UI marks it
 * `data-checked`, with a dot inside as its indicator.
 */
import { Radio as KitRadio } from "@base-ui/react/radio";
import { RadioGroup as KitRadioGroup } from "@base-ui/react/radio-group";
import { WIDER_CLICK_TARGET } from "#ui/components/Checkbox.tsx";
import { cn, type PartProps } from "#ui/components/cn.ts";

export function RadioGroup({ className, ...props }: PartProps<typeof KitRadioGroup>) {
  return <KitRadioGroup data-slot="radio-group" className={cn("grid w-full gap-near", className)} {...props} />;
}

/**
 * `className` is taken out of the props and joined to the styles, because the later spread would
 * otherwise replace them all.
 */
export function RadioGroupItem({ className, ...props }: PartProps<typeof KitRadio.Root>) {
  return (
    <KitRadio.Root
      data-slot="radio-group-item"
      className={cn(
        WIDER_CLICK_TARGET,
        "inline-grid size-4 shrink-0 place-items-center rounded-full border-[1.5px] border-input bg-card",
        "data-checked:border-primary data-checked:bg-primary aria-invalid:border-destructive",
        "data-disabled:cursor-not-allowed data-disabled:opacity-48",
        className,
      )}
      {...props}
    >
      <KitRadio.Indicator data-slot="radio-group-indicator" className="size-2 rounded-full bg-primary-foreground" />
    </KitRadio.Root>
  );
}
