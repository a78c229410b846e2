/*
 * Shows the tile library as two sections, split into groups and then into blocks of cards.
 * `render` rebuilds the whole structure for a new set of tiles, while `mark` only updates the
 * cards that exist. Cards come into being when WhenSeen reports their block, and their thumbnails
 * wait for a report of their own. Marks, folded groups, thumbnails and the tile to focus again are
 * therefore kept in the list, where cards made later can find them.
 */
import type { EngineTile } from "#pattern/render/tile.ts";
import { t } from "#pattern/strings/lookup.ts";
import { h } from "#ui/builder/dom.ts";
import { BUILTIN, groupName, NONE } from "#ui/builder/library/constants.ts";
import { type CardActions, type CardMarks, type TileCard, tileCard } from "#ui/builder/library/tile-card.ts";
import { type Bucket, buckets } from "#ui/builder/library/tile-groups.ts";
import { drawMotifThumb, drawTileThumb } from "#ui/builder/library/tile-thumbs.ts";
import { WhenSeen } from "#ui/builder/library/when-seen.ts";
import { chevron } from "#ui/builder/panels/section.ts";
import { isMotif, isStripRepeat } from "#ui/builder/tile-kind.ts";

const STRIP_THUMB = { width: 232, height: 40 };

const SECTIONS = [
  { id: "b", title: "lib.borders", empty: "lib.emptyBorders", holds: isStripRepeat, columns: 1 },
  { id: "m", title: "lib.motifs", empty: "lib.emptyMotifs", holds: isMotif, columns: 3 },
] as const;
type Section = (typeof SECTIONS)[number];

/** Cards are made this many rows at a time. */
const ROWS_PER_BLOCK = 4;

/**
 * The canvas is reused whenever a card for the same tile object is made again; `drawn` tells
 * whether it has its picture yet.
 */
interface Thumb {
  readonly canvas: HTMLCanvasElement;
  drawn: boolean;
}

/**
 * The borders and motifs of the strips panel. A library has thousands, so a block of cards is an empty box of its final
 * height until it comes near the visible part, and a thumbnail is drawn once, when it does.
 */
export class LibraryList {
  readonly element = h("div", { class: "tile-list", tabIndex: -1 });
  readonly #actions: CardActions;
  readonly #whenSeen = new WhenSeen(this.element);
  readonly #collapsed = new Set<string>();
  /**
   * Keyed by the tile object and not its id, so a changed tile that arrives as a new object gets a
   * new picture, and entries of dropped tiles can be collected.
   */
  readonly #thumbs = new WeakMap<EngineTile, Thumb>();
  /**
   * Only the cards made so far, not one for each tile.
   */
  #cards: TileCard[] = [];
  #marks: CardMarks = { cur: null, swap: null, usage: new Map() };
  /** The tile whose card had the focus when the list was rebuilt. The list holds the focus until that card is back. */
  #refocus?: string;

  constructor(actions: CardActions) {
    this.#actions = actions;
  }

  /** `render` would end the renaming with half a name. */
  get isRenaming(): boolean {
    return this.element.querySelector("input") !== null;
  }

