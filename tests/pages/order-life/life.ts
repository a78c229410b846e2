/*
 * Opens a test counter, turns it into the wanted shop and takes one order there. Shop documents,
 * staff, stock and prices are all in place before the draft is filled and committed. The result
 * bundles the database, the order's id, the test's own books and functions that read the order and
 * acting context anew, and the acts and the comparison work on that one shared object.
 */
import { vi } from "vitest";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { money } from "#shared/utils/money.ts";
import { tradingZoneFor } from "#shared/utils/trading-zone.ts";
import type { ClosingContext } from "#ui/db/day-closing/writes.ts";
import type { GarmentContext } from "#ui/db/orders/amend-garment.ts";
import { addDraftGarment } from "#ui/db/orders/draft-garments.ts";
import { addGoods } from "#ui/db/orders/draft-goods.ts";
import { readOrderView } from "#ui/db/orders/order-view.ts";
import { openTestCounter, SHIRT } from "#ui/db/testing/counter.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { finishFirstPull } from "#ui/db/testing/first-pull.ts";
import { personFor } from "#ui/db/testing/workshop.ts";
import { OrderBooks } from "./books.ts";

const GOODS = ["silk", "belt", "coat"] as const;
/**
 * The comparison expects on hand this figure less what went out, so stocking and checking must
 * share it.
 */
export const STOCK = 1000;
/** Earns half of what a garment costs. */
export const TAILOR = "tailor";

/**
 * Inferred from what `beginLife` returns, so a field added there reaches every user of the type.
 */
export type Life = Awaited<ReturnType<typeof beginLife>>;

/**
 * Belts and coats are counted in whole pieces; silk is stocked without this and keeps the
 * counter's own defaults.
 */
const BY_PIECE = { unit: "pcs", quantityPrecision: 0 } as const;
const START = Date.parse("2026-03-10T08:00:00.000Z");

/** A shop, and an order of one shirt, or a sale of three belts, that has just been taken there. */
export async function beginLife(
  shop: Partial<Brand> & Pick<Brand, "countryCode" | "currencyCode">,
  salesTaxRatePercent: number,
  businessLine: "mens" | "retail",
) {
  // Comes before anything is stored, and also sets back the clock that an earlier life moved on,
  // so each life begins at the same instant.
  vi.setSystemTime(START);
  const counter = await openTestCounter();
  const { database, context: till } = counter;
  const { currencyCode } = shop;
  const prices = { shirt: 1000, rush: 1500, silk: 200, belt: 700, coat: 1900 };
  const books = new OrderBooks();

  // Reads `prices` when called: a changed entry reaches the database only after another call. The
  // shirt is an attribute option with a normal and a rush price, while goods carry one price each.
  async function setPrices(): Promise<void> {
    const price = { normal: money(prices.shirt, currencyCode), rush: money(prices.rush, currencyCode) };
    await database.attribute_options.modify("shirt", (option) => ({ ...option, price }));
    for (const id of GOODS) {
      await database.product_variants.modify(id, (one) => ({ ...one, price: money(prices[id], currencyCode) }));
    }
  }
  const brand = await database.brands.get(till.brandId);
  await database.brands.remove(till.brandId);
  // Later spreads win: the shop's fields replace the stored ones, and the workflow replaces both.
  await database.brands.insert({ ...brand!, ...shop, businessLineWorkflow: { mens: { requiresDesignerStep: true } } });
  const inShop = { brandId: till.brandId, deletedAt: "" };
  await database.stores.insert(documentFor("stores", { ...inShop, id: till.storeId, salesTaxRatePercent }));
  await database.devices.modify(till.deviceId, (device) => ({
    ...device,
    fbrPosId: "4711",
    lastIssuedPaymentNumber: 0,
    lastIssuedDesignerPayoutNumber: 0,
  }));
  await database.users.bulkInsert([personFor("maryam", "store_manager"), personFor(TAILOR, "hand_designer")]);
  await counter.stock("silk", STOCK);
  for (const id of ["belt", "coat"]) await counter.stock(id, STOCK, BY_PIECE);
  await setPrices();
  await finishFirstPull(database, till);

  const draftId = await counter.draftFor(businessLine);
  if (businessLine === "mens") await addDraftGarment(database, draftId, "normal", SHIRT);
  else await addGoods(database, draftId, { variantId: "belt", quantity: 3 });
  const taken = await counter.take(draftId, { currencyCode });
  // Stops here with the reason, instead of letting a life without an order fail later in a
  // comparison.
  if (taken.kind !== "committed") throw new Error(`The order was not taken: ${taken.kind}.`);
  const { orderId } = taken;

  const view = async () => (await readOrderView(database, orderId, currencyCode))!;
  const zone = tradingZoneFor(shop.countryCode);
  const context = async (): Promise<GarmentContext & ClosingContext> => ({
    ...(await counter.commitContext()),
    currencyCode,
    zone,
  });
  // Only the id comes from the till, because the books are keyed by it. Price, pieces and state
  // are written from the test's own figures, so that a wrong order shows up as a difference.
  const first = (await view()).garments[0]!.id;
  books.lines.set(
    first,
    businessLine === "mens"
      ? { price: prices.shirt, pieces: 1, rush: false, state: "open" }
      : { price: prices.belt, pieces: 3, rush: false, state: "taken", goods: "belt" },
  );
  return { database, till, orderId, books, prices, setPrices, view, context, cashRounding: shop.cashRounding };
}
