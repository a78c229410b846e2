import { firstValueFrom } from "rxjs";
import { beforeEach, expect, test } from "vitest";
import type { AnyCollectionName, Documents } from "#shared/registry/schemas.ts";
import {
  attributeChain$,
  designLayers$,
  findTicketGridGroups,
  summaryGroups$,
} from "#ui/db/catalogue/attribute-chain.ts";
import { createInlineOption } from "#ui/db/catalogue/inline-option.ts";
import { openTestCounter, type TestCounter } from "#ui/db/testing/counter.ts";
import { documentFor } from "#ui/db/testing/documents.ts";

const MENS = { brandId: "brand", storeId: "store", businessLine: "mens" } as const;

let counter: TestCounter;
const add = <C extends AnyCollectionName>(collection: C, id: string, fields: Partial<Documents[C]>) =>
  counter.database.write([collection], (all) =>
    all[collection].insert(documentFor(collection, { id, brandId: "brand", deletedAt: "", ...fields })),
  );
const idsOf = (documents: readonly { readonly id: string }[]) => documents.map(({ id }) => id);

beforeEach(async () => {
  counter = await openTestCounter();
  const retiredGrid = { active: false, ticketLayout: "grid", showInOrdersListSummary: true } as const;
  await add("attribute_groups", "sizes", { businessLine: "mens", label: "Sizes", ...retiredGrid });
  await add("attribute_groups", "hers", { businessLine: "womens" });
  await add("attribute_fields", "waist", { groupId: "sizes", ordinal: 1, active: true });
  await add("attribute_fields", "chest", { groupId: "sizes", ordinal: 1, active: true, label: "Chest" });
  await add("attribute_fields", "old", { groupId: "sizes", active: false });
  await add("attribute_fields", "gone", { groupId: "sizes", active: true, deletedAt: "2026-01-01T00:00:00.000Z" });
  await add("attribute_fields", "veil", { groupId: "hers" });
  await add("attribute_options", "lace", { fieldId: "veil", label: "Lace", pricingType: "NONE", active: false });
});

test("a line's chain includes retired rows, but not deleted ones or those of another line or branch", async () => {
  await add("attribute_option_store_prices", "ours", { storeId: "store" });
  await add("attribute_option_store_prices", "theirs", { storeId: "other" });
  const { groups, fields, options, storePrices } = await firstValueFrom(attributeChain$(counter.database, MENS));
  expect([groups, fields, options, storePrices].map(idsOf)).toEqual([
    ["sizes", "style"],
    ["chest", "cut", "old", "waist"],
    ["shirt"],
    ["ours"],
  ]);
});

test("summary and grid include retired groups, and a failed read gives an empty grid", async () => {
  const { database } = counter;
  expect([...(await firstValueFrom(summaryGroups$(database, "brand"))).keys()]).toEqual(["sizes"]);
  const fields = [
    { id: "chest", label: "Chest" },
    { id: "waist", label: "" },
  ];
  expect([...(await findTicketGridGroups(database, "brand"))]).toMatchObject([["sizes", { label: "Sizes", fields }]]);
  database.transact = () => Promise.reject(new Error("The disk is gone."));
  expect(await findTicketGridGroups(database, "brand")).toEqual(new Map());
});

test("the active design layers come in their order", async () => {
  for (const [id, layerOrder, active] of [
    ["a", 10, true],
    ["c", 2, true],
    ["b", 2, true],
    ["d", 0, false],
  ] as const) {
    await add("design_layers", id, { businessLine: "mens", layerOrder, active });
  }
  expect(idsOf(await firstValueFrom(designLayers$(counter.database, MENS)))).toEqual(["b", "c", "a"]);
});

const typeOption = (fieldId: string, label: string) =>
  createInlineOption(counter.database, counter.context, { fieldId, label });

test("an option typed at the counter is added once, and never with a standing price", async () => {
  const [vest, again] = await Promise.all([typeOption("cut", " Long   vest "), typeOption("cut", "long vest")]);
  expect(vest).toMatchObject({ label: "Long vest", pricingType: "VARIABLE", ordinal: 1, createdInline: true });
  expect(again).toEqual(vest);
  const [onPersianKeyboard, onArabicKeyboard] = ["آبی کوتاه", "آبي كوتاه"];
  expect(await typeOption("cut", onArabicKeyboard)).toEqual(await typeOption("cut", onPersianKeyboard));
  expect(await typeOption("veil", "Tulle")).toMatchObject({ pricingType: "NONE" });
  expect(await typeOption("waist", "Wide")).toMatchObject({ ordinal: 0 });
  await expect(typeOption("cut", "  ")).rejects.toMatchObject({ code: "VALIDATION_FAILED" });
});

test("a retired option of the typed name is returned, unless an active one has taken its place", async () => {
  expect(await typeOption("veil", "LACE")).toMatchObject({ id: "lace" });
  await add("attribute_options", "new lace", { fieldId: "veil", label: "lace", active: true });
  expect(await typeOption("veil", "LACE")).toMatchObject({ id: "new lace" });
});