  /** While `searching`, every group shows its cards. */
  render(tiles: readonly EngineTile[], searching: boolean): void {
    const focused = this.element.querySelector(":focus")?.closest<HTMLElement>("[data-tile]");
    this.#refocus = focused?.dataset.tile;
    // The focus moves to the list before its children go, since removing the focused card would
    // drop the focus out of the panel.
    if (focused) this.element.focus({ preventScroll: true });
    // The waiting jobs belong to blocks that are about to be removed. Left in place, they could
    // add cards of the old list to `#cards`.
    this.#whenSeen.cancelAll();
    this.#cards = [];
    this.element.replaceChildren(
      ...SECTIONS.map((section) => this.#section(section, tiles.filter(section.holds), searching)),
    );
  }

  /** Changes the cards in place, so that they keep the focus. `selKind` emphasises the section that suits it. */
  mark(marks: CardMarks, selKind: "lane" | "fill" | ""): void {
    // Kept for the cards that `#fill` makes later, which would otherwise start without marks.
    this.#marks = marks;
    this.element.dataset.selected = selKind;
    this.element.toggleAttribute("data-swap", marks.swap !== null);
    for (const card of this.#cards) card.mark(marks);
  }

  dispose(): void {
    this.#whenSeen.cancelAll();
  }

  #section(section: Section, tiles: readonly EngineTile[], searching: boolean): HTMLElement {
    const groups = buckets(tiles);
    // A heading is left out only when there is nothing to tell apart: a single group that is the
    // host's or the ungrouped one. One lone folder still gets its heading, because its name says
    // something.
    const headed = groups.length > 1 || groups.some(({ key }) => key !== BUILTIN && key !== NONE);
    return h(
      "section",
      { class: "tile-section", dataset: { section: section.id } },
      h("h3", null, t(section.title), h("span", { class: "tile-count" }, String(tiles.length))),
      h("p", { class: "tile-sub" }, t(`${section.title}.sub`)),
      tiles.length === 0 && h("p", { class: "tile-none" }, t(searching ? "lib.noMatch" : section.empty)),
      ...groups.map((group) => (headed ? this.#group(section, group, searching) : this.#blocks(section, group.tiles))),
    );
  }

  #group(section: Section, { key, tiles }: Bucket, searching: boolean): HTMLElement {
    // The section is part of the key, as a folder may hold both borders and motifs. "b|Set 9" and
    // "m|Set 9" fold separately, and both survive a rebuild.
    const collapseKey = `${section.id}|${key}`;
    const cards = this.#blocks(section, tiles);
    const show = () => {
      cards.hidden = !searching && this.#collapsed.has(collapseKey);
      heading.setAttribute("aria-expanded", String(!cards.hidden));
    };
    const onclick = () => {
      // `delete` returns true if the key was there, so this one line toggles it. During a search
      // the cards stay visible, and the new state shows once the search ends.
      if (!this.#collapsed.delete(collapseKey)) this.#collapsed.add(collapseKey);
      show();
    };
    const heading = h(
      "button",
      { type: "button", class: "tile-group", title: t("lib.pickGroup"), onclick },
      chevron(),
      h("bdi", null, groupName(key)),
      h("span", { class: "tile-count" }, String(tiles.length)),
    );
    // Has to come after `heading` is assigned, because `show` sets an attribute on it.
    show();
    return h("div", null, heading, cards);
  }

  #blocks({ columns }: Section, tiles: readonly EngineTile[]): HTMLElement {
    const blocks = h("div");
    // Whole rows per block: 4 borders or 12 motifs.
    const perBlock = ROWS_PER_BLOCK * columns;
    for (let start = 0; start < tiles.length; start += perBlock) {
      const members = tiles.slice(start, start + perBlock);
      const block = blocks.appendChild(h("div", { class: "tile-block" }));
      // The stylesheet gets the number of rows before any card exists. With 14 motifs the first
      // block holds 12 and has 4 rows, the second holds 2 and has 1.
      block.style.setProperty("--rows", String(Math.ceil(members.length / columns)));
      this.#whenSeen.schedule(block, () => this.#fill(block, members));
    }
    return blocks;
  }

  #fill(block: HTMLElement, tiles: readonly EngineTile[]): void {
    for (const tile of tiles) {
      const card = tileCard(tile, this.#thumbFor(tile), this.#actions);
      card.mark(this.#marks);
      this.#cards.push(card);
      block.append(card.element);
      if (tile.id !== this.#refocus) continue;
      this.#refocus = undefined;
      // The card takes the focus only if the list itself still holds it. If the user has moved on
      // in the meantime, nothing is pulled back.
      if (this.element.matches(":focus")) card.element.focus({ preventScroll: true });
    }
  }

  #thumbFor(tile: EngineTile): HTMLCanvasElement {
    const thumb = this.#thumbs.get(tile) ?? { canvas: h("canvas", { width: 1, height: 1 }), drawn: false };
    const { canvas } = thumb;
    this.#thumbs.set(tile, thumb);
    // A canvas whose job was cancelled before it ran is still undrawn, so it is scheduled again
    // here.
    if (thumb.drawn) return canvas;
    canvas.setAttribute("aria-hidden", "true");
    this.#whenSeen.schedule(canvas, () => {
      thumb.drawn = true;
      if (isMotif(tile)) drawMotifThumb(canvas, tile);
      else drawTileThumb(canvas, tile, STRIP_THUMB.width, STRIP_THUMB.height);
    });
    return canvas;
  }
}
