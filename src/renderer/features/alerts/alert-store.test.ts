// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { appError, type ErrorCode } from "#shared/errors.ts";
import { createAlertStore } from "#ui/features/alerts/alert-store.ts";
import { anAlert } from "#ui/features/alerts/testing.ts";
import { type HostAnswers, standInForHost } from "#ui/testing/host.ts";

const POLL_MS = 300_000;
const COUNT = { unseen: 2, critical: 0 };
const VIEW = { branch: [anAlert()], forYou: [], others: [], truncated: false };
/**
 * Returns a mock implementation rather than a promise, so that each call creates its own
 * rejection.
 */
const failWith = (code: ErrorCode) => () => Promise.reject(appError(code, "No."));
/**
 * With 0 ms it only lets settled promises and timers that are already due run.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Starts a store and waits for its first read, so each test begins with `count` called once and
 * the state "ready". The store is stopped when the test ends, even if the test has stopped it
 * before.
 */
async function started(more: HostAnswers = {}) {
  const count = vi.fn<() => unknown>(() => COUNT);
  const list = vi.fn<() => unknown>(() => VIEW);
  const host = standInForHost({ "alerts:count": count, "alerts:list": list, ...more });
  const store = createAlertStore("u");
  const stopStore = store.start(POLL_MS);
  const stop = () => stopStore?.();
  onTestFinished(stop);
  await pass();
  return { ...store.actions, snapshot: store.getSnapshot, host, count, list, stop };
}

// The alert events come at 0 and 999 ms, so the debounced read is due at 2999. The print event at
// 1998 must not move it: at 2997 there is still one call, and at 2999 the second. Stopping must
// also cancel the read scheduled by the last event.
test("reads the count once after a burst of events and on every poll, until it is stopped", async () => {
  const { host, count, list, stop } = await started();
  for (const type of ["alerts", "alerts", "print"] as const) {
    host.push("sync:event", { type });
    await pass(999);
  }
  expect(count).toHaveBeenCalledTimes(1);
  await pass(2);
  expect(count).toHaveBeenCalledTimes(2);
  await pass(POLL_MS);
  expect(count).toHaveBeenCalledTimes(3);

  host.push("sync:event", { type: "alerts" });
  stop();
  await pass(POLL_MS);
  expect(count).toHaveBeenCalledTimes(3);
  expect(list).not.toHaveBeenCalled();
});

// Two opened panels read the list twice. After one closes, a refresh still makes the third read;
// after the second closes, a refresh reads only the count.
test("keeps reading the view for one panel after another has closed", async () => {
  const { loadView, closeView, refresh, list } = await started();
  loadView();
  loadView();
  closeView();
  refresh();
  await pass();
  expect(list).toHaveBeenCalledTimes(3);
  closeView();
  refresh();
  await pass();
  expect(list).toHaveBeenCalledTimes(3);
});

// `toEqual` ignores keys that are undefined, so the bare offline state also proves that count and
// view were cleared. The single log entry shows that being offline is not logged.
test("keeps what it has when a read is refused, and drops it when offline", async () => {
  const { loadView, refresh, snapshot, count, host } = await started();
  loadView();
  await pass();
  count.mockImplementation(failWith("DEVICE_REVOKED"));
  refresh();
  await pass();
  expect(snapshot()).toEqual({ state: "refused", count: COUNT, view: VIEW });
  count.mockImplementation(failWith("NETWORK_UNAVAILABLE"));
  refresh();
  await pass();
  expect(snapshot()).toEqual({ state: "offline" });
  expect(host.logged.map(({ message }) => message)).toEqual(["the bell could not read the count"]);
});

// Only a review is read back after a conflict, so the same code ends as "failed" for an archive. A
// refused action leaves the state at "ready"; a lost network changes it.
test.each<[ErrorCode, "review" | "archive", string, string]>([
  ["STATE_CONFLICT", "review", "conflict", "ready"],
  ["STATE_CONFLICT", "archive", "failed", "ready"],
  ["NETWORK_UNAVAILABLE", "review", "offline", "offline"],
])("the error %s in response to %s ends as %s", async (code, refused, outcome, state) => {
  const alert = anAlert({ reviewedByName: "Sara" });
  const { act, snapshot } = await started({
    "alerts:act": ({ action }) => (action === "read" ? alert : failWith(code)()),
  });
  expect(await act("a", refused)).toEqual({ outcome, ...(outcome === "conflict" && { alert }) });
  expect(snapshot().state).toBe(state);
});
