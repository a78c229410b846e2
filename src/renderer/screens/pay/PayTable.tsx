import { type ReactNode, useState } from "react";
import { Button } from "#ui/components/Button.tsx";
import { PageTable, TableBody, TableHeader, TableRow } from "#ui/components/Table.tsx";
import { useStrings } from "#ui/strings/language.tsx";

const ROWS_PER_PAGE = 14;

/** Give the component a `key` to start again at the first page. `showMore` is absent once all rows are shown. */
export function usePages<Row>(rows: readonly Row[]) {
  const [count, setCount] = useState(ROWS_PER_PAGE);
  return {
    shown: rows.slice(0, count),
    showMore: rows.length > count ? () => setCount(count + ROWS_PER_PAGE) : undefined,
  };
}

interface PayTableProps {
  readonly heads: ReactNode;
  readonly onShowMore?: (() => void) | undefined;
  readonly children: ReactNode;
}

export function PayTable({ heads, onShowMore, children }: PayTableProps) {
  const t = useStrings();
  return (
    <div className="flex flex-col gap-field">
      <PageTable>
        <TableHeader>
          <TableRow>{heads}</TableRow>
        </TableHeader>
        <TableBody>{children}</TableBody>
      </PageTable>
      {onShowMore && (
        <Button variant="outline" className="self-center" onClick={onShowMore}>
          {t.customerShowMore}
        </Button>
      )}
    </div>
  );
}
