import { act } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import { type PricedDraft, priceDraft } from "#shared/business/orders/price-draft.ts";
import { BootContext, type BootValue } from "#ui/boot/boot-value.ts";
import { renderComponent } from "#ui/components/testing.tsx";
import { addGoods, setGoodsOverride, setGoodsQuantity } from "#ui/db/orders/draft-goods.ts";
import { openTestCounter, type TestCounter } from "#ui/db/testing/counter.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { useStock } from "#ui/features/goods/useStock.ts";
import { useDraft } from "#ui/hooks/drafts.ts";

const BRAND = documentFor("brands", { id: "brand", currencyCode: "IRT", inventoryEnabled: true });
const FORM = {
  storeId: "store",
  chain: { groups: [], fields: [], options: [], storePrices: [] },
  businessLineWorkflow: undefined,
  brand: BRAND,
  tax: undefined,
};

let counter: TestCounter;
let draftId: string;
beforeEach(async () => {
  counter = await openTestCounter();
  draftId = await counter.draftFor("retail");
});

test("a line that exceeds the stock is checked again when its approval, its quantity or the stock changes", async () => {
  const { database } = counter;
  await counter.stock("silk", 2);
  const { orderDetailId: line } = await addGoods(database, draftId, { variantId: "silk", quantity: 3 });
  const onRender = vi.fn<(priced: PricedDraft) => void>();
  function Ticket() {
    const { sources } = useStock(BRAND, "store");
    onRender(priceDraft(useDraft(draftId)?.garments ?? [], "retail", { ...sources, ...FORM }));
    return null;
  }
  renderComponent(
    <BootContext value={{ database } as BootValue}>
      <Ticket />
    </BootContext>,
  );
  const after = async (happen: () => Promise<unknown>) => {
    await act(happen);
    return onRender.mock.lastCall?.[0];
  };
  const approve = (quantity: number) => () =>
    setGoodsOverride(database, draftId, line, {
      approvedById: "r",
      approvedByName: "R",
      reason: "count_wrong",
      quantity,
    });

  const shortOf = (goods: object) => ({
    lines: [{ goods }],
    refusals: [{ goodsIssues: [{ code: "out_of_stock_blocked" }] }],
  });
  const blocked = shortOf({ state: "blocked", after: -1, amount: 600 });
  await vi.waitFor(async () => expect(await after(async () => {})).toMatchObject(blocked));
  expect(await after(approve(3))).toMatchObject({ lines: [{ goods: { state: "approved" } }], refusals: [] });
  expect(await after(() => setGoodsQuantity(database, draftId, line, 4))).toMatchObject(
    shortOf({ state: "reblocked", approval: { quantity: 3 } }),
  );
  await after(approve(4));
  expect(await after(() => counter.move("silk", { reason: "damaged", quantity: 1 }))).toMatchObject({
    lines: [{ goods: { state: "approved", after: -3 } }],
  });
  expect(await after(() => counter.move("silk", { reason: "received", quantity: 5 }))).toMatchObject({
    lines: [{ goods: { state: "ok", after: 2 } }],
  });
});
