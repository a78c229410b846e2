import type { EngineTile } from "#pattern/render/tile.ts";
import type { BuiltGeometry } from "#pattern/template/built-geometry.ts";
import type { SetState } from "#shared/business/tappe/set-state.ts";

/* The messages between `sheet-pictures.ts` and its worker. */

export interface PictureJob {
  readonly built: BuiltGeometry;
  readonly state: SetState;
  /** A tile keeps its key from job to job, so that the worker can go on using its analysed copy. */
  readonly tiles: readonly { readonly key: number; readonly tile: EngineTile }[];
  /** The sheet's SVG, or a PNG of this width in pixels. */
  readonly format: "svg" | number;
}

export type PictureAnswer = { readonly picture: Blob } | { readonly failure: string };
