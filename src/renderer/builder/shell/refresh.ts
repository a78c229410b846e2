import { t } from "#pattern/strings/lookup.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";
import { setPressed, setText } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { logError } from "#ui/builder/log.ts";
import type { Refs } from "#ui/builder/shell/shell.ts";
import { markChosen } from "#ui/builder/shell/switches.ts";
import { sizeText, unitLabel } from "#ui/builder/units.ts";

export interface Renderers {
  /** Hands the store's state to the canvas and the panels. */
  render(): void;
  /** True while a size is dragged on the canvas, which then takes the store's state by itself. */
  isResizing(): boolean;
  /** Returns the starter styles for the start card. */
  startStyles(): HTMLElement | undefined;
}

/** A first drop that leaves more than this share filled was a whole set, and needs no explaining. */
const ONE_DROP_SHARE = 0.6;

/** The panels take a quarter of a frame's work, and during a resize the user is watching the canvas. */
const WHILE_RESIZING_MS = 100;

/** Keeps the screen in step with the store: one refresh per display frame, however many changes there were. */
export class Refresher {
  readonly #inst: Inst;
  readonly #refs: Refs;
  readonly #renderers: Renderers;
  #frame: number | undefined;
  #refreshedAt = -Infinity;
  #startCardDismissed = false;
  #filledBefore = -1;

  constructor(inst: Inst, refs: Refs, renderers: Renderers) {
    this.#inst = inst;
    this.#refs = refs;
    this.#renderers = renderers;
    inst.onDispose(inst.store.subscribe(() => this.#schedule()));
  }

  dismissStartCard(): void {
    this.#startCardDismissed = true;
    this.#schedule();
  }

  #schedule(): void {
    if (this.#frame !== undefined) return;
    this.#frame = this.#inst.raf((now) => {
      this.#frame = undefined;
      if (this.#renderers.isResizing() && now - this.#refreshedAt < WHILE_RESIZING_MS) this.#schedule();
      else this.#refresh(now);
    });
  }

  #refresh(now: number): void {
    this.#refreshedAt = now;
    const hadFocus = this.#hasUsableFocus();
    try {
      this.#renderers.render();
      this.#updateShell();
    } catch (error) {
      logError("refresh", error);
      this.#inst.toast(t("toast.drawFail", { msg: messageOf(error) }));
    }
    // A control that was removed, hidden or disabled drops the focus to the page, where the builder receives no keys.
    if (hadFocus && !this.#hasUsableFocus()) this.#inst.wrapper.focus({ preventScroll: true });
  }

  #hasUsableFocus(): boolean {
    const active = this.#inst.active();
    return active !== null && this.#inst.wrapper.contains(active) && !active.closest(":disabled, [hidden]");
  }

  #updateShell(): void {
    const { store } = this.#inst;
    const { undo, redo, unitSeg, outlineBtn, linksBtn, sizeLbl } = this.#refs;
    const empty = store.emptyItems.length;
    const filled = store.items.length - empty;
    undo?.toggleAttribute("disabled", !store.canUndo);
    redo?.toggleAttribute("disabled", !store.canRedo);
    markChosen(unitSeg, store.state.unit);
    this.#updateStartCard(filled === 0 && empty > 0 && !this.#startCardDismissed);
    this.#updateExportButton(empty);
    this.#explainFirstDrop(filled);
    setPressed(outlineBtn, store.prefs.viewOutlines);
    setPressed(linksBtn, store.showLinks);
    if (!sizeLbl) return;
    const { unit } = store.state;
    const { width, height } = store.built.sheet;
    setText(sizeLbl, t("stage.sheetSize", { wh: sizeText(width, height, unit), u: unitLabel(unit) }));
  }

  #updateStartCard(shown: boolean): void {
    const { startCard, startStyles } = this.#refs;
    if (!startCard || !startStyles) return;
    startCard.hidden = !shown;
    const buttons = () => [...startStyles.querySelectorAll("button")];
    const focused = buttons().findIndex((button) => button === this.#inst.active());
    const styles = shown ? this.#renderers.startStyles() : undefined;
    if (!styles || styles.parentNode === startStyles) return;
    startStyles.replaceChildren(styles);
    buttons()[focused]?.focus({ preventScroll: true });
  }

  #updateExportButton(empty: number): void {
    const { export: button, exportBadge } = this.#refs;
    if (!button || !exportBadge) return;
    exportBadge.hidden = empty === 0;
    setText(exportBadge, String(empty));
    button.title = empty > 0 ? t("top.export.tipEmpty", { n: empty }) : t("top.export.tip");
  }

  #explainFirstDrop(filled: number): void {
    const { store, toast } = this.#inst;
    const isFirst = this.#filledBefore === 0 && filled > 1 && !store.prefs.onboarded && !store.readOnly;
    this.#filledBefore = filled;
    if (!isFirst) return;
    store.prefs.onboarded = true;
    store.savePrefs();
    if (filled < store.items.length * ONE_DROP_SHARE) {
      this.#inst.setTimeout(() => toast(t("start.oneDrop", { n: filled })));
    }
  }
}
