import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { CompanionPrintMode } from "#shared/constants/companion.ts";
import { appError } from "#shared/errors.ts";
import { RequestConsumer } from "#ui/features/print-requests/consumer.ts";
import type { AnyPrintRequest, PrintRequest } from "#ui/features/print-requests/requests.ts";
import { HALTED, notPrinted, type PrintOutcome } from "#ui/features/printing/print-outcome.ts";
import { standInForHost } from "#ui/testing/host.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const receipt = (id: string): PrintRequest => ({
  id,
  kind: "customer_receipt",
  orderId: "order",
  requestedByName: "Sara",
  createdAt: "",
});
const tags = (id: string): AnyPrintRequest => ({ id, kind: "product_tags", tags: [{ variantId: "v", count: 1 }] });
const unreachable = () => appError("NETWORK_UNAVAILABLE", "No connection.");
/**
 * With 0 ms it still runs the timers that are due and the promises waiting on them, which is
 * enough for a whole pass when no mock delays its answer.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

/** A till that is online, and a head office that keeps its requests. */
function open(requests: AnyPrintRequest[], printMode: CompanionPrintMode = "auto") {
  const claimed = new Set<string>();
  const results = new Map<string, unknown>();
  const printed: string[] = [];
  // The consumer gets these through functions that read them at the time of the call, so a test
  // may change them after `open` has started it.
  const till = { halted: false, takesTags: true, outcome: (_id: string): PrintOutcome => ({ ok: true }) };
  const list = (isClaimed: boolean, isTags: boolean) =>
    requests.filter(
      ({ id, kind }) => !results.has(id) && claimed.has(id) === isClaimed && (kind === "product_tags") === isTags,
    );
  // A test that overrides this mock must add to `claimed` itself if the claim is to count as
  // arrived.
  const claim = vi.fn<(request: { id: string }) => unknown>(({ id }) => void claimed.add(id));
  const finish = vi.fn<(request: { id: string; result: unknown }) => void>(
    ({ id, result }) => void results.set(id, result),
  );
  const pending = vi.fn<() => unknown>(() => ({ requests: list(false, false), printMode }));
  const held = vi.fn<() => unknown>(() => list(true, false));
  standInForHost({
    "print-request:list-pending": pending,
    "print-request:list-claimed": held,
    "print-request:list-pending-tags": () => list(false, true),
    "print-request:list-claimed-tags": () => list(true, true),
    "print-request:claim": claim,
    "print-request:finish": finish,
  });
  // Only successful papers are counted in `printed`. An `outcome` that throws rejects here, as a
  // failing composer would.
  const print = async ({ id }: AnyPrintRequest) => {
    const outcome = till.halted ? HALTED : till.outcome(id);
    if (outcome.ok) printed.push(id);
    return outcome;
  };
  const consumer = new RequestConsumer();
  consumer.start({ halted: () => till.halted, takesTags: () => till.takesTags, print, printTags: print });
  const goOnline = () => {
    consumer.setOnline(true);
    return pass();
  };
  // Online already, so `setOnline(true)` would start nothing; a further pass has to be asked for.
  const nextPass = () => {
    consumer.askForPass();
    return pass();
  };
  return { consumer, till, claimed, results, printed, pending, held, claim, finish, goOnline, nextPass };
}

test("prints each request once, as soon as the till is online, even if head office lists it again", async () => {
  const { printed, results, claimed, goOnline, nextPass } = open([receipt("a"), tags("b")]);
  // `start` has asked for a pass, but offline the request for it is only remembered.
  await pass();
  expect(printed).toEqual([]);
  await goOnline();
  expect([...results]).toEqual([
    ["a", { outcome: "printed" }],
    ["b", { outcome: "printed" }],
  ]);
  // Head office now lists both as pending and unclaimed again, so only the consumer's own memory
  // of them prevents a second print.
  results.clear();
  claimed.clear();
  await nextPass();
  expect(printed).toEqual(["a", "b"]);
});

