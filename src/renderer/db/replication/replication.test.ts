import { firstValueFrom } from "rxjs";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { ChangeStreamEvent, PullPage, PushAnswer, SyncStatus, WireDocument } from "#bridge/sync.ts";
import { wasDeadLettered } from "#shared/collections/sync-state/dead-letters.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { appError } from "#shared/errors.ts";
import { readForBackup } from "#ui/db/outbox/backup.ts";
import { dismissRefused, garmentOfRefused, readHeadOfficeHas } from "#ui/db/outbox/outbox.ts";
import { beginPull, completePull } from "#ui/db/replication/begin-pull.ts";
import { SYNC_DEFAULT_BATCH_SIZE } from "#ui/db/replication/collection-replication.ts";
import { filesOf } from "#ui/db/replication/files.ts";
import { ReplicationLifecycle } from "#ui/db/replication/lifecycle.ts";
import { needsNewerBuild$, pulledInFull$, wasPulledInFull } from "#ui/db/replication/pull-state.ts";
import { pushInSlices } from "#ui/db/replication/push-slices.ts";
import { IDLE } from "#ui/db/replication/status.ts";
import type { SyncClient, PushRow } from "#ui/db/replication/wire.ts";
import { RETRY_MS } from "#ui/db/replication/worker.ts";
import { insertStep } from "#ui/db/sagas/plan.ts";
import { runSaga } from "#ui/db/sagas/run-saga.ts";
import { TILL_MODEL } from "#ui/db/store/model.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryDisk, MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";

const SYNC_SCOPE = { brandId: "b", storeId: "s" };
const ONLINE: SyncStatus = { state: "online", since: "2026-01-01T00:00:00.000Z" };
const ACCEPTED: PushAnswer = { conflicts: [], rejected: [] };

let db: TillDatabase;
let pushed: (readonly PushRow[])[];
/** Each test's head office. By default it has no documents and accepts every push. */
let pull: (checkpoint: unknown, limit: number) => PullPage;
let push: (rows: readonly PushRow[]) => PushAnswer | Promise<PushAnswer>;
let emit: (event: ChangeStreamEvent) => void;
let connect: (status: SyncStatus) => void;
let start: () => Promise<{ ok: true; value: SyncStatus } | { ok: false; error: ReturnType<typeof appError> }>;
let running: ReplicationLifecycle | undefined;

beforeEach(async () => {
  vi.useFakeTimers();
  db = await openTillDatabase(new MemoryPort());
  pushed = [];
  pull = () => ({ documents: [], checkpoint: null });
  push = () => ACCEPTED;
  start = async () => ({ ok: true, value: ONLINE });
});
afterEach(async () => {
  await running?.stop();
  vi.useRealTimers();
});

async function replicate(...collections: CollectionName[]): Promise<ReplicationLifecycle> {
  const started = new ReplicationLifecycle(
    {
      syncClient: {
        pull: async ({ checkpoint, limit }) => pull(checkpoint, limit),
        push: async ({ rows }) => {
          pushed.push(rows);
          return push(rows);
        },
      },
      start: () => start(),
      stop: async () => {},
      onEvent: (listener) => {
        emit = listener;
        return () => {};
      },
      onStatus: (listener) => {
        connect = listener;
        return () => {};
      },
    },
    collections,
  );
  running = started;
  await started.start(db, SYNC_SCOPE);
  await rest();
  return started;
}
/** Lets everything finish that is not waiting for a retry. */
const rest = () => vi.advanceTimersByTimeAsync(1000);
const rows = () => db.sync_state.find().exec();
const refusing = (code: string) => (sent: readonly PushRow[]) => ({
  conflicts: [],
  rejected: sent.map(({ newDocumentState }) => ({ id: String(newDocumentState["id"]), code, reason: "No." })),
});
const customer = (id: string, fields: object = {}) =>
  documentFor("customers", { id, brandId: "b", deletedAt: "", clientCustomerId: id, ...fields });
const onWire = (document: object): WireDocument => ({ ...document, _deleted: false });

test.each([
  ["brand", { brandId: "other", storeId: "s" }],
  ["store", { brandId: "b", storeId: "other" }],
])(
  "unsent writes are not sent to another %s, and go out once the till is paired with their own again",
  async (_, other) => {
    pull = () => ({ documents: [], checkpoint: { updatedAt: "1", id: "x" } });
    const lifecycle = await replicate("customers");
    const pushedIds = () => pushed.flat().map(({ newDocumentState }) => newDocumentState["id"]);
    const pairWith = async (syncScope: typeof SYNC_SCOPE) => {
      await lifecycle.stop();
      await lifecycle.start(db, syncScope);
      await rest();
    };
    await lifecycle.stop();
    await db.customers.insert(customer("before"));

    await pairWith(other);
    await db.customers.insert(customer("after", { brandId: other.brandId }));
    await rest();
    // A restart forgets nothing.
    await pairWith(other);
    expect(pushedIds()).toEqual(["after"]);

    await pairWith(SYNC_SCOPE);
    expect(pushedIds()).toEqual(["after", "before"]);
    expect(await rows()).toEqual([]);
  },
);

describe("a unique value that passes from one document to another", () => {
  const design = (id: string, isDefault = false) =>
    documentFor("tappe_sets", { id, brandId: "b", deletedAt: "", name: id, active: true, isDefault });
  const changeDesign = (id: string, fields: object) => db.tappe_sets.modify(id, (set) => ({ ...set, ...fields }));
  const spell = (id: string, orderDetailId = "garment") =>
    documentFor("designer_assignments", {
      id,
      ...SYNC_SCOPE,
      clientDesignerAssignmentId: id,
      orderDetailId,
      outcome: "in_progress",
    });
  const passOn = () =>
    db.write(["designer_assignments"], function* ({ designer_assignments: spells }) {
      yield* spells.modify("cutter", (open) => ({
        ...open,
        outcome: "reassigned" as const,
        version: open.version + 1,
      }));
      yield* spells.insert(spell("tailor"));
    });
  const pushedValues = (...fields: string[]) =>
    pushed.flat().map(({ newDocumentState }) => fields.map((field) => newDocumentState[field]).join(" "));

  // With a checkpoint, a restart does not send everything again.
  beforeEach(() => {
    pull = () => ({ documents: [], checkpoint: { updatedAt: "1", id: "x" } });
  });

  async function changeWhileStopped(lifecycle: ReplicationLifecycle, change: () => Promise<unknown>): Promise<void> {
    await lifecycle.stop();
    await change();
    pushed = [];
    await lifecycle.start(db, SYNC_SCOPE);
    await rest();
  }

  test.each([0, SYNC_DEFAULT_BATCH_SIZE])("is given up before it is taken, with %i writes between", async (between) => {
    await db.tappe_sets.insert(design("a"));
    await db.tappe_sets.insert(design("c", true));
    await changeWhileStopped(await replicate("tappe_sets"), async () => {
      for (let at = 0; at < between; at++) await db.tappe_sets.insert(design(`b${at}`));
      await changeDesign("c", { isDefault: false });
      await changeDesign("a", { isDefault: true });
    });
    expect(pushedValues("id").filter((id) => !id.startsWith("b"))).toEqual(["c", "a"]);
  });

  test("is given up first also when the push that claimed it was never answered", async () => {
    push = () => {
      throw appError("NETWORK_UNAVAILABLE", "The line is down.");
    };
    await db.designer_assignments.insert(spell("cutter"));
    await changeWhileStopped(await replicate("designer_assignments"), async () => {
      await passOn();
      push = () => ACCEPTED;
    });
    expect(pushedValues("id", "outcome")).toEqual(["cutter in_progress", "cutter reassigned", "tailor in_progress"]);
  });

  test("is given up first also when it passes while a backlog is being sent", async () => {
    await db.designer_assignments.insert(spell("cutter"));
    for (let at = 0; at < SYNC_DEFAULT_BATCH_SIZE; at++) await db.designer_assignments.insert(spell(`m${at}`, `${at}`));
    push = async () => {
      if (pushed.length === 1) await passOn();
      return ACCEPTED;
    };
    await replicate("designer_assignments");
    expect(pushedValues("id", "outcome").filter((value) => !value.startsWith("m"))).toEqual([
      "cutter in_progress",
      "cutter reassigned",
      "tailor in_progress",
    ]);
  });

  test("is taken also when a pull, not a push, shows that it was given up", async () => {
    await db.designer_assignments.insert(spell("cutter"));
    const lifecycle = await replicate("designer_assignments");
    push = () => {
      throw appError("NETWORK_UNAVAILABLE", "The answer was lost.");
    };
    await passOn();
    await rest();
    const closed = onWire((await db.designer_assignments.get("cutter")) ?? {});
    await changeWhileStopped(lifecycle, async () => {
      push = () => ACCEPTED;
      const checkpoint = { updatedAt: "2", id: "x" };
      pull = () => ({ documents: [closed], checkpoint });
      // The page is stored after the push has looked at the outbox, and before it takes its first batch.
      const change = db.change.bind(db);
      vi.spyOn(db, "change").mockImplementation(async (...request) => {
        if (request[0].includes("saga_executions")) await new Promise((resolve) => setTimeout(resolve, 100));
        return change(...request);
      });
    });
    expect(pushedValues("id")).toEqual(["tailor"]);
  });

  test("does not keep two documents that swap values waiting for each other", async () => {
    await db.tappe_sets.insert(design("a"));
    await db.tappe_sets.insert(design("b"));
    await changeWhileStopped(await replicate("tappe_sets"), async () => {
      await changeDesign("a", { name: "b" });
      await changeDesign("b", { name: "a" });
    });
    expect(pushedValues("id").sort()).toEqual(["a", "b"]);
  });
});

