// @vitest-environment happy-dom
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import type { FbrVerdict } from "#bridge/contract.ts";
import { fiscalStatus } from "#shared/business/fiscal/fiscal-standing.ts";
import { appError } from "#shared/errors.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { awaitFiscalAnswer, FISCAL_ANSWER_WAIT_MS } from "#ui/db/fiscal/await-answer.ts";
import { recordFinalInvoice } from "#ui/db/fiscal/final-invoice.ts";
import { imsDownSince } from "#ui/db/fiscal/health.ts";
import { startFiscalQueue, SWEEP_MS } from "#ui/db/fiscal/queue.ts";
import { recordRefunds } from "#ui/db/payments/refunds.ts";
import { voidPayment } from "#ui/db/payments/void-payment.ts";
import { readPullState, writePullState } from "#ui/db/replication/pull-state.ts";
import { SeenVersions } from "#ui/db/replication/seen-versions.ts";
import { takeDocuments } from "#ui/db/replication/take-documents.ts";
import { REPLICATION_TABLE } from "#ui/db/store/internal-tables.ts";
import { INTEGRATED, openCashDesk, tender } from "#ui/db/testing/cash-desk.ts";
import { finishFirstPull } from "#ui/db/testing/first-pull.ts";
import type { HostAnswers } from "#ui/testing/host.ts";

/**
 * The default answer of `post`, and also the body of the attempts that the tests write in head
 * office's name.
 */
const ACCEPTED: FbrVerdict = { outcome: "accepted", fbrInvoiceNumber: "77", fbrCode: "100" };
const MINUTE = 60_000;

// Fake timers are global, so without this a frozen clock would carry over into the next test.
afterEach(() => vi.useRealTimers());

/**
 * Opens a cash desk as till T1, formerly T0, with a running queue. The program answers through
 * `program`, so a test can flip `isUp` or replace an answer midway.
 */
async function openQueue({ isPulled = true } = {}) {
  // Comes before the queue starts, so that its sweep interval is created on the fake clock and
  // `pass` can fire it.
  vi.useFakeTimers({ toFake: ["Date", "setInterval", "clearInterval", "setTimeout", "clearTimeout"] });
  const program = {
    isUp: true,
    post: vi.fn<NonNullable<HostAnswers["fbr:post"]>>(() => ACCEPTED),
  };
  // `isUp` is read at every probe, whereas a plain value would freeze the state that it had here.
  const answers = { "fbr:health": () => ({ healthy: program.isUp }), "fbr:post": program.post };
  const desk = await openCashDesk(1000, INTEGRATED, answers, { isPulled });
  const scope = { brandId: "brand", storeId: "store", deviceId: "T1" };
  const catchUp = vi.fn<() => Promise<boolean>>(async () => true);
  // The returned stop function runs when the test ends. It also reports the program as healthy,
  // because the down time lives in a module variable that the next test would otherwise inherit.
  onTestFinished(startFiscalQueue(desk.database, { ...scope, formerDeviceIds: ["T0"] }, catchUp));
  // Even 0 ms is useful: it runs timers that are already due and lets pending promises settle,
  // which is enough for the send that an insert starts.
  const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
  return {
    ...desk,
    program,
    catchUp,
    finishPull: () => finishFirstPull(desk.database, scope),
    pass,
    sell: () => desk.pay(tender("cash", 100)).then(() => pass()),
    // Takes the first payment without `cancelledAt`. That is the newest one only as long as a test
    // voids each sale before it makes the next.
    async voidLast() {
      const last = (await desk.ledger()).payments.find(({ cancelledAt }) => !cancelledAt);
      await voidPayment(desk.database, last?.id ?? "", "Mis-keyed", desk.context);
      await pass();
    },
    statuses: async () => (await desk.records()).map(fiscalStatus),
    answered: () => awaitFiscalAnswer(desk.database, { ...scope, orderId: "order" }),
  };
}

