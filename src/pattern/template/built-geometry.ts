import type { Point, Rect } from "#pattern/geometry/point.ts";

/*
 * The flat sheet that a template builds: millimetres from its top-left corner, x to the right and y downward. It says
 * where tiles go, never which. Labels are English and translated where they are shown.
 */

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface BuiltGeometry {
  /** The fixed size when one is set, else `content`. Pieces are never moved or scaled to fit it. */
  readonly sheet: Size;
  /** What the pieces need, margins included. */
  readonly content: Size;
  readonly parts: readonly SheetPart[];
  readonly lanes: readonly Lane[];
  readonly stamps: readonly Stamp[];
  readonly fills: readonly Fill[];
  readonly solids: readonly Solid[];
  readonly frames: readonly Frame[];
  readonly cuts: readonly Cut[];
}

/** A piece of cloth, and one layer of the drawing. */
export interface SheetPart {
  readonly id: string;
  readonly label: string;
  readonly outline: readonly (readonly Point[])[];
}

/** Something that shows a tile. An id with the segment "R" names the mirror twin of an "L" item. */
export interface TiledItem {
  readonly id: string;
  readonly partId: string;
  readonly label: string;
  /** The group whose tile it shows, unless the design's link map moves it. */
  readonly linkGroup: string;
}

/** A band along which a strip tile repeats. */
export interface Lane extends TiledItem {
  /** The centre line. */
  readonly path: readonly Point[];
  readonly closed: boolean;
  readonly width: number;
  /** The side of the path, as it runs, that faces the piece's edge. */
  readonly outward: "left" | "right";
  /** The order question whose answer picks the tile. */
  readonly codeField: string;
  /** The ends of an open lane are cut along this horizontal line instead of across the lane. */
  readonly capY?: number;
  /** Per vertex: the tile bends through it instead of meeting a corner. */
  readonly smooth?: readonly boolean[];
}

/** Single motifs, each scaled into a square. */
export interface Stamp extends TiledItem {
  /** The centres. */
  readonly at: readonly Point[];
  readonly size: number;
  readonly codeField?: string;
  /** A suffix that is tried first when the tile is chosen by code. */
  readonly variant?: string;
}

export type FillMode = "column" | "medallion" | "grid" | "allover" | "zigzag" | "scatter";

/** An area filled with motifs. */
export interface Fill extends TiledItem {
  readonly area: readonly Point[];
  readonly mode: FillMode;
  readonly motifSize: number;
  /** May be negative. */
  readonly gap: number;
  /** Absent: as many as fit. */
  readonly count?: number;
  /** A thin stem joins the motifs of a column. */
  readonly stem?: boolean;
}

/** Polygons drawn solid black. */
export interface Solid {
  readonly id: string;
  readonly partId: string;
  readonly label: string;
  readonly polys: readonly (readonly Point[])[];
}

/** Where one piece lies over others: their lanes are clipped away there and their motifs left out. */
export interface Cut {
  readonly partIds: readonly string[];
  readonly hole: readonly Point[];
}

export type FrameId = "jeeg" | "tikon" | "pendul" | "daaman" | "aasteen" | "shalwar" | "back";

/** A piece as the builder shows and edits it. */
export interface Frame {
  readonly id: FrameId;
  readonly label: string;
  readonly partIds: readonly string[];
  readonly outer: Rect;
  /** The working space inside the lanes. */
  readonly inner: Rect | null;
  readonly handles: readonly Handle[];
  readonly dimensions: readonly Dimension[];
}

/** A knob: `paramKey` changes by the pointer's travel along `axis` times `factor`. */
export interface Handle {
  readonly id: string;
  readonly label: string;
  readonly at: Point;
  readonly axis: "x" | "y";
  readonly paramKey: string;
  readonly factor: number;
}

/** A measurement line, drawn `offset` away along the normal (-dy, dx) of the measured edge. */
export interface Dimension {
  readonly from: Point;
  readonly to: Point;
  readonly offset: number;
  readonly label: string;
}