test("fails what an earlier run claimed, without printing it", async () => {
  const { printed, results, claimed, goOnline } = open([receipt("a"), tags("b")]);
  // Claimed before the first pass, so they are found when the consumer looks for unfinished
  // claims, before it reads a pending list.
  claimed.add("a").add("b");
  await goOnline();
  const failureReason = "interrupted: claimed, then the till stopped before reporting";
  const failed = { outcome: "failed", failureCode: "INTERNAL_ERROR", failureReason };
  expect([printed, [...results.values()]]).toEqual([[], [failed, failed]]);
});

test.each([
  ["a receipt whose claim never arrived", receipt("a"), false],
  ["a receipt whose claim's answer was lost", receipt("a"), true],
  ["tags whose claim's answer was lost", tags("a"), true],
])("prints %s", async (_name, request, hasArrived) => {
  const { printed, results, claimed, claim, goOnline, nextPass } = open([request]);
  // A claim that never arrived leaves the request pending, and the next pass claims it again. One
  // that did arrive has left the pending list, and is found among the claims at the end of the
  // same pass. The further passes show that neither is printed twice.
  claim.mockImplementationOnce(({ id }) => {
    if (hasArrived) claimed.add(id);
    throw unreachable();
  });
  await goOnline();
  await nextPass();
  await nextPass();
  expect([printed, results.get("a")]).toEqual([["a"], { outcome: "printed" }]);
});

test.each(["pending", "claim"] as const)(
  "tries again by itself after a request to head office has failed (%s)",
  async (failing) => {
    // Takes the mock that `failing` names out of the result of `open`, so one body covers both
    // requests.
    const { printed, [failing]: request, goOnline } = open([receipt("a")]);
    request.mockImplementationOnce(() => {
      throw unreachable();
    });
    await goOnline();
    expect(printed).toEqual([]);
    await pass(60_000);
    expect(printed).toEqual(["a"]);
  },
);

test("keeps trying to learn whether a claim went through, although the pending list is read meanwhile", async () => {
  const { printed, claimed, claim, held, goOnline } = open([receipt("a")]);
  claim.mockImplementationOnce(({ id }) => {
    claimed.add(id);
    throw unreachable();
  });
  // The first reading looks for claims of an earlier run.
  held
    .mockImplementationOnce(() => [])
    .mockImplementationOnce(() => {
      // This is the second reading, right after the failed claim. The third comes with the pass a
      // minute later and gets the default answer, which lists "a" as claimed.
      throw unreachable();
    });
  await goOnline();
  expect(printed).toEqual([]);
  await pass(60_000);
  expect(printed).toEqual(["a"]);
});

test("prints a request whose claim reached head office long after this till gave up waiting", async () => {
  const { consumer, printed, claimed, claim, goOnline } = open([receipt("a")], "queue");
  claim.mockImplementationOnce(() => {
    throw unreachable();
  });
  // In queue mode a pass claims no receipts. After the failed press, "a" can therefore be printed
  // only because it turns up among the claims.
  await goOnline();
  await consumer.printQueued("a");
  await pass(10_000);
  // The refresh timer was set at 0 seconds, so the pass at 60 seconds is the first to see this
  // claim.
  claimed.add("a");
  await pass(60_000);
  expect(printed).toEqual(["a"]);
});

test("reports a composer that throws and a long refusal, and goes on to the next request", async () => {
  const { printed, results, till, goOnline } = open([receipt("a"), receipt("b"), receipt("c")]);
  // "a" throws and is reported with the message of the error, "b" fails with a reason of 800
  // characters that is reported cut to 500, and "c" must still print.
  till.outcome = (id) => {
    if (id === "a") throw new TypeError("No date.");
    return id === "b" ? notPrinted("VALIDATION_FAILED", "x".repeat(800)) : { ok: true };
  };
  await goOnline();
  expect(results.get("a")).toEqual({ outcome: "failed", failureCode: "INTERNAL_ERROR", failureReason: "No date." });
  expect(results.get("b")).toMatchObject({ failureReason: "x".repeat(500) });
  expect(printed).toEqual(["c"]);
});

