import type { ComponentProps } from "react";
import { cn } from "#ui/components/cn.ts";

/** A placeholder for a line that is loading. */
export function Skeleton({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="skeleton"
      aria-hidden
      className={cn("h-3 animate-pulse rounded-full bg-muted", className)}
      {...props}
    />
  );
}
