import type { ComponentProps } from "react";
import { cn } from "#ui/components/cn.ts";

export function Label({ className, ...props }: ComponentProps<"label">) {
  return (
    // oxlint-disable-next-line jsx-a11y/label-has-associated-control -- the caller binds it with `htmlFor` or wraps its control
    <label
      data-slot="label"
      className={cn(
        "flex items-center gap-near text-sm leading-snug font-label select-none",
        // Dimmed when its field, or the control just before it, is disabled.
        "in-data-[disabled=true]:pointer-events-none in-data-[disabled=true]:opacity-48",
        "[:disabled+&]:pointer-events-none [:disabled+&]:opacity-48",
        "[[data-disabled]+&]:pointer-events-none [[data-disabled]+&]:opacity-48",
        className,
      )}
      {...props}
    />
  );
}
