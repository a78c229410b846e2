import Undo2 from "lucide-react/icons/undo-2";
import type { ReactNode } from "react";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { ChipLine } from "#ui/components/ChipLine.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { Separator } from "#ui/components/Separator.tsx";
import { useStrings } from "#ui/strings/language.tsx";

interface FilterBarProps {
  /** The number of active filters. */
  readonly appliedCount: number;
  readonly onClear: () => void;
  /** What the list shows now, such as its number of rows. */
  readonly summary?: ReactNode;
  readonly children: ReactNode;
  /** Groups of chips, on a line of their own. */
  readonly chips?: ReactNode;
}

export function FilterBar({ appliedCount, onClear, summary, children, chips }: FilterBarProps) {
  const t = useStrings();
  return (
    <div
      data-slot="filter-bar"
      className="@container grid grid-cols-1 gap-1.5 rounded-card border bg-card px-field py-near"
    >
      <div className="flex flex-wrap items-start gap-near">
        {children}
        <div
          className={cn(
            "ms-auto flex min-h-control items-center justify-end gap-near",
            // Room for the rest, or the first chip that is pressed would move the filters above it.
            chips && (summary === undefined ? "@min-[55rem]:min-w-52" : "@min-[55rem]:min-w-78"),
          )}
        >
          <p aria-live="polite" className="text-xs text-muted-foreground empty:hidden">
            {summary}
          </p>
          {appliedCount > 0 && (
            <>
              <Badge variant="secondary">
                <Latin>{formatNumber(appliedCount)}</Latin> {appliedCount === 1 ? t.filterAppliedOne : t.filterApplied}
              </Badge>
              <Button variant="ghost" size="sm" onClick={onClear}>
                <Undo2 className="mirrored" />
                {t.filterClear}
              </Button>
            </>
          )}
        </div>
      </div>
      {chips && (
        <>
          <Separator />
          <ChipLine>{chips}</ChipLine>
        </>
      )}
    </div>
  );
}

/**
 * For a filtered list at the end of its page, which stays long enough to scroll: when a filter shortened it, the filters
 * would move down under the hand.
 */
export const ROOM_BELOW_FILTERS = "min-h-dvh";

interface FiguresProps {
  /** What the figures leave out. */
  readonly note?: ReactNode;
  readonly children: ReactNode;
}

/** The sums over a list, on one line. */
export const Figures = ({ note, children }: FiguresProps) => (
  <div className="flex flex-wrap items-baseline gap-x-5">
    <dl className="contents">{children}</dl>
    {note && <p className="text-xs text-muted-foreground">{note}</p>}
  </div>
);

interface FigureProps {
  readonly label: string;
  readonly value: ReactNode;
  readonly emphasis?: boolean;
}

export const Figure = ({ label, value, emphasis }: FigureProps) => (
  <div className="flex items-baseline gap-1.5 whitespace-nowrap">
    <dt className="text-xs text-muted-foreground first-letter:uppercase">{label}</dt>
    <dd className={cn("font-title", emphasis && "text-lg")}>
      {typeof value === "string" ? <Latin>{value}</Latin> : value}
    </dd>
  </div>
);