test("nothing is sent before the first pull has ended, nor another till's record", async () => {
  const till = await openQueue({ isPulled: false });
  await till.sell();
  await till.pass(SWEEP_MS);
  expect(till.program.post).not.toHaveBeenCalled();

  await till.finishPull();
  const [record] = await till.records();
  // The copy has no attempts, so it would be due if it were the till's own. T2 is neither the
  // current id nor a former one, so `isOwnRecord` turns it down.
  if (record) await till.database.fiscal_invoices.insert({ ...record, id: "z", deviceId: "T2", attempts: [] });
  await till.pass();
  expect(await till.statuses()).toEqual(["accepted", "pending"]);
});

test("after weeks without the program everything is sent, what is old only once head office has said what it knows", async () => {
  const till = await openQueue();
  till.program.isUp = false;
  await till.sell();
  await till.sell();
  const [declared, paired] = await till.records();
  // `isOwnRecord` accepts T0 as a former id, but `isOld` counts the copy as old whatever its date,
  // because it differs from the current id.
  if (paired) await till.database.fiscal_invoices.insert({ ...paired, id: "z", deviceId: "T0" });
  vi.setSystemTime(Date.now() + 40 * 24 * 60 * MINUTE);
  await till.sell();

  till.program.isUp = true;
  // Without head office's word the old records stay unsent, and the sweep posts just the sale made
  // after the jump of 40 days.
  till.catchUp.mockResolvedValueOnce(false);
  await till.pass(SWEEP_MS);
  expect(await till.statuses()).toEqual(["pending", "pending", "accepted", "pending"]);

  till.catchUp.mockImplementationOnce(async () => {
    const attempt = { ...ACCEPTED, at: new Date().toISOString(), channel: "fbr_cloud" } as const;
    await till.database.fiscal_invoices.modify(declared?.id ?? "", (record) => ({ ...record, attempts: [attempt] }));
    return true;
  });
  await till.pass(SWEEP_MS);
  expect(await till.statuses()).toEqual(["accepted", "accepted", "accepted", "accepted"]);
  // Three posts for four records: the newest sale, `paired` and its copy `z`. The declared one
  // received its accepted attempt during `catchUp`, so it was no longer claimed.
  expect(till.program.post).toHaveBeenCalledTimes(3);
});

test("a record whose newest state this build cannot read waits, and the others are sent", async () => {
  const till = await openQueue();
  till.program.isUp = false;
  await till.sell();
  await till.sell();
  const [first] = await till.records();
  // Puts the first record in `leftOut` directly, which makes `surelyCurrent` hold it back while
  // the second passes.
  await till.database.change([REPLICATION_TABLE], function* () {
    const state = yield* readPullState({ brandId: "brand", storeId: "store" }, "fiscal_invoices");
    yield* writePullState({ ...state, refusedUnder: 1, leftOut: [first?.id ?? ""] });
  });
  till.program.isUp = true;
  await till.pass(SWEEP_MS);
  expect(await till.statuses()).toEqual(["pending", "accepted"]);
});

test("a final that another till may be writing too is sent once head office has it", async () => {
  const till = await openQueue();
  await till.deliver();
  await recordFinalInvoice(till.database, "order", till.context);
  await till.pass(SWEEP_MS);
  expect(till.program.post).not.toHaveBeenCalled();

  // Taking the same record in as a pulled page is what tells the till that head office has it.
  // Until then `sendRecord` returns before the claim, so the record stays due.
  const [final] = await till.records();
  const page = { documents: [{ ...final, _deleted: false }], checkpoint: null, advances: true };
  await takeDocuments(till.database, till.context, "fiscal_invoices", page, new SeenVersions());
  await till.pass(SWEEP_MS);
  expect(await till.statuses()).toEqual(["accepted"]);
});

