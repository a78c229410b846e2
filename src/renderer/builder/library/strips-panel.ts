/*
 * Builds the panel in which the user searches for tiles and picks them. A store change or a
 * keystroke in the search box leads to `render`, which updates marks and hint and rebuilds the
 * list only for a new set of tiles, query or language. A picked tile goes the other way: depending
 * on the store's mode and selection, it joins a swap, is placed on the selected item, or just
 * brings a message.
 */
import type { SheetItem } from "#pattern/design/sheet-items.ts";
import type { EngineTile } from "#pattern/render/tile.ts";
import { getLang, t } from "#pattern/strings/lookup.ts";
import { rememberLast } from "#shared/utils/remember-last.ts";
import { foldLettersForMatching } from "#shared/utils/text-folding.ts";
import { h, setText } from "#ui/builder/dom.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { LibraryList } from "#ui/builder/library/library-list.ts";
import type { UploadActions } from "#ui/builder/library/tile-card.ts";
import { matchesQuery } from "#ui/builder/library/tile-groups.ts";
import { placeTile } from "#ui/builder/place-tile.ts";
import type { Store } from "#ui/builder/store/store.ts";

export interface StripsContext {
  readonly store: Store;
  readonly toast: (message: string) => void;
  /** These three come with the user's own tiles. */
  readonly library?: UploadActions;
  readonly controls?: { readonly buttons: HTMLElement; readonly status: HTMLElement };
  /**
   * Without it, the panel has no button for cutting a motif.
   */
  readonly cutMotif?: () => void;
}

/** The palette of tiles. `render` runs after every change of the store, and costs nothing per tile unless they changed. */
export function createStripsPanel(inst: Inst, host: HTMLElement, context: StripsContext): { render(): void } {
  const { store, library, controls, cutMotif } = context;
  const title = h("h2", { class: "strips-title" });
  const cutter = cutMotif && h("button", { type: "button", class: "btn small", onclick: cutMotif });
  const search = h("input", { type: "search", class: "strips-search", dir: "auto", oninput: render });
  const hint = h("p", { class: "strips-hint" });
  const list = new LibraryList({ library, pick: (tile, only) => pick(context, tile, only) });
  if (cutter) controls?.buttons.append(cutter);
  host.append(h("div", { class: "strips-head" }, title, controls?.buttons), controls?.status ?? "");
  host.append(search, hint, list.element);

  // `_lang` is unused in the body, but as an argument it makes a change of language count as new
  // input. The cards need that, since their button texts are set when they are made.
  const showTiles = rememberLast((tiles: readonly EngineTile[], query: string, _lang: string) =>
    list.render(
      tiles.filter((tile) => matchesQuery(tile, query)),
      query !== "",
    ),
  );
  let marksSignature = "";

  function render(): void {
    const item = store.item(store.selectedLaneId);
    const selKind = item ? (item.kind === "fill" ? "fill" : "lane") : "";
    const marks = { cur: item && store.effective(item), swap: store.swapMode, usage: usageOf(store) };
    // The usage map is spread into pairs because JSON.stringify turns a Map into "{}", which would
    // hide changed counts. The language belongs here too, as marking writes translated texts.
    const signature = JSON.stringify([getLang(), selKind, marks.cur, marks.swap, [...marks.usage]]);
    if (signature !== marksSignature) list.mark(marks, selKind);
    marksSignature = signature;
    host.classList.toggle("swapping", store.swapMode !== null);
    setText(hint, hintFor(store, item));
    // While a name is being edited the call is skipped altogether, so rememberLast does not take
    // the new tiles as shown. The blur listener below renders again once the text box is gone.
    if (!list.isRenaming) showTiles(store.lib.tiles, foldLettersForMatching(search.value), getLang());
  }

  function relabel(): void {
    title.textContent = t("strips.title");
    search.placeholder = t("strips.search");
    search.setAttribute("aria-label", t("strips.search"));
    if (cutter) Object.assign(cutter, { textContent: t("strips.cutMotif"), title: t("strips.cutMotifTip") });
  }

  relabel();
  // In the capture phase: a text box that ends a renaming removes itself, and its later events do not arrive here.
  inst.on(list.element, "blur", () => inst.setTimeout(render), true);
  inst.onLang(relabel);
  inst.onDispose(() => list.dispose());
  return { render };
}

/**
 * Counts items by the tile they show. Items showing a, a and none give a: 2 and null: 1.
 */
function usageOf(store: Store): Map<string | null, number> {
  const usage = new Map<string | null, number>();
  for (const tileId of store.items.map((item) => store.effective(item)))
    usage.set(tileId, (usage.get(tileId) ?? 0) + 1);
  return usage;
}

/** What a click on a tile would do. */
function hintFor(store: Store, item: SheetItem | null): string {
  // `a` is the first tile of the swap, so the hint asks for the second once it is set. The cases
  // here follow the same order as in `pick`, and have to, or the hint would announce something
  // else than the click does.
  if (store.swapMode) return t(store.swapMode.a ? "strips.hintSwap2" : "strips.hintSwap1");
  if (store.multi.length > 0) return t("strips.hintMulti", { n: store.multi.length });
  if (!item) return t("strips.hintNone");
  const key = item.kind === "fill" ? "strips.hintFill" : "strips.hintLane";
  const n = store.linkedOthers(item.id).length;
  // The variant for linked items has the same key with an N added, such as "strips.hintLaneN", and
  // also tells how many others will change.
  return n > 0 ? t(`${key}N`, { label: item.label, n }) : t(key, { label: item.label });
}

function pick({ store, toast }: StripsContext, tile: EngineTile, only: boolean): void {
  if (store.swapMode) {
    // The first pick of a swap only stores the tile, so the message waits for the pick that
    // completes it.
    if (store.pickSwap(tile.id)) toast(t("strips.swapped"));
  } else if (store.multi.length > 0) toast(t("strips.pickLinkFirst"));
  else if (!store.selectedLaneId) toast(t("strips.selectLaneFirst"));
  else placeTile(store, toast, { itemId: store.selectedLaneId, tileId: tile.id, only });
}
