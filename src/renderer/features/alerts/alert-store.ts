/*
 * Keeps one person's alert count and view in a snapshot that is replaced on each change, and then
 * calls the subscribers. Refreshes come from the start, the poll, server events, the window
 * becoming visible and finished actions; each reads the count first, and the list only while a
 * panel is open. Reads check `isStopped` after waiting, so late answers to a stopped store are
 * ignored. A lost network clears the data, while any other refusal keeps what was read last.
 */
import type { RequestOf } from "#bridge/contract.ts";
import { log, subscribe, tryInvoke } from "#bridge/page/client.ts";
import type { AppError } from "#shared/errors.ts";
import type { TillAlert, TillAlertCount, TillAlertView } from "#ui/features/alerts/till-alert.ts";

const FRAME_DEBOUNCE_MS = 2000;

export interface AlertSnapshot {
  readonly state: "idle" | "loading" | "ready" | "offline" | "refused";
  readonly count: TillAlertCount | undefined;
  readonly view: TillAlertView | undefined;
}

type AlertActionName = RequestOf<"alerts:act">["action"];

type AlertOutcome =
  /** "conflict": somebody else reviewed it first, and `alert` says who. */
  { readonly outcome: "done" | "conflict"; readonly alert: TillAlert } | { readonly outcome: "offline" | "failed" };

export interface AlertActions {
  /** Reads the count, and the view while a panel shows it. */
  readonly refresh: () => void;
  /** A panel starts showing the view. Pair every call with one `closeView`. */
  readonly loadView: () => void;
  readonly closeView: () => void;
  readonly markSeen: () => void;
  /** Never rejects. */
  readonly act: (id: string, action: AlertActionName) => Promise<AlertOutcome>;
}

/**
 * One person's alerts. A staff switch makes a new store, so nothing read for the previous person can be shown to the
 * next. Without a `userId` it requests nothing.
 */
