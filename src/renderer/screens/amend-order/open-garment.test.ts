/*
 * Checks how cloth edits are laid over a stored garment: each test builds a stored order line,
 * opens it and passes cloth choices through withCloth. The second test keeps one garment open
 * throughout, so each of its expectations depends on the state that the earlier ones left.
 */
import { expect, test } from "vitest";
import type { OrderCloth } from "#shared/collections/order-detail/order-detail.blocks.ts";
import { money } from "#shared/utils/money.ts";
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
  // The longer choice still holds the approval, so going back to length 2 gives a choice equal to
  // the stored cloth.
  expect(isClothChanged(withCloth(longer, silk))).toBe(false);
  expect(withCloth(longer, { ...silk, discountAmount: 50 }).cloth?.choice).toMatchObject({ override });
  expect(withCloth(open, { ...silk, variantId: "lawn" }).cloth?.choice).not.toHaveProperty("override");
});

test("cloth keeps its discount for the length that is left, unless another is typed", () => {
  const sold = { kind: "stock", variantId: "silk", quantity: 4 } as const;
  const cloth: OrderCloth = { ...sold, unitPrice: money(300, "IRT"), discount: money(200, "IRT") };
  let open = openStored(documentFor("order_details", { id: "shirt", cloth }));
  const discountAfter = (quantity: number, discountAmount = discountNow()) => {
    open = withCloth(open, { ...sold, quantity, discountAmount });
    return discountNow();
  };
  function discountNow() {
    const choice = open.cloth ? open.cloth.choice : { ...sold, discountAmount: 200 };
    return (choice?.kind === "stock" && choice.discountAmount) || 0;
  }
  // The stored 200 belongs to length 4, so length 1 keeps 50 and 1.5 keeps 75. Length 5 stays at
  // 200, and a discount that shrank to 0 at 0.001 still comes back.
  expect([1, 0.001, 1.5, 5, 4].map((length) => discountAfter(length))).toEqual([50, 0, 75, 200, 200]);
  expect(isClothChanged(open)).toBe(false);
  // A typed 120 differs from the 200 that length 4 would give, so it no longer follows the length.
  expect([discountAfter(4, 120), discountAfter(2)]).toEqual([120, 120]);
});
