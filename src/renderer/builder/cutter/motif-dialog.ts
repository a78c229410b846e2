/*
 * Runs a dialog in which motifs are taken from one strip at a time, either proposed automatically
 * or cut out with a dragged box. The picker hands a strip to the cutter, which rebuilds its cards
 * and strip view. A dragged box makes a pending crop, and keeping it adds a selected card. Changes
 * to the selection report its size, which sets the status text and enables the add button; that
 * button passes the selected tiles to `onAdd`.
 */
import { completeMeta } from "#pattern/design/engine-tiles.ts";
import type { Rect } from "#pattern/geometry/point.ts";
import { perObject } from "#pattern/render/memo.ts";
import type { EngineTile, TileLibrary } from "#pattern/render/tile.ts";
import { ltr, t } from "#pattern/strings/lookup.ts";
import { tileName } from "#pattern/strings/template-texts.ts";
import { extractMotifs } from "#pattern/trace/find-motifs.ts";
import { cropTile } from "#pattern/trace/sub-paths.ts";
import { createStripView, type StripView } from "#ui/builder/cutter/strip-view.ts";
import { svgOf } from "#ui/builder/cutter/tile-picture.ts";
import { h, setPressed, setText, setTip } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { button, note } from "#ui/builder/widgets.ts";

const CARD_MARGIN = 2;

const motifsOf = perObject((strip: EngineTile): EngineTile[] => extractMotifs(strip));

/** Lets a person pick and cut motifs out of a strip. `onAdd` gets at least one, with ids that the library lacks. */
export function openMotifDialog(inst: Inst, library: TileLibrary, onAdd: (tiles: readonly EngineTile[]) => void): void {
  const { dialog, body, close } = inst.openDialog("motifs", t("md.title"), "md");
  const strips = library.tiles.filter(({ paths }) => paths.length > 0);
  // The options follow the order of `strips`, so `selectedIndex` is also the index into that
  // array. The handler may name `cutter` before its declaration because it runs only after a
  // change by the user.
  const picker: HTMLSelectElement = h(
    "select",
    { "aria-label": t("md.strip"), onchange: () => cutter.load(strips[picker.selectedIndex]) },
    ...strips.map((strip) => h("option", null, tileName(strip) || strip.id)),
  );
  const add = button(
    t("md.add"),
    () => {
      // Closing removes the elements but leaves the cutter's selection alone, so `chosen()` still
      // has it in the next statement.
      close();
      // A tile without trace metadata would be classed as a strip.
      onAdd(cutter.chosen().map((tile) => ({ ...tile, meta: completeMeta(tile.meta) })));
    },
    { class: "btn primary", disabled: true },
  );
  const count = h("span", { role: "status" }, t("md.nothing"));
  // Keeping the add button disabled at zero is what guarantees `onAdd` at least one tile.
  const cutter = new Cutter(library, (n) => {
    setText(count, n > 0 ? t("md.selected", { n }) : t("md.nothing"));
    add.disabled = n === 0;
  });

  // `showDialog` points `aria-labelledby` at the heading. It takes precedence over `aria-label`,
  // so the new label would be ignored if it stayed.
  dialog.removeAttribute("aria-labelledby");
  dialog.setAttribute("aria-label", t("md.aria"));
  const closer = dialog.querySelector<HTMLElement>(".dlg-close");
  if (closer) setTip(closer, t("md.close"));
  closer?.before(picker);
  body.append(...cutter.sections());
  dialog.append(h("div", { class: "md-foot" }, count, button(t("md.cancel"), close, { class: "btn" }), add));
  picker.focus();

  // Starts at the first strip that has motifs; if none has, the -1 of `findIndex` becomes 0.
  // Setting the index from code fires no change event, hence the explicit load below, which gets
  // `undefined` and does nothing when there are no strips.
  picker.selectedIndex = Math.max(
    0,
    strips.findIndex((strip) => motifsOf(strip).length > 0),
  );
  cutter.load(strips[picker.selectedIndex]);
}

/** The proposals, cuts and selection of one strip at a time. */
class Cutter {
  readonly #reservedIds: Set<string>;
  readonly #onCount: (selected: number) => void;
  /**
   * Holds tile objects, not ids, so the cards and `chosen()` must work with the same objects.
   */
  readonly #selected = new Set<EngineTile>();
  readonly #proposalGrid = h("div", { class: "md-grid" });
  readonly #cropGrid = h("div", { class: "md-grid" });
  readonly #stage = h("div", { class: "md-stage", dir: "ltr" });
  readonly #info = h("span", { class: "note", role: "status" }, t("md.dragInfo"));
  readonly #keepButton = button(t("md.keep"), () => this.#keep(), { disabled: true });
  #proposals: EngineTile[] = [];
  #crops: EngineTile[] = [];
  /** What the box that was dragged last holds. */
  #pending: EngineTile | undefined;
  #view: StripView | undefined;

