/*
 * Renders the sync screen over an in-memory till database and checks the words that staff would
 * read, or subscribes to `refusedLabels$` where only the labels matter. Refusals are staged as
 * outbox rows through `putRow`, the progress of pulls through `writePullState`, and the host's
 * answers through `standInForHost`. The screen reads the database live, so what depends on it is
 * awaited with `vi.waitFor`. That a text is absent means something only after such a wait, since a
 * screen that has not loaded lacks it too.
 */
import { act } from "react";
import { firstValueFrom } from "rxjs";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { CONTESTED } from "#shared/collections/sync-state/dead-letters.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { COLLECTION_NAMES } from "#shared/constants/collections.ts";
import { appError, type ErrorCode } from "#shared/errors.ts";
import { bindReplication } from "#ui/boot/replication.ts";
import { putRow, waitingRow } from "#ui/db/outbox/outbox-hook.ts";
import { claimOutbox } from "#ui/db/replication/foreign-writes.ts";
import { readPullState, writePullState } from "#ui/db/replication/pull-state.ts";
import { stopReplication } from "#ui/db/replication/replication.ts";
import { diskFull } from "#ui/db/store/full-disk.ts";
import { REPLICATION_TABLE } from "#ui/db/store/internal-tables.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";
import { refusedLabels$ } from "#ui/screens/sync/refused-labels.ts";
import { SyncScreen } from "#ui/screens/sync/SyncScreen.tsx";
import { renderScreen, WORDS } from "#ui/screens/testing.tsx";
import { fill } from "#ui/strings/fill.ts";
import { standInForHost } from "#ui/testing/host.ts";

let database: TillDatabase;
// Each test gets its own port and database, so short ids such as "o" and "c1" can be used again
// from one test to the next.
beforeEach(async () => {
  database = await openTillDatabase(new MemoryPort());
});
afterEach(async () => {
  // Replication ends before its database is removed, or it could still be using what is being
  // taken away.
  await stopReplication();
  await database.remove();
});

/**
 * Its `since` also serves as the time for `startedAt` and `completedAt`, where the tests need some
 * valid timestamp.
 */
const ONLINE = { state: "online", since: "2026-03-01T12:00:00.000Z" } as const;

/**
 * The async `act` lets React apply the updates that the click sets off before the test goes on.
 */
const press = (label: string) =>
  act(async () => {
    // Searches the whole document, so a dialog is found even if it is rendered outside the
    // container. The label must match exactly, which also tells a button from its busy state. If
    // two buttons share a label, the later one is pressed.
    const button = [...document.querySelectorAll("button")].findLast(({ textContent }) => textContent === label);
    if (!button) throw new Error(`There is no button "${label}".`);
    button.click();
  });

// The host refuses the start by throwing. Staff must see the code as well as the sentence that
// explains it, and no word of success, although the action has come to an end.
test("a sync that failed to start is reported with its cause", async () => {
  standInForHost({
    "sync:start": () => {
      throw appError("DEVICE_REVOKED", "Revoked.");
    },
    "sync:stop": () => {},
  });
  const unbind = bindReplication({ database, brandId: "b", storeId: "s" });
  const { container, remove } = renderScreen(<SyncScreen />, { database });
  await press(WORDS.syncStart);
  await vi.waitFor(() => expect(container.textContent).toContain("DEVICE_REVOKED"));
  expect(container.textContent).toContain(WORDS.syncDeviceRevoked);
  expect(container.textContent).not.toContain(WORDS.syncStartDone);
  unbind();
  remove();
});

