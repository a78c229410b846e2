import {
  frameFollow,
  frameOwn,
  linkCheck,
  linkItems,
  type LinkVerdict,
  relinkItems,
  resetLinks,
  setLinkMap,
  unlinkItems,
} from "#pattern/design/link-edits.ts";
import {
  atomOf,
  distinctTiles,
  groupIdOf,
  hasCustomLinks,
  hasOwnLinks,
  isSolo,
  mates,
  sharedOutside,
} from "#pattern/design/link-groups.ts";
import type { SheetItem } from "#pattern/design/sheet-items.ts";
import { t } from "#pattern/strings/lookup.ts";
import { MIX } from "#shared/business/tappe/sets.ts";
import { tilesForEmptyGroups } from "#ui/builder/store/fill-empty.ts";
import { SizesStoreLayer } from "#ui/builder/store/sizes.ts";

/** Which tile each link group shows, and which items are linked. Every change is one undo step. */
export class LinksStoreLayer extends SizesStoreLayer {
  /** While two tiles are being picked to change places; `a` is the first of them. */
  swapMode: { readonly a: string | null } | null = null;

  isUnlinked(id: string): boolean {
    return isSolo(this.#groupOf(id) ?? "");
  }

  inCustomGroup(id: string): boolean {
    return this.#groupOf(id)?.startsWith(MIX) ?? false;
  }

  hasOwnLinks(id: string): boolean {
    return hasOwnLinks(this.state, [id]);
  }

  get hasCustomLinks(): boolean {
    return hasCustomLinks(this.state);
  }

  linkedOthers(id: string): SheetItem[] {
    return mates(this.items, this.state, id);
  }

  /** The item with its mirror twin. */
  atom(id: string): SheetItem[] {
    return atomOf(this.items, id);
  }

  frameSharesWithOthers(frameId: string): boolean {
    return sharedOutside(this.items, this.state, this.#idsIn(frameId)).length > 0;
  }

  frameHasOwnLinks(frameId: string): boolean {
    return hasOwnLinks(this.state, this.#idsIn(frameId));
  }

  /** Returns the labels of the frames that share a group with this one. */
  frameSharedWith(frameId: string): string[] {
    const outside = sharedOutside(this.items, this.state, this.#idsIn(frameId));
    return [...new Set(outside.flatMap((item) => this.frameOf(item)?.label ?? []))];
  }

  pickedTiles(ids = this.multi): string[] {
    return distinctTiles(this.items, this.state, ids);
  }

  linkCheck(ids = this.multi): LinkVerdict {
    return linkCheck(this.items, this.state, ids);
  }

  /** Gives the tile to the item and to all that are linked with it. */
  assign(itemId: string, tileId: string | null | undefined, options?: Parameters<typeof this.edit>[1]): void {
    this.edit(() => this.#put(itemId, tileId ?? null), options);
  }

  /** Gives the tile to the item and its twin alone. Returns whether they had to leave their group for that. */
  assignOnly(itemId: string, tileId: string | null): boolean {
    if (this.#refusesParting(this.atom(itemId))) return false;
    let moved = false;
    this.edit((state) => {
      moved = unlinkItems(this.items, state, [itemId]) > 0;
      this.#put(itemId, tileId);
    });
    return moved;
  }

  unlink(id: string): void {
    if (this.#refusesParting(this.atom(id))) return;
    this.edit((state) => unlinkItems(this.items, state, [id]));
  }

  relink(id: string): void {
    this.edit((state) => relinkItems(this.items, state, [id]));
  }

  linkPicked(tileId?: string | null): LinkVerdict {
    const verdict = this.readOnly ? "few" : this.linkCheck();
    if (verdict !== "ok") return verdict;
    const picked = this.multi;
    this.edit((state) => linkItems(this.items, state, picked, tileId));
    this.selectLane(picked[0] ?? null);
    return verdict;
  }

  /** Returns how many groups were split. */
  unlinkFrame(frameId: string): number {
    if (this.#refusesParting(this.frameItems(frameId))) return 0;
    let split = 0;
    this.edit((state) => (split = frameOwn(this.items, state, frameId, this.#idsIn(frameId))));
    return split;
  }

  relinkFrame(frameId: string): void {
    this.edit((state) => frameFollow(this.items, state, this.#idsIn(frameId)));
  }

  /** Call it inside `edit`, after the parameters are set: it makes no step of its own. */
  restoreLinks(links: Readonly<Record<string, string>>, onlyFrame?: string): void {
    if (this.readOnly) return;
    const idsBefore = onlyFrame ? this.#idsIn(onlyFrame) : [];
    // The new parameters may add lanes, which have links too.
    this.rebuild();
    setLinkMap(this.items, this.state, links, onlyFrame ? [...idsBefore, ...this.#idsIn(onlyFrame)] : undefined);
  }

  resetLinks(): void {
    this.edit((state) => resetLinks(this.items, state));
  }

  /** The strips that come from a garment's answers stay. */
  clearAll(): void {
    this.edit((state) => {
      const asked = Object.entries(state.groupAssignments).filter(([groupId]) => this.garment?.isAsked(groupId));
      state.groupAssignments = Object.fromEntries(asked);
      state.laneOverrides = {};
    });
  }

  /** Returns how many groups were filled. */
  fillEmpty(): number {
    const chosen = tilesForEmptyGroups(this.items, this.state, this.lib.tiles);
    const isFilled = this.edit((state) => Object.assign(state.groupAssignments, Object.fromEntries(chosen)));
    // An answer may not be able to name the tile.
    return isFilled ? [...chosen.keys()].filter((groupId) => this.state.groupAssignments[groupId]).length : 0;
  }

  startSwap(): void {
    if (this.readOnly) return;
    this.swapMode = { a: null };
    this.emit();
  }

  cancelSwap(): void {
    if (!this.swapMode) return;
    this.swapMode = null;
    this.emit();
  }

  /** Returns whether this pick swapped two tiles. Picking the first tile again takes it back. */
  pickSwap(tileId: string): boolean {
    if (!this.swapMode) return false;
    const { a: first } = this.swapMode;
    const completes = first !== null && first !== tileId;
    this.swapMode = completes ? null : { a: first === null ? tileId : null };
    const isSwapped = completes && this.swap(first, tileId);
    this.emit();
    return isSwapped;
  }

  /** Returns whether anything changed. */
  swap(a: string, b: string): boolean {
    if (this.#wouldShareAnswer(a, b) || this.#wouldShareAnswer(b, a)) {
      this.notify(t("garment.noSwap"));
      return false;
    }
    return this.edit(({ groupAssignments, laneOverrides }) => {
      for (const tiles of [groupAssignments, laneOverrides]) {
        for (const [key, id] of Object.entries(tiles)) if (id === a || id === b) tiles[key] = id === a ? b : a;
      }
    });
  }

  /** One answer fills all lanes of its question: a strip for some of them would still change the others. */
  #refusesParting(items: readonly SheetItem[]): boolean {
    const asked = items.filter((item) => this.garment?.isAsked(groupIdOf(this.state, item)));
    const ids = asked.map(({ id }) => id);
    const isRefused = sharedOutside(this.items, this.state, ids).length > 0;
    if (isRefused) this.notify(t("garment.noOnly"));
    return isRefused;
  }

  /** Whether a tile that only an answer put on the sheet would take the place of one of the design's own. */
  #wouldShareAnswer(tileId: string, replaced: string): boolean {
    const own = Object.entries(this.state.groupAssignments).filter(([groupId]) => !this.garment?.isAsked(groupId));
    const ownTiles = own.map(([, id]) => id);
    return this.garment !== undefined && ownTiles.includes(replaced) && !ownTiles.includes(tileId);
  }

  #groupOf(itemId: string): string | undefined {
    const item = this.item(itemId);
    return item ? groupIdOf(this.state, item) : undefined;
  }

  #put(itemId: string, tileId: string | null): void {
    const groupId = this.#groupOf(itemId);
    if (groupId !== undefined) this.state.groupAssignments[groupId] = tileId;
  }

  #idsIn(frameId: string): string[] {
    return this.frameItems(frameId).map(({ id }) => id);
  }
}
