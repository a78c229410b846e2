import type { DraftGarment, DraftGoods, StockOverride } from "#shared/collections/order-draft/order-draft.blocks.ts";
import { appError } from "#shared/errors.ts";
import { sumStockQuantities } from "#shared/utils/quantities.ts";
import { newLineIds, newMovementIds, updateGarment } from "#ui/db/orders/draft-garments.ts";
import { patchDraft } from "#ui/db/orders/drafts.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export interface GoodsItem {
  readonly variantId: string;
  /** In the product's unit. */
  readonly quantity: number;
}

interface AddedGoods {
  /** Empty when the draft is gone and nothing was added. */
  readonly orderDetailId: string;
  /** The variant had a line already. */
  readonly merged: boolean;
  /** The line's quantity afterwards. */
  readonly quantity: number;
}

/** A draft holds one line per variant: adding it again raises that line's quantity. */
export async function addGoods(database: TillDatabase, draftId: string, item: GoodsItem): Promise<AddedGoods> {
  const [added] = await addGoodsItems(database, draftId, [item]);
  return added ?? { orderDetailId: "", merged: false, quantity: item.quantity };
}

/** Adds all items or none, so that trying again after a failure charges nothing twice. Empty when the draft is gone. */
export async function addGoodsItems(
  database: TillDatabase,
  draftId: string,
  items: readonly GoodsItem[],
): Promise<readonly AddedGoods[]> {
  let added: readonly AddedGoods[] = [];
  await patchDraft(database, draftId, (draft) => {
    const garments = [...draft.garments];
    added = items.map((item) => putOnDraft(garments, item));
    return { ...draft, garments };
  });
  return added;
}

/** Keeps the approval. The line's verdict decides whether it still covers the quantity. */
export const withGoodsQuantity = (line: DraftGarment, quantity: number, unreadQuantity?: string): DraftGarment => ({
  ...withGoods(line, { quantity }),
  unreadQuantity,
});

export const setGoodsQuantity = (
  database: TillDatabase,
  draftId: string,
  lineId: string,
  quantity: number,
): Promise<void> => updateGarment(database, draftId, lineId, (line) => withGoodsQuantity(line, quantity));

export const setGoodsOverride = (
  database: TillDatabase,
  draftId: string,
  lineId: string,
  override: StockOverride | undefined,
): Promise<void> => updateGarment(database, draftId, lineId, (line) => withGoods(line, { override }));

function putOnDraft(lines: DraftGarment[], { variantId, quantity }: GoodsItem): AddedGoods {
  const at = lines.findIndex(({ goods }) => goods?.variantId === variantId);
  const known = lines[at];
  if (known?.goods) {
    const sum = sumStockQuantities([known.goods.quantity, quantity]);
    lines[at] = withGoods(known, { quantity: sum });
    return { orderDetailId: known.orderDetailId, merged: true, quantity: sum };
  }
  const ids = newLineIds();
  const goods = { variantId, quantity, ...newMovementIds() };
  lines.push({ ...ids, quantity: 1, pricingTier: "normal", entries: [], goods });
  return { orderDetailId: ids.orderDetailId, merged: false, quantity };
}

function withGoods(line: DraftGarment, changes: Partial<DraftGoods>): DraftGarment {
  if (line.goods) return { ...line, goods: { ...line.goods, ...changes } };
  throw appError("VALIDATION_FAILED", "That line is not a goods line.", { field: "goods", constraint: "required" });
}
