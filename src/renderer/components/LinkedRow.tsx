import type { ComponentProps, ReactNode } from "react";
import { cn } from "#ui/components/cn.ts";
import { TableCell, TableRow } from "#ui/components/Table.tsx";

/** Makes a link cover its `LinkedRow`. */
export const ROW_LINK = "scroll-my-12 font-title after:absolute after:inset-0";

interface LinkedRowProps extends ComponentProps<typeof TableRow> {
  /** The row is under an `OrderGroupHeader`, and gets a side border in its colour to show where the order ends. */
  readonly isGrouped?: boolean;
  /** Only holds the columns open: it is one of the `widestRows`, and not yet its turn. */
  readonly isAhead?: boolean;
}

/** A row that one link covers. Its buttons go in an `ActionsCell`, which lies above the link. */
export const LinkedRow = ({ isGrouped, isAhead, className, ...props }: LinkedRowProps) => (
  <TableRow
    className={cn(
      "relative focus-within:bg-selected",
      isGrouped && "*:first:border-s-12 *:first:border-s-muted",
      isAhead && "collapse",
      className,
    )}
    {...props}
  />
);

export const ActionsCell = ({ children }: { readonly children: ReactNode }) => (
  <TableCell className="w-0">
    <div className="flex items-center justify-end gap-tight *:scroll-my-12 @max-4xl:w-max @max-4xl:max-w-60 @max-4xl:flex-wrap">
      {children}
    </div>
  </TableCell>
);