test("while the program is down nothing is claimed, and the next sweep sends it all", async () => {
  const till = await openQueue();
  till.program.isUp = false;
  await till.sell();
  // `sell` moves the clock by 0 ms, so the probe after the insert failed at this very moment. The
  // failed sweep 120,000 ms later must keep this time, not replace it.
  const since = Date.now();
  await till.pass(SWEEP_MS);
  expect(imsDownSince()).toBe(since);
  // The probe comes before any claim, so a program that is down leaves no attempt behind.
  expect(await till.records()).toMatchObject([{ attempts: [] }]);

  till.program.isUp = true;
  await till.pass(SWEEP_MS);
  expect(await till.statuses()).toEqual(["accepted"]);
  expect(imsDownSince()).toBeUndefined();
});

test("only an unreachable program makes a record due again, also when the clock is set back", async () => {
  const till = await openQueue();
  till.program.post
    .mockReturnValueOnce({ outcome: "unreachable", message: "Closed." })
    .mockRejectedValueOnce(appError("VALIDATION_FAILED", "Not the expected shape."));
  await till.sell();
  vi.setSystemTime(Date.now() - 10 * MINUTE);
  // The insert meets the unreachable program, the first sweep the malformed answer. The other nine
  // sweeps must post nothing: a third post would get the default answer and turn "unknown" into
  // "accepted".
  await till.pass(10 * SWEEP_MS);
  expect(till.program.post).toHaveBeenCalledTimes(2);
  expect(await till.statuses()).toEqual(["unknown"]);
  expect((await till.records())[0]?.attempts.at(-1)?.message).toBe("VALIDATION_FAILED");
});

test.each([
  ["a rejected payment is not", { outcome: "rejected", message: "Wrong code." }, ["rejected", "rejected"], 1],
  ["any other payment is", ACCEPTED, ["accepted", "accepted"], 2],
] as const)(
  "the credit of %s posted, also when both waited for the program",
  async (_what, answer, statuses, posts) => {
    const till = await openQueue();
    till.program.post.mockReturnValueOnce(answer);
    await till.sell();
    await till.voidLast();
    // Both cases end with two records. Under a rejected sale the credit is stored as rejected
    // without a post, which gives 1 call; under an accepted one it is posted too, which gives 2.
    expect([await till.statuses(), till.program.post.mock.calls.length]).toEqual([statuses, posts]);

    till.program.isUp = false;
    await till.sell();
    await till.voidLast();
    till.program.isUp = true;
    till.program.post.mockReturnValueOnce(answer);
    // Now one sweep handles sale and credit together. `sendRecord` reads the corrected sale from
    // the database when the credit's turn comes, so it sees the verdict stored a moment earlier.
    await till.pass(SWEEP_MS);
    expect([await till.statuses(), till.program.post.mock.calls.length]).toEqual([
      [...statuses, ...statuses],
      2 * posts,
    ]);
  },
);

test("a credit waits for the payment that it corrects, also when the program is back in between", async () => {
  const till = await openQueue();
  till.program.isUp = false;
  await till.sell();
  till.program.isUp = true;
  till.program.post.mockReturnValueOnce({ outcome: "rejected", message: "Wrong code." });
  // The insert hands the queue the credit alone, and the probe succeeds. The sale is still due, so
  // the credit is left unclaimed until the sweep has sent the sale.
  await till.voidLast();
  expect(till.program.post).not.toHaveBeenCalled();
  await till.pass(SWEEP_MS);
  expect([await till.statuses(), till.program.post.mock.calls.length]).toEqual([["rejected", "rejected"], 1]);
});

test("a record that head office settles during a sweep is not posted", async () => {
  const till = await openQueue();
  till.program.isUp = false;
  await till.sell();
  await till.sell();
  const [, second] = await till.records();
  till.program.isUp = true;
  // The sweep already holds both records in its list when the second is settled. The claim works
  // on the stored record, so the outdated copy in the list does no harm.
  till.program.post.mockImplementationOnce(async () => {
    const attempt = { ...ACCEPTED, at: new Date().toISOString(), channel: "fbr_cloud" } as const;
    await till.database.fiscal_invoices.modify(second?.id ?? "", (record) => ({ ...record, attempts: [attempt] }));
    return ACCEPTED;
  });
  await till.pass(SWEEP_MS);
  expect(till.program.post).toHaveBeenCalledTimes(1);
});

