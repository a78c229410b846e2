import Undo2 from "lucide-react/icons/undo-2";
import type { ReactNode } from "react";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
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
  /** Groups of chips, in a row of their own. */
  readonly chips?: ReactNode;
}

export function FilterBar({ appliedCount, onClear, summary, children, chips }: FilterBarProps) {
  const t = useStrings();
  return (
    <div data-slot="filter-bar" className="flex flex-col gap-field rounded-card border bg-card p-field">
      <div className="flex flex-wrap items-start gap-field">
        {children}
        <div className="ms-auto flex min-h-control items-center gap-near">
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
          <div className="flex flex-wrap items-start gap-field">{chips}</div>
        </>
      )}
    </div>
  );
}

/** A label over a figure, within a description list. */
export function Figure({ label, value }: { readonly label: string; readonly value: ReactNode }) {
  return (
    <div>
      <dt className="truncate text-xs text-muted-foreground">{label}</dt>
      <dd className="text-lg font-title">
        <Latin>{value}</Latin>
      </dd>
    </div>
  );
}
