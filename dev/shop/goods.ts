/*
 * Creates the goods a shop sells and keeps their stock as a series of movements. Categories and
 * makers are written first, then products with their variants, and then an opening delivery of
 * each variant for both stores. Sales, deliveries and cancellations all pass through one function,
 * which writes the movement and updates a running total for the main store. That total decides
 * when a sale needs a delivery beforehand and what a stock count reports.
 */
import { type Actor, type Draft, iso, type ShopBuilder } from "#dev/shop/builder.ts";
import { DAY, HOUR } from "#dev/shop/calendar.ts";
import type { GoodsDescription } from "#dev/shop/description.ts";
import { roundTo } from "#dev/shop/order-form.ts";
import { composeGoodsLine } from "#shared/business/stock/goods-verdicts.ts";
import { signedStockQuantity } from "#shared/business/stock/ledger.ts";
import type { GoodsLine } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { PRODUCT_UNITS } from "#shared/constants/products.ts";
import { ean13CheckDigit } from "#shared/utils/codes.ts";
import { sumStockQuantities } from "#shared/utils/quantities.ts";

/**
 * One sellable variant. Articles of the same product share its `product` and `description`
 * objects.
 */
interface Article {
  readonly product: Draft<"products">;
  readonly variant: Draft<"product_variants">;
  readonly description: GoodsDescription;
}

export type Warehouse = ReturnType<typeof stockGoods>;

