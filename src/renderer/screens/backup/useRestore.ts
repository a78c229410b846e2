import { useEffect, useRef, useState } from "react";
import { toast } from "sonner";
import type { BackupInspection } from "#bridge/backup.ts";
import { invoke } from "#bridge/page/client.ts";
import { restorableDigests } from "#shared/backup/document-digests.ts";
import { foldDigitsToAscii } from "#shared/utils/text-folding.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { restoreFile } from "#ui/db/backup/restore-file.ts";
import { backupFailureText } from "#ui/features/backup/failure-text.ts";
import { useTask } from "#ui/hooks/useTask.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface Restore {
  readonly hasFile: boolean;
  readonly passphrase: string;
  readonly inspection: BackupInspection | undefined;
  /** This terminal's, whichever one wrote the backup. */
  readonly deviceCode: string;
  readonly typedCode: string;
  readonly mayProceed: boolean;
  readonly isWorking: boolean;
  /** How many documents are stored; `undefined` unless the restore is running. */
  readonly restored: number | undefined;
  readonly failure: string | undefined;
  readonly setPassphrase: (text: string) => void;
  readonly setTypedCode: (text: string) => void;
  readonly chooseFile: () => void;
  readonly inspect: () => void;
  readonly start: () => void;
}

/** The steps of a restore from a file. `onFailed` is called when an attempt ends without reloading the window. */
export function useRestore(onFailed: () => void): Restore {
  const t = useStrings();
  const { database, terminal } = useBoot();
  const task = useTask((error) => backupFailureText(error, t));
  const [id, setId] = useState<string>();
  const [passphrase, setPassphrase] = useState("");
  const [inspection, setInspection] = useState<BackupInspection>();
  const [typedCode, setTypedCode] = useState("");
  const [restored, setRestored] = useState<number>();
  const running = useRef<AbortController>(undefined);
  // The mouse's back button or an ended session removes the dialog. Orders taken after that must not be replaced.
  useEffect(() => () => running.current?.abort(), []);

  async function chooseFile(): Promise<void> {
    const chosen = await invoke("backup:choose-file");
    if (!chosen) throw new Error(t.restoreCancelled);
    setId(chosen.id);
  }

  async function inspect(): Promise<void> {
    if (id === undefined) return;
    setInspection(await invoke("backup:inspect", { id, passphrase, schemaHashes: await restorableDigests() }));
  }

  async function start(): Promise<void> {
    if (id === undefined) return;
    setRestored(0);
    running.current = new AbortController();
    const { signal } = running.current;
    try {
      await restoreFile(database, { id, passphrase }, { terminal, onProgress: setRestored, signal });
    } catch (error) {
      if (signal.aborted) toast.warning(t.restoreStopped);
      setRestored(undefined);
      onFailed();
      throw error;
    }
  }

  return {
    hasFile: id !== undefined,
    passphrase,
    inspection,
    deviceCode: terminal.deviceCode,
    typedCode,
    mayProceed: inspection?.verdict === "ok" && foldDigitsToAscii(typedCode).trim() === terminal.deviceCode,
    // After a successful restore it stays true until the window has reloaded.
    isWorking: task.isBusy || restored !== undefined,
    restored,
    failure: task.error,
    setPassphrase(text) {
      setPassphrase(text);
      setInspection(undefined);
    },
    setTypedCode,
    chooseFile: () => void task.run(chooseFile),
    inspect: () => void task.run(inspect),
    start: () => void task.run(start),
  };
}
