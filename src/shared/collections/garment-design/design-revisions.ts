import type { GarmentDesign } from "#shared/collections/garment-design/garment-design.schema.ts";
import { MAX_GARMENT_DESIGN_JSON_CHARS } from "#shared/constants/patterns.ts";

/** What is drawn, without whose garment it is. */
export type GarmentDesignContent = Pick<
  GarmentDesign,
  "setId" | "setName" | "templateId" | "templateVersion" | "state" | "tiles" | "codes" | "drawingKey"
>;

export const FIRST_GARMENT_DESIGN_REVISION = 1;

/** The design that holds for a garment. */
export const latestGarmentDesign = <D extends Pick<GarmentDesign, "designRevision">>(
  designs: readonly D[],
): D | undefined => designs.toSorted((a, b) => b.designRevision - a.designRevision)[0];

export const nextGarmentDesignRevision = (revisions: readonly number[]): number =>
  Math.max(FIRST_GARMENT_DESIGN_REVISION - 1, ...revisions) + 1;

/** Whether a fresh capture draws anything else than the design that holds. */
export const garmentDesignChanged = (
  latest: Pick<GarmentDesign, "drawingKey"> | undefined,
  drawingKey: string,
): boolean => latest?.drawingKey !== drawingKey;

/**
 * Whether a push to head office can carry the design; one that is too large must not be saved. Only the content counts,
 * so that a design which fitted when it was captured still fits as a document.
 */
export function isGarmentDesignWithinSize(design: GarmentDesignContent): boolean {
  const { setId, setName, templateId, templateVersion, state, tiles, codes, drawingKey } = design;
  const content = { setId, setName, templateId, templateVersion, state, tiles, codes, drawingKey };
  return JSON.stringify(content).length <= MAX_GARMENT_DESIGN_JSON_CHARS;
}
