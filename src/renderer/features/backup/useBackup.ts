import { useCallback, useEffect, useState } from "react";
import type { BackupProgress, BackupState, BackupVerification } from "#bridge/backup.ts";
import { invoke, subscribe } from "#bridge/page/client.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { pendingBackup, writeBackupOnce } from "#ui/db/backup/pending-backup.ts";
import { restoreReplacedData, restoreSnapshot } from "#ui/db/backup/restore-file.ts";
import { reviewReplaced } from "#ui/db/backup/restore.ts";
import { deleteReplacedStorage, type ReplacedStorage, replacedStorages } from "#ui/db/open/live-storage.ts";
import { backupFailureText } from "#ui/features/backup/failure-text.ts";
import { useTask } from "#ui/hooks/useTask.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface Backup {
  /** `undefined` until the host's first answer. */
  readonly state: BackupState | undefined;
  /** Data that a restore from a file replaced. */
  readonly replaced: readonly ReplacedStorage[];
  readonly failure: string | undefined;
  /** The host's latest progress report for any backup or restore, whoever started it. */
  readonly progress: BackupProgress | undefined;
  readonly busy: boolean;
  readonly refresh: () => Promise<void>;
  readonly clearProgress: () => void;
  readonly backUpNow: () => Promise<void>;
  readonly chooseFolder: () => Promise<void>;
  readonly setPassphrase: (passphrase: string) => Promise<void>;
  readonly setSchedule: (enabled: boolean, times: readonly string[]) => Promise<void>;
  readonly setRetention: (keepCount: number, deleteAfterDays: number) => Promise<void>;
  /** Returns how many files were deleted. */
  readonly runRetention: () => Promise<number>;
  /** Returns `undefined` when it could not be verified; `failure` then says why. */
  readonly validate: (id: string) => Promise<BackupVerification | undefined>;
  readonly remove: (id: string) => Promise<void>;
  readonly removeSnapshot: (id: string) => Promise<void>;
  /** `replacesDamage`: the present data only took the place of what could not be opened. */
  readonly restoreSnapshot: (id: string, replacesDamage?: boolean) => Promise<void>;
  readonly bringBack: (replaced: ReplacedStorage) => Promise<void>;
  readonly removeReplaced: (replaced: ReplacedStorage) => Promise<void>;
}

/**
 * The host's backup state and what can be done about it. No action rejects, and one runs at a time. `onAct` is called when
 * an action starts.
 */
export function useBackup(onAct?: () => void): Backup {
  const [state, setState] = useState<BackupState>();
  const [replaced, setReplaced] = useState<readonly ReplacedStorage[]>([]);
  const [failure, setFailure] = useState<string>();
  const [progress, setProgress] = useState<BackupProgress>();
  const t = useStrings();
  const { database, terminal } = useBoot();
  const task = useTask((error) => backupFailureText(error, t));

  const refresh = useCallback(
    () => invoke("backup:get-state").then(setState, (error: unknown) => setFailure(backupFailureText(error, t))),
    [t],
  );

  const refreshReplaced = useCallback(
    () =>
      replacedStorages()
        .then(setReplaced)
        .then(() => reviewReplaced(database, terminal))
        .then(setReplaced),
    [database, terminal],
  );
  useEffect(() => void refreshReplaced().catch(() => {}), [refreshReplaced]);
  useEffect(() => subscribe("backup:progress", setProgress), []);
  useEffect(() => {
    async function refreshAfterPendingBackup(): Promise<void> {
      const pending = pendingBackup();
      await pending?.catch(() => {});
      if (pending) setProgress(undefined);
      await refresh();
    }
    void refresh();
    if (pendingBackup()) void refreshAfterPendingBackup();
    // Deferred, so that the shell has started the backup whichever listener got the push first.
    return subscribe("backup:due", () => setTimeout(() => void refreshAfterPendingBackup()));
  }, [refresh]);

  /** Returns `undefined` when the action failed or another was running. */
  async function act<T>(request: () => Promise<T>): Promise<T | undefined> {
    let answer: T | undefined;
    await task.run(async () => {
      setFailure(undefined);
      onAct?.();
      try {
        answer = await request();
      } catch (error) {
        setFailure(backupFailureText(error, t));
      }
      setProgress(undefined);
    });
    return answer;
  }
  const change = (request: () => Promise<BackupState>) => act(async () => setState(await request()));

  async function applyRetention(): Promise<number> {
    const answer = await invoke("backup:run-retention");
    setState(answer.state);
    return answer.deleted;
  }

  return {
    state,
    replaced,
    failure,
    progress,
    busy: task.isBusy,
    refresh,
    clearProgress: () => setProgress(undefined),
    backUpNow: () => change(() => writeBackupOnce()),
    chooseFolder: () => change(() => invoke("backup:choose-folder")),
    setPassphrase: (passphrase) => change(() => invoke("backup:set-passphrase", { passphrase })),
    setSchedule: (enabled, times) => change(() => invoke("backup:set-schedule", { enabled, times: [...times] })),
    setRetention: (keepCount, deleteAfterDays) =>
      change(() => invoke("backup:set-retention", { keepCount, deleteAfterDays })),
    runRetention: async () => (await act(applyRetention)) ?? 0,
    validate: (id) => act(() => invoke("backup:validate", { id })),
    remove: (id) => change(() => invoke("backup:delete", { id })),
    removeSnapshot: (id) => change(() => invoke("backup:delete-snapshot", { id })),
    restoreSnapshot: (id, replacesDamage) => act(() => restoreSnapshot(database, id, terminal, replacesDamage)),
    bringBack: ({ name }) => act(() => restoreReplacedData(database, name, terminal)),
    removeReplaced: ({ name }) => act(() => deleteReplacedStorage(name).then(refreshReplaced)),
  };
}
