import type { ReactNode } from "react";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";

interface RowProps {
  readonly label: ReactNode;
  readonly value: ReactNode;
  /** For a bare number. `MoneyText` sets its own direction. */
  readonly numeric?: boolean;
  readonly strong?: boolean;
  readonly tone?: "warning";
  readonly className?: string;
}

/**
 * Lines of figures. The figures share one column and are right-aligned in every language, so that their digits line up.
 */
export const Rows = ({ className, children }: { readonly className?: string; readonly children: ReactNode }) => (
  <dl className={cn("grid grid-cols-[1fr_auto] gap-x-group gap-y-1.5", className)}>{children}</dl>
);

/** One line of `Rows`. */
export const Row = ({ label, value, numeric = false, strong = false, tone, className }: RowProps) => (
  <div className={cn("col-span-2 grid grid-cols-subgrid items-baseline", strong && "font-title", className)}>
    <dt className={cn(!strong && "text-muted-foreground")}>{label}</dt>
    <dd className={cn("min-w-0 text-right", strong && "text-lg", tone === "warning" && "text-warning")}>
      {numeric ? <Latin>{value}</Latin> : value}
    </dd>
  </div>
);
