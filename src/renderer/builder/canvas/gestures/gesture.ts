import { distance, type Point } from "#pattern/geometry/point.ts";
import type { Frame, Handle, Size } from "#pattern/template/built-geometry.ts";
import { DRAG_THRESHOLD } from "#ui/builder/canvas/constants.ts";

/** A pointer at one moment, in pixels from the canvas's corner. */
export interface PointerSample extends Point {
  readonly shift: boolean;
  /** Ctrl or Cmd. */
  readonly command: boolean;
}

export interface HandleDrag {
  readonly frame: Frame;
  readonly handle: Handle;
  readonly value: number;
}

interface SheetDrag extends Size {
  readonly handleId: string;
}

/** One state of the pointer between its press and its release. */
export interface Gesture {
  readonly mode: "press" | "pan" | "pinch" | "handle" | "sheet";
  readonly handleDrag?: HandleDrag;
  readonly sheetDrag?: SheetDrag;
  /** Returns the state that takes over, if there is one. That state then gets the same move. */
  move(pointer: PointerSample): Gesture | undefined;
  /** Sends the value that results from the latest moves. Called once per frame. */
  flush?(): void;
  /** Ends the drag as one undo step: on a release, but also on a cancel or a second finger. */
  commit?(): void;
  /** Follows `commit` when the pointer was really released. */
  release?(pointer: PointerSample): void;
}

export const isDrag = (press: Point, pointer: Point): boolean => distance(press, pointer) > DRAG_THRESHOLD;

export const isModified = ({ shift, command }: PointerSample): boolean => shift || command;
