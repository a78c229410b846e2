import { firstValueFrom } from "rxjs";
import { log } from "#bridge/page/client.ts";
import type { GarmentAnswers } from "#pattern/design/answers.ts";
import type { DesignSources } from "#pattern/design/capture.ts";
import type { GarmentDesignFields } from "#shared/collections/garment-design/garment-design.schema.ts";
import type { DraftGarment } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { TAPPE_SET_BUSINESS_LINES } from "#shared/constants/patterns.ts";
import { shortReason } from "#shared/utils/unknown-values.ts";
import { garmentSets$, tileCodes$ } from "#ui/db/tappe/reads.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/* Freezes the designs of garments. No capturer ever rejects: a design that cannot be frozen must not block a sale. */

/** The parts of an attribute chain that a capture needs. */
export type OrderForm = Pick<GarmentAnswers, "fields" | "options">;

type Garment = Pick<DesignSources, "entries" | "pickedSetId" | "ordered">;

export type GarmentDesignCapturer = (
  garment: Garment & { readonly businessLine: BusinessLine },
) => Promise<GarmentDesignFields | null>;

/** Resolves to the designs by `orderDetailId`, for the garments that got one. */
export type DraftDesignCapturer = (draft: {
  readonly businessLine?: BusinessLine | undefined;
  readonly garments: readonly Pick<DraftGarment, "orderDetailId" | "entries" | "designSetId">[];
}) => Promise<ReadonlyMap<string, GarmentDesignFields>>;

export const tillDesignCapturer =
  (database: TillDatabase, brandId: string, form: OrderForm): GarmentDesignCapturer =>
  async (garment) =>
    (await tryDesign(database, brandId, form, garment)) ?? null;

/** Resolves to `null` if the garment has no design, and to `undefined` if an error kept it from being drawn. */
export async function tryDesign(
  database: TillDatabase,
  brandId: string,
  form: OrderForm,
  { businessLine, ...garment }: Parameters<GarmentDesignCapturer>[0],
): Promise<GarmentDesignFields | null | undefined> {
  try {
    const capture = await prepareCapture(database, { brandId, businessLine, form }, garment.ordered?.design?.setId);
    return capture ? await capture(garment) : null;
  } catch (error) {
    warnOf("garment design not captured", error);
    return undefined;
  }
}

export const draftDesignCapturer =
  (database: TillDatabase, brandId: string, form: OrderForm): DraftDesignCapturer =>
  async ({ businessLine, garments }) => {
    const designs = new Map<string, GarmentDesignFields>();
    try {
      const capture = businessLine && (await prepareCapture(database, { brandId, businessLine, form }));
      for (const { orderDetailId, entries, designSetId } of garments) {
        const design = await capture?.({ entries, pickedSetId: designSetId });
        if (design) designs.set(orderDetailId, design);
      }
    } catch (error) {
      warnOf("garment designs not captured", error);
    }
    return designs;
  };

/** Reads the line's sets and the tiles' codes once. Returns `undefined` for a line without sets, which never loads the engine. */
async function prepareCapture(
  database: TillDatabase,
  { form, ...line }: { readonly brandId: string; readonly businessLine: BusinessLine; readonly form: OrderForm },
  ownSetId?: string,
) {
  if (!TAPPE_SET_BUSINESS_LINES.some((patterned) => patterned === line.businessLine)) return undefined;
  const sets = await firstValueFrom(garmentSets$(database, { ...line, usedIds: ownSetId ? [ownSetId] : [] }));
  if (sets.length === 0) return undefined;
  const [codes, brand, { candidateTileIds, fitsInDocument, resolveGarmentDesign }] = await Promise.all([
    firstValueFrom(tileCodes$(database, line.brandId)),
    database.brands.get(line.brandId),
    import("#pattern/design/capture.ts"),
  ]);

  return async (garment: Garment): Promise<GarmentDesignFields | null | undefined> => {
    try {
      const sources = { ...garment, fields: form.fields, options: form.options, country: brand?.countryCode, sets };
      // The whole library can be 50 MB, and a customer is waiting.
      const tiles = await database.tappe_tiles.getMany(candidateTileIds(sources, codes));
      const design = resolveGarmentDesign({ ...sources, tiles });
      if (!design || fitsInDocument(design)) return design;
      log.warn("orders", "garment design over the size cap, not saved", { setId: design.setId });
      return null;
    } catch (error) {
      warnOf("garment design not captured", error);
      return undefined;
    }
  };
}

const warnOf = (message: string, error: unknown) => log.warn("orders", message, { reason: shortReason(error) });
