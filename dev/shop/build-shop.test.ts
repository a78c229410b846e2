import { expect, test } from "vitest";
import { brokenInvariant } from "#dev/head-office/invariants.ts";
import { indexUniqueKeys } from "#dev/head-office/unique-keys.ts";
import type { WireDocument } from "#dev/head-office/wire.ts";
import { buildShop } from "#dev/shop/build-shop.ts";
import type { ShopDocuments } from "#dev/shop/builder.ts";
import { SHOP_SIZES, type ShopSize } from "#dev/shop/sizes.ts";
import { countryFeatureProblems, GATED_FIELDS } from "#shared/business/access/country-gate.ts";
import { orderTotals } from "#shared/business/orders/order-totals.ts";
import { tappePathProblem } from "#shared/business/tappe/path-data.ts";
import { COLLECTION_NAMES, type CollectionName } from "#shared/constants/collections.ts";
import { SUPPORTED_COUNTRIES, type CountryCode } from "#shared/constants/countries.ts";
import { DEVICE_COUNTER_NAMES, DEVICE_COUNTER_SOURCES } from "#shared/device-counters.ts";
import { validateDocument } from "#shared/registry/validation.ts";
import type { Reference } from "#shared/rules/model.ts";
import { integrityRulesFor } from "#shared/rules/registry.ts";
import { valuesAt } from "#shared/rules/unique-entries.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { toInternationalPhone } from "#shared/utils/phone.ts";

const now = Date.parse("2026-03-05T12:00:00.000Z");
const shopOf = (country: CountryCode, size: ShopSize = "small", days?: number) =>
  buildShop({ country, size, seed: 7, now, ...(days && { days }) });

test.each([
  ...keysOf(SUPPORTED_COUNTRIES).map((country) => [country, "small"] as const),
  ["IR", "new"] as const,
  ["IR", "empty"] as const,
  ["IR", "large"] as const,
])(
  "every document of the shop %s (%s) is one that head office and the till accept",
  (country, size) => {
    // The large shop repeats itself: its first months have every kind of document.
    const shop = shopOf(country, size, size === "large" ? 100 : undefined);
    const everything = new Map(COLLECTION_NAMES.map((name) => [name, byId(shop[name])]));
    const [brand] = shop.brands;
    if (!brand) throw new Error("no brand");

    const problems = COLLECTION_NAMES.flatMap((name) => {
      const documents: readonly WireDocument[] = shop[name];
      const uniqueKeys = indexUniqueKeys(name, documents);
      return documents.flatMap((document) => {
        const faults = [
          validateDocument(name, document)?.message,
          brokenInvariant(name, document, brand, true),
          uniqueKeys.takenBy(document)?.key.message,
          /^[0-9A-Z]{26}$/.test(document.id) || name === "platform_settings" ? undefined : "has a malformed id",
          Object.values(document).includes(undefined) ? "holds what no file keeps" : undefined,
          ...danglingReferences(name, document, everything),
          ...(name in GATED_FIELDS
            ? countryFeatureProblems(country, name, document).map(({ message }) => message)
            : []),
          ...(String(document["createdAt"]) > new Date(now).toISOString() ? ["is from the future"] : []),
        ];
        return faults.filter((fault) => fault !== undefined).map((fault) => `${name} ${document.id}: ${fault}`);
      });
    });
    expect(problems.slice(0, 10)).toEqual([]);
  },
  180_000,
);

test.each(keysOf(SUPPORTED_COUNTRIES))("the books of the shop %s add up", (country) => {
  const shop = shopOf(country);
  for (const order of shop.orders) {
    const garments = shop.order_details.filter(({ orderId }) => orderId === order.id);
    const payments = shop.payments.filter(({ orderId }) => orderId === order.id);
    const totals = orderTotals(order, garments, payments, SUPPORTED_COUNTRIES[country].currencyCode);
    expect(totals.computedMoneyReceived.amount).toBeGreaterThanOrEqual(0);
    expect(totals.computedAmountPaid.amount).toBeLessThanOrEqual(totals.computedTotal.amount);
    expect(order.paymentStatus).toBe(totals.computedPaymentStatus);
  }

  for (const garment of shop.order_details) {
    const selected = garment.appliedAttributes.flatMap(({ fields }) =>
      fields.flatMap((field) => field.selectedOptions ?? []),
    );
    const sum = selected.reduce((total, { lineTotal }) => total + (lineTotal?.amount ?? 0), 0);
    expect(garment.unitAmount.amount).toBe(garment.goodsLine ? garment.unitAmount.amount : sum);
    expect(garment.shelfId !== undefined).toBe(garment.status === "ready_for_delivery");
    const open = shop.designer_assignments.filter(
      ({ orderDetailId, outcome }) => orderDetailId === garment.id && outcome === "in_progress",
    );
    expect(open).toHaveLength(garment.status === "with_designer" ? 1 : 0);
  }

  for (const device of shop.devices) {
    for (const counter of DEVICE_COUNTER_NAMES) {
      const { collection, numberField } = DEVICE_COUNTER_SOURCES[counter];
      const issued = (shop[collection] as readonly WireDocument[])
        .filter(({ deviceCode }) => deviceCode === device.deviceCode)
        .map((document) => document[numberField]);
      expect(issued).toEqual(Array.from({ length: device[counter] }, (_, index) => index + 1));
    }
  }
});

