/*
 * Draws Base UI's checkbox as a small square with a tick. Base UI keeps the state and exposes it
 * as data attributes, from which the classes take the colours.
 */
import { Checkbox as KitCheckbox } from "@base-ui/react/checkbox";
import Check from "lucide-react/icons/check";
import { cn, type PartProps } from "#ui/components/cn.ts";

/** Extends a small control's click target beyond its visible edge. */
export const WIDER_CLICK_TARGET = "relative after:absolute after:-inset-x-3 after:-inset-y-2";

/**
 * The wider click target is an `::after` of the root itself, so a click beside the square still
 * toggles it. It takes no space in the layout, so it can overlap close neighbours.
 */
export function Checkbox({ className, ...props }: PartProps<typeof KitCheckbox.Root>) {
  return (
    <KitCheckbox.Root
      data-slot="checkbox"
      className={cn(
        WIDER_CLICK_TARGET,
        "inline-grid size-4 shrink-0 place-items-center rounded-chip border-[1.5px] border-input bg-card",
        "data-checked:border-primary data-checked:bg-primary data-checked:text-primary-foreground",
        "aria-invalid:border-destructive data-disabled:cursor-not-allowed data-disabled:opacity-48",
        className,
      )}
      {...props}
    >
      <KitCheckbox.Indicator data-slot="checkbox-indicator" className="grid place-items-center">
        <Check className="size-3 stroke-[3.5]" />
      </KitCheckbox.Indicator>
    </KitCheckbox.Root>
  );
}
