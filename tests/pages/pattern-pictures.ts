// Our own picture of a sheet, and the comparison of pictures, for `tests/pattern-pictures.test.ts`.
import type { EngineTile } from "#pattern/render/tile.ts";
import type { ParamMap } from "#pattern/template/params.ts";
import { drawSet } from "#pattern/testing/sheets.ts";
import { printablePicture } from "#ui/features/printing/printable-picture.ts";
import { exportPng, type PngOptions } from "#ui/images/export-png.ts";
import type { Picture, PicturesPage } from "../pattern-pictures-page.ts";

async function png(params: ParamMap, tiles: EngineTile[], tileIds: Record<string, string>, options: PngOptions) {
  // The outlines are switched on to show that a PNG leaves them out.
  const blob = await exportPng(drawSet(params, tiles, (id) => tileIds[id], { includeOutlines: true }).sheet, options);
  const reader = new FileReader();
  await new Promise((resolve) => {
    reader.addEventListener("load", resolve);
    reader.readAsDataURL(blob);
  });
  // Strips the "data:image/png;base64," prefix, which inkOf puts back. Base64 has no comma, so the
  // greedy match ends at the right one.
  return (reader.result as string).replace(/^.*,/, "");
}

/** 1 for each pixel that is more ink than paper. */
async function inkOf({ base64, margin }: Picture, width: number, height: number): Promise<Uint8Array> {
  const bitmap = await createImageBitmap(await (await fetch(`data:image/png;base64,${base64}`)).blob());
  const surface = new OffscreenCanvas(width, height).getContext("2d", { willReadFrequently: true })!;
  // The negative offset pushes the margin off the canvas, so pictures with different margins line
  // up at the same corner.
  surface.drawImage(bitmap, -margin, -margin);
  const { data } = surface.getImageData(0, 0, width, height);
  const ink = new Uint8Array(width * height);
  // Reads only the red byte of the four per pixel: 127 counts as ink, 128 as paper.
  for (let i = 0; i < ink.length; i++) ink[i] = data[4 * i]! < 128 ? 1 : 0;
  return ink;
}

async function differences(pictures: Picture[], width: number, height: number): Promise<number[]> {
  const inks = await Promise.all(pictures.map((picture) => inkOf(picture, width, height)));
  // The pixel itself and the eight around it, as index offsets. For a width of 100 these are -101,
  // -100, -99, -1, 0, 1, 99, 100 and 101.
  const neighbours = [-width, 0, width].flatMap((row) => [row - 1, row, row + 1]);
  const isOnEdge = (ink: Uint8Array, at: number) => neighbours.some((offset) => ink[at + offset] !== ink[at]);
  // Compares each pair once, in the order 0-1, 0-2, 1-2 for three pictures.
  return inks.flatMap((a, index) =>
    inks.slice(index + 1).map((b) => {
      // The result is a share of the pixels inked in either picture: 3 differing out of 200 inked
      // give 0.015. A differing pixel on an edge in both pictures is not counted, so outlines may
      // shift slightly.
      let [inked, differing] = [0, 0];
      for (let at = 0; at < a.length; at++) {
        inked += a[at]! | b[at]!;
        if (a[at] !== b[at] && !(isOnEdge(a, at) && isOnEdge(b, at))) differing++;
      }
      return differing / inked;
    }),
  );
}

Object.assign(globalThis, { pictures: { png, differences, printablePicture } satisfies PicturesPage });