test.each(keysOf(SUPPORTED_COUNTRIES))("the shop %s has realistic activity", (country) => {
  const shop = shopOf(country);
  expect(shop.order_details.map(({ status }) => status)).toEqual(
    expect.arrayContaining(["pending", "with_designer", "ready_for_delivery", "delivered"]),
  );
  expect(new Set(shop.orders.map(({ businessLine }) => businessLine)).size).toBe(
    shop.brands[0]?.enabledBusinessLines.length,
  );
  expect(shop.customers.filter(({ phone }) => !toInternationalPhone(phone, country))).toEqual([]);
  expect(shop.tappe_tiles.flatMap(({ paths }) => paths.flatMap((path) => tappePathProblem(path) ?? []))).toEqual([]);
});

test("the large shop is a busy branch after three years", { timeout: 120_000 }, () => {
  const sample = 1 / 5;
  const shop = shopOf("IR", "large", SHOP_SIZES.large.days * sample);
  const wanted = {
    orders: 50_000 * sample,
    order_details: 120_000 * sample,
    designer_assignments: 120_000 * sample,
    payments: 200_000 * sample,
    stock_movements: 100_000 * sample,
    customers: 30_000 * sample,
    product_variants: 2000,
    tappe_tiles: 2000,
  };
  expect(keysOf(wanted).filter((name) => shop[name].length < 0.9 * wanted[name])).toEqual([]);
  expect(shop.tappe_tiles.filter(({ paths }) => paths.join("").length > 950_000).length).toBeGreaterThan(5);
});

test("the same seed gives the same shop, another seed another one", () => {
  expect(shopOf("AE")).toEqual(shopOf("AE"));
  expect(buildShop({ country: "AE", size: "small", seed: 8, now }).customers[0]).not.toEqual(shopOf("AE").customers[0]);
});

type Everything = ReadonlyMap<CollectionName, ReadonlyMap<string, WireDocument>>;

const byId = (documents: ShopDocuments[CollectionName]): ReadonlyMap<string, WireDocument> =>
  new Map(documents.map((document) => [document.id, document]));

function danglingReferences(name: CollectionName, document: WireDocument, everything: Everything): string[] {
  const references: Readonly<Partial<Record<string, Reference>>> = integrityRulesFor(name)?.references ?? {};
  return Object.entries(references).flatMap(([path, reference]) => {
    if (!reference) return [];
    const ids = valuesAt(document, path).filter((id) => typeof id === "string");
    if (reference.required && ids.length === 0 && !path.includes(".")) return [`${path} is missing`];
    return ids.flatMap((id) => {
      const target = everything.get(reference.target)?.get(id);
      if (!target) return [`${path} leads nowhere`];
      const brandOf = (one: WireDocument, collection: CollectionName) =>
        one[collection === "brands" ? "id" : "brandId"];
      const { invariants = [], denormalize = [] } = reference;
      return [
        ...(invariants.includes("SAME_BRAND") && brandOf(target, reference.target) !== brandOf(document, name)
          ? [`${path} is of another brand`]
          : []),
        ...(invariants.includes("SAME_STORE") && target["storeId"] !== document["storeId"]
          ? [`${path} is of another store`]
          : []),
        ...(invariants.includes("SAME_ORDER") && target["orderId"] !== document["orderId"]
          ? [`${path} is of another order`]
          : []),
        ...denormalize.flatMap(({ field, fromField }) =>
          path.includes(".") || document[field] === target[fromField] ? [] : [`${field} is not a copy of ${fromField}`],
        ),
      ];
    });
  });
}
