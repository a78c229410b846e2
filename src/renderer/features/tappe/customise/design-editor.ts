import { type EditedSet, followBinding, followBuilder, rebindGroup, startEditing } from "#pattern/design/edited-set.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import { type GroupBinding, liveGroupBindings } from "#shared/business/tappe/sets.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { TAPPE_SET_CHOICE_GROUP } from "#shared/constants/patterns.ts";
import type { GarmentRules } from "#ui/builder/store/design.ts";
import type { Store } from "#ui/builder/store/store.ts";
import {
  type DesignPayload,
  type EditedDesign,
  payloadOfEdit,
  type TillLinks,
} from "#ui/features/tappe/customise/design-payload.ts";

export type SizesAndCodes = Pick<TillLinks, "paramBindings" | "codeAliases">;

/**
 * What the builder, and the till links panel beside it, have made of a design. It is kept outside React, so that an edit
 * that ends because the editor is closed still counts.
 */
export interface DesignEditor {
  readonly subscribe: (listener: () => void) => () => void;
  readonly current: () => EditedDesign;
  /** What is to be saved of the design. */
  readonly payload: () => DesignPayload;
  readonly setTiles: (tiles: readonly TappeTile[]) => void;
  /** Called with the store of every new builder. */
  readonly attach: (store: Store) => void;
  /** Called with a copy of the store's state after each of its changes. */
  readonly follow: (state: SetState) => void;
  /** `sample` is what the canvas shows for it where no garment is shown. */
  readonly bindGroup: (
    groupId: string,
    binding: GroupBinding | null,
    sample?: { readonly itemId: string; readonly tileId: string | undefined },
  ) => void;
  readonly bindSizesAndCodes: (changed: Partial<SizesAndCodes>) => void;
  readonly rules?: GarmentRules;
  /** Whether a question gives a garment the size of its whole set. */
  readonly isSizeAsked?: () => boolean;
}

interface EditorSources {
  readonly set: TappeSet;
  /** What the builder opens with. */
  readonly opened: SetState;
  readonly tiles: readonly TappeTile[];
}

interface SetEditor extends DesignEditor {
  /** The design has become the default, which has the question that chooses among designs. */
  readonly followSetChoice: (binding: GroupBinding | null) => void;
}

/** For a design by itself. Its questions show sample strips. */
export function createDesignEditor({ set, opened, tiles }: EditorSources): SetEditor {
  const edited = observable(startEditing(opened, liveGroupBindings(set)), set);
  let store: Store | undefined;
  let activeIds = activeIdsOf(tiles);
  /** The sizes and codes at each earlier step. `EditedSet` keeps the bindings of the lanes. */
  const history = new Map<number, SizesAndCodes>();
  return {
    subscribe: edited.subscribe,
    current: edited.current,
    payload: () => payloadOfEdit(set, opened, edited.current()),
    setTiles: (arrived) => void (activeIds = activeIdsOf(arrived)),
    attach(mounted) {
      store = mounted;
      history.clear();
      edited.change(restarted(edited.set()));
    },
    follow(state) {
      const step = store?.step ?? 0;
      const { paramBindings, codeAliases } = edited.current().links;
      if (step !== edited.set().step) history.set(edited.set().step, { paramBindings, codeAliases });
      edited.change(followBuilder(edited.set(), { state, step }, activeIds), history.get(step));
    },
    // The builder's step comes first in both, so that undoing it brings back the link.
    bindGroup(groupId, binding, sample) {
      if (sample) store?.assign(sample.itemId, sample.tileId, { isHostEdit: true });
      else store?.edit(() => {}, { isHostEdit: true });
      edited.change(rebindGroup(edited.set(), groupId, binding));
    },
    followSetChoice: (binding) => edited.change(followBinding(edited.set(), TAPPE_SET_CHOICE_GROUP, binding)),
    bindSizesAndCodes(changed) {
      store?.edit(() => {}, { isHostEdit: true });
      edited.change(edited.set(), changed);
      store?.emit();
    },
    isSizeAsked: () => edited.current().links.paramBindings.some(({ paramKey }) => paramKey === "wajab"),
  };
}

/** A new builder can undo nothing yet. */
export const restarted = ({ state, groupBindings }: EditedSet): EditedSet => startEditing(state, groupBindings);

export const activeIdsOf = (tiles: readonly TappeTile[]): ReadonlySet<string> =>
  new Set(tiles.filter(({ active }) => active).map(({ id }) => id));

export function observable(started: EditedSet, { paramBindings, codeAliases = [] }: TappeSet) {
  const listeners = new Set<() => void>();
  let set = started;
  let others: SizesAndCodes = { paramBindings, codeAliases };
  const asShown = (): EditedDesign => ({ state: set.state, links: { groupBindings: set.groupBindings, ...others } });
  let current = asShown();
  return {
    set: () => set,
    current: () => current,
    subscribe: (listener: () => void) => {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    change(next: EditedSet, changed: Partial<SizesAndCodes> = {}) {
      [set, others] = [next, { ...others, ...changed }];
      current = asShown();
      for (const listener of listeners) listener();
    },
  };
}