test("while halted, leaves a request to other tills for 45 seconds and then fails it", async () => {
  const { results, claimed, till, goOnline } = open([receipt("a")]);
  till.halted = true;
  await goOnline();
  // The request was first seen at 0, so its grace ends at 45 seconds. The recheck comes 500 ms
  // after that, which is why nothing is claimed yet.
  await pass(45_000);
  expect(claimed.size).toBe(0);
  await pass(500);
  expect(results.get("a")).toMatchObject({ outcome: "failed", failureCode: "PRINTING_HALTED" });
});

test("sends an undelivered result again after 5, 10, 20, 40 and 60 seconds, until it is refused for good", async () => {
  const { finish, goOnline } = open([receipt("a")]);
  const start = Date.now();
  const seconds: number[] = [];
  finish.mockImplementation(() => {
    // `push` returns the number of attempts so far: the first six fail as unreachable, the seventh
    // is refused for good. The waits of 5, 10, 20, 40, 60 and 60 seconds add up to the times
    // below, and the rest of the ten minutes shows that no eighth attempt follows.
    throw seconds.push((Date.now() - start) / 1000) < 7 ? unreachable() : appError("STATE_CONFLICT", "Done already.");
  });
  await goOnline();
  await pass(600_000);
  expect(seconds).toEqual([0, 5, 15, 35, 75, 135, 195]);
});

test("in queue mode prints tags at once, and a receipt once however often it is pressed", async () => {
  const { consumer, printed, goOnline } = open([receipt("a"), tags("b")], "queue");
  await goOnline();
  expect([printed, consumer.queue.current().pending]).toEqual([["b"], [receipt("a")]]);
  // Both presses find the row pending, but they run in turn. When the second gets its turn the row
  // has been settled, so it does nothing.
  await Promise.all([consumer.printQueued("a"), consumer.printQueued("a")]);
  expect(printed).toEqual(["b", "a"]);
  // An outcome is kept for 300 seconds and dropped only when the queue is published. The refresh
  // at 300 seconds still keeps it, as its age is not over the limit; the one at 360 seconds drops
  // it.
  await pass(290_000);
  expect(consumer.queue.current().outcomes.get("a")?.kind).toBe("printed");
  await pass(80_000);
  expect(consumer.queue.current()).toEqual({ mode: "queue", pending: [], working: new Set(), outcomes: new Map() });
});

test("a pressed row shows that it is being printed while it waits for the one before it", async () => {
  const { consumer, printed, claim, goOnline } = open([receipt("a"), receipt("b")], "queue");
  await goOnline();
  // Holds up the claim of "a" for a minute, so that "b" has to wait for its turn.
  claim.mockImplementationOnce(() => new Promise((resolve) => setTimeout(resolve, 60_000)));
  const both = Promise.all([consumer.printQueued("a"), consumer.printQueued("b")]);
  // Read without waiting first: a press marks its row before it queues for its turn.
  expect([...consumer.queue.current().working]).toEqual(["a", "b"]);
  await pass(60_000);
  await both;
  expect([printed, consumer.queue.current().working.size]).toEqual([["a", "b"], 0]);
});

test.each([
  ["STATE_CONFLICT", "print-request-already-claimed", "taken"],
  ["STATE_CONFLICT", "print-request-expired", "expired"],
  ["RECORD_NOT_FOUND", "", "gone"],
] as const)("a claim refused with %s %s shows as %s and reports nothing", async (code, invariant, kind) => {
  const { consumer, printed, results, claim, goOnline } = open([receipt("a")], "queue");
  claim.mockImplementation(() => {
    throw appError(code, "No.", { invariant });
  });
  await goOnline();
  // The refusal settles the row with its reason. No result is sent, because this till never held
  // the claim.
  await consumer.printQueued("a");
  expect([consumer.queue.current().outcomes.get("a")?.kind, printed, results.size]).toEqual([kind, [], 0]);
});

test("a till without an inventory leaves tag requests alone", async () => {
  const { claimed, till, goOnline } = open([tags("a")]);
  // Asked anew in each pass, so it takes effect although the consumer has already been started.
  till.takesTags = false;
  await goOnline();
  expect(claimed.size).toBe(0);
});
