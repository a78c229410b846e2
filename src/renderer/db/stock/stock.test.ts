import { firstValueFrom } from "rxjs";
import { beforeEach, expect, test, vi } from "vitest";
import { syncStateId } from "#shared/collections/sync-state/sync-state.schema.ts";
import { appError } from "#shared/errors.ts";
import { stockElsewhere } from "#ui/db/stock/elsewhere.ts";
import { onHandByVariant$, onHandHere$ } from "#ui/db/stock/on-hand.ts";
import { unsentStock$ } from "#ui/db/stock/unsent-stock.ts";
import { openTestCounter, type TestCounter } from "#ui/db/testing/counter.ts";
import { standInForHost } from "#ui/testing/host.ts";

let counter: TestCounter;
beforeEach(async () => {
  counter = await openTestCounter();
});

const onDay = (day: number) => ({ occurredAt: `2026-02-0${day}T10:00:00.000Z` });
const figures = async () =>
  Object.fromEntries(await firstValueFrom(onHandByVariant$(counter.database, counter.context)));

test("on hand follows the ledger in whatever order its rows arrive, without reading it again", async () => {
  const { database, context, move } = counter;
  await move("silk", { reason: "received", quantity: 10, ...onDay(1) });
  await move("wool", { reason: "received", quantity: 9, storeId: "other" });
  expect(await figures()).toEqual({ silk: 10 });

  const reads = vi.spyOn(database, "transact");
  const seen: number[] = [];
  onHandHere$(database, { ...context, variantId: "silk" }).subscribe((onHand) => seen.push(onHand));
  const sale = await move("silk", { reason: "sale", quantity: 0.3, ...onDay(4) });
  await move("silk", { reason: "count", countedQuantity: 0.1, ...onDay(3) });
  await move("silk", { reason: "sale", quantity: 3, ...onDay(2) });
  await database.stock_movements.upsert({ ...sale, receivedAt: sale.occurredAt });
  await move("silk", { reason: "received", quantity: 0.4, ...onDay(5) });
  await database.stock_movements.remove(sale.id);
  expect(seen).toEqual([10, 9.7, -0.2, 0.2, 0.5]);
  expect(reads.mock.calls.filter(([mode]) => mode === "readonly")).toEqual([]);
});

test("a movement written while the ledger is being read counts once", async () => {
  await counter.move("silk", { reason: "received", quantity: 10 });
  await Promise.all([figures(), counter.move("silk", { reason: "sale", quantity: 1 })]);
  expect(await figures()).toEqual({ silk: 9 });
});

test("unsent stock is what this branch's unsent sales took, without those that were cancelled or refused", async () => {
  const { database, move } = counter;
  const sell = (variantId: string, more = {}) => move(variantId, { reason: "sale", quantity: 2, ...more });
  const rowOf = ({ id }: { readonly id: string }) => syncStateId("stock_movements", id);
  let unsent = {};
  unsentStock$(database, "store").subscribe((stock) => (unsent = Object.fromEntries(stock)));

  const waiting = await sell("silk");
  await sell("silk", { storeId: "other" });
  await sell("wool", { reason: "sale_cancelled", cancelsMovementId: (await sell("wool")).id });
  const refused = await sell("cap");
  await vi.waitFor(() => expect(unsent).toEqual({ silk: 2, cap: 2 }));
  await database.sync_state.modify(rowOf(refused), (row) => ({ ...row, status: "failed", failureCode: "DUPLICATE" }));
  await database.sync_state.remove(rowOf(waiting));
  await vi.waitFor(() => expect(unsent).toEqual({}));
});

const ANSWER = {
  readAt: "2026-05-14T10:00:00Z",
  items: [{ storeId: "b", storeName: "B", variantId: "v", onHand: -1 }],
};

test.each<[object, () => unknown]>([
  [{ kind: "ok", ...ANSWER }, () => ANSWER],
  [{ kind: "offline" }, () => Promise.reject(appError("NETWORK_UNAVAILABLE", "No line."))],
  [{ kind: "unavailable", code: "CAPABILITY_REQUIRED" }, () => Promise.reject(appError("CAPABILITY_REQUIRED", "No."))],
  [{ kind: "unavailable", code: "VALIDATION_FAILED" }, () => ({ items: null })],
])("asking for the stock of other branches can give %j", async (expected, answer) => {
  standInForHost({ "stock:elsewhere": answer });
  expect(await stockElsewhere("silk", "maryam")).toEqual(expected);
});
