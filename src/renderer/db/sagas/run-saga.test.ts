import { expect, test, vi } from "vitest";
import type { SagaCompensation } from "#shared/collections/saga-execution/compensation.blocks.ts";
import { appError } from "#shared/errors.ts";
import { beginExecution, insertStep, patchStep, type SagaPlan, type SagaStep } from "#ui/db/sagas/plan.ts";
import { recoverStrandedSagas } from "#ui/db/sagas/recovery.ts";
import { runSagaWhole } from "#ui/db/sagas/run-at-once.ts";
import { runSaga } from "#ui/db/sagas/run-saga.ts";
import { saleStep, stockMovementAudit } from "#ui/db/sagas/stock-steps.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { refuseWrites } from "#ui/db/testing/refused-writes.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";

const NOW = "2026-03-01T10:00:00.000Z";
const cancelled = { kind: "cancel", fields: { cancelledAt: NOW } } as const;
const order = (id: string, compensation: SagaCompensation = cancelled) =>
  insertStep({
    id: `create ${id}`,
    description: "",
    collection: "orders",
    document: documentFor("orders", { id, clientOrderId: id }),
    idempotency: [{ field: "clientOrderId", value: id }],
    compensation,
  });
const note = (documentId: string, notes: string | undefined, expectedVersion?: number) =>
  patchStep({
    id: `note ${documentId}`,
    description: "",
    collection: "orders",
    documentId,
    fields: { notes },
    ...(expectedVersion && { expectedVersion }),
    compensation: { kind: "restore", fields: {}, clearFields: ["notes"] },
  });
const sale = saleStep({
  id: "sell",
  description: "",
  sale: {
    saleMovementId: "sale",
    cancelMovementId: "cancel",
    brandId: "b",
    storeId: "s",
    productId: "p",
    variantId: "v",
    orderDetailId: "d",
    quantity: 2,
  },
  audit: stockMovementAudit("user", undefined, NOW),
  occurredAt: NOW,
  because: "",
});
const planOf = (...steps: readonly SagaStep[]): SagaPlan => ({ saga: "create_order", executionId: "run", steps });
const openTill = () => openTillDatabase(new MemoryPort());

test("a plan is applied step by step, and another run of the same inserts writes nothing twice", async () => {
  const db = await openTill();
  const plan = planOf(order("1"), note("1", "Whole", 1), sale);
  expect(await runSaga(db, plan, "user", { now: () => NOW })).toMatchObject({ state: "completed", finishedAt: NOW });
  expect(await db.orders.get("1")).toMatchObject({ notes: "Whole", version: 2, updatedAt: NOW });

  await runSaga(db, { ...planOf(order("1"), note("1", undefined), sale), executionId: "another" }, "user");
  expect(await db.orders.get("1")).not.toHaveProperty("notes");
  expect(await db.stock_movements.find().exec()).toMatchObject([{ reason: "sale", quantity: 2 }]);
});

test.each<[string, SagaPlan]>([
  ["completed", planOf(order("1"), note("1", "Whole", 1), sale)],
  ["compensated", planOf(order("1"), sale, note("later", "x"))],
  ["completed", planOf()],
])("a run that ended %s is returned as it stands when its plan is run again", async (state, plan) => {
  const db = await openTill();
  const [first, meanwhile] = await Promise.all([runSaga(db, plan, "user"), runSaga(db, plan, "user")]);
  await db.orders.insert(documentFor("orders", { id: "later", clientOrderId: "later" }));
  const before = await db.orders.get("1");
  expect(first.state).toBe(state);
  expect([meanwhile, await runSaga(db, plan, "user")]).toEqual([first, first]);
  expect(await db.orders.get("1")).toEqual(before);
});

