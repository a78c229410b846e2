import type { ServerContact } from "#bridge/contract.ts";
import type { pushToRenderer } from "#main/ipc/push.ts";
import { logger } from "#main/log/logger.ts";
import { isProvisioned, type TerminalConfig } from "#main/terminal/config.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import { createTillTime } from "#main/terminal/till-time.ts";
import { currentInstant, currentTime } from "#shared/utils/current-time.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";

/** A pull of a whole brand gets many responses a second; the file need not be written for each. */
const SAVE_INTERVAL_MS = 60_000;

interface ServerContactOptions {
  readonly record: Pick<TerminalRecord, "readTerminalConfig" | "updateTerminalConfig">;
  readonly push: typeof pushToRenderer;
}

/** `date` is the response's header of that name, in which head office tells its own time. */
export type ServerContactNote = (date?: string | null) => void;

/** When this terminal last reached head office, and what time it is. */
export function createServerContact({ record, push }: ServerContactOptions) {
  const tillTime = createTillTime();
  let latest: string | undefined;
  let savedAt = -Infinity;
  let isDisputed = false;

  async function saveTime(): Promise<void> {
    savedAt = performance.now();
    const { clockReading, isTimeLost } = tillTime.read();
    const change = { ...(latest && { lastServerContactAt: latest }), ...(!isTimeLost && { clockReading }) };
    if (change.lastServerContactAt || change.clockReading) await record.updateTerminalConfig(change);
  }

  function saveInTurn(): void {
    if (performance.now() - savedAt >= SAVE_INTERVAL_MS) saveSoon();
  }

  function saveSoon(): void {
    saveTime().catch((error: unknown) => {
      logger.warn("device", "could not record the time", { message: messageOf(error) });
    });
  }

  const contactAt = (lastServerContactAt: string): ServerContact => ({
    contact: { exempt: false, lastServerContactAt },
    ...tillTime.read(),
  });

  function tellPage(): void {
    if (latest) push("terminal:server-contact", contactAt(latest));
  }

  function noteNow(): string {
    latest = currentInstant();
    saveInTurn();
    return latest;
  }

  /** Call it after every successful response or stream frame. */
  const noteServerContact: ServerContactNote = (date) => {
    const told = Date.parse(date ?? "");
    if (!Number.isNaN(told)) isDisputed = !tillTime.hearHeadOffice(told);
    // Old backups are deleted by the time of this contact, so it must be one on which both agree.
    if (isDisputed) return;
    noteNow();
    tellPage();
  };

  return {
    noteServerContact,

    /** A paired terminal without a recorded contact counts from now, and that time is saved. */
    serverContactOf: (config: TerminalConfig | null): ServerContact =>
      isProvisioned(config) ? contactAt(latest ?? noteNow()) : { contact: { exempt: true } },

    /** Call it at start-up, before anything is dated. */
    resumeTime: async (): Promise<void> => {
      const config = await record.readTerminalConfig();
      latest = config?.lastServerContactAt;
      const contact = latest === undefined ? undefined : Date.parse(latest);
      const saved = config?.clockReading ?? (contact && { time: contact, clock: contact });
      if (saved) tillTime.resume(saved);
      setInterval(() => {
        saveInTurn();
        tellPage();
      }, SAVE_INTERVAL_MS).unref();
    },

    /** Also call it before quitting: the next start continues from here. */
    saveTime,

    /** For when nobody but a person knows the time. */
    confirmTime(time: number): void {
      tillTime.hearPerson(time);
      saveSoon();
      tellPage();
    },
  };
}

/** The present, unless this computer's clock is ahead of the last contact with head office. */
export const certainTime = (config: TerminalConfig | null): number =>
  Math.min(currentTime(), Date.parse(config?.lastServerContactAt ?? "1970"));
