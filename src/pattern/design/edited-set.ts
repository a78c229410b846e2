import { describeLinkGroups } from "#pattern/design/descriptions.ts";
import { bindingsFromState } from "#pattern/design/editing.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import { type GroupBinding, isCustomGroup } from "#shared/business/tappe/sets.ts";

/*
 * The bindings of a set while it is open in an editor. A group bound to a question shows a tile that is not part of the
 * set: one customer's answer, or a sample. Unlinking or linking copies that tile into a new group, which must stay
 * bound to the question. The group becomes fixed only when the user puts a tile on it.
 */

/** `isInherited`: bound to the question only because its items came from a group that is. */
type EditedBinding = GroupBinding & { readonly isInherited?: true };

export interface EditedSet {
  readonly state: SetState;
  readonly groupBindings: readonly EditedBinding[];
  /** The builder's undo step. */
  readonly step: number;
  /** The bindings at each earlier step, because undo in the builder brings back only the tiles and links. */
  readonly history: ReadonlyMap<number, readonly EditedBinding[]>;
}

/** For a new builder, which can undo nothing yet. */
export const startEditing = (state: SetState, groupBindings: readonly EditedBinding[]): EditedSet => ({
  state,
  groupBindings,
  step: 0,
  history: new Map(),
});

/**
 * Call it after every change in the builder, with a copy of its state and its undo step. Where the canvas shows one garment,
 * a strip put on a question's lane is an answer: the lane `keepsQuestions`, however it is linked.
 */
export function followBuilder(
  before: EditedSet,
  { state, step }: Pick<EditedSet, "state" | "step">,
  activeTileIds: ReadonlySet<string>,
  { keepsQuestions = false } = {},
): EditedSet {
  const isOtherStep = step !== before.step;
  const history = isOtherStep ? new Map([...before.history, [before.step, before.groupBindings]]) : before.history;
  // Only undo and redo come back to a step.
  const earlier = isOtherStep ? history.get(step) : undefined;
  if (earlier) return { state, step, history, groupBindings: earlier };
  // The other groups keep their bindings: tiles arrive and are retired while a set is open.
  const changedIds = changedGroups(before.state, state);
  if (changedIds.length === 0) return { ...before, state, step, history };

  const inherited = inheritedBindings(before, state, changedIds, keepsQuestions);
  const kept = before.groupBindings.filter(
    ({ groupId, source, fieldId, isInherited }) =>
      !inherited.some((binding) => binding.groupId === groupId) &&
      // A tile put there replaces an inherited question, and one that is not chosen yet.
      !(changedIds.includes(groupId) && source === "field" && (isInherited || !fieldId)),
  );
  const retiled = changedIds.filter((id) => isInUse(state, id) && !inherited.some((binding) => binding.groupId === id));
  const groups = retiled.map((id) => ({ id }));
  const groupBindings = bindingsFromState(state, [...kept, ...inherited], groups, activeTileIds);
  return { state, step, history, groupBindings };
}

/** For a binding that somebody chose; `null` removes it. Give the group its new tile in the builder first. */
export const rebindGroup = (before: EditedSet, groupId: string, binding: GroupBinding | null): EditedSet => ({
  ...before,
  groupBindings: rebound(before.groupBindings, groupId, binding),
});

/** For a binding that was changed elsewhere. No undo takes it back. */
export const followBinding = (before: EditedSet, groupId: string, binding: GroupBinding | null): EditedSet => ({
  ...rebindGroup(before, groupId, binding),
  history: new Map(Array.from(before.history, ([step, earlier]) => [step, rebound(earlier, groupId, binding)])),
});

const rebound = (bindings: readonly EditedBinding[], groupId: string, binding: GroupBinding | null) => [
  ...bindings.filter((other) => other.groupId !== groupId),
  ...(binding ? [binding] : []),
];

/** Returns the bindings of groups that still show the tile of the group that their items came from. */
function inheritedBindings(
  before: EditedSet,
  state: SetState,
  changedIds: readonly string[],
  keepsQuestions: boolean,
): EditedBinding[] {
  const groupsBefore = describeLinkGroups(before.state, "en");
  return describeLinkGroups(state, "en").flatMap(({ id, itemIds }): EditedBinding[] => {
    const own = bindingOf(before, id);
    if (!changedIds.includes(id) || (own?.source === "field" && own.fieldId && !own.isInherited)) return [];
    const sources = groupsBefore.filter(
      (group) => group.id !== id && group.itemIds.some((itemId) => itemIds.includes(itemId)),
    );
    const alike = sources.filter((group) => tileOf(before.state, group.id) === tileOf(state, id));
    const origins = (keepsQuestions && alike.length === 0 ? sources : alike).flatMap(
      (group) => bindingOf(before, group.id) ?? [],
    );
    const asked = origins.find(({ source, fieldId }) => source === "field" && fieldId);
    if (asked) return [{ ...asked, groupId: id, ...(!keepsQuestions && { isInherited: true }) }];
    if (alike.length === 0) return [];
    const fixed = origins.find(({ source }) => source === "fixed");
    return fixed ? [{ ...fixed, groupId: id }] : [];
  });
}

/** Returns the groups whose tile changed, and those that appeared or went. */
function changedGroups(before: SetState, state: SetState): string[] {
  const ids = new Set([before, state].flatMap((side) => [...Object.keys(side.groupAssignments), ...linkedIds(side)]));
  return [...ids].filter(
    (id) => before.groupAssignments[id] !== state.groupAssignments[id] || isInUse(before, id) !== isInUse(state, id),
  );
}

const linkedIds = ({ linkMap = {} }: SetState) => Object.values(linkMap);

const isInUse = (state: SetState, groupId: string) => !isCustomGroup(groupId) || linkedIds(state).includes(groupId);

const tileOf = (state: SetState, groupId: string) => state.groupAssignments[groupId] ?? null;

const bindingOf = ({ groupBindings }: EditedSet, id: string) => groupBindings.find(({ groupId }) => groupId === id);
