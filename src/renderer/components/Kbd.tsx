import type { ComponentProps } from "react";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";

/** A keyboard key, always in Latin letters and left to right. Solid buttons and tooltips recolour it. */
export function Kbd({ className, children, ...props }: ComponentProps<"kbd">) {
  return (
    <kbd
      data-slot="kbd"
      className={cn(
        "pointer-events-none inline-flex h-5 shrink-0 items-center rounded-chip bg-muted px-1.5 font-sans text-2xs font-label text-muted-foreground select-none",
        className,
      )}
      {...props}
    >
      <Latin>{children}</Latin>
    </kbd>
  );
}