test("before the first pull has ended, as after a restore, the till does not claim that nothing waits", async () => {
  const { container, remove } = renderScreen(<SyncScreen />, { database });
  await vi.waitFor(() => expect(container.textContent).toContain(WORDS.syncNotCompared));
  // A card's label and value follow each other in `textContent` without a space. The dash stands
  // for an unknown count, which must differ from the 0 expected further down.
  expect(container.textContent).toContain(`${WORDS.syncWaitingCard}—`);

  // Every collection gets a `completedAt` in one change, so the screen does not see some of them
  // finished and others not.
  await database.change([REPLICATION_TABLE], function* () {
    for (const collection of COLLECTION_NAMES) {
      // The state is read first and spread into what is written, so the fields that are not set
      // here are kept.
      const state = yield* readPullState({ brandId: "b", storeId: "s" }, collection);
      // An unreadable document is no reason to keep the till on.
      const gap = collection === "customers" && { refusedUnder: 0, leftOut: ["c1"] };
      // For collections other than customers `gap` is false, and spreading false adds nothing.
      yield* writePullState({ ...state, ...gap, completedAt: ONLINE.since });
    }
  });
  await vi.waitFor(() => expect(container.textContent).toContain(`${WORDS.syncWaitingCard}0`));
  expect(container.textContent).not.toContain(WORDS.syncNotCompared);
  remove();
});

// The connection stays online throughout, so the full disk alone has to take the word away.
test("on a full disk the till does not call itself connected, because it can store nothing that arrives", () => {
  const { container, remove } = renderScreen(<SyncScreen />, { database, status: { connection: ONLINE } });
  expect(container.textContent).toContain(WORDS.syncOnline);
  act(() => diskFull.set(true));
  expect(container.textContent).not.toContain(WORDS.syncOnline);
  expect(container.textContent).toContain(WORDS.errorDiskFull);
  // `diskFull` belongs to the module and not to the database, so it would stay set for the tests
  // that follow.
  act(() => diskFull.set(false));
  remove();
});

// Both ids are left out of the pull, but only "c1" has a document on this till, and hence a name.
test("what only a newer till can read is listed, by name where an earlier state is here", async () => {
  await database.users.insert(documentFor("users", { id: "c1", name: "Sara" }));
  await database.change([REPLICATION_TABLE], function* () {
    const state = yield* readPullState({ brandId: "b", storeId: "s" }, "users");
    yield* writePullState({ ...state, refusedUnder: 0, leftOut: ["c1", "c2"] });
  });
  const { container, remove } = renderScreen(<SyncScreen />, { database });
  await vi.waitFor(() => expect(container.textContent).toContain("Sara"));
  const rows = [...container.querySelectorAll("li")].map(({ textContent }) => textContent);
  // The rows keep the order of `leftOut`. The first is matched loosely, because other words may
  // surround the name; the second must be the technical name and nothing else.
  expect(rows).toEqual([expect.stringMatching(/Sara.*users c1/), "users c2"]);
  remove();
});

test("a full sync is finished when everything was read, not when the reading began", async () => {
  standInForHost({ "sync:start": () => ONLINE, "sync:stop": () => {} });
  const unbind = bindReplication({ database, brandId: "b", storeId: "s" });
  // Connection and start time stay the same, so only the set of ready collections tells a sync in
  // progress from a finished one.
  const status = (ready: readonly CollectionName[]) => ({
    connection: ONLINE,
    startedAt: ONLINE.since,
    total: COLLECTION_NAMES.length,
    ready: new Set(ready),
  });
  const { container, change, remove } = renderScreen(<SyncScreen />, { database, status: status(["orders"]) });
  // The header button opens the dialog, and the second press confirms it. Without that second
  // press `fullResync` is not called.
  await press(WORDS.syncFullResync);
  await press(WORDS.syncFullResyncConfirm);
  // One collection of the total is ready, so the progress reads 1 of however many
  // `COLLECTION_NAMES` holds. The number is not written out, so a new collection does not break
  // the test.
  await vi.waitFor(() =>
    expect(container.textContent).toContain(fill(WORDS.countOf, { n: 1, total: COLLECTION_NAMES.length })),
  );
  expect(container.textContent).not.toContain(WORDS.syncFullResyncDone);

  // Once the ready set holds every collection, the message must follow from the changed status
  // alone, without another press.
  change({ status: status(COLLECTION_NAMES) });
  expect(container.textContent).toContain(WORDS.syncFullResyncDone);
  unbind();
  remove();
});

