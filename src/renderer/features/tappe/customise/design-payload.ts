import { listsFromState, paramsOf } from "#pattern/design/stored-state.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import { type GroupBinding, liveGroupBindings } from "#shared/business/tappe/sets.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import { completeState, defaultParams } from "#ui/builder/store/state.ts";
import type { SetChanges } from "#ui/db/tappe/set-writes.ts";

const FIELDS = [
  "name",
  "params",
  "linkMap",
  "locked",
  "unit",
  "includeOutlines",
  "exportOptions",
  "groupBindings",
  "paramBindings",
  "codeAliases",
] as const;

/** What an editor saves of a design. In one fixed order, so that equal designs have equal JSON. */
export type DesignPayload = Pick<TappeSet, (typeof FIELDS)[number]>;

/** What the builder and the links panel have made of a design. */
export interface EditedDesign {
  readonly state: SetState;
  readonly links: TillLinks;
}

export interface TillLinks {
  readonly groupBindings: readonly GroupBinding[];
  readonly paramBindings: TappeSet["paramBindings"];
  readonly codeAliases: NonNullable<TappeSet["codeAliases"]>;
}

export const payloadOfSet = (set: TappeSet): DesignPayload => normalise(set);

/** Filled in as the builder would do, so that the builder's defaults never count as an edit. */
export const openingState = (state: SetState): SetState => completeState(state, defaultParams());

/** Returns the design for an edited state. What is unchanged since the builder `opened` stays as the design has it. */
export function payloadOfEdit(set: TappeSet, opened: SetState, { state, links }: EditedDesign): DesignPayload {
  const lists = listsFromState(state);
  const own = paramsOf(set);
  const params = lists.params.flatMap(({ key, value }) => {
    const saved = value === opened.params[key] ? own[key] : value;
    return saved === undefined ? [] : [{ key, value: saved }];
  });
  // The builder fills in export options where a design has none.
  const exportOptions = isSame(exportOptionsOf(state), exportOptionsOf(opened))
    ? set.exportOptions
    : exportOptionsOf(state);
  return normalise({
    ...lists,
    ...links,
    name: set.name,
    groupBindings: [...links.groupBindings],
    params,
    unit: state.unit,
    includeOutlines: state.includeOutlines,
    ...(exportOptions && { exportOptions }),
  });
}

/** Returns the fields that differ, or `undefined` when none does. */
export function changesBetween(saved: DesignPayload, wanted: DesignPayload): SetChanges | undefined {
  const changed = FIELDS.filter((field) => !isSame(saved[field], wanted[field]));
  return changed.length > 0 ? Object.fromEntries(changed.map((field) => [field, wanted[field] ?? null])) : undefined;
}

function normalise(design: DesignPayload): DesignPayload {
  const exportOptions = exportOptionsOf(design);
  return {
    name: design.name,
    params: sorted(design.params, ({ key }) => key).map(({ key, value }) => ({ key, value })),
    linkMap: sorted(design.linkMap, ({ itemId }) => itemId).map(({ itemId, groupId }) => ({ itemId, groupId })),
    locked: sorted(design.locked, (id) => id),
    unit: design.unit,
    includeOutlines: design.includeOutlines,
    ...(exportOptions && { exportOptions }),
    groupBindings: sorted(liveGroupBindings(design).filter(isSendable), ({ groupId }) => groupId).map(
      ({ groupId, source, fieldId, tileId }) => ({
        groupId,
        source,
        ...(fieldId && { fieldId }),
        ...(tileId && { tileId }),
      }),
    ),
    paramBindings: sorted(design.paramBindings, ({ paramKey }) => paramKey).map(({ paramKey, fieldId }) => ({
      paramKey,
      fieldId,
    })),
    codeAliases: sorted(design.codeAliases ?? [], ({ code }) => code).map(({ code, tileId }) => ({ code, tileId })),
  };
}

/** The links panel holds a question binding before its question is chosen. */
const isSendable = ({ source, fieldId }: GroupBinding) => source !== "field" || Boolean(fieldId);

function exportOptionsOf({ exportOptions }: Pick<SetState, "exportOptions">): TappeSet["exportOptions"] {
  const { infoBlock = false, cropMarks = false, workspaceGuides = false } = exportOptions ?? {};
  return exportOptions && { infoBlock, cropMarks, workspaceGuides };
}

const sorted = <Item>(items: readonly Item[], keyOf: (item: Item) => string) =>
  items.toSorted((a, b) => (keyOf(a) < keyOf(b) ? -1 : 1));

const isSame = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b);
