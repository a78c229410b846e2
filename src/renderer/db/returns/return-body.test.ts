import { expect, test } from "vitest";
import { composeExchangePiece } from "#shared/business/returns/exchange-piece.ts";
import { money } from "#shared/utils/money.ts";
import { recomposeExchanges } from "#ui/db/returns/return-body.ts";
import { readStockSources } from "#ui/db/stock/stock-sources.ts";
import { openTestCounter, type TestCounter } from "#ui/db/testing/counter.ts";

test.each<[string, (counter: TestCounter) => Promise<unknown>, boolean]>([
  ["one of three is sold", ({ move }) => move("silk", { reason: "sale", quantity: 1 }), true],
  ["two of three are sold", ({ move }) => move("silk", { reason: "sale", quantity: 2 }), false],
  [
    "the price changes",
    ({ database }) => database.product_variants.modify("silk", (one) => ({ ...one, price: money(150, "IRT") })),
    false,
  ],
  [
    "the product is deleted",
    ({ database }) => database.products.modify("silk", (one) => ({ ...one, deletedAt: one.createdAt })),
    false,
  ],
])("two exchange pieces are checked again just before sending, when %s", async (_case, change, mayGo) => {
  const counter = await openTestCounter();
  const { database, context } = counter;
  const branch = { brandId: context.brandId, storeId: context.storeId, currencyCode: "IRT" } as const;
  await counter.stock("silk", 3);
  const source = (await readStockSources(database, branch)).sourceOf("silk")!;
  const shown = composeExchangePiece({ source, quantity: 1, onHand: 3, alreadyOnTicket: 1, currencyCode: "IRT" });
  if (!shown.ok) throw new Error("The piece should be on sale.");
  const pieces = ["a", "b"].map((id) => ({ ...shown.exchange, clientOrderDetailId: id, forEntryId: id }));

  await change(counter);
  expect(await recomposeExchanges(database, branch, pieces, () => undefined)).toEqual(mayGo ? pieces : undefined);
});
