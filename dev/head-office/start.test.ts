/*
 * Runs a real head office over HTTP and drives it with paired test tills, comparing their answers
 * with the office's archive. Most tests share one office and two tills of the same branch, and
 * what a test commits stays there for the next ones, which is why made-up documents get their own
 * ids and numbers. Some tests write straight to the archive to set up a state that a push would
 * not allow or that would take many steps. The restart test starts offices of its own on a
 * temporary data file.
 */
import { createHash, createPublicKey, verify } from "node:crypto";
import { appendFileSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { argon2id } from "hash-wasm";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { type HeadOffice, STAFF_PASSWORD, startHeadOffice } from "#dev/head-office/start.ts";
import { pairTestTill, type TestTill } from "#dev/head-office/till.ts";
import type { StreamEvent, WireDocument } from "#dev/head-office/wire.ts";
import { createPasswords } from "#main/auth/passwords.ts";
import { goodsLine, goodsRow, onTop, receipt, rupees, sample } from "#shared/business/testing/documents.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { isAppError } from "#shared/errors.ts";

let office: HeadOffice;
let till: TestTill;
let other: TestTill;
/**
 * Both shared tills pair with the code of store 0, so each sees what the other writes.
 */
const codeOf = ({ pairingCodes }: HeadOffice, store = 0): string => pairingCodes[store]?.code ?? "";

beforeAll(async () => {
  // A heartbeat every 50 ms keeps the wait short in the stream test, which reads on until one
  // arrives.
  office = await startHeadOffice({ heartbeatMs: 50 });
  till = await pairTestTill(office.origin, codeOf(office), "11111111");
  other = await pairTestTill(office.origin, codeOf(office), "22222222");
});
afterAll(() => office.close());

describe("pairing", () => {
  test("a machine keeps its registration, and every other machine gets its own", async () => {
    // The same machine number as in `beforeAll` must lead to the same device, although the pairing
    // code is used once more.
    const again = await pairTestTill(office.origin, codeOf(office), "11111111");
    expect(again).toMatchObject({ deviceId: till.deviceId, deviceCode: till.deviceCode, countryCode: "IR" });
    expect(other.deviceCode).not.toBe(till.deviceCode);
    await expect(pairTestTill(office.origin, "R000000000")).rejects.toThrow("INVALID_PAIRING_CODE");
  });

  test("everybody has a password, also artisans for clocking in, and it verifies with the till's own hashing", async () => {
    const { documents } = await till.pullAll("user_credentials");
    // This is the till's own password module, with a WebAssembly argon2id put in and the pepper
    // that the till received. A hash made with other settings or another pepper would fail to
    // verify.
    const passwords = createPasswords({
      argon2: (input) => argon2id({ ...input, outputType: "binary" }),
      getBrandPepper: () => Promise.resolve(till.pepper),
    });
    expect(office.signIns.map(({ role }) => role)).toContain("cashier");
    expect(documents).toHaveLength(office.archive.all("users").length);
    expect(await passwords.verifyPassword(STAFF_PASSWORD, String(documents[0]?.["passwordHash"]))).toBe(true);
  });
});

describe("pull", () => {
  test("a pull returns every document of the store once, and none of another branch", async () => {
    // Small pages of 7 make the checkpoint pass from page to page. A shelf lost or repeated at
    // such a boundary would show in the comparison of ids, which also fixes their order.
    const { documents, checkpoint } = await till.pullAll("shelves", null, 7);
    const expected = office.archive.all("shelves").filter(({ storeId }) => storeId === till.storeId);
    expect(documents.map(({ id }) => id)).toEqual(expected.map(({ id }) => id));
    expect(documents.every(({ _deleted }) => _deleted === false)).toBe(true);
    // A pull from the last checkpoint finds nothing and returns that same checkpoint, so the till
    // keeps its place.
    expect(await till.pull("shelves", checkpoint)).toEqual({ documents: [], checkpoint });
  });

  test("a late push is not missed, however old its timestamp", async () => {
    const { checkpoint } = await till.pullAll("customers");
    // A pull that went by `updatedAt` would pass over this customer, as the checkpoint was taken
    // long after 2001. The pull must go by the order of arrival instead.
    const late = newCustomer({ updatedAt: "2001-01-01T00:00:00.000Z" });
    await other.push("customers", { newDocumentState: late });
    expect((await till.pull("customers", checkpoint)).documents).toEqual([late]);
  });

  test("a checkpoint from an earlier archive is not recognised", async () => {
    // Position 1 on its own would be acceptable. Only the foreign `id` makes the office refuse it,
    // and the null checkpoint makes the till start from the beginning.
    const checkpoint = { updatedAt: "1", id: "of another head office" };
    expect(await till.pull("customers", checkpoint)).toEqual({ documents: [], checkpoint: null });
  });
});

describe("push", () => {
  test("a push repeated after a lost response returns an identical document as the conflict", async () => {
    const customer = newCustomer();
    // The office stores the customer and then loses the answer. With `times: 1` the fault is used
    // up, so the second push gets through.
    office.setFaults([{ kind: "answer-lost", path: "/v1/sync/push", times: 1 }]);
    await expect(till.push("customers", { newDocumentState: customer })).rejects.toThrow("fetch failed");
    expect(await till.push("customers", { newDocumentState: customer })).toEqual({
      conflicts: [customer],
      rejected: [],
    });
  });

  test("a change made on an older state conflicts with the newest one", async () => {
    const first = newCustomer();
    const second = { ...first, notes: "from one till", version: 2 };
    await till.push("customers", { newDocumentState: first });
    await till.push("customers", { newDocumentState: second, assumedMasterState: first });
    // This change still assumes `first`, while the archive holds `second`. The answer must contain
    // `second`, so that the other till can redo its change on the newest state.
    const late = { newDocumentState: { ...first, notes: "from the other", version: 2 }, assumedMasterState: first };
    expect(await other.push("customers", late)).toEqual({ conflicts: [second], rejected: [] });
  });

  test("each row is validated separately, by the same rules as on the till", async () => {
    const known = newCustomer();
    await till.push("customers", { newDocumentState: known });
    const fine = newCustomer();
    // The first row is fine. The others have an unknown field, a phone number already taken, a
    // changed customer number and a foreign brand, in the order of the codes expected below.
    const answer = await till.push(
      "customers",
      { newDocumentState: fine },
      { newDocumentState: { ...newCustomer(), surprise: 1 } },
      { newDocumentState: newCustomer({ phoneNormalized: known["phoneNormalized"] }) },
      { newDocumentState: { ...known, customerNumber: 77_777 }, assumedMasterState: known },
      { newDocumentState: newCustomer({ brandId: "another" }) },
    );
    expect(answer.rejected.map(({ code }) => code)).toEqual([
      "SCHEMA_REJECTED",
      "DUPLICATE",
      "IMMUTABLE_FIELD",
      "VALIDATION_FAILED",
    ]);
    // The good row is stored although four others in the same request were refused.
    expect(office.archive.get("customers", fine.id)).toBeDefined();
  });

  // Each case takes a real document and changes it so that one rule is broken. The two spell cases
  // remove all three pay figures and keep the commission model, so that neither mark may excuse
  // the missing rate.
  test.each<readonly [string, string, CollectionName, (known: WireDocument) => WireDocument]>([
    [
      "money in another currency",
      "INVARIANT_VIOLATED",
      "orders",
      (order) => ({ ...order, discount: { amount: 1, currencyCode: "USD" } }),
    ],
    [
      "a garment of another branch",
      "VALIDATION_FAILED",
      "order_details",
      (garment) => ({ ...garment, id: "new", storeId: "elsewhere" }),
    ],
    [
      "cash rounding in a country that has none",
      "VALIDATION_FAILED",
      "payments",
      (payment) => ({ ...payment, id: "rounded", cashRounding: { amount: 1, currencyCode: "IRT" } }),
    ],
    ...["faultFix", "trialChange"].map(
      (mark) =>
        [
          `a spell marked ${mark} without the figure of its pay model`,
          "INVARIANT_VIOLATED",
          "designer_assignments",
          ({ commissionRate: _rate, pieceRate: _piece, agreedAmount: _agreed, ...spell }: WireDocument) => ({
            ...spell,
            id: mark,
            compensationModel: "commission",
            [mark]: true,
          }),
        ] as const,
    ),
    [
      "a frozen field",
      "IMMUTABLE_FIELD",
      "payments",
      (payment) => ({ ...payment, paidAt: "2026-01-01T00:00:00.000Z" }),
    ],
  ])("%s is refused", async (_, code, collection, change) => {
    const [known] = (await till.pull(collection, null, 1)).documents;
    if (!known) throw new Error("nothing to change");
    const next = change(known);
    // A changed id makes the row a new document, which must come without an assumed state. With
    // the same id the known state has to go along, otherwise the office would answer with a
    // conflict before it validates anything.
    const row = { newDocumentState: next, ...(next.id === known.id && { assumedMasterState: known }) };
    const { rejected } = await till.push(collection, row);
    expect(rejected).toMatchObject([{ id: next.id, code }]);
  });

  test("an archived customer gets no new order, but those that they have are still paid and changed", async () => {
    const [order] = office.archive.all("orders");
    const customer = order && office.archive.get("customers", order.customerId);
    const payment = office.archive.all("payments").find(({ orderId }) => orderId === order?.id);
    if (!customer || !payment) throw new Error("nothing to archive");
    // The customer is archived directly in the archive, so the test does not depend on a till
    // being allowed to do it.
    office.archive.commit([["customers", { ...customer, deletedAt: now() }]]);
    // Fresh ids, token and number rule out a refusal as a duplicate, which leaves the archived
    // customer as the reason.
    const another = { ...order, id: "n", clientOrderId: "n", trackingToken: "9".repeat(26), orderNumber: 8_001 };
    // This is a further payment on the existing order. The name hides the imported `receipt`
    // helper within this test.
    const receipt = { ...payment, id: "r", clientPaymentId: "r", paymentNumber: 8_001 };
    const pushes = [
      ["orders", { newDocumentState: another }, ["REFERENCE_INACTIVE"]],
      ["orders", { newDocumentState: { ...order, notes: "x" }, assumedMasterState: order }, []],
      ["payments", { newDocumentState: receipt }, []],
    ] as const;
    for (const [collection, row, codes] of pushes) {
      const { rejected, conflicts } = await till.push(collection, row);
      // Conflicts are put into the same list as the codes, so an unexpected conflict fails the
      // test instead of passing as "not rejected".
      expect([...rejected.map(({ code }) => code), ...conflicts]).toEqual(codes);
    }
  });

  test("a voided payment allows only its notes to change, and a finished spell only the fields that undo it", async () => {
    const [payment] = office.archive.all("payments");
    // A commission amount marks a spell that is finished and has earned something.
    const spell = office.archive.all("designer_assignments").find(({ commissionAmount }) => commissionAmount);
    if (!payment || !spell) throw new Error("nothing to change");
    // The copy has its own id and number, so the original payment stays valid for the tests that
    // follow.
    const voided = { ...payment, id: "a voided one", clientPaymentId: "v", paymentNumber: 8_000, cancelledAt: now() };
    office.archive.commit([["payments", voided]]);
    const { endedAt: _ended, commissionAmount: _earned, ...open } = spell;
    // Each entry holds the collection, the assumed state, the changes and the number of refusals.
    // The order matters: the second entry assumes the notes that the first one stored, and the
    // fourth can still assume the unchanged spell because the third was refused.
    const pushes = [
      ["payments", voided, { notes: "why" }, 0],
      ["payments", { ...voided, notes: "why" }, { reference: "x" }, 1],
      ["designer_assignments", spell, { notes: "why" }, 1],
      [
        "designer_assignments",
        spell,
        { ...open, outcome: "in_progress", endedAt: undefined, commissionAmount: undefined },
        0,
      ],
    ] as const;
    for (const [collection, assumedMasterState, changes, refusals] of pushes) {
      // The changes are laid over the full state, so a field can only be removed by setting it to
      // undefined, which JSON then leaves out. That is how the reopened spell loses `endedAt` and
      // `commissionAmount`.
      const row = { newDocumentState: { ...assumedMasterState, ...changes }, assumedMasterState };
      const answer = await till.push(collection, row);
      // Zero conflicts shows that the assumed state was right and that a refusal really came from
      // validation.
      expect([answer.rejected.length, answer.conflicts.length]).toEqual([refusals, 0]);
    }
  });

  test("a payout is refused until head office has the work that it pays", async () => {
    const known = office.archive.all("designer_payments").find(({ storeId }) => storeId === till.storeId);
    const spell = office.archive
      .all("designer_assignments")
      .find((one) => one.designerId === known?.designerId && one.storeId === till.storeId && one.commissionAmount);
    if (!known || !spell) throw new Error("nobody was paid");
    // The amount is so high that the work already in the archive is not expected to cover it. Only
    // the extra spell below, which earns the same amount, does.
    const amount = { ...known.amount, amount: 900_000_000 };
    const payout = { ...known, id: "late", clientDesignerPaymentId: "late", payoutNumber: 8_000, amount };
    const work = { ...spell, id: "late", clientDesignerAssignmentId: "late", commissionAmount: amount };
    // The same payout is sent twice. The refused one was not stored, so the second attempt is a
    // new document again and not a conflict.
    const pay = async () => (await till.push("designer_payments", { newDocumentState: payout })).rejected;
    expect(await pay()).toMatchObject([{ code: "INVARIANT_VIOLATED" }]);
    expect((await till.push("designer_assignments", { newDocumentState: work })).rejected).toEqual([]);
    expect(await pay()).toEqual([]);
  });

  test("a terminal cannot write what head office writes", async () => {
    // The row itself is well formed, so the refusal comes from the collection. It concerns the
    // whole request, which is why the test reads an error and not a list of rejected rows.
    const answer = await till.ask("POST", "/v1/sync/push", {
      collection: "products",
      rows: [{ newDocumentState: { id: "x" } }],
    });
    expect(isAppError(answer) && answer.errors[0].code).toBe("DEVICE_WRITE_FORBIDDEN");
  });

  test("the counters of the terminal follow the numbers that it issued", async () => {
    // The customer carries this till's own `deviceCode`, by which the office finds the device
    // whose counter it raises to 41.
    await till.push("customers", {
      newDocumentState: newCustomer({ deviceCode: till.deviceCode, customerNumber: 41 }),
    });
    expect(office.archive.get("devices", till.deviceId)?.lastIssuedCustomerNumber).toBe(41);
  });
});

describe("the event stream", () => {
  test("catches up, sends heartbeats, and delivers what other terminals write", async () => {
    const events = till.events();
    // The first event must be awaited before the other till pushes. Until then the stream may not
    // be open, and the customer would go out without this till hearing of it.
    expect(await nextEvent(events, "resync")).toBeDefined();
    const customer = newCustomer();
    await other.push("customers", { newDocumentState: customer });
    const frame = await nextEvent(events, "customers");
    expect(frame).toMatchObject({ documents: [customer] });
    // The frame's checkpoint already covers its own document, so a pull from there brings nothing.
    // If the frame had no checkpoint, the value would be false and the comparison would fail.
    expect("checkpoint" in frame && (await till.pull("customers", frame.checkpoint)).documents).toEqual([]);

    office.requestPrint({ kind: "customer_receipt", orderId: "an order" });
    // The event only says that there is something to print; it names neither the order nor the
    // request.
    expect(await nextEvent(events, "print")).toEqual({ type: "print" });
    expect(await nextEvent(events, "heartbeat")).toEqual({ type: "heartbeat" });
    // An orderly end lets the generator finish, so `drain` resolves. A broken connection would
    // make it reject.
    office.dropStreams("end");
    await expect(drain(events)).resolves.toBeUndefined();
  });

  test("ends permanently when the terminal is revoked", async () => {
    // A third till is used because a revoked device is refused from then on, which would spoil the
    // shared tills for later tests.
    const lost = await pairTestTill(office.origin, codeOf(office), "33333333");
    const events = lost.events();
    await nextEvent(events, "resync");
    office.setDeviceStatus(lost.deviceCode, "revoked");
    await drain(events);
    // The open stream has just ended, and a new one is refused with 403, so a till cannot simply
    // connect again.
    await expect(drain(lost.events())).rejects.toThrow("403");
    const refusal = await lost.ask("GET", "/v1/sync/pull?collection=brands&limit=1");
    expect(isAppError(refusal) && refusal.errors[0].code).toBe("DEVICE_REVOKED");
  });
});

test("faults apply where and as often as configured, and can be set over HTTP", async () => {
  // The faults are listed in another order than they take effect. The probes below meet the lost
  // connection first, then the 502, then the refusal as 429, and the fourth gets through.
  await fetch(`${office.origin}/dev/faults`, {
    method: "POST",
    body: JSON.stringify([
      { kind: "refuse", code: "RATE_LIMITED", path: "/v1/sync/pull", times: 1 },
      { kind: "proxy-error", status: 502, path: "/v1/sync/pull", times: 1 },
      { kind: "gone", path: "/v1/sync/pull", times: 1 },
      { kind: "slow", ms: 60, path: "/v1/sync/pull", times: 4 },
    ]),
  });
  const probe = () => till.request("GET", "/v1/sync/pull?collection=brands&limit=1");
  const startedAt = performance.now();
  await expect(probe()).rejects.toThrow("fetch failed");
  expect((await probe()).status).toBe(502);
  expect((await probe()).status).toBe(429);
  expect((await probe()).status).toBe(200);
  // The delay applies to all four requests, also the failing ones, which makes 4 × 60 = 240 ms.
  // The limit of 220 ms leaves room for timers that fire a little early.
  expect(performance.now() - startedAt).toBeGreaterThan(4 * 55);
});

describe("online requests", () => {
  // These are functions because the body of `describe` runs before `beforeAll` has started the
  // office.
  const cashier = () => office.signIns.find(({ role }) => role === "cashier")?.id ?? "";
  const manager = () => office.signIns.find(({ role }) => role === "store_manager")?.id ?? "";

  test("a print request goes to the first terminal that claims it", async () => {
    const id = office.requestPrint({ kind: "customer_receipt", orderId: "an order" });
    const { requests } = await till.ask<{ requests: { id: string }[] }>("GET", "/v1/print-requests?status=pending");
    expect(requests.map((request) => request.id)).toContain(id);
    expect((await till.request("POST", `/v1/print-requests/${id}/claim`)).status).toBe(200);
    // The claim of the first till stands, and the second is told by the `invariant` why it came
    // too late.
    expect(await other.ask("POST", `/v1/print-requests/${id}/claim`)).toMatchObject({
      errors: [{ code: "STATE_CONFLICT", params: { invariant: "print-request-already-claimed" } }],
    });
    // The claimed list is a bare array, whereas the pending list comes inside an object with
    // `requests`.
    expect(await till.ask("GET", "/v1/print-requests?status=claimed")).toMatchObject([{ id }]);
    await till.request("POST", `/v1/print-requests/${id}/done`, { outcome: "printed" });
    expect(await till.ask("GET", "/v1/print-requests?status=claimed")).toEqual([]);
  });

  test("other branches' stock is computed from their ledgers", async () => {
    // The stock on hand is expected to equal this one movement, so the test relies on no other
    // movement changing that variant's stock in the branch.
    const [movement] = office.archive.all("stock_movements").filter(({ storeId }) => storeId !== till.storeId);
    const query = `productId=${movement?.productId}&userId=${cashier()}`;
    const { items } = await till.ask<{ items: object[] }>("GET", `/v1/sync/stock-elsewhere?${query}`);
    expect(items).toContainEqual(
      expect.objectContaining({ variantId: movement?.variantId, onHand: movement?.quantity }),
    );
  });

  // The count has the id "M", and the two sale ids sort before and after it. A ledger that settled
  // equal times by id would give 7 in one case and 5 in the other.
  test.each(["0 before the count", "Z after the count"])(
    "a count includes a sale made at the same instant: id %s",
    async (id) => {
      const opening = office.archive.all("stock_movements").findLast(({ storeId }) => storeId !== till.storeId);
      if (!opening) throw new Error("no stock elsewhere");
      // The far future puts both rows behind the existing movements. The old quantity is dropped
      // because a count carries `countedQuantity` instead.
      const { quantity: _quantity, ...row } = { ...opening, occurredAt: "2999-01-01T00:00:00.000Z" };
      office.archive.commit([
        ["stock_movements", { ...row, id: "M", reason: "count", countedQuantity: 7 }],
        ["stock_movements", { ...row, id, reason: "sale", quantity: 2 }],
      ]);
      const query = `productId=${row.productId}&userId=${cashier()}`;
      const { items } = await till.ask<{ items: object[] }>("GET", `/v1/sync/stock-elsewhere?${query}`);
      // The sale of 2 at the instant of the count is already contained in the 7 counted, so it
      // must not be deducted again.
      expect(items).toContainEqual(expect.objectContaining({ variantId: row.variantId, onHand: 7 }));
    },
  );

  test("an alert is reviewed once", async () => {
    const [payment] = office.archive
      .all("payments")
      .filter(({ cancelledAt }) => cancelledAt === undefined)
      .slice(-1);
    if (!payment) throw new Error("no payment");
    const paidAt = now();
    // The id of the document becomes the end of the alert's id, which is how the test knows what
    // to look for and what to review.
    const voided = { ...payment, id: "voided", paidAt, cancelledAt: paidAt };
    office.archive.commit([["payments", voided]]);
    const { branch } = await till.ask<{ branch: { id: string }[] }>("GET", `/v1/sync/alerts?userId=${manager()}`);
    expect(branch.map(({ id }) => id)).toContain("payment_voided-voided");
    // The same request is sent twice: the first marks the alert as read, the second has to meet a
    // conflict.
    const review = () => till.ask("POST", "/v1/sync/alerts/payment_voided-voided/review", { userId: manager() });
    expect(await review()).toMatchObject({ reviewedById: manager(), readAt: expect.any(String) });
    expect(await review()).toMatchObject({ errors: [{ code: "STATE_CONFLICT" }] });
  });

  test("a return is recorded once, pays back what it must and puts the goods back", async () => {
    const sale = office.archive
      .all("order_details")
      .findLast((row) => row.goodsLine?.tracked && row.storeId === till.storeId);
    const receipt = office.archive.all("payments").find(({ orderId }) => orderId === sale?.orderId);
    if (!sale?.goodsLine || !receipt) throw new Error("no sale");
    // The amount is the only thing that varies. The client's return id stays the same, which is
    // what makes the last request a repetition.
    const visit = (amount: number) => ({
      clientReturnId: "a return",
      orderId: sale.orderId,
      recordedById: cashier(),
      lines: [
        {
          orderDetailId: sale.id,
          entryId: "an entry",
          quantity: sale.goodsLine?.quantity,
          reason: "changed_mind",
          disposition: "restock",
        },
      ],
      exchangeLines: [],
      payments: [
        {
          clientPaymentId: "a refund",
          paymentNumber: 9001,
          type: "refund",
          method: receipt.method,
          amount: { ...receipt.amount, amount },
          refundsPaymentId: receipt.id,
        },
      ],
    });
    // One unit too little is refused. The refused visit must leave no record behind, or the next
    // request with the same id would be answered as a replay.
    const wrong = await till.ask("POST", "/v1/sync/returns", visit(sale.unitAmount.amount - 1));
    expect(wrong).toMatchObject({ errors: [{ params: { constraint: "settle_mismatch" } }] });
    const first = await till.ask<object>("POST", "/v1/sync/returns", visit(sale.unitAmount.amount));
    expect(first).toMatchObject({ replayed: false, return: { settlement: { kind: "refund" } } });
    const second = await till.ask("POST", "/v1/sync/returns", visit(sale.unitAmount.amount));
    expect(second).toEqual({ ...first, replayed: true });
    // One entry on the sale after two accepted requests shows that the repetition changed nothing.
    expect(office.archive.get("order_details", sale.id)?.returns).toHaveLength(1);
    expect(office.archive.all("stock_movements").at(-1)).toMatchObject({ reason: "return_restock" });
  });

  test("a return on a discounted order deducts its share of the discount; an exchange keeps its tax", async () => {
    const { brandId, storeId } = till;
    const place = { brandId, storeId, orderId: "discounted" };
    // Three of these at 1000 make 3000. Less the discount of 600 and with 10 % on top, that is
    // 2640, which the payment "whole" covers exactly, so the order starts out paid.
    const piece = goodsLine(1000, 1, { unit: "pcs", quantityPrecision: 0 });
    const order = { id: "discounted", brandId, storeId, businessLine: "retail", discount: rupees(600) } as const;
    office.archive.commit([
      ["orders", sample("orders", { ...order, paymentStatus: "paid" })],
      ...[1, 2, 3].map(
        (number) =>
          [
            "order_details",
            goodsRow(number, piece, { ...place, ...onTop(10), createdAt: new Date().toISOString() }),
          ] as const,
      ),
      ["payments", receipt("whole", 2640, place)],
    ]);
    const back = { quantity: 1, reason: "too_big", disposition: "restock" };
    // Two pieces come back and one of them is exchanged for an identical one, so the visit pays
    // back the value of a single piece.
    const visit = (amount: number, refundsPaymentId = "whole") =>
      till.ask("POST", "/v1/sync/returns", {
        clientReturnId: "a discounted return",
        orderId: "discounted",
        recordedById: cashier(),
        lines: ["g1", "g2"].map((orderDetailId) => ({ ...back, orderDetailId, entryId: orderDetailId })),
        exchangeLines: [{ clientOrderDetailId: "swap", returnEntryIds: ["g2"], goodsLine: piece }],
        payments: [
          {
            clientPaymentId: "back",
            paymentNumber: 9002,
            type: "refund",
            method: "cash",
            amount: rupees(amount),
            refundsPaymentId,
          },
        ],
      });

    // 1000 less a third of 600, and 10 % on that.
    expect(await visit(1100)).toMatchObject({ errors: [{ params: { constraint: "settle_mismatch" } }] });
    // The amount is right here, so the sum passes and the refusal comes from the receipt, which
    // the order does not have.
    expect(await visit(880, "another")).toMatchObject({ errors: [{ params: { constraint: "unknown_receipt" } }] });
    // The total falls from 2640 to 2640 - 880 = 1760, and the amount paid falls by the same 880,
    // so nothing is due and the order stays paid.
    expect(await visit(880)).toMatchObject({
      return: { totals: { totalAfter: { amount: 1760 }, balanceDueAfter: { amount: 0 } } },
    });
    expect(office.archive.get("orders", "discounted")).toMatchObject({
      discount: { amount: 400 },
      paymentStatus: "paid",
    });
    // The request gives no tax for the new line, so the 10 % must have been added by head office.
    expect(office.archive.get("order_details", "swap")).toMatchObject(onTop(10));
  });

  test.each([
    ["the release key", false],
    ["another key", true],
  ])("an update is signed with %s", async (_, isForged) => {
    office.publishUpdate({ version: "9.0.0", isForged });
    const file = async (name: string) =>
      Buffer.from(await (await fetch(new URL(name, office.updateFeedUrl))).arrayBuffer());
    // The feed names the file to download, and the signature lies next to it under the same name
    // with `.sig` added.
    const name = /url: (.+)/.exec((await file("latest.yml")).toString())?.[1] ?? "";
    // The signature covers the SHA-512 digest of the file and not the file itself, so the digest
    // is what `verify` receives below.
    const digest = createHash("sha512")
      .update(await file(name))
      .digest();
    const signature = Buffer.from((await file(`${name}.sig`)).toString().trim(), "base64");
    const key = createPublicKey({ key: Buffer.from(office.updatePublicKey, "base64"), format: "der", type: "spki" });
    // With null, the algorithm follows from the type of the key. A forged update must fail here
    // although its file and signature can be downloaded normally.
    expect(verify(null, digest, key, signature)).toBe(!isForged);
  });
});

test("everything survives a restart, except a write that a crash cut off", async () => {
  const folder = mkdtempSync(join(tmpdir(), "head-office-"));
  const dataFile = join(folder, "data.jsonl");
  try {
    const before = await startHeadOffice({ dataFile, country: "AE" });
    const first = await pairTestTill(before.origin, codeOf(before));
    // The checkpoint is taken before the change is pushed, so the pulls after the restart have
    // exactly that change to bring.
    const { documents, checkpoint } = await first.pullAll("customers");
    const customer = { ...documents[0]!, notes: "kept" };
    await first.push("customers", { newDocumentState: customer, assumedMasterState: documents[0]! });
    await before.close();
    // The line stops inside a JSON string and has no line break, like a write that was cut off.
    appendFileSync(dataFile, '99999999\tcustomers\t"half');

    // The checkpoint's `id` names the archive, so the restarted office must have kept that too.
    // Otherwise it would answer with no documents.
    const url = `/v1/sync/pull?collection=customers&limit=9&updatedAt=${checkpoint?.updatedAt}&id=${checkpoint?.id}`;
    const headers = { authorization: `Bearer ${first.deviceToken}` };
    // The second round matters as much as the first: it reads a customer that was written after
    // the broken line, which fails if the remains of that line spoil what follows.
    for (const expected of [[customer], [customer, { id: "written since" }]]) {
      const after = await startHeadOffice({ dataFile });
      expect(await (await fetch(after.origin + url, { headers })).json()).toMatchObject({ documents: expected });
      const [known] = after.archive.all("customers");
      if (known) after.archive.commit([["customers", { ...known, id: "written since" }]]);
      await after.close();
    }
    // With `isFresh` the office starts anew although the data file exists, so the customer from
    // before is gone.
    const anew = await startHeadOffice({ dataFile, isFresh: true });
    expect(anew.archive.get("customers", customer.id)).toBeUndefined();
    await anew.close();
  } finally {
    // The folder is removed even if an expectation above failed.
    rmSync(folder, { recursive: true });
  }
});

const now = (): string => new Date().toISOString();

let customers = 0;

/**
 * The running number keeps id, customer number and phone distinct, as a repeated phone would be
 * refused as a duplicate. `_deleted: false` is included so that the document equals what comes
 * back over the wire. It needs `till`, so it can be called only inside tests.
 */
function newCustomer(changes: object = {}): WireDocument {
  const number = ++customers;
  return {
    id: `customer-${number}`,
    createdAt: now(),
    updatedAt: now(),
    version: 1,
    deletedAt: "",
    brandId: till.brandId,
    clientCustomerId: `client-${number}`,
    customerNumber: 50_000 + number,
    deviceCode: "T9",
    name: "Test",
    phone: `0900${number}`,
    phoneNormalized: `0900${number}`,
    _deleted: false,
    ...changes,
  };
}

/** The next event of this type, or of this collection. */
async function nextEvent(events: AsyncGenerator<StreamEvent>, wanted: string): Promise<StreamEvent> {
  // Events of other kinds are read and thrown away, so a test must wait for events in the order in
  // which they arrive.
  for (;;) {
    const { value, done } = (await events.next()) as IteratorResult<StreamEvent, undefined>;
    if (done || !value) throw new Error(`The stream ended before ${wanted}.`);
    // Control events have a `type`, while frames with documents are recognised by their
    // collection.
    if (wanted === ("type" in value ? value.type : value.collection)) return value;
  }
}

async function drain(events: AsyncGenerator<StreamEvent>): Promise<void> {
  // Reads to the end without looking at the events. An error in the stream, such as a refused
  // connection, rejects the promise.
  for await (const _ of events);
}