test("a failed connection test is shown until the till is connected, and a refusal is not reported as no response", async () => {
  let failureCode: ErrorCode = "NETWORK_UNAVAILABLE";
  standInForHost({ "sync:probe": () => ({ reachable: false, failureCode }), "sync:stop": () => {} });
  const { container, change, remove } = renderScreen(<SyncScreen />, { database });
  await press(WORDS.syncTestConnection);
  await vi.waitFor(() => expect(container.textContent).toContain(WORDS.syncProbeUnreachable));
  // Nobody dismisses the notice: a connection that comes online disproves it, and it must go by
  // itself.
  change({ status: { connection: ONLINE } });
  expect(container.textContent).not.toContain(WORDS.syncProbeUnreachable);

  // `reachable` is false again, so only the failure code can tell a refusal from silence. The test
  // button is there although the till is now online.
  failureCode = "DEVICE_NOT_REGISTERED";
  await press(WORDS.syncTestConnection);
  await vi.waitFor(() => expect(container.textContent).toContain(WORDS.syncProbeRefused));
  remove();
});

test("work that head office cannot read yet is to be waited for, and a connection that it turns away names the cause", async () => {
  // The row has failed, yet SCHEMA_REJECTED is treated as work that waits for an update. It
  // therefore counts as 1 on the waiting card, and the list of refused writes stays away.
  const row = { ...waitingRow("orders", "o"), status: "failed", failureCode: "SCHEMA_REJECTED" } as const;
  await database.change(["sync_state"], (scope) => putRow(scope, undefined, row, { edits: 1 }));
  // Replaces the state of `ONLINE` and adds a failure code, which the notice then prints after its
  // sentence.
  const connection = { ...ONLINE, state: "offline", failureCode: "NOT_AUTHENTICATED" } as const;
  const { container, remove } = renderScreen(<SyncScreen />, { database, status: { connection } });
  await vi.waitFor(() => expect(container.textContent).toContain(WORDS.syncAwaitsUpdate));
  expect(container.textContent).toContain(`${WORDS.syncWaitingCard}1`);
  expect(container.textContent).not.toContain(WORDS.syncRefusedTitle);
  expect(container.textContent).toContain(`${WORDS.syncTurnedAway} NOT_AUTHENTICATED`);
  remove();
});

// The customer's insert leaves one write waiting. Claimed for store "s" it is ordinary work; once
// the outbox is claimed for "another", that same write belongs to the earlier branch. The brand
// stays the same, so a different store is enough.
test("work of a branch with which the till was paired before is named as such, because it is not sent here", async () => {
  await database.customers.insert(documentFor("customers", { id: "c", brandId: "b" }));
  const { container, remove } = renderScreen(<SyncScreen />, { database });
  await claimOutbox(database, { brandId: "b", storeId: "s" });
  await vi.waitFor(() => expect(container.textContent).toContain(`${WORDS.syncWaitingCard}1`));
  expect(container.textContent).not.toContain(WORDS.syncAwaitsPairing);
  await claimOutbox(database, { brandId: "b", storeId: "another" });
  await vi.waitFor(() => expect(container.textContent).toContain(WORDS.syncAwaitsPairing));
  remove();
});

test("a refused customer gets the record's advice, not that of entering it again", async () => {
  // Both customers share this number, which is what makes Sara's row a plausible DUPLICATE and
  // Zahra the one who holds the phone.
  const phone = { brandId: "b", deletedAt: "", phone: "0912", phoneNormalized: "0912" };
  await database.customers.restore(
    ["Sara", "Zahra"].map((name) => documentFor("customers", { id: name, name, ...phone })),
  );
  const row = { ...waitingRow("customers", "Sara"), status: "failed", failureCode: "DUPLICATE" } as const;
  await database.change(["sync_state"], (scope) => putRow(scope, undefined, row, { edits: 1 }));
  const { container, change, remove } = renderScreen(<SyncScreen />, { database });
  // The advice has to name the other customer. The label alone could not do that, as
  // `DESCRIBE.customers` returns no advice.
  await vi.waitFor(() => expect(container.textContent).toContain(`${WORDS.customerRefusedPhone} Zahra`));
  expect(container.textContent).not.toContain(WORDS.syncRecordAgainAdvice);
  const links = () => [...container.querySelectorAll("a[href^='/customers/']")].map(({ textContent }) => textContent);
  expect(links()).toEqual(["Sara", "Zahra"]);
  // Only the permission to view customers is taken away. The names may remain, but no link may
  // lead to a record that this person cannot open.
  change({ session: { can: (capability) => capability !== "customer.view" } });
  expect(links()).toEqual([]);
  remove();
});

