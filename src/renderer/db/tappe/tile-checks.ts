import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";
import { MAX_TILE_WIRE_CHARS } from "#shared/constants/patterns.ts";
import { createTappeTileSchema } from "#shared/inputs/tappe-tiles.ts";
import type { z } from "#shared/inputs/zod.ts";

export type CheckedTile = z.output<typeof createTappeTileSchema>;

interface TileProblem {
  /** Such as "paths.3"; "document" when it concerns no single field. */
  readonly field: string;
  readonly constraint: string;
}

/** Returns the tile with its texts trimmed, or the first thing that is wrong with it. */
export function checkTile(
  candidate: object,
): { readonly tile: CheckedTile; readonly problem?: never } | { readonly problem: TileProblem } {
  const { data, error } = createTappeTileSchema.safeParse(candidate);
  if (error) {
    const [issue] = error.issues;
    return { problem: { field: issue?.path.join(".") || "document", constraint: issue?.message || "invalid" } };
  }
  if (JSON.stringify(data).length <= MAX_TILE_WIRE_CHARS) return { tile: data };
  return { problem: { field: "paths", constraint: "This drawing is too large to send (over 900 KB)." } };
}

/** No two active tiles of a brand have the same key. */
export const tileKey = ({ library = "", code }: Pick<TappeTile, "library" | "code">): string =>
  `${library}|${code.trim().toLowerCase()}`;
