import { useEffect, useRef, useState } from "react";
import type { UpdateStatus } from "#bridge/contract.ts";
import { subscribe, tryInvoke } from "#bridge/page/client.ts";
import type { AppError } from "#shared/errors.ts";
import { currentInstant } from "#shared/utils/current-time.ts";

interface Update {
  readonly status: UpdateStatus;
  /** What this component asked for and is waiting on. */
  readonly busy: "check" | "install" | undefined;
  /** A request that failed. A check that ran and failed is a `status` instead. */
  readonly failure: AppError | undefined;
  readonly check: () => Promise<void>;
  readonly install: () => Promise<void>;
}

/** Follows the host's updater. Neither action rejects. */
export function useUpdate(): Update {
  const [status, setStatus] = useState<UpdateStatus>(() => ({ state: "idle", since: currentInstant() }));
  const [busy, setBusy] = useState<Update["busy"]>();
  const [failure, setFailure] = useState<AppError>();
  const isChecking = useRef(false);

  useEffect(() => {
    // Subscribes first, so that no change is missed while the request is under way.
    const unsubscribe = subscribe("update:status", setStatus);
    void tryInvoke("update:get-status").then((answer) =>
      answer.ok ? setStatus(answer.value) : setFailure(answer.error),
    );
    return unsubscribe;
  }, []);

  async function check(): Promise<void> {
    if (isChecking.current) return;
    isChecking.current = true;
    setBusy("check");
    setFailure(undefined);
    const answer = await tryInvoke("update:check");
    if (answer.ok) setStatus(answer.value);
    else setFailure(answer.error);
    isChecking.current = false;
    setBusy(undefined);
  }

  async function install(): Promise<void> {
    setBusy("install");
    setFailure(undefined);
    const answer = await tryInvoke("update:install");
    // On success it stays busy: the host is quitting to run the installer.
    if (answer.ok) return;
    setFailure(answer.error);
    setBusy(undefined);
  }

  return { status, busy, failure, check, install };
}