describe("a payout that head office checks against what was earned", () => {
  const at = (hour: number) => `2026-01-01T0${hour}:00:00.000Z`;
  const ofZahra = { ...SYNC_SCOPE, designerId: "zahra" };
  const work = (id: string, hour: number) =>
    db.designer_assignments.insert(
      documentFor("designer_assignments", {
        id,
        ...ofZahra,
        orderDetailId: id,
        outcome: "completed",
        updatedAt: at(hour),
      }),
    );
  const pay = (id: string, hour: number) =>
    db.designer_payments.insert(
      documentFor("designer_payments", {
        id,
        ...ofZahra,
        clientDesignerPaymentId: id,
        deviceCode: id.toUpperCase(),
        updatedAt: at(hour),
      }),
    );
  const PAY_COLLECTIONS = ["designer_payments", "designer_pay_corrections", "designer_assignments"] as const;
  const pushedIds = () =>
    pushed.flat().map(({ newDocumentState: { id, cancelledAt } }) => (cancelledAt ? `${String(id)} voided` : id));

  beforeEach(() => {
    pull = () => ({ documents: [], checkpoint: { updatedAt: "1", id: "x" } });
  });

  test("is sent after the work, and before what was deducted later", async () => {
    const answers = { spell: 300, bonus: 100 } as Record<string, number>;
    push = async (sent) => {
      const [id] = sent.map(({ newDocumentState }) => String(newDocumentState["id"]));
      await new Promise((resolve) => setTimeout(resolve, answers[id ?? ""] ?? 0));
      return ACCEPTED;
    };
    const correct = (id: string, hour: number) =>
      db.designer_pay_corrections.insert(
        documentFor("designer_pay_corrections", {
          id,
          ...ofZahra,
          clientDesignerPayCorrectionId: id,
          updatedAt: at(hour),
        }),
      );
    await work("spell", 1);
    await correct("bonus", 2);
    await pay("payout", 3);
    await correct("deduction", 4);
    await replicate(...PAY_COLLECTIONS);
    expect(pushedIds().slice(-2)).toEqual(["payout", "deduction"]);
    expect(new Set(pushedIds().slice(0, 2))).toEqual(new Set(["bonus", "spell"]));
    expect(await rows()).toEqual([]);
  });

  test("is sent after an earlier one was voided, and does not wait for refused work", async () => {
    await pay("b", 1);
    const lifecycle = await replicate(...PAY_COLLECTIONS);
    await lifecycle.stop();
    pushed = [];
    push = (sent) => (sent[0]?.newDocumentState["id"] === "refused" ? refusing("VALIDATION_FAILED")(sent) : ACCEPTED);
    await work("refused", 2);
    await db.designer_payments.modify("b", (payout) => ({
      ...payout,
      cancelledAt: at(3),
      updatedAt: at(3),
      version: 2,
    }));
    await pay("a", 4);
    await lifecycle.start(db, SYNC_SCOPE);
    await rest();
    expect(pushedIds()).toEqual(["refused", "b voided", "a"]);
  });

  test("is sent again after a refusal, whenever more work may have arrived", async () => {
    let spells = 0;
    push = (sent) => {
      if (!sent[0]?.newDocumentState["clientDesignerPaymentId"]) spells++;
      else if (spells < 2) return refusing("INVARIANT_VIOLATED")(sent);
      return ACCEPTED;
    };
    await pay("payout", 1);
    const lifecycle = await replicate(...PAY_COLLECTIONS);
    await vi.advanceTimersByTimeAsync(3 * RETRY_MS);
    expect(pushedIds()).toEqual(["payout"]);
    // Another till's work may have arrived there.
    lifecycle.resyncAll();
    await rest();
    expect(pushedIds()).toEqual(["payout", "payout"]);
    pushed = [];

    await work("first", 2);
    await rest();
    expect(await rows()).toMatchObject([{ documentId: "payout", failureCode: "INVARIANT_VIOLATED" }]);
    await work("second", 3);
    await rest();
    expect(pushedIds()).toEqual(["first", "payout", "second", "payout"]);
    expect(await rows()).toEqual([]);
  });

  test("is sent again once another till has voided its payout of the same money", async () => {
    push = refusing("INVARIANT_VIOLATED");
    await pay("payout", 1);
    await replicate(...PAY_COLLECTIONS);
    push = () => ACCEPTED;
    const theirs = {
      id: "theirs",
      ...ofZahra,
      clientDesignerPaymentId: "theirs",
      deviceCode: "T9",
      cancelledAt: at(2),
    };
    const voided = onWire(documentFor("designer_payments", theirs));
    emit({ collection: "designer_payments", documents: [voided], checkpoint: { updatedAt: "2", id: "x" } });
    await rest();
    expect(pushedIds()).toEqual(["payout", "payout"]);
    expect(await rows()).toEqual([]);
  });
});

