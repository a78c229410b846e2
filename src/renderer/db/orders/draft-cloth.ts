import { lineOverrideOf } from "#shared/business/stock/draft-stock.ts";
import type { StockItem } from "#shared/business/stock/stock-line.ts";
import type { OrderCloth } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { DraftCloth, DraftGarment, StockOverride } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { appError } from "#shared/errors.ts";
import { newMovementIds, updateGarment } from "#ui/db/orders/draft-garments.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** What the cloth form holds. */
export type ClothChoice =
  | { readonly kind: "own"; readonly note?: string }
  | {
      readonly kind: "stock";
      readonly variantId: string;
      /** In the product's unit. */
      readonly quantity: number;
      readonly discountAmount?: number;
      readonly override?: StockOverride;
    };

/** Puts back the approval, which the cloth form leaves out. Its own quantity says what length it covers. */
export function withHeldApproval<Choice extends ClothChoice>(
  choice: Choice,
  held: ClothChoice | DraftCloth | undefined,
): Choice {
  if (choice.kind !== "stock" || choice.override || held?.kind !== "stock") return choice;
  return held.override && held.variantId === choice.variantId ? { ...choice, override: held.override } : choice;
}

/** A garment keeps its movement ids while it has stock cloth. */
export function clothFromChoice(choice: ClothChoice, held: DraftCloth | undefined): DraftCloth {
  if (choice.kind === "own") {
    const note = choice.note?.trim();
    return { kind: "own", ...(note && { note }) };
  }
  const { variantId, quantity, discountAmount = 0, override } = withHeldApproval(choice, held);
  const { saleMovementId, saleCancelMovementId } = held?.kind === "stock" ? held : newMovementIds();
  return {
    kind: "stock",
    variantId,
    quantity,
    saleMovementId,
    saleCancelMovementId,
    ...(discountAmount > 0 && { discountAmount }),
    ...(override && { override: { ...override } }),
  };
}

/** On a repeated garment, "no cloth" is an answer too. */
export const withClothChoice = (garment: DraftGarment, choice: ClothChoice | undefined): DraftGarment => ({
  ...garment,
  cloth: choice && clothFromChoice(choice, garment.cloth),
  notCopied: garment.notCopied && { ...garment.notCopied, cloth: false },
});

/**
 * Cloth for a garment that is on an order already. The order's other garments are not counted: their cloth left the
 * stock when they were saved. `puttingBack` is what this garment's change returns to the stock.
 */
export const amendedCloth = (
  orderDetailId: string,
  choice: ClothChoice,
  stored: OrderCloth | undefined,
  puttingBack: number | undefined,
): StockItem => ({
  orderDetailId,
  stored,
  drawn: clothFromChoice(choice, undefined),
  override: choice.kind === "stock" ? lineOverrideOf(choice.override) : undefined,
  puttingBack,
});

export const setDraftCloth = (
  database: TillDatabase,
  draftId: string,
  lineId: string,
  choice: ClothChoice,
): Promise<void> =>
  updateGarment(database, draftId, lineId, (garment) => {
    if (!garment.goods) return withClothChoice(garment, choice);
    throw appError("VALIDATION_FAILED", "A goods line carries no cloth.", {
      field: "cloth",
      constraint: "beside_goods",
    });
  });

export const clearDraftCloth = (database: TillDatabase, draftId: string, lineId: string): Promise<void> =>
  updateGarment(database, draftId, lineId, (garment) => withClothChoice(garment, undefined));

export const setDraftClothOverride = (
  database: TillDatabase,
  draftId: string,
  lineId: string,
  override: StockOverride | undefined,
): Promise<void> =>
  updateGarment(database, draftId, lineId, (garment) => {
    if (garment.cloth?.kind === "stock") return { ...garment, cloth: { ...garment.cloth, override } };
    throw appError("VALIDATION_FAILED", "That garment draws no cloth from stock.", {
      field: "cloth",
      constraint: "required",
    });
  });
