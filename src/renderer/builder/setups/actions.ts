/*
 * Carries out the user's setup commands and reports each in a toast or announcement, with an undo
 * where one can be given. Applying changes the frames of the present design, while the new-design
 * methods all go through one guarded path that first stashes the old drawing. The class also
 * writes the size texts and suggested names, and remembers sheet sizes so that repeated repaints
 * need not build the same set again.
 */
import { ltr, t } from "#pattern/strings/lookup.ts";
import type { Size } from "#pattern/template/built-geometry.ts";
import { newSetParams, type ParamMap } from "#pattern/template/params.ts";
import { wajabOf } from "#pattern/template/sizing.ts";
import type { StarterStyle } from "#pattern/template/styles.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { stashCurrent } from "#ui/builder/project/saved-designs.ts";
import type { Applied } from "#ui/builder/setups/setup-list.ts";
import type { LinkMap, Setup } from "#ui/builder/setups/setup-record.ts";
import type { ApplyResult, Setups } from "#ui/builder/setups/setups.ts";
import { announceStarter, announceSetupSwitch, appliedMessage } from "#ui/builder/setups/starters.ts";
import { activeStyle, starterParams, styleLabel } from "#ui/builder/starter-styles.ts";
import { isFixedSheet } from "#ui/builder/store/state.ts";
import { tryBuild } from "#ui/builder/thumbs/paint-params.ts";
import { fmt, sizeText, trim, unitLabel } from "#ui/builder/units.ts";

const MAX_REMEMBERED_SIZES = 300;

/**
 * What a new design starts with. When it is left out, the present frames and the applied mark stay
 * as they are; a `mark` of null clears the mark.
 */
interface NewFrames {
  readonly params: ParamMap;
  readonly links?: LinkMap;
  readonly mark: Applied;
}

export const frameName = (frameId: string): string => t(`set.frame.${frameId}`);

const wajabText = (params: ParamMap) => `${trim(wajabOf(params))} ${t("set.wajabUnit")}`;

/** What the user can do with setups, each with its notice. */
export class SetupActions {
  readonly #inst: Inst;
  readonly #setups: Setups;
  readonly #sheetSizes = new Map<string, Size | undefined>();
  #starting: Promise<void> | undefined;

  constructor(inst: Inst, setups: Setups) {
    this.#inst = inst;
    this.#setups = setups;
  }