describe("an order for a new customer whom another till has registered too", () => {
  const scope = { ...SYNC_SCOPE, customerId: "ours", deviceCode: "T" };
  const order = (id: string, orderNumber: number, customerId = "ours") => {
    const ids = { id, clientOrderId: id, trackingToken: `${orderNumber}`.padStart(26, "0") };
    return db.orders.insert(documentFor("orders", { ...scope, ...ids, orderNumber, customerId }));
  };
  const theirs = customer("theirs", { phoneNormalized: "0912" });
  const arrive = async () => {
    emit({ collection: "customers", documents: [onWire(theirs)], checkpoint: { updatedAt: "1", id: "x" } });
    await rest();
  };
  const sent = () =>
    pushed
      .flat()
      .map(({ newDocumentState }) => newDocumentState as { readonly id: string; readonly customerId?: string })
      .map(({ id, customerId }) => (customerId ? `${id} of ${customerId}` : id));

  beforeEach(async () => {
    pull = () => ({ documents: [], checkpoint: { updatedAt: "0", id: "x" } });
    push = (rows) => (rows[0]?.newDocumentState["clientCustomerId"] ? refusing("DUPLICATE")(rows) : ACCEPTED);
    await db.customers.insert(customer("ours", { phoneNormalized: "0912" }));
    await order("first", 1);
  });

  test("waits for the customer, and goes out under the record that head office kept", async () => {
    await replicate("orders", "customers", "payments");
    expect(sent()).toEqual(["ours"]);
    await arrive();
    await db.payments.insert(
      documentFor("payments", { id: "receipt", ...scope, orderId: "first", clientPaymentId: "p", paymentNumber: 1 }),
    );
    await vi.advanceTimersByTimeAsync(2 * RETRY_MS);
    expect(new Set(sent())).toEqual(new Set(["ours", "first of theirs", "receipt of theirs"]));
    expect(await db.orders.get("first")).toMatchObject({ customerId: "theirs" });
    expect(await rows()).toMatchObject([{ documentId: "ours", failureCode: "DUPLICATE" }]);
  });

  test("goes out as it is once the kept record has another number, because head office then takes both", async () => {
    await replicate("customers");
    await arrive();
    expect(sent()).toEqual(["ours"]);
    push = () => ACCEPTED;
    const moved = customer("theirs", { phoneNormalized: "0999", version: 2 });
    emit({ collection: "customers", documents: [onWire(moved)], checkpoint: { updatedAt: "2", id: "x" } });
    await rest();
    expect(sent()).toEqual(["ours", "ours"]);
    await replicate("orders");
    expect(sent()).toContain("first of ours");
  });

  test("is sent as it is if that record does not come, or head office does not answer for the customer", async () => {
    await replicate("orders", "customers");
    await vi.advanceTimersByTimeAsync(60_000 + RETRY_MS);
    expect(sent()).toEqual(["ours", "first of ours"]);

    pushed = [];
    push = (sent) => {
      if (sent[0]?.newDocumentState["clientCustomerId"]) throw appError("INTERNAL_ERROR", "Head office stumbles.");
      return ACCEPTED;
    };
    await db.customers.insert(customer("new", { phoneNormalized: "0913", deviceCode: "T", customerNumber: 2 }));
    await order("o", 2, "new");
    await vi.advanceTimersByTimeAsync(2 * RETRY_MS);
    expect(sent()).not.toContain("o of new");
    await vi.advanceTimersByTimeAsync(5 * RETRY_MS);
    expect(sent()).toContain("o of new");
  });

  test("waits for its customer however often the line was cut meanwhile", async () => {
    const answer = push;
    push = () => {
      connect({ ...ONLINE, state: "offline" });
      throw appError("NETWORK_UNAVAILABLE", "The line is cut.");
    };
    await replicate("orders", "customers");
    for (let cut = 0; cut < 8; cut++) {
      connect(ONLINE);
      await rest();
    }
    push = answer;
    pushed = [];
    connect(ONLINE);
    await rest();
    await arrive();
    await vi.advanceTimersByTimeAsync(2 * RETRY_MS);
    expect(sent()).toEqual(["ours", "first of theirs"]);
  });

  test("is sent although head office has a state of its customer that this build cannot read", async () => {
    const unreadable = { id: "ours", _deleted: false, version: 5 };
    push = (rows) =>
      rows[0]?.newDocumentState["clientCustomerId"] ? { conflicts: [unreadable], rejected: [] } : ACCEPTED;
    await replicate("orders", "customers");
    expect(sent()).toEqual(["ours"]);
    await vi.advanceTimersByTimeAsync(6 * RETRY_MS);
    expect(sent()).toContain("first of ours");
  });

  test("that was refused for the missing customer is sent again once the kept record has arrived, however late", async () => {
    push = (rows) => {
      const { clientCustomerId, customerId } = rows[0]?.newDocumentState ?? {};
      if (clientCustomerId) return refusing("DUPLICATE")(rows);
      return customerId === "ours" ? refusing("REFERENCE_NOT_FOUND")(rows) : ACCEPTED;
    };
    await replicate("orders", "customers");
    await vi.advanceTimersByTimeAsync(60_000 + 2 * RETRY_MS);
    expect(sent()).toEqual(["ours", "first of ours"]);
    await arrive();
    expect(sent()).toEqual(["ours", "first of ours", "first of theirs"]);
  });

  test("is not refused for good because head office was too busy for the customer", async () => {
    const taken = new Set<unknown>();
    let isBusy = true;
    push = (rows) => {
      const { id, clientCustomerId, customerId } = rows[0]?.newDocumentState ?? {};
      if (clientCustomerId && isBusy) return refusing("RATE_LIMITED")(rows);
      if (customerId && !taken.has(customerId)) return refusing("REFERENCE_NOT_FOUND")(rows);
      taken.add(id);
      return ACCEPTED;
    };
    await replicate("orders", "customers");
    for (let round = 0; round < 8; round++) {
      await vi.advanceTimersByTimeAsync(RETRY_MS);
      expect((await rows()).filter(({ failureCode }) => wasDeadLettered(failureCode))).toEqual([]);
    }
    isBusy = false;
    await vi.advanceTimersByTimeAsync(2 * RETRY_MS);
    expect(await rows()).toEqual([]);
  });

  test("is not kept waiting by the changes of other customers", async () => {
    await replicate("orders", "customers");
    for (let version = 1; version < 20; version++) {
      const other = customer("other", { phoneNormalized: "0999", version });
      emit({ collection: "customers", documents: [onWire(other)], checkpoint: { updatedAt: `${version}`, id: "x" } });
      await vi.advanceTimersByTimeAsync(10_000);
    }
    expect(sent()).toContain("first of ours");
  });

  test("still waits for that record after a night, when the till was closed right after the refusal", async () => {
    const disk = new MemoryDisk();
    const ours = customer("ours", { phoneNormalized: "0912" });
    db = await openTillDatabase(new MemoryPort(disk));
    await db.customers.insert(ours);
    await order("first", 1);
    const lifecycle = await replicate("orders", "customers");
    await lifecycle.stop();
    await vi.advanceTimersByTimeAsync(12 * 3_600_000);
    db = await openTillDatabase(new MemoryPort(disk));
    await replicate("orders", "customers");
    await arrive();
    expect(sent()).toEqual(["ours", "first of theirs"]);
  });

  test("never changes its customer once head office may have it", async () => {
    await db.customers.remove("ours");
    push = () => {
      throw appError("NETWORK_UNAVAILABLE", "The answer was lost.");
    };
    const lifecycle = await replicate("orders");
    await lifecycle.stop();
    pushed = [];
    push = (rows) => (rows[0]?.newDocumentState["clientCustomerId"] ? refusing("DUPLICATE")(rows) : ACCEPTED);
    await db.customers.insert(customer("ours", { phoneNormalized: "0912" }));
    await replicate("orders", "customers");
    await arrive();
    await vi.advanceTimersByTimeAsync(2 * RETRY_MS);
    expect(sent()).toEqual(["ours", "first of ours"]);
    expect(await db.orders.get("first")).toMatchObject({ customerId: "ours" });
  });
});

test.each([
  ["archived", "REFERENCE_INACTIVE"],
  ["missing", "REFERENCE_NOT_FOUND"],
])(
  "an order refused because its customer was %s is sent again once they are there, here or elsewhere",
  async (_, code) => {
    let isArchived = true;
    const scope = { ...SYNC_SCOPE, customerId: "sara", clientOrderId: "o", deviceCode: "T", orderNumber: 1 };
    push = (sent) => {
      const [document] = sent.map(({ newDocumentState }) => newDocumentState);
      if (document?.["clientCustomerId"]) isArchived = document["deletedAt"] !== "";
      else if (isArchived) return refusing(code)(sent);
      return ACCEPTED;
    };
    await db.customers.restore([customer("sara", { deletedAt: "2026-01-01T00:00:00.000Z" })]);
    await db.orders.insert(documentFor("orders", { id: "here", ...scope }));
    await replicate("customers", "orders");
    expect(await rows()).toMatchObject([{ documentId: "here", failureCode: code }]);
    await db.customers.modify("sara", (sara) => ({ ...sara, deletedAt: "", version: 2 }));
    await rest();
    expect(await rows()).toEqual([]);

    isArchived = true;
    await db.orders.insert(documentFor("orders", { id: "elsewhere", ...scope, clientOrderId: "e", orderNumber: 2 }));
    await rest();
    expect(await rows()).toMatchObject([{ documentId: "elsewhere", failureCode: code }]);
    isArchived = false;
    emit({
      collection: "customers",
      documents: [onWire(customer("sara", { version: 3 }))],
      checkpoint: { updatedAt: "1", id: "x" },
    });
    await rest();
    expect(await rows()).toEqual([]);
  },
);