/** Creates the goods on sale, with a ledger in which stock never goes negative. */
export function stockGoods(shop: ShopBuilder, author: Actor, storeId: string, otherStoreId: string) {
  const { random, scale, since } = shop;
  const categories = named("product_categories", (description) => description.category);
  const makers = named("product_labels", (description) => description.maker);
  // Must come after the categories and makers, whose ids are looked up while products are written.
  const articles = describeAll();
  const cloths = new Map<BusinessLine, Article[]>();
  let countedAt = since;
  // Quantities by variant id for `storeId` only. It has to exist before the opening loop below,
  // because `move` reads and writes it.
  const onHand = new Map<string, number>();

  for (const article of articles) {
    // Each store draws its own delivery size, so the two opening stocks of a variant can differ.
    move(article, storeId, since, "opening", delivery(article), "adjustment");
    move(article, otherStoreId, since, "opening", delivery(article), "adjustment");
  }
  return {
    articles,
    clothFor(line: BusinessLine): readonly Article[] {
      // The search runs once per business line. A line without cloth stores an empty list, which
      // also counts as found next time.
      const rolls = cloths.get(line) ?? articles.filter(({ description }) => description.clothFor?.includes(line));
      cloths.set(line, rolls);
      return rolls;
    },
    countIfDue,
    // Pieces are rounded to whole numbers and other units to halves, so 2.3 becomes 2.5.
    usualQuantity: ({ description: { perSale, unit } }: Article): number =>
      roundTo(random.between(...perSale), unit === "pcs" ? 1 : 0.5),
    sell,
    takeBack,
  };

  /** Every count matches the ledger. */
  function countIfDue(at: number): void {
    // Without `daysBetweenCounts` the interval is infinite and no count is made. Otherwise the
    // next interval runs from the actual count: with 30 days, a first call on day 33 makes the
    // next count due on day 63.
    if (at - countedAt < (scale.daysBetweenCounts ?? Infinity) * DAY || at > shop.now) return;
    countedAt = at;
    for (const { product, variant } of articles) {
      // Written directly instead of through `move`, because a count states the total and must not
      // change it.
      shop.add("stock_movements", at, author, {
        storeId,
        productId: product.id,
        variantId: variant.id,
        reason: "count",
        countedQuantity: onHand.get(variant.id) ?? 0,
        occurredAt: iso(at),
        receivedAt: iso(at),
        sourceKind: "count",
      });
    }
  }

  /** Records the sale of goods for an order's row. Adds a delivery first if there is too little stock. */
  function sell(
    article: Article,
    quantity: number,
    sale: { readonly at: number; readonly by: Actor; readonly sourceId: string; readonly referenceNumber: string },
  ): { readonly goodsLine: GoodsLine; readonly amount: number } {
    const { product, variant } = article;
    // The delivery is dated an hour before the sale, so the ledger shows the goods arriving first.
    // With 2 on hand, a sale of 3 triggers it; a sale of 2 does not.
    if ((onHand.get(variant.id) ?? 0) < quantity) {
      move(article, storeId, sale.at - HOUR, "received", delivery(article), "receipt");
    }
    // The movement comes before the goods line, which needs its id as `saleMovementId`.
    const movement = move(article, storeId, sale.at, "sale", quantity, "order_detail", sale);
    const { currencyCode } = shop;
    // By now the sale has been deducted from the running total, so the sold quantity itself is
    // passed as the stock on hand.
    const verdict = composeGoodsLine({
      product,
      variant,
      quantity,
      onHand: quantity,
      alreadyOnTicket: 0,
      currencyCode,
      saleMovementId: movement.id,
    });
    if (!verdict.ok) throw new Error(`${quantity} of ${variant.sku} cannot be sold.`);
    return { goodsLine: verdict.line.goodsLine, amount: verdict.line.unitAmount.amount };
  }

  /** Undoes the sale of cloth for a garment that is not made after all. */
  function takeBack(saleMovementId: string | undefined, at: number, by: Actor): void {
    // An undefined or unknown id finds no movement, and the function then ends without writing
    // anything.
    const sale = shop.documents.stock_movements.findLast(({ id }) => id === saleMovementId);
    const article = articles.find(({ variant }) => variant.id === sale?.variantId);
    if (!sale || !article || sale.quantity === undefined) return;
    const { id: cancelsMovementId, sourceId = "", referenceNumber = "" } = sale;
    const undone = { by, sourceId, referenceNumber };
    // The quantity stays positive, as in the sale; the reason decides its direction. The link to
    // the cancelled sale is set on the returned draft, since `move` has no parameter for it.
    move(article, storeId, at, "sale_cancelled", sale.quantity, "order_detail", undone).cancelsMovementId =
      cancelsMovementId;
  }

  function move(
    { product, variant }: Article,
    movedStoreId: string,
    at: number,
    reason: StockMovement["reason"],
    quantity: number,
    sourceKind: StockMovement["sourceKind"],
    sale?: { readonly by: Actor; readonly sourceId: string; readonly referenceNumber: string },
  ): Draft<"stock_movements"> {
    // Movements of the other store are recorded but not totalled, so they can't affect sales or
    // counts here.
    if (movedStoreId === storeId) {
      onHand.set(
        variant.id,
        sumStockQuantities([onHand.get(variant.id) ?? 0, signedStockQuantity({ reason, quantity })]),
      );
    }
    // Movements without sale details, such as deliveries, are credited to the author instead of a
    // cashier.
    return shop.add("stock_movements", at, sale?.by ?? author, {
      storeId: movedStoreId,
      productId: product.id,
      variantId: variant.id,
      reason,
      quantity,
      occurredAt: iso(at),
      receivedAt: iso(at),
      sourceKind,
      ...(sale && { sourceId: sale.sourceId, referenceNumber: sale.referenceNumber }),
    });
  }

  function delivery({ description: { perSale } }: Article): number {
    // A delivery is a whole multiple of the largest usual purchase, rounded up. With `perSale` [1,
    // 2.5] and a drawn factor of 10, it is 3 × 10 = 30.
    return Math.ceil(perSale[1]) * random.whole(...scale.salesPerDelivery);
  }

  function describeAll(): Article[] {
    const { goods } = shop.description;
    const all = goods.flatMap((description, index) => describe(description, index));
    // Repeats the whole list under new titles and codes until there are enough variants. The
    // length is checked only between rounds, so the result can exceed the target: 8 variants per
    // round and a target of 20 give 24. The first repeat carries the number 2.
    for (let round = 1; all.length < scale.variants; round++) {
      for (const [index, description] of goods.entries()) {
        const { title, code } = description;
        const another = { ...description, title: `${title} ${round + 1}`, code: `${code}X${round + 1}` };
        // The index continues across rounds, so barcodes built from it differ: with 10 goods, the
        // item at index 3 gets 13 in round 1.
        all.push(...describe(another, round * goods.length + index));
      }
    }
    return all;
  }

  function describe(description: GoodsDescription, index: number): Article[] {
    const { title, code, category, maker, unit, price, colours, sizes } = description;
    const labelId = maker === undefined ? undefined : makers.get(maker)?.id;
    // A product has at most one option. If both lists are given, colours win and sizes are
    // ignored.
    const choices = colours ?? sizes;
    const values = (choices ?? []).map(([label, valueCode]) => ({
      id: random.id(since),
      label,
      code: valueCode,
      active: true,
    }));
    const { colour, size } = OPTION_NAMES[shop.description.language];
    // The precision is capped at one decimal, which is enough for the half units of
    // `usualQuantity`.
    const product = shop.add("products", since, author, {
      title,
      code,
      categoryId: categories.get(category)?.id ?? "",
      ...(labelId !== undefined && { labelId }),
      collectionIds: [],
      unit,
      quantityPrecision: Math.min(1, PRODUCT_UNITS[unit].maxPrecision),
      options: choices ? [{ id: random.id(since), name: colours ? colour : size, values }] : [],
      sellWhenOutOfStock: false,
      imageAssetIds: [],
      status: "active",
    });
    // Goods without choices still need one variant, so they get a single empty combination, whose
    // SKU is just the product code.
    const combinations = values.length > 0 ? values.map((value) => [value]) : [[]];
    return combinations.map((chosen, position) => {
      // Twelve digits, to which the check digit is added. Both counters start at one: index 13 and
      // position 1 give 200000140002.
      const digits = `2000${String(index + 1).padStart(4, "0")}${String(position + 1).padStart(4, "0")}`;
      const variant = shop.add("product_variants", since, author, {
        productId: product.id,
        optionValueIds: chosen.map(({ id }) => id),
        combinationKey: chosen.map(({ id }) => id).join("|"),
        sku: [code, ...chosen.map((value) => value.code)].join("-"),
        barcodes: [{ value: `${digits}${ean13CheckDigit(digits)}`, kind: "internal" }],
        price: shop.price(price),
        tracked: true,
        active: true,
      });
      return { product, variant, description };
    });
  }

  function named(
    collection: "product_categories" | "product_labels",
    nameOf: (description: GoodsDescription) => string | undefined,
  ): ReadonlyMap<string, { readonly id: string }> {
    // Missing names are dropped and repeated ones merged, so each name gets one document, in order
    // of first appearance.
    const names = [...new Set(shop.description.goods.flatMap((description) => nameOf(description) ?? []))];
    return new Map(
      names.map((name, ordinal) => [
        name,
        collection === "product_categories"
          ? shop.add(collection, since, author, { name, ordinal, active: true })
          : shop.add(collection, since, author, { name, ownLabel: false, active: true }),
      ]),
    );
  }
}

/**
 * Looked up by the language of the shop's description.
 */
const OPTION_NAMES = {
  fa: { colour: "رنگ", size: "اندازه" },
  ur: { colour: "رنگ", size: "سائز" },
  en: { colour: "Color", size: "Size" },
} as const;
