import type { GarmentDesign } from "#shared/collections/garment-design/garment-design.schema.ts";
import { MAX_GARMENT_DESIGN_JSON_CHARS } from "#shared/constants/patterns.ts";

export const FIRST_GARMENT_DESIGN_REVISION = 1;

export const nextGarmentDesignRevision = (revisions: readonly number[]): number =>
  Math.max(FIRST_GARMENT_DESIGN_REVISION - 1, ...revisions) + 1;

/** Whether a new capture would draw something different from the current design. */
export const garmentDesignChanged = (
  latest: Pick<GarmentDesign, "drawingKey"> | undefined,
  drawingKey: string,
): boolean => latest?.drawingKey !== drawingKey;

/** Whether a design, or the document that holds one, fits into one push to head office. One that does not is not saved. */
export const isGarmentDesignWithinSize = (design: object, reservedChars = 0): boolean =>
  JSON.stringify(design).length + reservedChars <= MAX_GARMENT_DESIGN_JSON_CHARS;