test("an order goes out after its archived customer was restored in the same moment", async () => {
  let isArchived = true;
  push = async (sent) => {
    const [document] = sent.map(({ newDocumentState }) => newDocumentState);
    const isCustomer = document?.["clientCustomerId"] !== undefined;
    const answer = !isCustomer && isArchived ? refusing("REFERENCE_INACTIVE")(sent) : ACCEPTED;
    await new Promise((resolve) => setTimeout(resolve, isCustomer ? 100 : 300));
    if (isCustomer) isArchived = document["deletedAt"] !== "";
    return answer;
  };
  pull = () => ({ documents: [], checkpoint: { updatedAt: "0", id: "x" } });
  await db.customers.restore([customer("sara", { deletedAt: "2026-01-01T00:00:00.000Z" })]);
  const lifecycle = await replicate("orders", "customers");
  await lifecycle.stop();
  await db.customers.modify("sara", (sara) => ({ ...sara, deletedAt: "", version: 2 }));
  const scope = { ...SYNC_SCOPE, customerId: "sara", clientOrderId: "o", deviceCode: "T", orderNumber: 1 };
  await db.orders.insert(documentFor("orders", { id: "o", ...scope }));
  await lifecycle.start(db, SYNC_SCOPE);
  await vi.advanceTimersByTimeAsync(2 * RETRY_MS);
  expect(await rows()).toEqual([]);
});

test("after somebody has moved here, the places that pay their earlier wage must arrive before the ledger counts", async () => {
  const checkpoint = { updatedAt: "1", id: "x" };
  const user = documentFor("users", { id: "u", brandId: "b", deletedAt: "", role: "cashier", storeIds: ["other"] });
  await db.users.restore([user]);
  pull = () => ({ documents: [], checkpoint });
  await replicate("users", "wage_places");
  const haveArrived = () => wasPulledInFull(db, SYNC_SCOPE, "wage_places");
  const arrive = async (changes: object) => {
    emit({ collection: "users", documents: [onWire({ ...user, ...changes })], checkpoint });
    await rest();
  };
  pull = () => {
    throw appError("NETWORK_UNAVAILABLE", "The line is cut.");
  };
  await arrive({ version: 2, name: "Sara" });
  expect(await haveArrived()).toBe(true);
  await arrive({ version: 3, name: "Sara", storeIds: ["s"] });
  expect(await haveArrived()).toBe(false);

  pull = () => ({ documents: [], checkpoint });
  await vi.advanceTimersByTimeAsync(RETRY_MS);
  expect(await haveArrived()).toBe(true);
});

