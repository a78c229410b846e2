import { useState } from "react";
import { invoke, tryInvoke } from "#bridge/page/client.ts";
import type { SyncStatus } from "#bridge/sync.ts";
import type { ErrorCode } from "#shared/errors.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { requestFullResync, requestStartReplication, useReplication } from "#ui/boot/replication.ts";
import { dismissRefused } from "#ui/db/outbox/outbox.ts";
import { resyncAll } from "#ui/db/replication/replication.ts";
import type { ReplicationStatus } from "#ui/db/replication/status.ts";
import { pairingRefusal } from "#ui/features/pairing/usePairAgainReason.ts";
import { errorText, renderError, renderErrorCode } from "#ui/strings/errors.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";

export interface SyncNotice {
  readonly tone: "info" | "success" | "warning" | "destructive";
  readonly text: string;
  /** Reads left to right. */
  readonly figure?: string | undefined;
  /** What a person can do about it. */
  readonly advice?: string | undefined;
  /** The notice is removed when the connection enters this state, which contradicts it. */
  readonly until?: SyncStatus["state"];
}

type SyncAction = "probe" | "start" | "resync";

export interface SyncActions {
  /** The result of the last action. */
  readonly notice: SyncNotice | undefined;
  readonly isRunning: (act: SyncAction) => boolean;
  readonly probe: () => void;
  readonly syncNow: () => void;
  readonly fullResync: () => void;
  readonly start: () => void;
  readonly openLogs: () => void;
  readonly dismiss: (rowId: string) => void;
}

export function useSyncActions(): SyncActions {
  const t = useStrings();
  const { database } = useBoot();
  const status = useReplication();
  const [running, setRunning] = useState<readonly SyncAction[]>([]);
  const [notice, setNotice] = useState<SyncNotice>();
  /** A full sync has restarted replication, which is now pulling everything. */
  const [isReading, setReading] = useState(false);

  const { state } = status.connection;
  const [previousState, setPreviousState] = useState(state);
  if (state !== previousState) {
    setPreviousState(state);
    if (notice?.until === state) setNotice(undefined);
  }

  const begin = () => {
    setNotice(undefined);
    setReading(false);
  };
  const run = async (act: SyncAction, work: () => Promise<SyncNotice | undefined>) => {
    begin();
    setRunning((acts) => [...acts, act]);
    setNotice(await work());
    setRunning((acts) => acts.filter((other) => other !== act));
  };

  const progress = isReading ? readingNotice(status, t) : undefined;
  return {
    notice: notice ?? progress,
    isRunning: (act) => running.includes(act) || (act === "resync" && progress?.tone === "info"),
    probe: () => void run("probe", () => probe(t)),
    syncNow() {
      begin();
      resyncAll();
      setNotice({ tone: "info", text: t.syncNowDone });
    },
    fullResync: () =>
      void run("resync", async () => {
        const outcome = await requestFullResync();
        if (outcome === "failed") return { tone: "destructive", text: t.syncFullResyncFailed };
        if (outcome === "unavailable") return { tone: "warning", text: t.syncFullResyncUnavailable };
        setReading(true);
        return undefined;
      }),
    start: () => void run("start", () => start(t)),
    openLogs() {
      begin();
      invoke("app:open-logs").catch(() => setNotice({ tone: "destructive", text: t.syncOpenLogFailed }));
    },
    dismiss: (rowId) => void dismissRefused(database, rowId),
  };
}

async function probe(t: Strings): Promise<SyncNotice> {
  const answer = await tryInvoke("sync:probe");
  if (!answer.ok) return { tone: "destructive", text: errorText(renderError(answer.error, t)) };
  const { value } = answer;
  if (value.reachable) {
    return {
      tone: "success",
      text: t.syncProbeReachable,
      figure: `${formatNumber(value.roundTripMs)} ms`,
      until: "offline",
    };
  }
  const { failureCode } = value;
  if (pairingRefusal(failureCode)) return { tone: "destructive", text: t.syncProbeRefused, figure: failureCode };
  const advice = adviceFor(failureCode, t);
  return { tone: "warning", text: t.syncProbeUnreachable, figure: failureCode, advice, until: "online" };
}

async function start(t: Strings): Promise<SyncNotice> {
  const answer = await requestStartReplication();
  if (answer.outcome === "started") return { tone: "success", text: t.syncStartDone };
  if (answer.outcome === "unavailable") return { tone: "warning", text: t.syncFullResyncUnavailable };
  const { code } = answer;
  return {
    tone: "destructive",
    text: t.syncStoppedAfterFailure,
    figure: code,
    advice: adviceFor(code, t),
    until: "online",
  };
}

/** A full sync is finished when everything was read, not when the reading began. */
function readingNotice({ connection, ready, total }: ReplicationStatus, t: Strings): SyncNotice {
  if (total > 0 && ready.size >= total) return { tone: "success", text: t.syncFullResyncDone };
  if (connection.state === "offline") return { tone: "warning", text: t.syncPreparingOffline };
  return {
    tone: "info",
    text: `${t.syncFullResyncRunning} ${fill(t.countOf, { n: formatNumber(ready.size), total: formatNumber(total) })}`,
  };
}

/** `undefined` for a code without a sentence of its own; the code itself is shown. */
function adviceFor(failureCode: ErrorCode, t: Strings): string | undefined {
  const refusal = pairingRefusal(failureCode);
  if (refusal) return t[refusal];
  const { message, code } = renderErrorCode(failureCode, t);
  return code === undefined ? message : undefined;
}
