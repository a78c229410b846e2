import { expect, test } from "vitest";
import type { OrderCloth } from "#shared/collections/order-detail/order-detail.blocks.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { isClothChanged, openStored, withCloth } from "#ui/screens/amend-order/open-garment.ts";

test("a stock approval stays with its cloth while the length and the discount are typed", () => {
  const cloth: OrderCloth = {
    kind: "stock",
    variantId: "silk",
    quantity: 2,
    overrideApprovedById: "m",
    overrideApprovedByName: "Mina",
    overrideReason: "count_wrong",
  };
  const open = openStored(documentFor("order_details", { id: "shirt", cloth }));
  const silk = { kind: "stock", variantId: "silk", quantity: 2 } as const;
  const override = { approvedById: "m", approvedByName: "Mina", reason: "count_wrong", quantity: 2 };

  const longer = withCloth(open, { ...silk, quantity: 3 });
  expect(isClothChanged(longer)).toBe(true);
  expect(isClothChanged(withCloth(longer, silk))).toBe(false);
  expect(withCloth(longer, { ...silk, discountAmount: 50 }).cloth?.choice).toMatchObject({ override });
  expect(withCloth(open, { ...silk, variantId: "lawn" }).cloth?.choice).not.toHaveProperty("override");
});