test.each<[string, SagaStep, string]>([
  ["a document that is missing", note("none", "x"), "RECORD_NOT_FOUND"],
  ["a document at another version", note("2", "x", 7), "WRITE_CONFLICT"],
  ["a document that its schema refuses", note("2", "x".repeat(3000)), "VALIDATION_FAILED"],
  ["an empty predicate", { ...note("2", "x"), write: { kind: "delete_where", match: [] } }, "INVALID_SAGA_PLAN"],
  [
    "a look-up that could overlook documents",
    { ...note("2", "x"), write: { kind: "delete_where", match: [{ field: "customerName", value: "x" }] } },
    "INVALID_SAGA_PLAN",
  ],
])("a step that fails on %s undoes the earlier ones in reverse order", async (_what, failing, failureCode) => {
  const db = await openTill();
  const undone: string[] = [];
  db.feed.subscribe("orders", (changes) => {
    for (const { id, after } of changes) if (after?.["cancelledAt"]) undone.push(id);
  });
  const run = await runSaga(db, planOf(order("1"), sale, order("2"), failing), "user");
  expect(run).toMatchObject({ state: "compensated", failedStepId: failing.id, failureCode });
  expect(undone).toEqual(["2", "1"]);
  expect(await db.stock_movements.find().exec()).toMatchObject([
    { id: "cancel", reason: "sale_cancelled", cancelsMovementId: "sale" },
    { id: "sale" },
  ]);
});

test("a plan that is written at once and refused by a check leaves nothing, and can be run again", async () => {
  const db = await openTill();
  const plan = planOf(order("1"), sale, note("later", "x"));
  const failure = { state: "compensated", failureReason: "Saga step patches orders/later, which does not exist." };
  expect(await runSagaWhole(db, plan, "user")).toMatchObject(failure);
  const written = await db.read(["orders", "stock_movements", "saga_executions"], function* (all) {
    return [...(yield* all.orders.find({ index: ["clientOrderId"] })), ...(yield* all.stock_movements.find())];
  });
  expect(written).toEqual([]);
  await db.orders.insert(documentFor("orders", { id: "later", clientOrderId: "later" }));
  expect(await runSagaWhole(db, plan, "user")).toMatchObject({ state: "completed" });
});

test("a plan that finds the disk full says so, and is not tried in smaller pieces that may still fit", async () => {
  const db = await openTill();
  refuseWrites(db, (_, { id }) => id === "2", "QuotaExceededError: The disk is full.");
  await expect(runSagaWhole(db, planOf(order("1"), order("2")), "user")).rejects.toThrow("QuotaExceededError");
  expect([await db.orders.get("1"), await db.saga_executions.get("run")]).toEqual([undefined, undefined]);
});

test("an undo that fails is tried four times, then the run needs attention", async () => {
  const db = await openTill();
  const sleep = vi.fn<(milliseconds: number) => Promise<void>>(async () => {});
  const write = db.write.bind(db);
  let failures = 3;
  vi.spyOn(db, "write").mockImplementation((names, steps) =>
    (names as readonly string[]).includes("stock_movements") && failures-- > 0
      ? Promise.reject(appError("STORAGE_UNAVAILABLE", "Disk full."))
      : write(names, steps),
  );
  expect(await runSaga(db, planOf(order("1"), note("none", "x")), "user", { sleep })).toMatchObject({
    state: "compensated",
  });
  expect(sleep.mock.calls).toEqual([[50], [100], [200]]);

  failures = 4;
  const second = { ...planOf(order("2"), note("none", "x")), executionId: "second" };
  expect(await runSaga(db, second, "user", { sleep })).toMatchObject({
    state: "needs_attention",
    failureReason:
      "Saga step patches orders/none, which does not exist. — and undoing 'create 2' also failed after 4 attempts: Disk full.",
  });
});

test("runs interrupted by a shutdown are discarded or undone when the till starts again", async () => {
  const db = await openTill();
  const begun = (id: string) => beginExecution({ ...planOf(order(id)), executionId: id }, "user", NOW);
  await db.orders.insert(documentFor("orders", { id: "half", clientOrderId: "half" }));
  await db.saga_executions.insert(begun("idle"));
  await db.saga_executions.insert({ ...begun("half"), state: "executing", completedStepIds: ["create half"] });

  const { discarded, compensated, needsAttention } = await recoverStrandedSagas(db);
  expect([discarded, compensated, needsAttention].map((runs) => runs.map(({ id }) => id))).toEqual([
    ["idle"],
    ["half"],
    [],
  ]);
  expect(await db.orders.get("half")).toMatchObject({ cancelledAt: NOW, version: 2 });
  expect((await recoverStrandedSagas(db)).compensated).toEqual([]);
});

test("an insert without an idempotency key is refused before anything is written", () => {
  const { write, ...step } = order("1");
  const build = () =>
    insertStep({ ...step, collection: "orders", document: documentFor("orders", { id: "1" }), idempotency: [] });
  expect(build).toThrow("with no idempotency key");
  expect(write.kind).toBe("insert");
});
