/*
 * Counts how many garments and pieces of the listed orders fall on each option, and shows the
 * result in a disclosure that is divided by business line. The garments of all rows are pooled and
 * counted by `attributeBreakdown`, `breakdownByLine` arranges the result with the help of the
 * summary groups, and `BreakdownSection` draws one group at a time.
 */
import { useMemo } from "react";
import { formatNumber } from "#shared/utils/numbers.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { Disclosure } from "#ui/components/Disclosure.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import type { OrderListRow } from "#ui/db/orders/order-list.ts";
import type { useOrdersListSummaryGroups } from "#ui/hooks/order-form.ts";
import { attributeBreakdown, breakdownByLine, type BreakdownGroup } from "#ui/screens/orders/work-breakdown.ts";
import { businessLineLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface WorkBreakdownProps {
  readonly rows: readonly OrderListRow[];
  /** Read by the list, because a line that appears later would push the rows down. */
  readonly summaryGroups: ReturnType<typeof useOrdersListSummaryGroups>;
}

export function WorkBreakdown({ rows, summaryGroups }: WorkBreakdownProps) {
  const t = useStrings();
  const sections = useMemo(
    () =>
      summaryGroups ? breakdownByLine(attributeBreakdown(rows.flatMap(({ garments }) => garments)), summaryGroups) : [],
    [rows, summaryGroups],
  );
  // Also the case while `summaryGroups` is not there yet, so no disclosure with a count of 0 is
  // drawn.
  if (sections.length === 0) return null;
  // The count is that of the groups, not of the garments: two lines with 3 and 2 groups give 5. A
  // line is named only where there is more than one.
  return (
    <Disclosure summary={t.garmentsBreakdown} count={sumOf(sections.map(({ groups }) => groups.length))}>
      <div className="grid gap-field">
        <p className="text-xs text-muted-foreground">{t.garmentsBreakdownHint}</p>
        {sections.map(({ line, groups }) => (
          <section key={line} className="grid gap-near">
            {sections.length > 1 && <h2 className="font-title">{businessLineLabel(line, t)}</h2>}
            {groups.map((group) => (
              <BreakdownSection key={group.groupId} group={group} />
            ))}
          </section>
        ))}
      </div>
    </Disclosure>
  );
}

/**
 * Pieces are added only where they differ: 2 garments of 4 pieces show both numbers, 3 garments of
 * 3 pieces only the first.
 */
function BreakdownSection({ group }: { readonly group: BreakdownGroup }) {
  const t = useStrings();
  return (
    <div className="grid gap-tight">
      <h3 className="text-xs font-label text-muted-foreground">{group.groupLabel}</h3>
      <ul className="flex flex-wrap gap-near">
        {group.entries.map(({ label, garments, pieces }) => (
          <li key={label} className="rounded-chip bg-muted px-near py-tight">
            <bdi className="me-near font-label">{label}</bdi>
            <Latin>{formatNumber(garments)}</Latin> {garments === 1 ? t.designGarmentWord : t.garmentsSummaryGarments}
            {pieces !== garments && (
              <>
                {" · "}
                <Latin>{formatNumber(pieces)}</Latin> {t.garmentsSummaryPieces}
              </>
            )}
          </li>
        ))}
      </ul>
    </div>
  );
}
