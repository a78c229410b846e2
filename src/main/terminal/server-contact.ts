import type { ServerContact } from "#bridge/contract.ts";
import type { pushToRenderer } from "#main/ipc/push.ts";
import { logger } from "#main/log/logger.ts";
import { isProvisioned, type TerminalConfig } from "#main/terminal/config.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import {
  currentInstant,
  currentTime,
  HALF_YEAR_MS,
  headOfficeTime,
  setHeadOfficeTime,
} from "#shared/utils/current-time.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";

/** A pull of a whole brand gets many responses a second; the file need not be written for each. */
const SAVE_INTERVAL_MS = 60_000;

interface ServerContactOptions {
  readonly record: TerminalRecord;
  readonly push: typeof pushToRenderer;
}

/** `date` is the response's header of that name, in which head office tells its own time. */
export type ServerContactNote = (date?: string | null) => void;

/** When this terminal last reached head office, and what time it is there. */
export function createServerContact({ record, push }: ServerContactOptions) {
  let latest: string | null = null;
  let savedAt = -Infinity;

  function save(): void {
    // The clock may have been set back since.
    if (Math.abs(currentTime() - savedAt) < SAVE_INTERVAL_MS) return;
    savedAt = currentTime();
    record
      .updateTerminalConfig({ ...(latest && { lastServerContactAt: latest }), ...timeThere() })
      .catch((error: unknown) => {
        logger.warn("device", "could not record the server contact", { message: messageOf(error) });
      });
  }

  function noteNow(): string {
    latest = currentInstant();
    save();
    return latest;
  }

  /** Call it after every successful response or stream frame. */
  const noteServerContact: ServerContactNote = (date) => {
    const told = Date.parse(date ?? "");
    if (!Number.isNaN(told)) setHeadOfficeTime(told);
    push("terminal:server-contact", contactAt(noteNow()));
  };

  /** A paired terminal without a recorded contact counts from now, and that time is saved. */
  function serverContactOf(config: TerminalConfig | null): ServerContact {
    if (!isProvisioned(config)) return { contact: { exempt: true } };
    return contactAt(latest ?? config.lastServerContactAt ?? noteNow());
  }

  /**
   * Continues from the time that was saved last, so that a computer without a working clock is right also without a
   * network. Call it at start-up, before anything is dated.
   */
  async function resumeTime(): Promise<void> {
    const config = await record.readTerminalConfig();
    const saved = Date.parse(config?.headOfficeTime ?? "");
    // Both are saved together, so a time far ahead of the contact comes from a damaged file.
    const isDamaged = saved - Date.parse(config?.lastServerContactAt ?? "") > HALF_YEAR_MS;
    if (!Number.isNaN(saved) && !isDamaged) {
      const behindMs = saved - currentTime();
      if (behindMs > 0) logger.warn("device", "this computer's clock is behind head office's", { behindMs });
      setHeadOfficeTime(saved);
    }
    setInterval(() => headOfficeTime() !== undefined && save(), SAVE_INTERVAL_MS).unref();
  }

  return { noteServerContact, serverContactOf, resumeTime };
}

/** The present, unless this computer's clock is ahead of everything that head office has told. */
export const certainTime = (config: TerminalConfig | null): number =>
  Math.min(currentTime(), Date.parse(config?.headOfficeTime ?? config?.lastServerContactAt ?? "1970"));

const contactAt = (lastServerContactAt: string): ServerContact => ({
  contact: { exempt: false, lastServerContactAt },
  ...timeThere(),
});

function timeThere(): { readonly headOfficeTime?: string } {
  const time = headOfficeTime();
  return time === undefined ? {} : { headOfficeTime: new Date(time).toISOString() };
}
