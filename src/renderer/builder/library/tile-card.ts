import type { EngineTile } from "#pattern/render/tile.ts";
import { t } from "#pattern/strings/lookup.ts";
import { tileName } from "#pattern/strings/template-texts.ts";
import { TILE_DRAG_TYPE } from "#ui/builder/canvas/view-contract.ts";
import { h, setPressed, setText } from "#ui/builder/dom.ts";
import { focusAndSelect, inlineEdit } from "#ui/builder/inline-edit.ts";
import { isMotif, isUserTile } from "#ui/builder/tile-kind.ts";

/** What the user tile library can do with one of its tiles. */
export interface UploadActions {
  flip(id: string): unknown;
  rename(id: string, name: string): unknown;
  askRemove(ids: readonly string[]): unknown;
}

export interface CardActions {
  /** With `only`, the tile is meant for the selected item and not for those linked with it. */
  readonly pick: (tile: EngineTile, only: boolean) => void;
  readonly library?: UploadActions;
}

/** What the cards show of the design. It changes far more often than the list does. */
export interface CardMarks {
  /** The tile of the selected item. */
  readonly cur: string | null;
  readonly swap: { readonly a: string | null } | null;
  readonly usage: ReadonlyMap<string | null, number>;
}

export interface TileCard {
  readonly element: HTMLElement;
  mark(marks: CardMarks): void;
}

export function tileCard(tile: EngineTile, thumb: HTMLCanvasElement, { pick, library }: CardActions): TileCard {
  const motif = isMotif(tile);
  const title = tileName(tile);
  const name = h("span", { class: "tile-name", title }, ...captionParts(title));
  const usage = h("span", { class: "tile-usage" });
  const actions = library && isUserTile(tile) ? uploadButtons(tile, name, library) : undefined;
  const element: HTMLElement = h(
    "div",
    {
      class: motif ? "tile-card motif" : "tile-card",
      role: "button",
      tabIndex: 0,
      dataset: { tile: tile.id },
      onclick: (event) => pick(tile, event.altKey),
      onkeydown(event) {
        if (event.target !== element || (event.key !== "Enter" && event.key !== " ")) return;
        event.preventDefault();
        pick(tile, event.altKey);
      },
      ondragstart({ dataTransfer }) {
        if (!dataTransfer) return;
        dataTransfer.setData(TILE_DRAG_TYPE, tile.id);
        dataTransfer.effectAllowed = "copy";
        dataTransfer.setDragImage(thumb, 24, 12);
      },
    },
    h("span", { class: "tile-picture" }, thumb),
    name,
    usage,
    actions,
  );

  function mark({ cur, swap, usage: counts }: CardMarks): void {
    const n = counts.get(tile.id) ?? 0;
    const used = n > 0 ? t(motif ? "lib.inSpots" : "lib.onLanes", { n }) : t("lib.unused");
    const times = n > 0 ? `×${n}` : "";
    setText(usage, motif ? times : used);
    usage.classList.toggle("unused", n === 0);
    element.title = swap ? used : `${title} · ${used}`;
    element.draggable = !swap;
    setPressed(element, tile.id === (swap ? swap.a : cur));
    if (actions) actions.hidden = swap !== null;
  }

  return { element, mark };
}

const SEPARATOR = " · ";

/** A long caption loses its end. In one run of text, a Latin name in a Persian caption would lose its beginning. */
const captionParts = (caption: string) =>
  caption.split(SEPARATOR).flatMap((part, place) => [place > 0 && SEPARATOR, h("span", { dir: "auto" }, part)]);

function uploadButtons(tile: EngineTile, name: HTMLElement, library: UploadActions): HTMLElement {
  const button = (sign: string, key: string, onclick: () => unknown) =>
    h("button", { type: "button", class: "icon-btn", title: t(key), "aria-label": t(key), onclick }, sign);
  return h(
    "span",
    { class: "tile-actions", onclick: (event) => event.stopPropagation() },
    button("⇄", isMotif(tile) ? "lib.flipToBorder" : "lib.flipToMotif", () => library.flip(tile.id)),
    button("✎", "lib.rename", () => editName(tile, name, library)),
    button("✕", "lib.delete", () => library.askRemove([tile.id])),
  );
}

/** Puts a text box in the name's place, until Enter, Escape or leaving it. */
function editName(tile: EngineTile, name: HTMLElement, library: UploadActions): void {
  const card = name.parentElement;
  if (!card) return;
  const props = {
    class: "tile-rename",
    value: tile.name,
    "aria-label": t("lib.rename"),
    onclick: (event: Event) => event.stopPropagation(),
  };
  const box = inlineEdit(props, (typed) => {
    if (box.matches(":focus")) card.focus();
    card.draggable = true;
    box.replaceWith(name);
    if (typed !== undefined) library.rename(tile.id, typed);
  });
  // Otherwise selecting the text with the mouse would drag the card.
  card.draggable = false;
  name.replaceWith(box);
  focusAndSelect(box);
}
