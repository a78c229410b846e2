/*
 * Draws a line one pixel thick. Base UI turns `orientation` into `data-orientation`, which picks
 * the classes: full width when horizontal, stretched to the height of its flex row when vertical.
 */
import { Separator as KitSeparator } from "@base-ui/react/separator";
import { cn, type PartProps } from "#ui/components/cn.ts";

export function Separator({ className, orientation = "horizontal", ...props }: PartProps<typeof KitSeparator>) {
  return (
    <KitSeparator
      data-slot="separator"
      orientation={orientation}
      className={cn(
        "shrink-0 bg-border data-[orientation=horizontal]:h-px data-[orientation=horizontal]:w-full",
        "data-[orientation=vertical]:w-px data-[orientation=vertical]:self-stretch",
        className,
      )}
      {...props}
    />
  );
}