test.each([
  ["the answer", { isUp: true, isPulled: true }, 800, 800],
  ["its time, when the program is slow", { isUp: true, isPulled: true }, 14_000, FISCAL_ANSWER_WAIT_MS],
  ["nothing, when the program is down", { isUp: false, isPulled: true }, 800, 0],
  ["nothing, before the first pull has ended", { isUp: true, isPulled: false }, 800, 0],
])("a receipt waits for %s", async (_what, { isUp, isPulled }, answerMs, waitedMs) => {
  const till = await openQueue({ isPulled });
  till.program.isUp = isUp;
  // This timeout is fake as well, so the program answers only when `pass` moves the clock.
  till.program.post.mockImplementation(() => new Promise((resolve) => setTimeout(() => resolve(ACCEPTED), answerMs)));
  const start = Date.now();
  await till.pay(tender("cash", 100));
  // Started but not awaited, since the clock stands still until `pass` runs. The time is read as
  // the wait settles, so the rest of the 15 seconds does not count.
  const waited = till.answered().then(() => Date.now() - start);
  // Lets waits that end at once settle at 0 ms, before the clock moves on.
  await till.pass();
  await till.pass(15_000);
  expect(await waited).toBe(waitedMs);
});

test.each(["accepted", "rejected", "lost", "waiting"])(
  "after a refund is voided the FBR holds the sale once, also if the credit was %s",
  async (fate) => {
    const till = await openQueue();
    const { database, context, program } = till;
    // What the FBR holds, by USIN: sales count as positive and credits as negative, so the sum is
    // the turnover declared for the order.
    const held = new Map<string, number>();
    let isFirstCredit = true;
    program.post.mockImplementation(({ payload }) => {
      const sign = payload.InvoiceType === 3 ? -1 : 1;
      const isTroubled = sign < 0 && isFirstCredit;
      if (sign < 0) isFirstCredit = false;
      // Returns before `held` is changed, whereas a "lost" credit is entered first and then
      // answered with "unknown": the FBR has it, but the till cannot tell.
      if (isTroubled && fate === "rejected") return { outcome: "rejected" };
      held.set(payload.USIN, sign * (Number(payload.TotalSaleValue) + Number(payload.TotalTaxCharged)));
      return isTroubled && fate === "lost" ? { outcome: "unknown", message: "No answer" } : ACCEPTED;
    });
    const declared = async () => {
      // Two sweeps, so that a record held back behind the one it corrects still gets its turn.
      await till.pass(2 * SWEEP_MS);
      return sumOf([...held.values()]);
    };
    // Refunds the whole sale and returns the function that voids this refund, so a test can choose
    // what happens in between.
    const refund = async () => {
      const receipt = (await till.ledger()).payments.find(({ type }) => type === "payment");
      const row = { ...tender("cash", 1000), refundsPaymentId: receipt?.id ?? "" };
      const { written } = await recordRefunds(database, "order", [row], context);
      return () => voidPayment(database, written[0]?.id ?? "", "Wrong order", context);
    };

    await till.pay(tender("cash", 1000));
    expect(await declared()).toBe(1000);
    program.isUp = fate !== "waiting";
    const undo = await refund();
    await till.pass();
    await undo();
    program.isUp = true;
    // With an accepted credit this is 1000 - 1000 + 1000. A rejected credit took nothing off, so
    // nothing may be added back either.
    expect(await declared()).toBe(1000);

    const undoAgain = await refund();
    expect(await declared()).toBe(0);
    await till.deliver();
    await undoAgain();
    expect(await recordFinalInvoice(database, "order", context)).toBe("not_due");
    expect(await declared()).toBe(1000);
    // As many calls as distinct USINs: no record was posted twice, not even the one whose answer
    // was lost.
    expect(program.post.mock.calls.length).toBe(new Set(program.post.mock.calls.map(([one]) => one.payload.USIN)).size);
  },
);
