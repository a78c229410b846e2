import type { Point } from "#pattern/geometry/point.ts";
import type { RenderedSheet } from "#pattern/render/sheet.ts";
import type { TileLibrary } from "#pattern/render/tile.ts";
import type { BuiltGeometry } from "#pattern/template/built-geometry.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";
import type { TappeUnit } from "#shared/constants/patterns.ts";

/** The drag data type under which a dragged tile carries its id. */
export const TILE_DRAG_TYPE = "text/tile-id";

export type Tool = "select" | "hand";

/** What the canvas shows. It never changes any of it. */
export interface SheetViewData {
  /** Without the pieces that are hidden from view. */
  readonly built: BuiltGeometry;
  /** While `live` it is rendered only when it is read, which no frame of the drag does. */
  readonly sheet: RenderedSheet;
  /** A size is being dragged, here or on a slider. */
  readonly live: boolean;
  readonly outlines: boolean;
  readonly state: SetState;
  readonly lib: TileLibrary;
  readonly unit: TappeUnit;
  readonly selectedLaneId: string | null;
  readonly selectedFrameId: string | null;
  /** The items picked for linking, in the order of picking. */
  readonly multiIds: readonly string[];
  readonly pickMode: boolean;
  readonly showLinks: boolean;
  readonly locked: readonly string[];
}

interface HoverInfo {
  readonly laneId: string | null;
  readonly frameId: string | null;
  readonly cursorMm: Point;
}

/** What the user did. A drag sends at most one value per frame without `commit`, and then one with it. */
export interface SheetViewEvents {
  selectLane(id: string | null): void;
  selectFrame(id: string | null): void;
  paramDrag(key: string, valueMm: number, commit: boolean): void;
  /** Without it the sheet has no handles. */
  sheetDrag?(widthMm: number, heightMm: number, commit: boolean): void;
  lockedTry?(lockId: string): void;
  /** Returns whether the size cannot be changed, and says why. */
  refusesSize?(paramKey: string): boolean;
  toggleLock?(lockId: string): void;
  toggleLane?(id: string): void;
  drill?(direction: "in" | "out"): void;
  /** With `only`, the tile is meant for this item and not for those linked with it. */
  dropTile(itemId: string, tileId: string, only: boolean): void;
  hover?(info: HoverInfo | null): void;
}
