/*
 * Builds a small shop for each of three countries and checks its embroidery data from end to end.
 * The sets must be ready to use, the stored designs must match what the design code works out
 * again from the same answers, and each set must have an order whose drawing succeeds.
 */
import { expect, test } from "vitest";
import { buildShop } from "#dev/shop/build-shop.ts";
import { resolveGarmentDesign } from "#pattern/design/capture.ts";
import { drawSnapshot } from "#pattern/design/draw.ts";
import { isReady, readinessOf } from "#pattern/design/readiness.ts";
import { snapshotFromGarmentDesign } from "#pattern/design/snapshot.ts";
import { tappeFieldsOf } from "#pattern/design/tappe-fields.ts";
import { appliedAttributesToEntries } from "#shared/business/pricing/applied-attributes.ts";

test.each(["IR", "PK", "AE"] as const)(
  "the shop %s has ready sets, and its garments hold what a till would freeze",
  (country) => {
    // Seed and time are fixed, so each run sees the same orders.
    const shop = buildShop({ country, size: "small", seed: 7, now: Date.parse("2026-03-05T12:00:00.000Z") });
    const { tappe_sets: sets, tappe_tiles: tiles, attribute_fields: fields, attribute_options: options } = shop;
    const questions = tappeFieldsOf({ groups: shop.attribute_groups, fields, options });
    expect(sets.map((set) => isReady(readinessOf(set, tiles, questions)))).toEqual([true, true, true]);

    const patterned = new Set(shop.orders.filter(({ businessLine }) => businessLine === "tappe").map(({ id }) => id));
    for (const garment of shop.order_details.filter(({ orderId }) => patterned.has(orderId))) {
      const entries = appliedAttributesToEntries(garment.appliedAttributes);
      const stored = shop.garment_designs.find(({ orderDetailId }) => orderDetailId === garment.id);
      // Spreading the stored record first means that ids and dates match themselves, and only the
      // fields worked out again can differ. A garment without a stored design fails here too.
      expect(stored).toEqual({
        ...stored,
        ...resolveGarmentDesign({ sets, tiles, fields, options, country, entries }),
      });
      // This checks both that there are six codes and that a tile was found for each.
      expect(stored?.codes.map(({ found }) => found)).toEqual(Array(6).fill(true));
    }

    for (const set of sets) {
      const design = shop.garment_designs.find(({ setId }) => setId === set.id);
      const drawing = design && drawSnapshot(snapshotFromGarmentDesign(design));
      if (drawing?.status !== "ready") throw new Error(`${set.name} was never ordered, or cannot be drawn.`);
      // Names and order are compared, so a missing or misplaced layer fails.
      expect(drawing.sheet.layers.map(({ name }) => name)).toEqual(drawing.built.parts.map(({ id }) => id));
    }
  },
);
