import { MOTIFS, STITCHED_MOTIFS, STITCHED_STRIPS, STRIPS } from "#dev/shop/tile-drawings.ts";
import type { EngineTile } from "#pattern/render/tile.ts";

/** The sample shop's tiles, with their codes as ids. Every call makes new objects, which no cache knows yet. */
export const sampleTiles = (): EngineTile[] =>
  [...STRIPS, ...STITCHED_STRIPS, ...MOTIFS, ...STITCHED_MOTIFS].map(({ code, names, ...drawing }) => ({
    ...drawing,
    id: code,
    name: names.en,
  }));

/** The strips go to the lanes in turn, from the edge inward. */
function assign(strips: readonly string[], motifs: Record<string, string>): Record<string, string> {
  const lanes = Array.from({ length: 10 }, (_, k) => [
    [`ring-${k + 1}`, strips[k % strips.length]],
    [`band-${k + 1}`, strips.at(-1 - (k % strips.length))],
  ]);
  return { ...Object.fromEntries(lanes.flat()), centre: strips[1], ...motifs };
}

export const PLAIN_TILES = assign(["102", "108", "101", "107", "106", "104", "103", "105"], {
  "yoke-fill": "204",
  "pocket-fill": "201",
  kudok: "204",
  flank: "201",
  buti: "202",
  cap: "203K",
});

/** Thousands of points in every tile but the caps. */
export const STITCHED_TILES = assign(["109", "110"], {
  "yoke-fill": "206",
  "pocket-fill": "205",
  kudok: "205",
  flank: "206",
  buti: "205",
  cap: "203K",
});
