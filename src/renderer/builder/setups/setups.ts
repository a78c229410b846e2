import { cleanLinkMap, sameLinks } from "#pattern/design/link-groups.ts";
import { cleanLocks } from "#pattern/template/locks.ts";
import { newSetParams, type ParamMap } from "#pattern/template/params.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { type Difference, differsFromFactory, diffFrom } from "#ui/builder/setups/compare.ts";
import { type Applied, SetupList } from "#ui/builder/setups/setup-list.ts";
import { type ApplyOptions, cleanParams, type LinkMap, patchFor, type Setup } from "#ui/builder/setups/setup-record.ts";
import { putLocks } from "#ui/builder/store/state.ts";
import type { Store } from "#ui/builder/store/store.ts";

/** `prev` is the marker from before; `recorded` says whether the design has a new undo step. */
export interface ApplyResult {
  readonly prev: Applied;
  readonly recorded: boolean;
}

type SavedFrames = Pick<Setup, "params" | "savedAt" | "links" | "frameLocks">;

/** The saved setups together with the design: which of them it matches, saving from it and applying to it. */
export class Setups extends SetupList {
  readonly #store: Store;
  readonly #session: Inst["session"];

  constructor({ store, session, local, docs }: Inst) {
    super({ local, docs });
    this.#store = store;
    this.#session = session;
  }

  /** The setup last applied, however far the design has moved from it; else one that it matches exactly. */
  currentSetup(): { rec: Setup; diff: Difference } | undefined {
    const rec = this.getSetup(this.applied?.id);
    if (rec) return { rec, diff: this.#difference(rec, this.applied?.keep) };
    const match = this.all.find((setup) => this.#difference(setup) === "none");
    return match && { rec: match, diff: "none" };
  }

  unsavedFrames(): boolean {
    const current = this.currentSetup();
    return current ? current.diff === "frames" : differsFromFactory(this.#store);
  }

  /** Saves the design's frames or, given `params`, those alone without links and locks. */
  async saveNew(name: string, params?: ParamMap): ReturnType<SetupList["add"]> {
    const frames = params ? { params: cleanParams(params) } : this.#designFrames();
    const saved = await this.add({ name, unit: this.#store.state.unit, ...frames });
    if (saved) this.setApplied({ id: saved.rec.id, keep: false });
    return saved;
  }

  /** Resolves to what `revertSetup` needs, or to `null` for a setup that is gone or locked. */
  async updateSetup(id: string): Promise<SavedFrames | null> {
    const setup = this.getSetup(id);
    if (!setup || setup.locked) return null;
    const { params, savedAt, links, frameLocks } = setup;
    const frames = { ...this.#designFrames(), unit: this.#store.state.unit, savedAt: currentTime() };
    this.setApplied({ id, keep: false });
    await this.change(id, frames, { counted: true });
    return { params, savedAt, links, frameLocks };
  }

  async revertSetup(id: string, previous: SavedFrames): Promise<void> {
    await this.change(id, previous);
  }

  applySetup(id: string, { keep = this.prefs.sizeMode === "keep", only }: ApplyOptions = {}): ApplyResult | null {
    const store = this.#store;
    const setup = this.getSetup(id);
    if (!setup) return null;
    const { frameLocks, links, uses = 0 } = setup;
    const { patch, refused } = store.unlockedPatch(patchFor(setup.params, { keep, only }));
    const recorded = store.edit((state) => {
      state.params = { ...state.params, ...patch };
      if (frameLocks) {
        const staying = store.lockedIds.filter((lock) => only && lock !== only);
        putLocks(state, [...staying, ...frameLocks.filter((lock) => !only || lock === only)]);
      }
      if (links) store.restoreLinks(links, only);
    });
    store.kept(refused);
    const prev = this.applied;
    void this.change(id, { uses: uses + 1, lastUsed: currentTime() });
    if (!only) this.setApplied({ id, keep });
    return { prev, recorded };
  }

  applyStarter(params: ParamMap): ApplyResult {
    const prev = this.applied;
    const recorded = this.#store.applyStyle(params);
    this.setApplied(null);
    return { prev, recorded };
  }

  /** Clears the strips. Without `params`, the frames and their links stay. */
  newDesignWith(params?: ParamMap, links?: LinkMap): void {
    const store = this.#store;
    const { state } = store;
    const { patch, refused } = store.unlockedPatch(cleanParams(params));
    store.loadDesign({
      ...state,
      params: { ...state.params, ...patch },
      groupAssignments: {},
      laneOverrides: {},
      linkMap: params ? { ...links } : state.linkMap,
      exportOptions: { ...state.exportOptions, orderNo: "" },
    });
    store.kept(refused);
    this.#session.name = "";
  }

  /** Gives an untouched design the default setup, else the one used last. Returns that setup. */
  openWithFrames(): Setup | undefined {
    const [lastUsed] = this.all.toSorted((a, b) => (b.lastUsed ?? 0) - (a.lastUsed ?? 0));
    const setup = this.getSetup(this.prefs.defaultId) ?? lastUsed;
    if (!setup || diffFrom(this.#store, newSetParams()) !== "none") return undefined;
    this.#store.edit((state) => {
      state.params = { ...state.params, ...setup.params };
      if (setup.frameLocks?.length) putLocks(state, setup.frameLocks);
    });
    this.setApplied({ id: setup.id, keep: false });
    return setup;
  }

  #difference({ params, links, frameLocks }: Setup, ignoreSize = false): Difference {
    const { state } = this.#store;
    const linksMatch = !links || sameLinks(links, state.linkMap);
    const locksMatch = !frameLocks || cleanLocks(frameLocks).join() === cleanLocks(state.locked).join();
    // Changed links are unsaved work, also when the set was resized since.
    return linksMatch && locksMatch ? diffFrom(this.#store, params, ignoreSize) : "frames";
  }

  #designFrames(): Pick<Setup, "params" | "links" | "frameLocks"> {
    const { params, linkMap, locked } = this.#store.state;
    return { params: cleanParams(params), links: cleanLinkMap(linkMap), frameLocks: cleanLocks(locked) };
  }
}
