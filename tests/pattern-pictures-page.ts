import type { EngineTile } from "#pattern/render/tile.ts";
import type { ParamMap } from "#pattern/template/params.ts";

/** A PNG, and how many pixels from its corner the sheet begins. */
export interface Picture {
  readonly base64: string;
  readonly margin: number;
}

/** What `pages/pattern-pictures.ts` offers as the global `pictures`. */
export interface PicturesPage {
  png(
    params: ParamMap,
    tiles: EngineTile[],
    tileIds: Record<string, string>,
    options: { widthPx?: number; title?: string },
  ): Promise<string>;
  /** For each pair: the share of the inked pixels that differ, those on an edge in both pictures apart. */
  differences(pictures: Picture[], width: number, height: number): Promise<number[]>;
  printablePicture(svg: string): Promise<string>;
}
