import { frameOfPart } from "#pattern/design/hit-tests.ts";
import { linkedIds } from "#pattern/design/link-groups.ts";
import { itemsOf, type SheetItem } from "#pattern/design/sheet-items.ts";
import type { Polygon } from "#pattern/geometry/point.ts";
import { type EngineTile, tilesById } from "#pattern/render/tile.ts";
import type { Frame } from "#pattern/template/built-geometry.ts";
import { lockIdOf } from "#pattern/template/locks.ts";
import { valueInForce } from "#pattern/template/pocket-inset.ts";
import { resolveTileId } from "#pattern/template/tile-resolution.ts";
import type { SheetViewData } from "#ui/builder/canvas/view-contract.ts";

/** A snapshot, and what input and painting look up in it. */
export class Scene {
  readonly data: SheetViewData;
  readonly items: readonly SheetItem[];
  readonly selectedItem?: SheetItem;
  readonly selectedFrame?: Frame;
  /** The piece whose knobs are live: the selected one, or that of the selected item. */
  readonly activeFrame?: Frame;

  constructor(data: SheetViewData, previous?: Scene) {
    this.data = data;
    this.items = previous?.data.built === data.built ? previous.items : itemsOf(data.built);
    this.selectedItem = this.item(data.selectedLaneId);
    this.selectedFrame = this.frame(data.selectedFrameId);
    this.activeFrame = this.selectedFrame ?? (this.selectedItem && this.frameOf(this.selectedItem));
  }

  get wholeSetSelected(): boolean {
    return !this.data.selectedLaneId && !this.data.selectedFrameId;
  }

  item(id: string | null | undefined): SheetItem | undefined {
    return this.items.find((item) => item.id === id);
  }

  frame(id: string | null | undefined): Frame | undefined {
    return this.data.built.frames.find((frame) => frame.id === id);
  }

  /** The areas beside the pocket belong to no piece. */
  frameOf(item: SheetItem): Frame | undefined {
    return frameOfPart(this.data.built.frames, item.partId);
  }

  linkedWith(item: SheetItem): SheetItem[] {
    const ids = linkedIds(this.items, this.data.state, item.id);
    return this.items.filter(({ id }) => ids.has(id));
  }

  isEmpty(item: SheetItem): boolean {
    return !resolveTileId(this.data.state, item);
  }

  /** Also `undefined` for a tile that the library does not hold. */
  tileOf(item: SheetItem): EngineTile | undefined {
    return tilesById(this.data.lib).get(resolveTileId(this.data.state, item) ?? "");
  }

  isLocked(frameId: string): boolean {
    return this.data.locked.includes(lockIdOf(frameId));
  }

  paramValue(key: string): number {
    return valueInForce(this.data.state.params, key);
  }

  /** Only the pocket and its triangle have one: they reach into the yoke, where their rectangles would mislead. */
  pocketOutline({ id }: Frame): Polygon | undefined {
    if (id !== "pendul" && id !== "tikon") return undefined;
    return this.data.built.parts.find((part) => part.id === id)?.outline[0];
  }
}