describe("head office's response to a push", () => {
  test.each([
    ["DUPLICATE", "DUPLICATE"],
    ["CURRENCY_MISMATCH", "VALIDATION_FAILED"],
  ])("a refusal with %s stays listed until it is dismissed or edited again", async (code, failureCode) => {
    push = refusing(code);
    await db.customers.insert(customer("1"));
    await replicate("customers");
    expect(await rows()).toMatchObject([{ status: "failed", failureCode, attempts: 1 }]);
    await vi.advanceTimersByTimeAsync(3 * RETRY_MS);
    expect(pushed).toHaveLength(1);

    await db.customers.modify("1", (one) => ({ ...one, notes: "Again" }));
    await rest();
    expect(pushed).toHaveLength(2);
    expect(await dismissRefused(db, "customers|1")).toBe(true);
    expect(await dismissRefused(db, "customers|1")).toBe(false);
    expect(await rows()).toEqual([]);
    expect(await db.customers.get("1")).toMatchObject({ notes: "Again" });
  });

  test.each([
    ["TIMEOUT", "maybe"],
    ["RATE_LIMITED", "no"],
    ["A_CODE_OF_NEXT_YEAR", "no"],
  ])("with %s for one document: it waits and is sent again, and nobody waits for it", async (code, isThere) => {
    pull = () => ({ documents: [], checkpoint: { updatedAt: "1", id: "x" } });
    push = (sent) => refusing(code)(sent.filter(({ newDocumentState }) => newDocumentState["id"] === "1"));
    await replicate("stock_movements");
    await db.write(["stock_movements"], function* ({ stock_movements }) {
      for (const id of ["1", "2"]) yield* stock_movements.insert(documentFor("stock_movements", { id, ...SYNC_SCOPE }));
    });
    await vi.advanceTimersByTimeAsync(2 * RETRY_MS);
    expect(pushed.map((sent) => sent.length)).toEqual([2, 1, 1]);
    const [row, ...others] = await rows();
    expect([row?.documentId, wasDeadLettered(row?.failureCode), others]).toEqual(["1", false, []]);
    expect(await db.read(["stock_movements", "sync_state"], () => readHeadOfficeHas("stock_movements", "1"))).toBe(
      isThere,
    );

    push = () => ACCEPTED;
    await vi.advanceTimersByTimeAsync(RETRY_MS);
    expect(await rows()).toEqual([]);
    expect(await db.stock_movements.get("1")).toBeDefined();
  });

  test("for now: a correction is sent in place of what was refused", async () => {
    push = (sent) => (sent[0]?.newDocumentState["notes"] ? ACCEPTED : refusing("A_CODE_OF_NEXT_YEAR")(sent));
    await db.customers.insert(customer("1"));
    await replicate("customers");
    await db.customers.modify("1", (one) => ({ ...one, notes: "Corrected", version: 2 }));
    await rest();
    expect(await rows()).toEqual([]);
  });

  test.each([
    ["a document that it never had", [], ["no", "no", "maybe", "no"]],
    ["a change", [customer("1")], ["yes", "yes", "yes", "yes"]],
  ])("of %s: whether it has the document stays known, also after a dismissal and an edit", async (_, had, expected) => {
    pull = (from) => ({ documents: from ? [] : had.map(onWire), checkpoint: { updatedAt: "1", id: "x" } });
    push = refusing("DUPLICATE");
    await replicate("customers");
    const answers: string[] = [];
    const ask = async () => {
      await rest();
      answers.push(await db.read(["customers", "sync_state"], () => readHeadOfficeHas("customers", "1")));
    };
    await db.customers.upsert(customer("1", { notes: "Mine", version: 2 }));
    await ask();
    await dismissRefused(db, "customers|1");
    await ask();

    let respond = () => {};
    push = (sent) => new Promise((resolve) => (respond = () => resolve(refusing("DUPLICATE")(sent))));
    await db.customers.modify("1", (one) => ({ ...one, notes: "Again", version: 3 }));
    await ask();
    respond();
    await ask();
    expect(answers).toEqual(expected);
  });

  test.each<[string, (lifecycle: ReplicationLifecycle) => unknown]>([
    ["the stream opens again", () => [{ ...ONLINE, state: "connecting" } as const, ONLINE].forEach(connect)],
    ["a full sync", (lifecycle) => lifecycle.fullResync(db, SYNC_SCOPE)],
    ["somebody syncs now", (lifecycle) => lifecycle.resyncAll()],
  ])("of an unknown form makes the write wait until %s: one side may have been updated first", async (_, retry) => {
    pull = () => ({ documents: [], checkpoint: { updatedAt: "1", id: "x" } });
    push = refusing("SCHEMA_REJECTED");
    await db.stock_movements.insert(documentFor("stock_movements", { id: "1", ...SYNC_SCOPE }));
    const lifecycle = await replicate("stock_movements");
    await vi.advanceTimersByTimeAsync(3 * RETRY_MS);
    expect(pushed).toHaveLength(1);
    expect(await dismissRefused(db, "stock_movements|1")).toBe(false);
    expect(await db.stock_movements.get("1")).toBeDefined();

    push = () => ACCEPTED;
    await retry(lifecycle);
    await rest();
    expect(await rows()).toEqual([]);
    expect(lifecycle.status.current.sent).toBeGreaterThan(0);
  });

  /** Head office refuses this till's customer, and shows its own in the same answer. */
  async function refuseAndShowTheirs() {
    const theirs = customer("1", { version: 5, notes: "Theirs", updatedAt: "2999-01-01T00:00:00.000Z" });
    push = (sent) => ({ ...refusing("DUPLICATE")(sent), conflicts: [onWire(theirs)] });
    await db.customers.insert(customer("1", { notes: "Mine" }));
    await replicate("customers");
    return theirs;
  }

  test("a refusal stays listed when the same answer holds a conflict for the document", async () => {
    const theirs = await refuseAndShowTheirs();
    await vi.advanceTimersByTimeAsync(3 * RETRY_MS);
    expect(await rows()).toMatchObject([{ status: "failed", failureCode: "DUPLICATE" }]);
    expect(await db.customers.get("1")).toEqual(theirs);
    expect(pushed).toHaveLength(1);
  });

  test("once dismissed, a document that equals head office's is merged like any other: the newer edit wins", async () => {
    const theirs = await refuseAndShowTheirs();
    expect(await dismissRefused(db, "customers|1")).toBe(true);

    push = () => {
      throw appError("NETWORK_UNAVAILABLE", "Not now.");
    };
    const edit = (notes: string, hour: number) => ({
      notes,
      version: 6,
      updatedAt: `2999-01-01T0${hour}:00:00.000Z`,
    });
    await db.customers.modify("1", (one) => ({ ...one, ...edit("Older", 1) }));
    const newer = { ...theirs, ...edit("Newer", 2) };
    emit({ collection: "customers", documents: [onWire(newer)], checkpoint: { updatedAt: "1", id: "x" } });
    await rest();
    expect(await db.customers.get("1")).toEqual(newer);
  });

  test("a refused removal comes back when it is dismissed: all others still have the document", async () => {
    const kept = customer("1", { version: 3 });
    pull = (checkpoint) => ({ documents: checkpoint ? [] : [onWire(kept)], checkpoint: { updatedAt: "1", id: "x" } });
    push = refusing("HARD_DELETE_FORBIDDEN");
    await replicate("customers");
    await db.customers.remove("1");
    await rest();
    expect(await db.customers.get("1")).toBeUndefined();
    expect(await dismissRefused(db, "customers|1")).toBe(true);
    expect(await db.customers.get("1")).toEqual(kept);
    expect(await rows()).toEqual([]);
  });

  test.each(["INTERNAL_ERROR", "DEVICE_REVOKED"] as const)(
    "a request that failed with %s refuses no document: its rows are retried, and success clears their failure",
    async (failureCode) => {
      push = () => {
        throw appError(failureCode, "Not now.");
      };
      await db.customers.insert(customer("1"));
      const lifecycle = await replicate("customers");
      expect(await rows()).toMatchObject([{ status: "failed", failureCode, failureReason: "Not now." }]);
      expect(await dismissRefused(db, "customers|1")).toBe(false);

      push = () => ACCEPTED;
      await vi.advanceTimersByTimeAsync(RETRY_MS);
      expect(await rows()).toEqual([]);
      expect(lifecycle.status.current).toMatchObject({ sent: 1, errorCount: 1 });
    },
  );

  test("a document for which head office refuses the whole request is listed once it is alone in it", async () => {
    push = (sent) => {
      if (sent.some(({ newDocumentState }) => newDocumentState["id"] === "3"))
        throw appError("INVARIANT_VIOLATED", "Odd.");
      return ACCEPTED;
    };
    for (const id of ["1", "2", "3"]) await db.customers.insert(customer(id));
    await replicate("customers");
    expect((await rows()).map(({ failureCode }) => wasDeadLettered(failureCode))).toEqual([false, false, false]);
    await vi.advanceTimersByTimeAsync(8 * RETRY_MS);
    expect(await rows()).toMatchObject([{ documentId: "3", failureCode: "INVARIANT_VIOLATED", failureReason: "Odd." }]);
  });

  test("one document that makes every call fail doesn't hold up the others", async () => {
    push = (sent) => {
      if (sent.some(({ newDocumentState }) => newDocumentState["id"] === "05"))
        throw appError("INTERNAL_ERROR", "Odd.");
      return ACCEPTED;
    };
    for (let at = 0; at < 20; at++) await db.customers.insert(customer(String(at).padStart(2, "0")));
    await replicate("customers");
    expect(await rows()).toHaveLength(20);
    await vi.advanceTimersByTimeAsync(8 * RETRY_MS);
    expect((await rows()).map(({ documentId }) => documentId)).toEqual(["05"]);

    // Nor later ones, however long it goes on.
    await vi.advanceTimersByTimeAsync(24 * RETRY_MS);
    await db.customers.insert(customer("20"));
    await rest();
    expect((await rows()).map(({ documentId }) => documentId)).toEqual(["05"]);
  });

  test.each<[CollectionName, string, boolean]>([
    ["stock_movements", "VALIDATION_FAILED", true],
    ["designer_assignments", "DUPLICATE", true],
    ["designer_assignments", "VALIDATION_FAILED", false],
    ["garment_designs", "DUPLICATE", true],
    ["payments", "DUPLICATE", false],
  ])("a new document of %s refused with %s is withdrawn: %s", async (name, code, isWithdrawn) => {
    push = refusing(code);
    const collection = db[name] as TillDatabase["customers"];
    await collection.insert(documentFor(name, { id: "1", ...SYNC_SCOPE }) as never);
    await replicate(name);
    expect((await collection.get("1")) === undefined).toBe(isWithdrawn);
    expect(await rows()).toMatchObject([{ status: "failed" }]);
  });

  test("a withdrawn design can still be named by its garment", async () => {
    push = refusing("DUPLICATE");
    const design = documentFor("garment_designs", { id: "1", orderDetailId: "shirt", ...SYNC_SCOPE });
    await db.garment_designs.insert(design);
    await replicate("garment_designs");
    expect(await garmentOfRefused(db, "garment_designs", "1")).toBe("shirt");
  });

  test("a spell that was finished offline is kept, although its opening is refused", async () => {
    push = () => {
      throw appError("NETWORK_UNAVAILABLE", "Offline.");
    };
    await db.designer_assignments.insert(
      documentFor("designer_assignments", { id: "1", outcome: "in_progress", ...SYNC_SCOPE }),
    );
    await replicate("designer_assignments");
    await db.designer_assignments.modify("1", (spell) => ({ ...spell, outcome: "completed", version: 2 }));
    await vi.advanceTimersByTimeAsync(RETRY_MS);
    push = (sent) => (sent[0]?.newDocumentState["outcome"] === "completed" ? ACCEPTED : refusing("DUPLICATE")(sent));
    await vi.advanceTimersByTimeAsync(3 * RETRY_MS);
    expect(await db.designer_assignments.get("1")).toMatchObject({ outcome: "completed" });
    expect(await rows()).toEqual([]);
  });
});

test("nothing of a saga is pushed until it has ended, also when storage fails half-way", async () => {
  await replicate("customers");
  const step = (id: string) =>
    insertStep({
      id,
      description: "",
      collection: "customers",
      document: customer(id),
      idempotency: [{ field: "id", value: id }],
      compensation: { kind: "cancel", fields: { notes: "Undone" } },
    });
  const plan = { saga: "create_order", executionId: "run", steps: [step("1"), step("2")] } as const;
  const write = db.write.bind(db);
  let writesLeft = 2;
  const failing = vi
    .spyOn(db, "write")
    .mockImplementation((names, steps) =>
      writesLeft-- > 0 ? write(names, steps) : Promise.reject(appError("STORAGE_UNAVAILABLE", "Disk full.")),
    );
  await expect(runSaga(db, plan, "user")).rejects.toMatchObject({ code: "STORAGE_UNAVAILABLE" });
  failing.mockRestore();
  await db.customers.insert(customer("other"));
  await rest();
  const sent = () => pushed.flat().map(({ newDocumentState: { id, notes } }) => [id, notes]);
  expect(sent()).toEqual([["other", undefined]]);

  expect(await runSaga(db, plan, "user")).toMatchObject({ state: "compensated" });
  await rest();
  expect(sent().slice(1)).toEqual([["1", "Undone"]]);
});

test("what a saga wrote step by step is pushed as soon as it has ended", async () => {
  await replicate("customers", "leave_marks");
  const mark = documentFor("leave_marks", { id: "m", ...SYNC_SCOPE, clientLeaveMarkId: "m" });
  const stepOf = (collection: "customers" | "leave_marks", document: { readonly id: string }) =>
    insertStep({
      id: document.id,
      description: "",
      collection,
      document: document as never,
      idempotency: [{ field: "id", value: document.id }],
      compensation: { kind: "none", because: "" },
    });
  const steps = [stepOf("customers", customer("1")), stepOf("leave_marks", mark)];
  // The first step is looked at, and held back, before the second is written.
  const write = db.write.bind(db);
  vi.spyOn(db, "write").mockImplementation(async (names, writeSteps) => {
    if ((names as readonly string[]).includes("leave_marks")) await new Promise((done) => setTimeout(done, 500));
    return write(names, writeSteps);
  });
  void runSaga(db, { saga: "create_order", executionId: "run", steps }, "user");
  await rest();
  const sent = pushed.flat().map(({ newDocumentState }) => String(newDocumentState["id"]));
  expect(sent.sort()).toEqual(["1", "m"]);
});