  applyRec({ id, name }: Setup, only?: string): void {
    // Asked before `applySetup`, which replaces the frames that the answer is about. When only one
    // frame is applied it is false without asking.
    const wasUnsaved = !only && this.#setups.unsavedFrames();
    const application = this.#setups.applySetup(id, { only });
    if (!application) return;
    const message = only ? t("set.toast.part", { frame: frameName(only), name }) : appliedMessage(name, wasUnsaved);
    announceSetupSwitch(this.#inst, { message, wasUnsaved, undo: this.#undoOf(application) });
  }

  applyStarter(style: StarterStyle): void {
    const wasUnsaved = this.#setups.unsavedFrames();
    // `applyStarter` of the setups runs while the arguments are evaluated, so `wasUnsaved` must
    // already have been read above.
    announceStarter(this.#inst, style, wasUnsaved, this.#undoOf(this.#setups.applyStarter(style.params)));
  }

  newDesignKeepFrames(): Promise<void> {
    return this.#newDesign(this.#setups.currentSetup()?.rec.name ?? t("set.thisFrames"));
  }

  newDesignFrom({ id, name, params, links }: Setup): Promise<void> {
    return this.#newDesign(name, { params, links, mark: { id, keep: false } });
  }

  newDesignFromStarter(style: StarterStyle): Promise<void> {
    return this.#newDesign(styleLabel(style), { params: starterParams(this.#inst.store, style), mark: null });
  }

  async saveCurrentAs(name: string): Promise<Setup | undefined> {
    // There are three outcomes: no result means the list is full, `ok` means a store took it, and
    // otherwise the setup lasts only for this session. In that last case the record is still
    // returned.
    const saved = await this.#setups.saveNew(name);
    const key = saved?.ok ? "set.toast.saved" : "set.toast.sessionOnly";
    this.#inst.pToast(saved ? t(key, { name: saved.rec.name }) : t("set.toast.full"));
    return saved?.rec;
  }

  async updateWithUndo({ id, name, locked }: Setup): Promise<void> {
    if (locked) this.#inst.pToast(t("set.toast.locked", { name }));
    const previous = await this.#setups.updateSetup(id);
    if (!previous) return;
    // Undo writes back the version that `updateSetup` returned, so it does not depend on the
    // design's own undo steps.
    const run = () => void this.#setups.revertSetup(id, previous);
    this.#inst.pToast(t("set.toast.updated", { name }), { ms: 9000, action: { label: t("set.undo"), run } });
  }

  /** The size of the set and of its sheet. */
  metaText(params: ParamMap): string {
    const { unit } = this.#inst.store.state;
    const sheet = this.#sheetSizeOf(params);
    return wajabText(params) + (sheet ? ` · ${sizeText(sheet.width, sheet.height, unit)} ${unitLabel(unit)}` : "");
  }

  /**
   * Joins the style, the wajab size and, for a fixed sheet with a known width, that width.
   * `uniqueName` then adds a number if the result is taken.
   */
  suggestName(): string {
    const { store } = this.#inst;
    const { params, unit } = store.state;
    const style = activeStyle(store);
    const parts = [style ? styleLabel(style) : t("set.fallbackName"), wajabText(params)];
    if (isFixedSheet(params) && params.sheetWidth !== undefined) {
      parts.push(t("set.rollName", { w: `${ltr(fmt(params.sheetWidth, unit))} ${unitLabel(unit)}` }));
    }
    return this.#setups.uniqueName(parts.join(" · "));
  }

  /** Keeping the old design takes a moment. A second press meanwhile would keep it twice, and Undo would be lost on it. */
  #newDesign(name: string, frames?: NewFrames): Promise<void> {
    // While one replacement runs, every further call gets its promise and its own `name` and
    // `frames` are ignored. `finally` clears the field after a failure too, so that later calls
    // are not blocked.
    return (this.#starting ??= this.#replaceDesign(name, frames).finally(() => (this.#starting = undefined)));
  }

  async #replaceDesign(name: string, frames?: NewFrames): Promise<void> {
    const inst = this.#inst;
    const stashed = await stashCurrent(inst);
    // The builder may have been closed during the stash, and must not be changed after that.
    if (inst.disposed) return;
    this.#setups.newDesignWith(frames?.params, frames?.links);
    if (frames) this.#setups.setApplied(frames.mark);
    inst.raf(() => inst.fit());
    // `stashed` is also false when there was nothing drawn or no store took the design, so the
    // notice claims a kept copy only when there is one.
    const message = t("set.toast.newDesign", { name }) + (stashed ? ` ${t("set.toast.stashed")}` : "");
    const action = { label: t("set.undo"), run: () => inst.store.undo() };
    inst.pToast(message, { ms: 9000, action, undoesStep: true });
  }

  /**
   * The applied mark is not part of `store.undo()` and is put back by hand, after the frames. When
   * nothing was recorded there is no undo to offer, since `store.undo()` would then reach for some
   * earlier step.
   */
  #undoOf({ prev, recorded }: ApplyResult): (() => void) | undefined {
    const undo = () => {
      this.#inst.store.undo();
      this.#setups.setApplied(prev);
    };
    return recorded ? undo : undefined;
  }

  #sheetSizeOf(params: ParamMap): Size | undefined {
    // The key is the text of the params, so equal values in another key order count as a different
    // set.
    const key = JSON.stringify(params);
    // Tests with `has` because `undefined`, the result of a failed build, is remembered too and
    // should not be tried again at each repaint.
    if (!this.#sheetSizes.has(key)) {
      // The whole map is dropped rather than its oldest entries. The test runs before the insert,
      // so the map can reach 301 entries before it is emptied.
      if (this.#sheetSizes.size > MAX_REMEMBERED_SIZES) this.#sheetSizes.clear();
      this.#sheetSizes.set(key, tryBuild({ ...newSetParams(), ...params })?.sheet);
    }
    return this.#sheetSizes.get(key);
  }
}
