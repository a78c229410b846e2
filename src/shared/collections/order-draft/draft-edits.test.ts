/*
 * Exercises the two edits that produce a changed draft: setting one answer of a garment, and
 * giving a whole draft fresh ids. Inputs are plain literals and new ids come from a counter, so
 * the results are predictable. Every id due for replacement starts out as the same text, which
 * makes a leftover easy to find in the serialised result.
 */
import { expect, test } from "vitest";
import { withEntry, withRenewedIdentity } from "#shared/collections/order-draft/draft-edits.ts";
import type { DraftGarment } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";

test("a new value replaces its field's, and an empty one clears it", () => {
  const entries = [
    { fieldId: "chest", numberValue: 40 },
    { fieldId: "name", textValue: "Ali" },
  ];
  // The old chest entry is filtered out and the new one appended, so chest moves from first to
  // last. Its 0 is kept because only an undefined number counts as no value.
  expect(withEntry(entries, { fieldId: "chest", numberValue: 0 })).toEqual([
    { fieldId: "name", textValue: "Ali" },
    { fieldId: "chest", numberValue: 0 },
  ]);
  expect(withEntry(entries, { fieldId: "name", textValue: "", selectedOptions: [] })).toEqual([entries[0]]);
});

test("a renewed draft shares no id with the run that was undone, and keeps everything else", () => {
  const garment = { clientOrderDetailId: "old", orderDetailId: "old", quantity: 1, pricingTier: "normal", entries: [] };
  const stock = { variantId: "variant", quantity: 2, saleMovementId: "old", saleCancelMovementId: "old" };
  const override = { approvedById: "manager", approvedByName: "Sara", reason: "count_wrong", quantity: 2 } as const;
  const draft: OrderDraft = {
    id: "draft",
    storeId: "store",
    brandId: "brand",
    clientOrderId: "old",
    orderId: "old",
    executionId: "old",
    trackingToken: "old",
    customerId: "customer",
    createdAt: "2026-03-01T10:00:00.000Z",
    updatedAt: "2026-03-01T10:00:00.000Z",
    garments: [
      { ...garment, goods: { ...stock, override } },
      { ...garment, cloth: { kind: "stock", ...stock } },
      { ...garment, cloth: { kind: "own", note: "Blue" } },
    ] as DraftGarment[],
  };
  let minted = 0;
  // One counter serves all three kinds of id, so an id reused between garments, or between a sale
  // and its cancellation, would leave the set below with fewer than 14 members.
  const newId = () => `new-${++minted}`;

  const renewed = withRenewedIdentity(draft, { newId, newClientId: newId, newTrackingToken: newId });

  expect(JSON.stringify(renewed)).not.toContain('"old"');
  // Four of the order, two of each garment, two of each sale from stock: all different.
  expect(new Set(JSON.stringify(renewed).match(/new-\d+/g))).toHaveLength(14);
  expect(renewed).toMatchObject({ id: "draft", customerId: "customer" });
  expect(renewed.garments[0]?.goods?.override).toEqual(override);
  expect(renewed.garments[2]?.cloth).toEqual({ kind: "own", note: "Blue" });
});