test("a pull that times out is retried with smaller pages", async () => {
  const limits: number[] = [];
  pull = (_, limit) => {
    limits.push(limit);
    if (limit <= 12) return { documents: [], checkpoint: null };
    vi.setSystemTime(Date.now() + 20_000);
    throw appError("NETWORK_UNAVAILABLE", "Head office did not answer in time.");
  };
  const replication = await replicate("tappe_tiles");
  await vi.advanceTimersByTimeAsync(3 * RETRY_MS);
  expect(limits).toEqual([50, 25, 12]);
  replication.resyncAll();
  await vi.advanceTimersByTimeAsync(1000);
  expect(limits.at(-1)).toBe(50);
});

test("a push that times out is retried with fewer documents, although the line then counts as broken", async () => {
  const sizes: number[] = [];
  pull = () => ({ documents: [], checkpoint: { updatedAt: "1", id: "x" } });
  push = (sent) => {
    sizes.push(sent.length);
    if (sent.length <= 12) return ACCEPTED;
    vi.setSystemTime(Date.now() + 20_000);
    connect({ ...ONLINE, state: "offline" });
    throw appError("NETWORK_UNAVAILABLE", "Head office did not answer in time.");
  };
  await replicate("customers");
  await db.write(["customers"], function* ({ customers }) {
    for (let at = 0; at < 50; at++) yield* customers.insert(customer(`${at}`));
  });
  for (let round = 0; round < 3; round++) {
    await rest();
    connect(ONLINE);
  }
  await rest();
  expect(sizes).toEqual([50, 25, 12, 12, 12, 12, 2]);
});

test("large documents are pushed in several requests", async () => {
  const sizes: number[] = [];
  const syncClient: SyncClient = {
    pull: async () => pull(null, 50),
    push: async (request) => {
      sizes.push(request.rows.length);
      return ACCEPTED;
    },
  };
  const row = (length: number): PushRow => ({ newDocumentState: { text: "x".repeat(length) } });
  await pushInSlices(syncClient, "tappe_tiles", [row(700_000), row(700_000), row(2_000_000), row(800_000), row(1)]);
  expect(sizes).toEqual([2, 1, 2]);
});

