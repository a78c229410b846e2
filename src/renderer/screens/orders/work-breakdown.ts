import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { BUSINESS_LINES, type BusinessLine } from "#shared/constants/business-lines.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";

export interface BreakdownGroup {
  readonly groupId: string;
  readonly groupLabel: string;
  /** The most pieces first. */
  readonly entries: readonly { readonly label: string; readonly garments: number; readonly pieces: number }[];
}

/** How many garments and pieces have each option. Options are told apart by the label that the garment stored. */
export function attributeBreakdown(garments: readonly OrderDetail[]): BreakdownGroup[] {
  const choices = garments.flatMap(({ appliedAttributes, quantity }) =>
    appliedAttributes.flatMap(({ groupId, groupLabel, fields }) =>
      fields
        .flatMap(({ selectedOptions = [] }) => selectedOptions)
        .map(({ label }) => ({ groupId, groupLabel, label, pieces: Math.max(0, Math.trunc(quantity)) })),
    ),
  );
  return [...groupBy(choices, ({ groupId }) => groupId)].map(([groupId, ofGroup]) => ({
    groupId,
    groupLabel: ofGroup[0]?.groupLabel ?? "",
    entries: [...groupBy(ofGroup, ({ label }) => label)]
      .map(([label, same]) => ({ label, garments: same.length, pieces: sumOf(same.map(({ pieces }) => pieces)) }))
      .sort((a, b) => b.pieces - a.pieces || a.label.localeCompare(b.label)),
  }));
}

type SummaryGroups = ReadonlyMap<
  string,
  { readonly label: string; readonly businessLine: BusinessLine; readonly ordinal: number }
>;

/** Keeps the groups that the brand marked for the list, under their current labels. */
export function breakdownByLine(breakdown: readonly BreakdownGroup[], summaryGroups: SummaryGroups) {
  const marked = breakdown
    .flatMap((group) => {
      const current = summaryGroups.get(group.groupId);
      return current
        ? { ...group, groupLabel: current.label, line: current.businessLine, ordinal: current.ordinal }
        : [];
    })
    .sort((a, b) => a.ordinal - b.ordinal || a.groupLabel.localeCompare(b.groupLabel));
  return keysOf(BUSINESS_LINES)
    .map((line) => ({ line, groups: marked.filter((group) => group.line === line) }))
    .filter(({ groups }) => groups.length > 0);
}