test("a change that clashed with another till's is at head office: there is something to check, and nothing to try again", async () => {
  await database.orders.restore([documentFor("orders", { id: "o", brandId: "b" })]);
  // For orders, WRITE_CONFLICT selects `orderContestedAdvice` before `recordAgain` is consulted,
  // so the contested order is not recommended for recording a second time.
  const row = { ...waitingRow("orders", "o"), status: "failed", ...CONTESTED } as const;
  await database.change(["sync_state"], (scope) => putRow(scope, undefined, row, { edits: 1 }));
  const { container, remove } = renderScreen(<SyncScreen />, { database });
  await vi.waitFor(() => expect(container.textContent).toContain(WORDS.orderContestedAdvice));
  expect(container.textContent).not.toContain(WORDS.errorWriteConflict);
  remove();
});

// No customer "c" is stored, so the row has no label and must still be listed. It shows the
// general error with the code in brackets instead of a sentence about marked fields.
test("a refused write is not said to have marked items, because there is no form", async () => {
  const row = { ...waitingRow("customers", "c"), status: "failed", failureCode: "VALIDATION_FAILED" } as const;
  await database.change(["sync_state"], (scope) => putRow(scope, undefined, row, { edits: 1 }));
  const { container, remove } = renderScreen(<SyncScreen />, { database });
  await vi.waitFor(() => expect(container.textContent).toContain(`${WORDS.errorUnexpected} (VALIDATION_FAILED)`));
  remove();
});

test("refused writes are listed by the number and the name that the counter knows", async () => {
  const parts = { deviceCode: "T3", orderNumber: 46, brandId: "b" };
  await database.orders.insert(documentFor("orders", { id: "o", ...parts, customerName: "Nargis" }));
  await database.order_details.insert(documentFor("order_details", { id: "g", orderId: "o", detailNumber: 2 }));
  // Its order does not exist, so `describeGarment` returns undefined and no label is set. The loop
  // goes on, and the other two rows still get theirs.
  await database.order_details.insert(documentFor("order_details", { id: "lost", orderId: "nowhere" }));
  const rows = (
    [
      ["orders", "o"],
      ["order_details", "g"],
      ["order_details", "lost"],
    ] as const
  ).map(([collectionName, documentId]) => ({ id: documentId, collectionName, documentId }));
  // The first value comes from `startWith`, so no document has to change before it. Order number
  // 46 is padded to T3-0046, and the garment adds its detail number 2. The garment links to its
  // order.
  expect(await firstValueFrom(refusedLabels$(database, rows))).toMatchObject({
    o: { kind: "syncRefusedOrder", number: "T3-0046", name: "Nargis", to: "/orders/o" },
    g: { kind: "syncRefusedGarment", number: "T3-0046-2", name: "Nargis", to: "/orders/o" },
  });
});

// No design "d" is stored. The way to the garment is `withdrawnFrom` on the outbox row, which
// `garmentOfRefused` has to follow before `describeGarment` can build T3-0046-2.
test("a design that was withdrawn when it was refused is listed by its garment", async () => {
  await database.orders.insert(documentFor("orders", { id: "o", deviceCode: "T3", orderNumber: 46 }));
  await database.order_details.insert(documentFor("order_details", { id: "g", orderId: "o", detailNumber: 2 }));
  const row = { ...waitingRow("garment_designs", "d"), status: "failed", failureCode: "DUPLICATE" } as const;
  await database.change(["sync_state"], (scope) => putRow(scope, undefined, row, { edits: 1, withdrawnFrom: "g" }));
  const { container, remove } = renderScreen(<SyncScreen />, { database });
  await vi.waitFor(() => expect(container.textContent).toContain(`${WORDS.syncRefusedDesign} T3-0046-2`));
  expect(container.textContent).not.toContain(WORDS.syncRecordAgainAdvice);
  remove();
});

