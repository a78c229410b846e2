import { act } from "react";
import { firstValueFrom } from "rxjs";
import { beforeEach, expect, test, vi } from "vitest";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { BootContext, type BootValue } from "#ui/boot/boot-value.ts";
import { renderComponent } from "#ui/components/testing.tsx";
import { goodsCatalogue$ } from "#ui/db/catalogue/goods-catalogue.ts";
import { addGoods, setGoodsOverride, setGoodsQuantity } from "#ui/db/orders/draft-goods.ts";
import { readDraft } from "#ui/db/orders/drafts.ts";
import { openTestCounter, type TestCounter } from "#ui/db/testing/counter.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { goodsTicketLines } from "#ui/features/goods/goods-ticket.ts";
import { type GoodsTicket, useGoodsTicket } from "#ui/features/goods/useGoodsTicket.ts";
import { useDraft } from "#ui/hooks/drafts.ts";

const BRAND: Brand = documentFor("brands", { id: "brand", currencyCode: "IRT", inventoryEnabled: true });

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
  const onRender = vi.fn<(ticket: GoodsTicket) => void>();
  function Ticket() {
    onRender(useGoodsTicket({ draft: useDraft(draftId), brand: BRAND, storeId: "store" }));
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

  const blocked = { lines: [{ state: "blocked", after: -1 }], amount: 600, needsApproval: 1, stopping: 1 };
  await vi.waitFor(async () => expect(await after(async () => {})).toMatchObject(blocked));
  expect(await after(approve(3))).toMatchObject({ lines: [{ state: "approved" }], stopping: 0 });
  expect(await after(() => setGoodsQuantity(database, draftId, line, 4))).toMatchObject({
    lines: [{ state: "reblocked", approval: { quantity: 3 } }],
    stopping: 1,
  });
  await after(approve(4));
  expect(await after(() => counter.move("silk", { reason: "damaged", quantity: 1 }))).toMatchObject({
    lines: [{ state: "approved", after: -3 }],
  });
  expect(await after(() => counter.move("silk", { reason: "received", quantity: 5 }))).toMatchObject({
    lines: [{ state: "ok", after: 2 }],
  });
});

test("untracked, linked, unknown and other special lines each get their own state", async () => {
  const { database, stock } = counter;
  await stock("lenient", 0, { sellWhenOutOfStock: true });
  await stock("loose", 0, {}, { tracked: false });
  await stock("linked", 0, { externalRefs: { shopifyGid: "gid://1" } });
  await stock("whole", 0, { unit: "pcs", quantityPrecision: 0 });
  for (const variantId of ["lenient", "loose", "linked", "whole", "unknown"]) {
    await addGoods(database, draftId, { variantId, quantity: 1.5 });
  }
  const { garments } = await readDraft(database, draftId);
  const catalogue = await firstValueFrom(goodsCatalogue$(database, counter.context));
  const states = (onHand: Map<string, number> | undefined, online: boolean) =>
    goodsTicketLines(garments, { catalogue, onHand, online, currencyCode: "IRT" }).map(
      ({ state, issues, amount }) => `${issues[0]?.code ?? state} ${amount}`,
    );

  expect(states(new Map(), false).join(", ")).toBe(
    "warn 300, untracked 300, needs_connection 300, quantity_shape 300, not_on_sale 0",
  );
  expect(states(undefined, true).join(", ")).toBe(
    "checking 300, untracked 300, checking 300, checking 300, not_on_sale 0",
  );
});