describe("a document from head office", () => {
  test("overwrites a local write to a collection that is never pushed", async () => {
    const user = documentFor("users", { id: "1", brandId: "b", deletedAt: "", version: 3 });
    pull = (checkpoint) => ({ documents: checkpoint ? [] : [onWire(user)], checkpoint: { updatedAt: "1", id: "x" } });
    await replicate("users");
    const signIn = () =>
      db.users.modify("1", (one) => ({ ...one, lastLoginAt: one.updatedAt, version: one.version + 1 }));
    await signIn();
    await signIn();
    expect(await rows()).toEqual([]);

    const renamed = { ...user, name: "New", version: 4 };
    emit({ collection: "users", documents: [onWire(renamed)], checkpoint: { updatedAt: "2", id: "x" } });
    await rest();
    expect(await db.users.get("1")).toEqual(renamed);
  });

  test("replaces the local one in a full re-sync, removed fields included; only an unsent write is merged", async () => {
    const tagged = [customer("1", { tags: ["old"], version: 9 }), customer("2", { tags: ["old"], version: 9 })];
    let documents = tagged;
    pull = (checkpoint) => ({
      documents: checkpoint ? [] : documents.map(onWire),
      checkpoint: { updatedAt: "1", id: "x" },
    });
    const lifecycle = await replicate("customers");
    push = () => {
      throw appError("NETWORK_UNAVAILABLE", "Not now.");
    };
    await db.customers.modify("2", (one) => ({ ...one, notes: "Mine", version: 10 }));
    documents = tagged.map(({ tags: _tags, ...one }) => ({ ...one, version: 5 }));
    expect(await lifecycle.fullResync(db, SYNC_SCOPE)).toBe("done");
    await rest();
    expect(await db.customers.find().exec()).toEqual([
      documents[0],
      { ...documents[1], notes: "Mine", version: 11, updatedAt: expect.any(String) as string },
    ]);
    expect((await rows()).map(({ documentId }) => documentId)).toEqual(["2"]);
  });

  test.each([
    ["if unchanged since the backup, lets the backup's unsent write be sent", {}, { notes: "Mine" }],
    [
      "if changed since the backup, replaces the local one",
      { version: 7, notes: "Theirs" },
      { version: 7, notes: "Theirs" },
    ],
  ])("after a restore, %s", async (_what, since, expected) => {
    const master = customer("1", { version: 3 });
    const deliver = (one: object) => (checkpoint: unknown) => ({
      documents: checkpoint ? [] : [onWire(one)],
      checkpoint: { updatedAt: "1", id: "x" },
    });
    pull = deliver(master);
    const first = await replicate("customers");
    await first.stop();
    await db.customers.modify("1", (one) => ({ ...one, notes: "Mine", version: 4 }));
    const backup: unknown[] = [];
    await readForBackup(db, ["customers"], async (source) => {
      for await (const page of source.pages("customers")) backup.push(...page);
    });

    db = await openTillDatabase(new MemoryPort());
    await db.customers.restore(JSON.parse(JSON.stringify(backup)) as never);
    pull = deliver({ ...master, ...since });
    await replicate("customers");
    expect(await db.customers.get("1")).toMatchObject(expected);
    expect(pushed.flat().map(({ newDocumentState }) => newDocumentState["notes"])).toEqual(
      expected.notes === "Mine" ? ["Mine"] : [],
    );
    expect(await rows()).toEqual([]);
  });

  test.each(["known to head office", "new"])(
    "after a restore, may be a write that was sent without an answer: the backup's later one is sent (%s document)",
    async (kind) => {
      const known = kind === "new" ? [] : [onWire(customer("1", { notes: "Old", version: 1 }))];
      const checkpoint = { updatedAt: "1", id: "x" };
      pull = (from) => ({ documents: from ? [] : known, checkpoint });
      push = () => {
        throw appError("NETWORK_UNAVAILABLE", "The answer was lost.");
      };
      const first = await replicate("customers");
      const sent = customer("1", { notes: "Sent", version: 2 });
      await db.customers.upsert(sent);
      await rest();
      await first.stop();
      await db.customers.modify("1", (one) => ({ ...one, notes: "Later", version: 3 }));
      const backup: unknown[] = [];
      await readForBackup(db, ["customers"], async (source) => {
        for await (const page of source.pages("customers")) backup.push(...page);
      });

      db = await openTillDatabase(new MemoryPort());
      await db.customers.restore(JSON.parse(JSON.stringify(backup)) as never);
      pull = (from) => ({ documents: from ? [] : [onWire(sent)], checkpoint });
      push = () => ({ conflicts: [], rejected: [] });
      await replicate("customers");
      expect(await db.customers.get("1")).toMatchObject({ notes: "Later" });
      expect(pushed.at(-1)).toMatchObject([
        { newDocumentState: { notes: "Later" }, assumedMasterState: { notes: "Sent" } },
      ]);
    },
  );

  test("may be this till's own write from before a restore: an edit made since wins against it", async () => {
    const [early, late] = ["2026-01-01T00:00:00.000Z", "2026-01-02T00:00:00.000Z"];
    const backedUp = customer("1", { notes: "In the backup", version: 2, updatedAt: early });
    await db.customers.restore([backedUp]);
    push = () => {
      throw appError("NETWORK_UNAVAILABLE", "Not now.");
    };
    await replicate("customers");
    await db.customers.modify("1", (one) => ({ ...one, notes: "After the restore", version: 3 }));
    // The old push lands only now, and then somebody else changes another field.
    const master = { ...backedUp, notes: "Before the restore", tags: ["new"], version: 4, updatedAt: late };
    emit({ collection: "customers", documents: [onWire(master)], checkpoint: { updatedAt: "1", id: "x" } });
    await rest();
    expect(await db.customers.get("1")).toMatchObject({ notes: "After the restore", tags: ["new"] });
  });

  test.each([
    ["a newer state, which the backup's unsent write must not undo", { notes: "Newer", version: 7 }, "Newer"],
    ["the state before the backup's unsent write, which is then sent too", {}, "In the backup"],
  ])("may arrive only after an edit of the restored document: %s", async (_what, since, notes) => {
    const heldBefore = customer("1", { notes: "Old", version: 1 });
    const backedUp = customer("1", { notes: "In the backup", version: 2 });
    await db.customers.restore([{ ...backedUp, _meta: { heldBefore } }]);
    await db.customers.modify("1", (one) => ({ ...one, tags: ["new"], version: 3 }));
    const master = onWire({ ...heldBefore, ...since });
    pull = (from) => ({ documents: from ? [] : [master], checkpoint: { updatedAt: "1", id: "x" } });
    push = (sent) => ({ conflicts: sent[0]?.assumedMasterState ? [] : [master], rejected: [] });
    await replicate("customers");
    expect(await db.customers.get("1")).toMatchObject({ notes, tags: ["new"] });
    expect(pushed.at(-1)).toMatchObject([{ newDocumentState: { notes, tags: ["new"] } }]);
    expect(await rows()).toEqual([]);
  });

  test("that the stream brings during a pull from the beginning is not offered to head office again", async () => {
    await db.customers.restore([customer("old")]);
    const checkpoint = { updatedAt: "1", id: "x" };
    pull = () => {
      emit({ collection: "customers", documents: [onWire(customer("new"))], checkpoint });
      return { documents: [onWire(customer("old"))], checkpoint };
    };
    await replicate("customers");
    expect(await db.customers.find().exec()).toHaveLength(2);
    expect(pushed).toEqual([]);
  });

  test("that the stream brings does not shorten a pull that has to begin again", async () => {
    const last = { updatedAt: "5", id: "x" };
    pull = () => ({ documents: [], checkpoint: last });
    const lifecycle = await replicate("customers");
    const asked: unknown[] = [];
    pull = (checkpoint) => {
      asked.push(checkpoint);
      if (checkpoint) return { documents: [], checkpoint: null };
      emit({ collection: "customers", documents: [onWire(customer("new"))], checkpoint: { updatedAt: "9", id: "x" } });
      throw appError("NETWORK_UNAVAILABLE", "The line is cut.");
    };
    lifecycle.resyncAll();
    await rest();
    await vi.advanceTimersByTimeAsync(RETRY_MS);
    expect(asked).toEqual([last, null, null]);
  });

  test("that the disk refuses when the stream brings it is pulled, although later ones are stored meanwhile", async () => {
    const at = (position: number) => ({ updatedAt: `${position}`, id: "x" });
    const stream = (id: string, position: number) =>
      emit({ collection: "customers", documents: [onWire(customer(id))], checkpoint: at(position) });
    pull = () => ({ documents: [], checkpoint: at(1) });
    const lifecycle = await replicate("customers");

    const asked: unknown[] = [];
    const change = db.change.bind(db);
    pull = (checkpoint) => {
      if (asked.push(checkpoint) === 1) {
        vi.spyOn(db, "change")
          .mockRejectedValueOnce(appError("STORAGE_UNAVAILABLE", "The disk failed."))
          .mockImplementationOnce((...request) => {
            stream("later", 3);
            return change(...request);
          });
        stream("refused", 2);
      }
      return { documents: [], checkpoint: at(1) };
    };
    lifecycle.resyncAll();
    await rest();
    expect(asked).toEqual([at(1), at(1)]);
  });

  test.each(["pull", "stream"])(
    "replaces the local one although its version is lower: head office was restored from a backup of its own (%s)",
    async (source) => {
      const at = (position: number) => ({ updatedAt: `${position}`, id: "x" });
      const before = customer("1", { version: 9, name: "Before" });
      pull = () => ({ documents: [onWire(before)], checkpoint: at(1) });
      const lifecycle = await replicate("customers");
      // This till's own write is the last that head office has confirmed.
      await db.customers.modify("1", (one) => ({ ...one, notes: "Lost", version: 10 }));
      await rest();
      expect(await rows()).toEqual([]);

      const edited = onWire(customer("1", { version: 5, name: "After" }));
      pull = (from) => ({ documents: sameJson(from, at(1)) ? [edited] : [], checkpoint: at(2) });
      if (source === "pull") lifecycle.resyncAll();
      else emit({ collection: "customers", documents: [edited], checkpoint: at(2) });
      await rest();
      expect(await db.customers.get("1")).toEqual(customer("1", { version: 5, name: "After" }));
    },
  );

  test.each([
    ["checkpoint", { checkpoint: undefined }],
    ["checkpoint", { checkpoint: { updatedAt: "2" } }],
    ["checkpoint", { checkpoint: { updatedAt: "2", id: "" } }],
    ["list of documents", { documents: undefined }],
  ])(
    "is not stored from a page without a valid %s, and the next pull goes on from the old one",
    async (_what, fault) => {
      const old = { updatedAt: "1", id: "x" };
      pull = () => ({ documents: [], checkpoint: old });
      const lifecycle = await replicate("customers");
      const asked: unknown[] = [];
      const page = { documents: [onWire(customer("new"))], checkpoint: { updatedAt: "2", id: "x" } };
      pull = (checkpoint) => (asked.push(checkpoint) === 1 ? ({ ...page, ...fault } as PullPage) : page);
      lifecycle.resyncAll();
      await rest();
      expect(await db.customers.get("new")).toBeUndefined();
      await vi.advanceTimersByTimeAsync(RETRY_MS);
      expect(asked).toEqual([old, old]);
      expect(await db.customers.get("new")).toBeDefined();
    },
  );

  test.each([null, "text", {}, { ...onWire(customer("odd")), $: {} }, { ...onWire(customer("odd")), id: 5 }])(
    "such as %j is left out, and the others of its page are stored",
    async (odd) => {
      const documents = [odd, onWire(customer("1"))] as WireDocument[];
      pull = () => ({ documents, checkpoint: { updatedAt: "1", id: "x" } });
      await replicate("customers");
      expect((await db.customers.find().exec()).map(({ id }) => id)).toEqual(["1"]);
      expect(await wasPulledInFull(db, SYNC_SCOPE, "customers")).toBe(false);
    },
  );

  test("keeps its page from nothing when its attached files are no files", async () => {
    const logo = { ...onWire(documentFor("assets", { id: "1", brandId: "b" })), _attachments: { logo: null } };
    pull = () => ({ documents: [logo], checkpoint: { updatedAt: "1", id: "x" } });
    await replicate("assets");
    expect(await db.assets.get("1")).toBeDefined();
  });

  test("counts as far as this build can read it: a dismissal, what a role may no longer do, a revoked password", async () => {
    const user = (fields: object) => ({
      ...documentFor("users", { id: "u", brandId: "b", deletedAt: "", role: "cashier", active: true }),
      ...fields,
    });
    const role = documentFor("role_configs", {
      id: "r",
      brandId: "b",
      role: "cashier",
      capabilities: ["order.create"],
    });
    await db.users.restore([user({})]);
    const credential = documentFor("user_credentials", { id: "c", userId: "u", passwordHash: "" });
    await replicate("users", "role_configs", "user_credentials");
    const arrive = async (collection: "users" | "role_configs" | "user_credentials", document: object) => {
      emit({ collection, documents: [onWire(document)], checkpoint: { updatedAt: "1", id: "x" } });
      await rest();
    };

    await arrive("users", user({ active: false, version: 2, shoeSize: 43 }));
    expect(await db.users.get("u")).toEqual(user({ active: false, version: 2 }));
    await arrive("users", user({ active: false, version: 2, languageCode: "eo" }));
    expect(await db.users.get("u")).toEqual(user({ active: false, version: 2 }));
    expect(await wasPulledInFull(db, SYNC_SCOPE, "users")).toBe(true);

    await arrive("users", user({ active: false, version: 3, role: "robot", name: "Z" }));
    expect(await db.users.get("u")).toMatchObject({ active: false, role: "cashier", name: "Z" });
    await arrive("role_configs", { ...role, capabilities: ["fly", "order.view", "swim"] });
    expect(await db.role_configs.get("r")).toEqual({ ...role, capabilities: ["order.view"] });
    expect(await firstValueFrom(needsNewerBuild$(db, SYNC_SCOPE, ["users"]))).toBe(true);
    await arrive("user_credentials", { ...credential, passwordHash: "$argon2id$v=19$m=1,t=1,p=1$c2FsdA$aGFzaA" });
    await arrive("user_credentials", { ...credential, version: 2, lockedBy: "owner" });
    expect(await db.user_credentials.get("c")).toEqual({ ...credential, version: 2 });
  });

  test("gets its attached files even when they arrive later", async () => {
    const logo = documentFor("assets", { id: "1", brandId: "b", version: 2 });
    const file = { digest: "d", length: 3, type: "image/png" };
    await replicate("assets");
    for (const _attachments of [{ logo: file }, { logo: { ...file, data: "AAAA" } }]) {
      emit({
        collection: "assets",
        documents: [{ ...onWire(logo), _attachments }],
        checkpoint: { updatedAt: "1", id: "x" },
      });
      await rest();
    }
    expect(await filesOf(db, "assets", "1")).toEqual({ logo: { ...file, data: "AAAA" } });
  });

  test("that this build cannot read is pulled again by a build that can", async () => {
    const disk = new MemoryDisk();
    const odd = customer("1");
    const refuse: typeof TILL_MODEL.validate = (name, document) =>
      name === "customers" ? appError("VALIDATION_FAILED", "Unknown field.") : TILL_MODEL.validate(name, document);
    const { customers } = TILL_MODEL.schemas;
    const older = {
      ...TILL_MODEL,
      schemas: { ...TILL_MODEL.schemas, customers: { ...customers, version: customers.version - 1 } },
      digests: { ...TILL_MODEL.digests, customers: "older" },
      validate: refuse,
    };
    pull = (checkpoint) => ({ documents: checkpoint ? [] : [onWire(odd)], checkpoint: { updatedAt: "1", id: "x" } });
    for (const [model, expected] of [
      [older, []],
      [older, []],
      [TILL_MODEL, [odd]],
    ] as const) {
      db = await openTillDatabase(new MemoryPort(disk), model);
      const lifecycle = await replicate("customers");
      expect(await db.customers.find().exec()).toEqual(expected);
      expect(await wasPulledInFull(db, SYNC_SCOPE, "customers")).toBe(expected.length > 0);
      await lifecycle.stop();
    }
  });

  test("that is unreadable makes pulledInFull$ false until it arrives readable; live queries are updated first", async () => {
    let shown = 0;
    const seen: string[] = [];
    db.customers.find().$.subscribe(({ length }) => (shown = length));
    pulledInFull$(db, SYNC_SCOPE, ["customers"]).subscribe((isFull) => seen.push(`${isFull} with ${shown}`));
    const checkpoint = { updatedAt: "1", id: "x" };
    pull = (from) => ({ documents: from ? [] : [onWire(customer("1"))], checkpoint });
    await replicate("customers");
    for (const document of [customer("2", { colour: "red" }), customer("3"), customer("2")]) {
      emit({ collection: "customers", documents: [onWire(document)], checkpoint });
      await rest();
    }
    expect(seen).toEqual(["false with 0", "true with 1", "false with 1", "true with 3"]);
  });
});

