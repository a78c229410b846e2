import { templates } from "#pattern/template/templates.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";

/* Documents keep lists of entries where a state has maps. Of two entries with one key the later counts. */

export const paramsOf = ({ params }: Pick<TappeSet, "params">): Record<string, number> =>
  Object.fromEntries(params.map(({ key, value }) => [key, value]));

export const linkMapOf = ({ linkMap }: Pick<TappeSet, "linkMap">): Record<string, string> =>
  Object.fromEntries(linkMap.map(({ itemId, groupId }) => [itemId, groupId]));

export const linkEntriesOf = ({ linkMap = {} }: Pick<SetState, "linkMap">): TappeSet["linkMap"] =>
  Object.entries(linkMap).map(([itemId, groupId]) => ({ itemId, groupId }));

/** Returns the set's state with no tile assigned. */
export const emptyStateOf = (set: TappeSet): SetState => ({
  templateId: set.templateId,
  params: paramsOf(set),
  groupAssignments: {},
  laneOverrides: {},
  linkMap: linkMapOf(set),
  includeOutlines: set.includeOutlines,
  unit: set.unit,
  ...(set.exportOptions && { exportOptions: { ...set.exportOptions } }),
  locked: [...set.locked],
});

/** Returns an edited state's lists as the set stores them. */
export function listsFromState(state: SetState): Pick<TappeSet, "params" | "linkMap" | "locked"> {
  const keys = templates.get(state.templateId)?.def.params.map(({ key }) => key) ?? Object.keys(state.params);
  return {
    params: keys.flatMap((key) => {
      const value = state.params[key];
      return value !== undefined && Number.isFinite(value) ? [{ key, value }] : [];
    }),
    linkMap: linkEntriesOf(state),
    locked: [...(state.locked ?? [])],
  };
}
