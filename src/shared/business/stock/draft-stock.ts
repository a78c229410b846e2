import type {
  DraftCloth,
  DraftGarment,
  DraftGoods,
  StockOverride,
  TypedCloth,
} from "#shared/collections/order-draft/order-draft.blocks.ts";
import { sumStockQuantities } from "#shared/utils/quantities.ts";

type GoodsGarment = DraftGarment & { readonly goods: DraftGoods };
type DraftStockCloth = DraftCloth & DraftGoods & { readonly kind: "stock" };

type DraftLine = Pick<DraftGarment, "orderDetailId" | "goods" | "cloth">;

export const isGoodsGarment = (garment: DraftGarment): garment is GoodsGarment => garment.goods !== undefined;

/** The schema leaves the stock fields optional because own cloth has none. */
const isStockCloth = (cloth: DraftCloth | undefined): cloth is DraftStockCloth =>
  cloth?.kind === "stock" &&
  cloth.variantId !== undefined &&
  cloth.quantity !== undefined &&
  cloth.saleMovementId !== undefined &&
  cloth.saleCancelMovementId !== undefined;

/** What a line of the draft draws from stock: its goods, or its cloth. */
export const stockLineOfDraft = ({ goods, cloth }: Pick<DraftGarment, "goods" | "cloth">): DraftGoods | undefined =>
  goods ?? (isStockCloth(cloth) ? cloth : undefined);

/** What a garment's cloth still needs before it is a choice. */
export type ClothPending = "fabric" | "length" | "discount";

export function clothPendingOf(typed: TypedCloth | undefined): ClothPending | undefined {
  if (!typed) return undefined;
  if (!typed.variantId) return "fabric";
  return typed.length === undefined ? "discount" : "length";
}

export const hasClothDiscount = ({ cloth, typedCloth }: Pick<DraftGarment, "cloth" | "typedCloth">): boolean =>
  typedCloth?.discount !== undefined || (cloth?.kind === "stock" && (cloth.discountAmount ?? 0) > 0);

export function lineOverrideOf(override: StockOverride | undefined): StockOverride | undefined {
  if (!override) return undefined;
  const { approvedById, approvedByName, reason, note, quantity } = override;
  return { approvedById, approvedByName, reason, ...(note !== undefined && { note }), quantity };
}

/** Goods and cloth of one variant come off the same shelf, so they count together. */
export function quantityOnTicketExcept(garments: readonly DraftLine[], variantId: string, garmentId: string): number {
  const others = garments.filter(({ orderDetailId }) => orderDetailId !== garmentId);
  return sumStockQuantities(stockLinesOf(others, variantId).map(({ quantity }) => quantity));
}

/** An approval is stored on one line but applies to the variant on the whole order. The largest quantity wins. */
export function ticketOverrideFor(garments: readonly DraftLine[], variantId: string): StockOverride | undefined {
  const approvals = stockLinesOf(garments, variantId).flatMap(({ override }) => override ?? []);
  return lineOverrideOf(approvals.toSorted((a, b) => b.quantity - a.quantity)[0]);
}

const stockLinesOf = (garments: readonly DraftLine[], variantId: string): DraftGoods[] =>
  garments.flatMap((garment) => stockLineOfDraft(garment) ?? []).filter((line) => line.variantId === variantId);