// DUPLICATE on a set leads to `renameAdvice`, and the link opens the editor where the name can be
// changed, with the set's id in its path.
test("a design whose name another till used first is named, and is to be renamed", async () => {
  await database.tappe_sets.insert(documentFor("tappe_sets", { id: "01MB0MB6", name: "Rose" }));
  const row = { ...waitingRow("tappe_sets", "01MB0MB6"), status: "failed", failureCode: "DUPLICATE" } as const;
  await database.change(["sync_state"], (scope) => putRow(scope, undefined, row, { edits: 1 }));
  const { container, remove } = renderScreen(<SyncScreen />, { database });
  await vi.waitFor(() => expect(container.textContent).toContain(`${WORDS.syncRefusedSet} Rose`));
  expect(container.textContent).toContain(WORDS.syncNameTakenAdvice);
  expect(container.querySelector("[href='/tappe/01MB0MB6']")).not.toBeNull();
  remove();
});

// INVARIANT_VIOLATED on a payout that is not cancelled makes `isSentAgain` true. This selects the
// payout's own advice in place of recording it again, and sets `mustStay`, which must remove the
// dismiss button.
test("a refused payout is listed with its artisan and amount, is not to be paid again, and cannot be dismissed", async () => {
  const amount = { amount: 12_000, currencyCode: "PKR" } as const;
  const payout = { id: "p", deviceCode: "T3", payoutNumber: 7, designerName: "Zahra", amount };
  await database.designer_payments.insert(documentFor("designer_payments", payout));
  const row = { ...waitingRow("designer_payments", "p"), status: "failed", failureCode: "INVARIANT_VIOLATED" } as const;
  await database.change(["sync_state"], (scope) => putRow(scope, undefined, row, { edits: 1 }));
  const { container, remove } = renderScreen(<SyncScreen />, { database });
  // Number, artisan and amount tell staff which payout is meant. The payout number 7 is not padded
  // as an order number would be.
  await vi.waitFor(() => expect(container.textContent).toContain(`${WORDS.syncRefusedPayout} T3-7 · Zahra · 12,000`));
  expect(container.textContent).toContain(WORDS.syncRefusedPayoutAdvice);
  expect(container.textContent).not.toContain(WORDS.errorUnexpected);
  expect(container.textContent).not.toContain(WORDS.syncRecordAgainAdvice);
  expect(container.textContent).not.toContain(WORDS.syncDismiss);
  remove();
});

