import { expect, onTestFinished, test, vi } from "vitest";
import { addGoods } from "#ui/db/orders/draft-goods.ts";
import { openTestCounter } from "#ui/db/testing/counter.ts";
import { GoodsStockInline } from "#ui/features/goods/GoodsStockNote.tsx";
import { renderScreen, WORDS as t } from "#ui/screens/testing.tsx";
import { fill } from "#ui/strings/fill.ts";

test("the short note counts pieces and lengths, not lines", async () => {
  const { database, context, stock, draftFor, take } = await openTestCounter();
  const byPiece = { unit: "pcs", quantityPrecision: 0 } as const;
  for (const id of ["shirt", "button"]) await stock(id, 10, byPiece);
  await stock("silk", 10);
  const draftId = await draftFor("retail");
  await addGoods(database, draftId, { variantId: "shirt", quantity: 1 });
  await addGoods(database, draftId, { variantId: "button", quantity: 3 });
  await addGoods(database, draftId, { variantId: "silk", quantity: 2.5 });
  const taken = await take(draftId);
  const orderId = "orderId" in taken ? taken.orderId : "";
  const { container, remove } = renderScreen(<GoodsStockInline orderId={orderId} />, { database, terminal: context });
  onTestFinished(() => remove());
  await vi.waitFor(() =>
    expect(container.textContent).toContain(fill(t.goodsStockLineSold, { n: `4 + 2.5 ${t.goodsUnitM}` })),
  );
});
