import { type EditedSet, followBuilder, rebindGroup, startEditing } from "#pattern/design/edited-set.ts";
import { type EditedGarment, isSizeAnswered, questionFixing, splitEdit } from "#pattern/design/garment-edit.ts";
import { emptyStateOf, linkEntriesOf, paramsOf } from "#pattern/design/stored-state.ts";
import { t } from "#pattern/strings/lookup.ts";
import { wajabOf } from "#pattern/template/sizing.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import { liveGroupBindings } from "#shared/business/tappe/sets.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import type { DesignState } from "#ui/builder/store/state.ts";
import type { Store } from "#ui/builder/store/store.ts";
import {
  activeIdsOf,
  type DesignEditor,
  observable,
  restarted,
  type SizesAndCodes,
} from "#ui/features/tappe/customise/design-editor.ts";
import { openingState, payloadOfEdit } from "#ui/features/tappe/customise/design-payload.ts";

interface GarmentSources extends Pick<EditedGarment, "fields" | "options" | "country" | "entries"> {
  readonly set: TappeSet;
  readonly opened: SetState;
  readonly tiles: readonly TappeTile[];
  readonly nameOf: (questionId: string) => string;
  /** Replaces the garment's answer to one question. */
  readonly onEntry: (entry: GarmentEntry) => void;
}

/** Everything that one undo step stands for. */
interface Step {
  readonly edited: EditedSet;
  readonly others: SizesAndCodes;
  readonly set: TappeSet;
  readonly entries: readonly GarmentEntry[];
}

type Relink = (edited: EditedSet) => EditedSet;

/**
 * For a shared design on a canvas that shows one garment. After every finished edit the canvas is drawn from the design and
 * the garment's answers, exactly as the order will be, so it never shows what is not kept.
 */
export function createGarmentEditor({ opened, nameOf, onEntry, ...sources }: GarmentSources): DesignEditor {
  const { fields, options, country } = sources;
  const edited = observable(startEditing(opened, liveGroupBindings(sources.set)), sources.set);
  const ownState = openingState(emptyStateOf(sources.set));
  const paramsIn = (design: TappeSet) => ({ ...ownState.params, ...paramsOf(design) });
  let { set, entries, tiles } = sources;
  /** The canvas after the last finished edit. `edited` also follows a running drag. */
  let shown = opened;
  let store: Store | undefined;
  /** What an edit comes to, until the builder has recorded it. */
  let settled: Step | undefined;
  /** Each step as it was left. The canvas alone does not tell which of its sizes and strips were answers. */
  const history = new Map<number, Step>();
  let requested: { readonly relink: Relink; readonly others: Partial<SizesAndCodes> } | undefined;

  const editedGarment = (): EditedGarment => ({ set, fields, options, country, entries, tiles });

  function settle(state: DesignState, step: number): void {
    settled = history.get(step);
    if (settled) return;
    const wanted = structuredClone(state) as SetState;
    const followed = followBuilder({ ...edited.set(), state: shown }, { state: wanted, step }, activeIdsOf(tiles), {
      keepsQuestions: true,
    });
    const { groupBindings } = requested?.relink(followed) ?? followed;
    const { paramBindings, codeAliases } = { ...edited.current().links, ...requested?.others };
    const design: TappeSet = {
      ...set,
      linkMap: linkEntriesOf(wanted),
      locked: [...(wanted.locked ?? [])],
      groupBindings: [...groupBindings],
      paramBindings,
      codeAliases,
    };
    const edit = splitEdit({ ...editedGarment(), set: design }, shown, wanted);
    const drawn = edit.resolution.state;
    state.params = { ...shown.params, ...drawn.params };
    state.groupAssignments = { ...drawn.groupAssignments };
    settled = {
      edited: { ...followed, groupBindings, state: structuredClone(state) },
      others: { paramBindings, codeAliases },
      set: edit.set,
      entries: edit.entries,
    };
    const [questionId] = edit.refusedBy;
    // After the caller's own notice, which would replace it.
    if (questionId) queueMicrotask(() => store?.notify(t("garment.asked", { question: nameOf(questionId) })));
  }

  function adopt({ edited: next, others, ...garment }: Step): void {
    const { paramBindings, codeAliases } = edited.current().links;
    const left = { ...edited.set(), state: shown };
    history.set(left.step, { edited: left, others: { paramBindings, codeAliases }, set, entries });
    const answered = garment.entries.filter((entry) => !entries.includes(entry));
    const emptied = entries.filter(({ fieldId }) => !garment.entries.some((entry) => entry.fieldId === fieldId));
    ({ set, entries } = garment);
    [shown, settled] = [next.state, undefined];
    edited.change(next, others);
    for (const entry of [...answered, ...emptied.map(({ fieldId }) => ({ fieldId }))]) onEntry(entry);
  }

  /** Changes links on the panel. The canvas shows at once what they make of the garment. */
  function link(relink: Relink, others: Partial<SizesAndCodes> = {}): void {
    requested = { relink, others };
    store?.edit(() => {}, { isHostEdit: true });
    requested = undefined;
  }

  return {
    subscribe: edited.subscribe,
    current: edited.current,
    payload() {
      const { state, links } = edited.current();
      return payloadOfEdit(sources.set, ownState, { state: { ...state, params: paramsIn(set) }, links });
    },
    setTiles: (arrived) => void (tiles = arrived),
    attach(mounted) {
      store = mounted;
      history.clear();
      edited.change(restarted(edited.set()));
    },
    follow(state) {
      const step = store?.step ?? 0;
      // The unit and the export options are no steps, so undo leaves them as the canvas has them.
      if (settled && settled.edited.step === step) adopt({ ...settled, edited: { ...settled.edited, state } });
      else edited.change({ ...edited.set(), state });
    },
    bindGroup: (groupId, binding) => link((before) => rebindGroup(before, groupId, binding)),
    bindSizesAndCodes: (changed) => link((before) => before, changed),
    rules: {
      settle,
      whyFixed(paramKey) {
        const question = questionFixing(editedGarment(), paramKey, wajabOf(shown.params));
        return question && t("garment.asked", { question: nameOf(question.id) });
      },
      isAnswered: (paramKey, wajab) => isSizeAnswered(editedGarment(), paramKey, wajab),
      isAsked: (groupId) =>
        edited.set().groupBindings.some((binding) => binding.groupId === groupId && binding.source === "field"),
    },
  };
}
