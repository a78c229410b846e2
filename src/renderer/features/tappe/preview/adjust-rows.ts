import type { Question } from "#pattern/design/answers.ts";
import type { ParamInfo } from "#pattern/design/descriptions.ts";
import type { ReadyResolution } from "#pattern/design/resolve.ts";
import { numberEntry } from "#shared/collections/order-draft/draft-edits.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { TappeAdjust } from "#ui/features/tappe/preview/order-design.ts";

/** A size of the design that one of the garment's answers sets. */
export interface AdjustRow {
  readonly info: ParamInfo;
  readonly question: Question;
  /** The answer, which has no `numberValue` while the design's own size applies. */
  readonly entry: GarmentEntry;
  /** What the sheet is drawn with. */
  readonly effective: number;
}

export function buildRows(
  { set, state }: Pick<ReadyResolution, "set" | "state">,
  { fields, entries }: Pick<TappeAdjust, "fields" | "entries">,
  params: readonly ParamInfo[],
): AdjustRow[] {
  const rows = new Map<string, AdjustRow>();
  for (const { paramKey, fieldId } of set.paramBindings) {
    const info = params.find(({ key }) => key === paramKey);
    const question = fields.find(({ id, inputType, active }) => id === fieldId && inputType === "NUMBER" && active);
    if (!info || !question || rows.has(paramKey)) continue;
    const entry = entries.find((answer) => answer.fieldId === fieldId) ?? { fieldId };
    rows.set(paramKey, { info, question, entry, effective: state.params[paramKey] ?? info.default });
  }
  return [...rows.values()];
}

/**
 * Returns the answer for a size, within its range and to two decimals. Without a size the design's own applies again,
 * unless what was typed is `unread`.
 */
export function entryWithSize({ info, question }: AdjustRow, size: number | undefined, unread?: string): GarmentEntry {
  if (unread || size === undefined) return { fieldId: question.id, textValue: unread };
  return numberEntry(question, Math.round(Math.max(info.min, Math.min(info.max, size)) * 100) / 100);
}