export function createAlertStore(userId: string | undefined) {
  let snapshot: AlertSnapshot = { state: "idle", count: undefined, view: undefined };
  const listeners = new Set<() => void>();
  // Counted, because the bell can be opened and closed over the alerts screen.
  let openPanels = 0;
  // Set by the function that `start` returns. A request cannot be taken back once sent, so its
  // answer is checked against this flag instead.
  let isStopped = false;

  function update(changes: Partial<AlertSnapshot>): void {
    // React compares snapshots by reference, so a change needs a new object, and `getSnapshot`
    // must return the same one until then.
    snapshot = { ...snapshot, ...changes };
    for (const listener of listeners) listener();
  }

  const goOffline = () => update({ state: "offline", count: undefined, view: undefined });

  // Sorts failures: a lost network is an expected state and is not logged, while any other code is
  // logged and only changes `state`, so the old count and view stay usable.
  function fail(what: string, { code }: AppError): void {
    if (code === "NETWORK_UNAVAILABLE") goOffline();
    else {
      log.warn("alerts", `the bell could not read ${what}`, { code });
      update({ state: "refused" });
    }
  }

  async function refresh(): Promise<void> {
    if (!userId) return;
    const answer = await tryInvoke("alerts:count", { userId });
    if (isStopped) return;
    if (!answer.ok) {
      fail("the count", answer.error);
      return;
    }
    // Keeps "loading" until the list arrives as well. With one open panel, "loading" stays
    // "loading", but "refused" becomes "ready" at once; with no open panel, "loading" also becomes
    // "ready", as no list will follow.
    const awaitsView = snapshot.state === "loading" && openPanels > 0;
    update({ count: answer.value as TillAlertCount, state: awaitsView ? "loading" : "ready" });
    if (openPanels > 0) await readView(userId);
  }

  // The panel count is checked again after the wait: a list that arrives when the last panel has
  // closed is dropped, though a failure is still recorded.
  async function readView(userId: string): Promise<void> {
    const answer = await tryInvoke("alerts:list", { userId });
    if (isStopped) return;
    if (!answer.ok) fail("the list", answer.error);
    else if (openPanels > 0) update({ view: answer.value as TillAlertView, state: "ready" });
  }

  // Sets `unseen` to 0 locally once the host has accepted, without another read: 2 unseen and 1
  // critical become 0 and 1. A count that was never read stays undefined.
  async function markSeen(): Promise<void> {
    if (!userId) return;
    const answer = await tryInvoke("alerts:seen", { userId });
    if (isStopped) return;
    if (!answer.ok) fail("the seen stamp", answer.error);
    else update({ count: snapshot.count && { ...snapshot.count, unseen: 0 } });
  }

  async function act(id: string, action: AlertActionName): Promise<AlertOutcome> {
    if (!userId) return { outcome: "failed" };
    const answer = await tryInvoke("alerts:act", { userId, id, action });
    if (answer.ok) return acted("done", answer.value);
    const { code } = answer.error;
    if (code === "NETWORK_UNAVAILABLE") {
      goOffline();
      return { outcome: "offline" };
    }
    // Somebody else was first. The "read" action answers with the alert as it now stands, so the
    // caller can show who reviewed it; if that fails too, the outcome is "failed".
    if (code === "STATE_CONFLICT" && action === "review") {
      const readBack = await tryInvoke("alerts:act", { userId, id, action: "read" });
      if (readBack.ok) return acted("conflict", readBack.value);
      log.warn("alerts", "a lost review could not be read back", { code: readBack.error.code });
    } else log.warn("alerts", "an alert action was refused", { action, code });
    return { outcome: "failed" };
  }

  function acted(outcome: "done" | "conflict", alert: unknown): AlertOutcome {
    // Not awaited: the caller gets its outcome before the new count and view arrive.
    if (!isStopped) void refresh();
    return { outcome, alert: alert as TillAlert };
  }

  const actions: AlertActions = {
    refresh: () => void refresh(),
    loadView() {
      // Raised before the `userId` check, so that the paired `closeView` balances it in either
      // case, and before `readView`, which drops its answer when no panel is open.
      openPanels += 1;
      if (!userId) return;
      update({ state: "loading" });
      void readView(userId);
    },
    closeView() {
      openPanels -= 1;
    },
    markSeen: () => void markSeen(),
    act,
  };

  return {
    actions,
    getSnapshot: () => snapshot,
    subscribe: (listener: () => void): (() => void) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    /** Reads the count now and keeps it fresh. Returns the function that stops this. */
    start(pollMs: number): (() => void) | undefined {
      if (!userId) return undefined;
      // React's strict mode runs the effect, its cleanup and the effect again on the same store,
      // so a new start has to undo the earlier stop.
      isStopped = false;
      // The interval first fires after a full `pollMs`, so the first read is made here.
      actions.refresh();
      const stopTriggers = onRefreshTriggers(actions.refresh, pollMs);
      return () => {
        isStopped = true;
        stopTriggers();
      };
    },
  };
}

/** Calls `refresh` on every poll, and once after a burst of server events. Returns the unsubscribe function. */
function onRefreshTriggers(refresh: () => void, pollMs: number): () => void {
  let debounce: ReturnType<typeof setTimeout> | undefined;
  function schedule(): void {
    // Each event restarts the wait, so events at 0 and 999 ms give one refresh at 2999. The poll
    // runs on regardless.
    clearTimeout(debounce);
    debounce = setTimeout(refresh, FRAME_DEBOUNCE_MS);
  }
  // Catches up when the window is shown again, through the same debounce, so quick switching gives
  // one read.
  function scheduleIfVisible(): void {
    if (document.visibilityState === "visible") schedule();
  }
  const poll = setInterval(refresh, pollMs);
  const unsubscribe = subscribe("sync:event", ({ type }) => {
    if (type === "alerts" || type === "resync") schedule();
  });
  document.addEventListener("visibilitychange", scheduleIfVisible);
  return () => {
    // A refresh that is still waiting would otherwise send its request after the stop.
    clearTimeout(debounce);
    clearInterval(poll);
    unsubscribe();
    document.removeEventListener("visibilitychange", scheduleIfVisible);
  };
}
