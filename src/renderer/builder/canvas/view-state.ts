import type { Point, Rect } from "#pattern/geometry/point.ts";
import type { Gesture } from "#ui/builder/canvas/gestures/gesture.ts";
import type { Scene } from "#ui/builder/canvas/scene.ts";
import type { SheetViewEvents, Tool } from "#ui/builder/canvas/view-contract.ts";
import type { Viewport } from "#ui/builder/canvas/viewport.ts";

/** Holds ids, because every change of the design creates new geometry. */
export interface Hover {
  readonly itemId?: string;
  readonly frameId?: string;
  /** A handle of the hovered frame. */
  readonly knobId?: string;
  readonly sheetHandleId?: string;
  /** The pointer is where a drag would slide the pocket. */
  readonly onPocketBody?: boolean;
  /** Shift, Ctrl or Cmd was held. */
  readonly modified?: boolean;
}

export interface LockBox {
  readonly id: string;
  readonly box: Rect;
}

/**
 * The state that the parts of one canvas share. Input writes it and painting reads it, except `lockBoxes`, which
 * painting writes.
 */
export interface ViewState {
  readonly readOnly: boolean;
  readonly events: SheetViewEvents;
  readonly viewport: Viewport;
  /** For each frame, the handle that the arrow keys move. */
  readonly lastHandles: Map<string, string>;
  scene?: Scene;
  tool: Tool;
  spaceHeld: boolean;
  /** Where the pointer is on the canvas. */
  cursor?: Point;
  hover: Hover;
  gesture?: Gesture;
  /** The item under a tile that is being dragged. */
  drop?: { readonly itemId: string; readonly only: boolean };
  /** What floats over the canvas. Names and sizes keep clear of it. */
  covered: readonly Rect[];
  /** The padlock buttons of the last painted frame. */
  lockBoxes: readonly LockBox[];
  setCursorStyle(style: string): void;
  requestDraw(): void;
}
