import { describeLinkGroups, type LinkGroupInfo } from "#pattern/design/descriptions.ts";
import { bindingsFromState } from "#pattern/design/editing.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import type { GroupBinding } from "#shared/business/tappe/sets.ts";

/*
 * The bindings of a set while it is open in an editor. A group bound to a question shows a tile that is not part of the
 * set: one customer's answer, or a sample. Unlinking or linking copies that tile into a new group, which must stay
 * bound to the question. The group becomes fixed only when the user puts a tile on it.
 */

type Group = Pick<LinkGroupInfo, "id" | "itemIds">;

/** A tile that a group shows only because of a question. */
interface Answer {
  readonly fieldId: string;
  readonly tileId: string | null;
}

export interface EditedSet {
  readonly state: SetState;
  readonly groups: readonly Group[];
  readonly groupBindings: readonly GroupBinding[];
  /** Groups that are bound to a question only while they show its tile. Dissolved ones are kept for undo. */
  readonly answers: ReadonlyMap<string, Answer>;
}

export const startEditing = (state: SetState, groupBindings: readonly GroupBinding[]): EditedSet => ({
  state,
  groups: describeLinkGroups(state, "en"),
  groupBindings,
  answers: new Map(),
});

/** Call it with a copy of the builder's state after every change. */
export function followBuilder(before: EditedSet, state: SetState, activeTileIds: ReadonlySet<string>): EditedSet {
  const groups = describeLinkGroups(state, "en");
  const answers = new Map(before.answers);
  let bindings = before.groupBindings;

  for (const { id } of before.groups) {
    const answer = groups.some((group) => group.id === id) ? undefined : answerShown(before, id);
    const isGone = answer && !Object.hasOwn(state.groupAssignments, id);
    if (isGone) answers.set(id, answer);
  }
  for (const group of groups) {
    const tileId = tileOf(state, group.id);
    const brought = inheritedAnswer(before, group, tileId);
    if (brought) answers.set(group.id, brought);
    const answer = answers.get(group.id);
    if (answer?.tileId === tileId) {
      bindings = withBinding(bindings, group.id, { groupId: group.id, source: "field", fieldId: answer.fieldId });
    } else if (answer && answerShown(before, group.id)) {
      bindings = withBinding(bindings, group.id, null);
    }
  }
  // Tiles arrive, are retired and come back while a set is open, and that must not empty a group that nobody touched.
  const edited = groups.filter(({ id }) => {
    const isFixed = bindings.some(({ groupId, source }) => groupId === id && source === "fixed");
    return !isFixed || tileOf(before.state, id) !== tileOf(state, id);
  });
  return { state, groups, answers, groupBindings: bindingsFromState(state, bindings, edited, activeTileIds) };
}

/** For a binding that somebody chose; `null` removes it. Give the group its new tile in the builder afterwards. */
export function rebindGroup(before: EditedSet, groupId: string, binding: GroupBinding | null): EditedSet {
  const answers = new Map(before.answers);
  const shown = answerShown(before, groupId);
  // Undo in the builder can bring the question's tile back.
  if (shown?.tileId && binding?.source !== "field" && binding?.tileId !== shown.tileId) answers.set(groupId, shown);
  else answers.delete(groupId);
  return { ...before, answers, groupBindings: withBinding(before.groupBindings, groupId, binding) };
}

/** Returns the answer that the group inherited from items that came from a group bound to a question. */
function inheritedAnswer(before: EditedSet, group: Group, tileId: string | null): Answer | undefined {
  const existed = before.groups.some(({ id }) => id === group.id);
  if (answerShown(before, group.id) || (existed && tileOf(before.state, group.id) === tileId)) return undefined;
  const own = before.groupBindings.find(({ groupId }) => groupId === group.id);
  if (own?.source === "fixed" && own.tileId === tileId) return undefined;
  return before.groups
    .filter(({ id, itemIds }) => id !== group.id && itemIds.some((itemId) => group.itemIds.includes(itemId)))
    .map(({ id }) => answerShown(before, id))
    .find((answer) => answer?.tileId === tileId);
}

function answerShown({ groupBindings, state }: EditedSet, groupId: string): Answer | undefined {
  const { source, fieldId } = groupBindings.find((binding) => binding.groupId === groupId) ?? {};
  return source === "field" && fieldId ? { fieldId, tileId: tileOf(state, groupId) } : undefined;
}

const tileOf = (state: SetState, groupId: string) => state.groupAssignments[groupId] ?? null;

const withBinding = (bindings: readonly GroupBinding[], groupId: string, binding: GroupBinding | null) => [
  ...bindings.filter((other) => other.groupId !== groupId),
  ...(binding ? [binding] : []),
];