describe("the lifecycle", () => {
  test.each([
    [
      "until the stream is open, however often the connection is tried",
      ["offline", "connecting", "offline", "online"],
      0,
    ],
    ["for a stream that a proxy may be holding back for longer than 25 seconds", ["offline", "connecting"], 25_000],
  ] as const)("requests nothing %s", async (_, states, patience) => {
    const pulls = vi.fn<typeof pull>(pull);
    pull = pulls;
    start = async () => ({ ok: true, value: { ...ONLINE, state: "connecting" } });
    await db.customers.insert(customer("1"));
    await replicate("customers");
    for (const state of states) {
      expect([...pulls.mock.calls, ...pushed]).toEqual([]);
      connect({ ...ONLINE, state });
      await vi.advanceTimersByTimeAsync(RETRY_MS);
    }
    await vi.advanceTimersByTimeAsync(patience);
    expect(pulls).toHaveBeenCalledOnce();
    expect(pushed).not.toEqual([]);
  });

  test("asks for changes every minute while no stream brings them, and is online all the same", async () => {
    const pulls = vi.fn<typeof pull>(pull);
    pull = pulls;
    const { status } = await replicate("customers");
    pulls.mockClear();
    connect({ ...ONLINE, state: "connecting" });
    await rest();
    expect(status.current.connection.state).toBe("connecting");
    await vi.advanceTimersByTimeAsync(25_000 + 3 * 60_000);
    expect(status.current.connection.state).toBe("online");
    expect(pulls).toHaveBeenCalledTimes(4);
    connect(ONLINE);
    await vi.advanceTimersByTimeAsync(3 * 60_000);
    expect(pulls).toHaveBeenCalledTimes(4);
  });

  test("starts once, and starts although the host refuses to", async () => {
    start = vi.fn<typeof start>(async () => ({ ok: false, error: appError("PROVIDER_NOT_CONFIGURED", "No server.") }));
    const lifecycle = await replicate("customers");
    await lifecycle.start(db, SYNC_SCOPE);
    expect(start).toHaveBeenCalledOnce();
    expect(lifecycle.status.current).toMatchObject({
      total: 1,
      connection: { state: "offline", failureCode: "PROVIDER_NOT_CONFIGURED" },
    });
    await lifecycle.stop();
    expect(lifecycle.status.current).toMatchObject({ total: 0, errorCount: 0 });
    expect(lifecycle.status.current.startedAt).toBeUndefined();
  });

  test("does not call a retry without a connection its last activity", async () => {
    const { status } = await replicate("customers");
    const { lastActivityAt } = status.current;
    expect(lastActivityAt).toBeDefined();
    connect({ ...ONLINE, state: "offline" });
    await db.customers.insert(customer("1"));
    await vi.advanceTimersByTimeAsync(4 * RETRY_MS);
    expect(status.current.lastActivityAt).toBe(lastActivityAt);
    connect(ONLINE);
    await rest();
    expect(status.current.lastActivityAt).not.toBe(lastActivityAt);
  });

  test("a push that finishes after the stop is not counted", async () => {
    const change = db.change.bind(db);
    vi.spyOn(db, "change").mockImplementation(async (...request) => {
      const value = await change(...request);
      const isPush = String(request[0]) === "customers,sync_state";
      if (isPush && pushed.length > 0) await new Promise((resolve) => setTimeout(resolve, 2000));
      return value;
    });
    await db.customers.insert(customer("1"));
    const lifecycle = await replicate("customers");
    expect(pushed).toHaveLength(1);
    await lifecycle.stop();
    await vi.advanceTimersByTimeAsync(5000);
    expect(lifecycle.status.current).toEqual(IDLE);
  });

  test("a pull that is stopped just before its end does not count as complete", async () => {
    await db.customers.restore([customer("1")]);
    const begun = await beginPull(db, SYNC_SCOPE, "customers");
    await completePull(db, SYNC_SCOPE, begun, () => true);
    expect(await wasPulledInFull(db, SYNC_SCOPE, "customers")).toBe(false);
    await completePull(db, SYNC_SCOPE, begun, () => false);
    expect(await wasPulledInFull(db, SYNC_SCOPE, "customers")).toBe(true);
  });

  test("a start that fails half-way leaves nothing behind, and the next one starts", async () => {
    start = () => Promise.reject(appError("TIMEOUT", "The host is busy."));
    const lifecycle = await replicate("customers");
    expect(lifecycle.status.current).toMatchObject({ total: 0, lifecycleFailure: "TIMEOUT" });

    start = async () => ({ ok: true, value: ONLINE });
    await lifecycle.start(db, SYNC_SCOPE);
    await rest();
    expect(lifecycle.status.current).toMatchObject({ total: 1, ready: new Set(["customers"]) });
    expect(lifecycle.status.current.lifecycleFailure).toBeUndefined();
  });
});