test("only what head office lacks is to be recorded again", async () => {
  // "kept" is the open spell that this till holds for garment "g", given to zahra. The refused
  // assignments are compared with such spells.
  const openSpell = { orderDetailId: "g", outcome: "in_progress", designerId: "zahra" } as const;
  const garment = { orderId: "o", status: "with_designer", designerId: "zahra" } as const;
  await database.orders.insert(documentFor("orders", { id: "o" }));
  await database.orders.insert(documentFor("orders", { id: "changed" }));
  await database.orders.insert(documentFor("orders", { id: "held back", customerId: "sara" }));
  await database.orders.insert(documentFor("orders", { id: "sent soon", customerId: "ali" }));
  await database.customers.insert(documentFor("customers", { id: "ali", deletedAt: "" }));
  await database.customers.insert(documentFor("customers", { id: "sara", deletedAt: "2026-01-01T00:00:00.000Z" }));
  await database.order_details.insert(documentFor("order_details", { id: "g", ...garment, detailNumber: 1 }));
  // Garment "h" is held by ali according to its own record, while its open spell below names
  // zahra. That mismatch is the case of work given out twice; for "g" both say zahra.
  await database.order_details.insert(
    documentFor("order_details", { id: "h", ...garment, designerId: "ali", detailNumber: 2 }),
  );
  await database.designer_assignments.insert(documentFor("designer_assignments", { id: "kept", ...openSpell }));
  await database.designer_assignments.insert(
    documentFor("designer_assignments", { id: "kept too", ...openSpell, orderDetailId: "h" }),
  );
  await database.day_closings.insert(documentFor("day_closings", { id: "second" }));
  await database.day_closings.insert(documentFor("day_closings", { id: "closed again" }));
  // The other two closings keep the default date. This one has a day to itself, and no closing is
  // expected to count for it.
  await database.day_closings.insert(documentFor("day_closings", { id: "mistyped", businessDate: "2026-01-02" }));

  // Stored with the row as the earlier state of the document, it makes `isNew` false, so "changed"
  // must not be recorded again.
  const base = documentFor("orders", { id: "changed" }) as never;
  // Each case gives the collection, the document, the failure code, notes for the stored row and
  // the expected advice. Undefined means that nothing is to be done: "sent soon" has a customer
  // who is not archived, and "second" is a day that another till has closed already.
  const cases = [
    ["orders", "o", "VALIDATION_FAILED", {}, "syncRecordAgainAdvice"],
    ["orders", "changed", "IMMUTABLE_FIELD", { base }, undefined],
    ["orders", "held back", "REFERENCE_INACTIVE", {}, "syncRestoreCustomerAdvice"],
    ["orders", "sent soon", "REFERENCE_INACTIVE", {}, undefined],
    ["designer_assignments", "same artisan", "DUPLICATE", { withdrawnFrom: "g" }, undefined],
    ["designer_assignments", "another artisan", "DUPLICATE", { withdrawnFrom: "h" }, "syncWorkGivenTwiceAdvice"],
    ["day_closings", "second", "DUPLICATE", {}, undefined],
    ["day_closings", "closed again", "VALIDATION_FAILED", {}, undefined],
    ["day_closings", "mistyped", "VALIDATION_FAILED", {}, "dayClosingWasRefused"],
  ] as const;
  const rows = [];
  for (const [collectionName, documentId, failureCode, notes] of cases) {
    const row = { ...waitingRow(collectionName, documentId), status: "failed", failureCode } as const;
    // The notes reach the labels only through this stored row, whereas the failure code is taken
    // from the rows passed to `refusedLabels$`. Both are needed.
    await database.change(["sync_state"], (scope) => putRow(scope, undefined, row, { edits: 1, ...notes }));
    rows.push(row);
  }
  const labels = await firstValueFrom(refusedLabels$(database, rows));
  // Labels are keyed by the row's id, not the document's. Asking for any string as `kind` proves
  // that a label exists, since a missing label would otherwise pass for one without advice.
  expect(rows.map(({ id, documentId }) => [documentId, labels[id]?.kind, labels[id]?.advice])).toEqual(
    cases.map(([, id, , , advice]) => [id, expect.any(String), advice]),
  );
  // Without their rows, they would never be sent once their customers are restored.
  const staying = rows.filter(({ id }) => labels[id]?.mustStay).map(({ documentId }) => documentId);
  // "sent soon" stays although it has no advice, because `waitingForCustomer` sets `mustStay` for
  // an order that is not cancelled, whether or not the customer is archived.
  expect(staying).toEqual(["held back", "sent soon"]);
});

test("a refused receipt shows the advice to void it first, until it is voided", async () => {
  await database.payments.insert(documentFor("payments", { id: "p" }));
  const rows = [{ id: "row", collectionName: "payments", documentId: "p" }] as const;
  // Collects each emission, so the test also sees how often labels are sent and not just the
  // latest.
  const advices: unknown[] = [];
  const subscription = refusedLabels$(database, rows).subscribe((labels) => advices.push(labels["row"]?.advice));
  await vi.waitFor(() => expect(advices).toEqual(["paymentRefusedAdvice"]));
  // Voiding the receipt changes the payments collection, which `refusedLabels$` listens to. After
  // its pause of 250 ms it describes the row again, and `cancelledAt` now removes the advice.
  await database.payments.modify("p", (payment) => ({ ...payment, cancelledAt: payment.paidAt }));
  // The trailing undefined is a second emission, not a missing one: the arrays must have the same
  // length.
  await vi.waitFor(() => expect(advices).toEqual(["paymentRefusedAdvice", undefined]));
  // The labels are a live query that does not complete by itself, so it is ended before the
  // database is removed.
  subscription.unsubscribe();
});