  constructor({ tiles }: TileLibrary, onCount: (selected: number) => void) {
    this.#reservedIds = new Set(tiles.map(({ id }) => id));
    this.#onCount = onCount;
  }

  sections(): HTMLElement[] {
    const controls = h("div", { class: "md-line" }, this.#info, this.#keepButton);
    return [
      h("div", { class: "stack" }, h("h4", null, t("md.auto")), note(t("md.autoHint")), this.#proposalGrid),
      h("div", { class: "stack" }, h("h4", null, t("md.manual")), this.#stage, controls, this.#cropGrid),
    ];
  }

  chosen(): EngineTile[] {
    return [...this.#proposals, ...this.#crops].filter((tile) => this.#selected.has(tile));
  }

  load(strip: EngineTile | undefined): void {
    if (!strip) return;
    this.#selected.clear();
    this.#crops = [];
    // Makes copies, so that the new ids and names do not alter the motifs that `motifsOf`
    // returned. The selection was cleared first, so the new cards start out unpressed.
    this.#proposals = motifsOf(strip).map((motif, index) => ({
      ...motif,
      id: this.#freeId(`${strip.id}-m${index + 1}`),
      name: t("md.nameMotif", { name: tileName(strip), n: index + 1 }),
    }));
    const cards = this.#proposals.map((tile, index) => this.#card(tile, t("md.motifN", { n: index + 1 })));
    this.#proposalGrid.replaceChildren(...(cards.length > 0 ? cards : [note(t("md.noneFound"))]));
    this.#cropGrid.replaceChildren();
    this.#view = createStripView(strip, (box) => this.#drag(strip, box));
    this.#stage.replaceChildren(this.#view.element);
    this.#setPending(undefined, t("md.dragInfo"));
    this.#onCount(0);
  }

  #drag(strip: EngineTile, box: Rect | undefined): void {
    if (!box) {
      this.#setPending(undefined, t("md.dragInfo"));
      return;
    }
    // This runs on every move of a drag, so the id is only proposed here; `#keep` reserves it.
    const n = this.#crops.length + 1;
    const crop = cropTile(
      strip,
      box,
      this.#freeId(`${strip.id}-c${n}`),
      t("md.nameCrop", { name: tileName(strip), n }),
    );
    if (crop.paths.length > 0) this.#setPending(crop, t("md.shapes", { n: crop.paths.length }));
    else this.#setPending(undefined, t("md.nothingInside"));
  }

  #keep(): void {
    const crop = this.#pending;
    if (!crop) return;
    this.#reservedIds.add(crop.id);
    this.#crops.push(crop);
    // Selected before its card is made, so that the card starts out pressed.
    this.#selected.add(crop);
    // The button that has the focus is about to be disabled.
    this.#cropGrid.appendChild(this.#card(crop, t("md.cropN", { n: this.#crops.length }))).focus();
    this.#view?.hideBox();
    // Dropping the pending crop disables the button, so one box cannot be kept twice.
    this.#setPending(undefined, t("md.kept"));
    this.#onCount(this.#selected.size);
  }

  #setPending(crop: EngineTile | undefined, info: string): void {
    this.#pending = crop;
    this.#keepButton.disabled = !crop;
    setText(this.#info, info);
  }

  #card(tile: EngineTile, label: string): HTMLElement {
    const size = ltr(`${Math.round(tile.widthUnits)} × ${Math.round(tile.heightUnits)}`);
    const toggle = () => {
      if (!this.#selected.delete(tile)) this.#selected.add(tile);
      setPressed(card, this.#selected.has(tile));
      this.#onCount(this.#selected.size);
    };
    const card = h(
      "button",
      { type: "button", class: "md-card", onclick: toggle },
      svgOf(tile, CARD_MARGIN),
      h("span", null, `${label} - ${size}`),
    );
    setPressed(card, this.#selected.has(tile));
    return card;
  }

  /**
   * Tries the wanted id, then suffixes from 2 up, without reserving the result. If crop `s-c1` was
   * kept and its strip is loaded again, numbering restarts at 1, `s-c1` is taken and the next crop
   * gets `s-c1-2`.
   */
  #freeId(wanted: string): string {
    let id = wanted;
    for (let n = 2; this.#reservedIds.has(id); n++) id = `${wanted}-${n}`;
    return id;
  }
}
