import { migrateOverrides } from "#pattern/design/link-edits.ts";
import { cleanLinkMap } from "#pattern/design/link-groups.ts";
import { cleanLocks } from "#pattern/template/locks.ts";
import { completeParams, newSetParams, type ParamMap } from "#pattern/template/params.ts";
import { balochiSet } from "#pattern/template/templates.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import { TAPPE_UNITS, type TappeUnit } from "#shared/constants/patterns.ts";
import { isRecord, textOf } from "#shared/utils/unknown-values.ts";
import { type LocalStore, lsGet } from "#ui/builder/env/persistence.ts";
import { entriesOf, isNumber } from "#ui/builder/foreign.ts";

export const STATE_KEY = "tappe.state.v2";

export type ExportOptions = Required<NonNullable<SetState["exportOptions"]>>;

/** A complete `SetState`, which the store changes in place. */
export interface DesignState {
  templateId: string;
  params: Record<string, number>;
  groupAssignments: Record<string, string | null>;
  laneOverrides: Record<string, string | null>;
  linkMap: Record<string, string>;
  includeOutlines: boolean;
  unit: TappeUnit;
  exportOptions: ExportOptions;
  /** Absent when nothing is locked. */
  locked?: string[];
}

const DEFAULT_OPTIONS: ExportOptions = { infoBlock: true, cropMarks: true, workspaceGuides: true, orderNo: "" };

export const freshState = (): DesignState => ({
  templateId: balochiSet.id,
  params: { ...newSetParams() },
  groupAssignments: {},
  laneOverrides: {},
  linkMap: {},
  includeOutlines: false,
  unit: "mm",
  exportOptions: { ...DEFAULT_OPTIONS },
});

/** Unlike a new set's parameters, these leave the back out: a set saved before the back existed must not gain one. */
export const defaultParams = (): ParamMap => completeParams({});

/** Returns a copy of `given` with everything that it lacks filled in; missing parameters come from `baseParams`. */
export function completeState(given: Partial<SetState>, baseParams: ParamMap = newSetParams()): DesignState {
  const copy = JSON.parse(JSON.stringify(given)) as Partial<DesignState>;
  const params = { ...baseParams, ...copy.params };
  // Without a row spacing, a back's rows follow its columns (see `completeParams`). A default would move them.
  if (copy.params && copy.params.backButiGapY === undefined) delete params.backButiGapY;
  return normalized({
    ...freshState(),
    ...copy,
    params,
    exportOptions: { ...DEFAULT_OPTIONS, ...copy.exportOptions },
  });
}

/** Turns tiles of single items into groups and cleans the locks, in place. */
function normalized(state: DesignState): DesignState {
  migrateOverrides(state);
  putLocks(state, state.locked);
  return state;
}

export function putLocks(state: DesignState, locks: unknown): void {
  const cleaned = cleanLocks(locks);
  if (cleaned.length > 0) state.locked = cleaned;
  else delete state.locked;
}

export function loadState(local: LocalStore | undefined): DesignState {
  const stored = cleanState(lsGet(local, STATE_KEY));
  return stored ? completeState(stored) : freshState();
}

/** Reads a design from a file or from storage. Returns `undefined` for one of another template. */
export function cleanState(raw: unknown): SetState | undefined {
  if (!isRecord(raw) || raw.templateId !== balochiSet.id) return undefined;
  const tileIds = (value: unknown) =>
    Object.fromEntries(entriesOf(value).map(([key, id]) => [key, textOf(id) ?? null]));
  const locked = cleanLocks(raw.locked);
  const unit = TAPPE_UNITS.find((known) => known === raw.unit) ?? "mm";
  const options = raw.exportOptions;
  return {
    templateId: balochiSet.id,
    params: Object.fromEntries(entriesOf(raw.params).filter((entry): entry is [string, number] => isNumber(entry[1]))),
    groupAssignments: tileIds(raw.groupAssignments),
    laneOverrides: tileIds(raw.laneOverrides),
    includeOutlines: Boolean(raw.includeOutlines),
    ...(isRecord(raw.linkMap) && { linkMap: cleanLinkMap(raw.linkMap) }),
    ...(locked.length > 0 && { locked }),
    unit,
    ...(isRecord(options) && {
      exportOptions: {
        infoBlock: options.infoBlock !== false,
        cropMarks: options.cropMarks !== false,
        workspaceGuides: options.workspaceGuides !== false,
        orderNo: textOf(options.orderNo)?.slice(0, 24) ?? "",
      },
    }),
  };
}

/** False while the sheet follows its pieces. */
export const isFixedSheet = (params: ParamMap): boolean => Math.round(params.sheetMode ?? 0) === 1;
