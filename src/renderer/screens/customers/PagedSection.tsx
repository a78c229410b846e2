/*
 * Shows rows that are already in memory a page at a time, and asks its owner for more before they
 * run out. The owner holds the rows and describes them through `columns` and `idOf`; the section
 * itself remembers only how many to show. Each press of the button raises that number, and the
 * counts follow from it.
 */
import { type ReactNode, useState } from "react";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { PageTable, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/components/Table.tsx";
import { useStrings } from "#ui/strings/language.tsx";

const ROWS_PER_PAGE = 14;

/**
 * `heading` is also the React key of the header and body cells, so no two columns of a table may
 * share one.
 */
export interface Column<Item> {
  readonly heading: string;
  readonly className?: string;
  readonly cell: (row: Item) => ReactNode;
}

interface PagedSectionProps<Item> {
  readonly title: string;
  readonly hint?: string;
  readonly empty: string;
  readonly emptyIcon?: ReactNode;
  /** `undefined` while they are read. */
  readonly rows: readonly Item[] | undefined;
  /** There are more rows than were read. `onReadMore` asks for them before the last one is reached. */
  readonly hasMore?: boolean | undefined;
  readonly onReadMore?: () => void;
  /**
   * Must be unique among the rows and stay the same between renders, as it keys the table rows.
   */
  readonly idOf: (row: Item) => string;
  readonly columns: readonly Column<Item>[];
}

/** A counted table that shows a page more at each press. A new `key` starts it at one page again. */
export function PagedSection<Item>({
  title,
  hint,
  empty,
  emptyIcon,
  rows,
  hasMore = false,
  onReadMore,
  idOf,
  columns,
}: PagedSectionProps<Item>) {
  const t = useStrings();
  const [shown, setShown] = useState(ROWS_PER_PAGE);
  // Rows read but not yet shown. It goes below zero for a short list, such as 5 - 14 = -9, or
  // while `rows` is `undefined`; the button needs a value above zero.
  const left = (rows?.length ?? 0) - shown;
  // Marks both counts as a lower bound: 30 rows with more to come read "30+" and, on the first
  // page, "16+" left.
  const atLeast = hasMore ? "+" : "";

  // `left` is the count from before the press. With 50 rows read, the first press sees 36, which
  // is over 28, and asks for nothing; the second sees 22 and asks for more. After that press 8
  // rows are still hidden, so the button remains while the next ones are read.
  function showMore() {
    setShown(shown + ROWS_PER_PAGE);
    if (hasMore && left <= 2 * ROWS_PER_PAGE) onReadMore?.();
  }

  return (
    <section aria-label={title} className="grid grid-cols-1 gap-field">
      <div className="flex flex-wrap items-center gap-near">
        <h2 className="text-lg font-title">{title}</h2>
        {rows && (
          <Badge variant="secondary">
            <Latin>{formatNumber(rows.length) + atLeast}</Latin>
          </Badge>
        )}
        {hint && <p className="text-xs text-muted-foreground">{hint}</p>}
      </div>
      {!rows && <p className="late text-muted-foreground">{t.loading}</p>}
      {rows?.length === 0 && (
        <p className="flex items-center gap-near rounded-card border border-dashed p-field text-muted-foreground">
          {emptyIcon}
          {empty}
        </p>
      )}
      {rows && rows.length > 0 && (
        <div className="overflow-clip rounded-card border bg-card">
          <PageTable>
            <TableHeader>
              <TableRow>
                {columns.map(({ heading, className }) => (
                  <TableHead key={heading} className={className}>
                    {heading}
                  </TableHead>
                ))}
              </TableRow>
            </TableHeader>
            <TableBody>
              {rows.slice(0, shown).map((row) => (
                <TableRow key={idOf(row)}>
                  {columns.map(({ heading, className, cell }) => (
                    <TableCell key={heading} className={className}>
                      {cell(row)}
                    </TableCell>
                  ))}
                </TableRow>
              ))}
            </TableBody>
          </PageTable>
        </div>
      )}
      {left > 0 && (
        <div className="flex items-center gap-near">
          <Button variant="outline" size="sm" onClick={showMore}>
            {t.customerShowMore}
          </Button>
          <Latin className="text-muted-foreground">{formatNumber(left) + atLeast}</Latin>
        </div>
      )}
    </section>
  );
}
