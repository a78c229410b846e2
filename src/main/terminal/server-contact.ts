import type { ServerContact } from "#bridge/contract.ts";
import type { pushToRenderer } from "#main/ipc/push.ts";
import { logger } from "#main/log/logger.ts";
import { isProvisioned, type TerminalConfig } from "#main/terminal/config.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";

/** A pull of a whole brand gets many responses a second; the file need not be written for each. */
const SAVE_INTERVAL_MS = 60_000;

interface ServerContactOptions {
  readonly record: TerminalRecord;
  readonly push: typeof pushToRenderer;
  readonly now?: () => number;
}

/** `date` is the response's header of that name, in which head office tells its own time. */
export type ServerContactNote = (date?: string | null) => void;

/** When this terminal last reached head office, by its own clock, and what time it was there. */
export function createServerContact({ record, push, now = Date.now }: ServerContactOptions) {
  let latest: string | null = null;
  let headOfficeTime: string | undefined;
  let savedAt = -Infinity;

  function moveTo(at: number): string {
    latest = new Date(at).toISOString();
    // The clock may have been set back since.
    if (Math.abs(at - savedAt) >= SAVE_INTERVAL_MS) {
      savedAt = at;
      record
        .updateTerminalConfig({ lastServerContactAt: latest, ...(headOfficeTime && { headOfficeTime }) })
        .catch((error: unknown) => {
          logger.warn("device", "could not record the server contact", { message: messageOf(error) });
        });
    }
    return latest;
  }

  /** Call it after every successful response or stream frame. */
  const noteServerContact: ServerContactNote = (date) => {
    const told = Date.parse(date ?? "");
    if (!Number.isNaN(told)) headOfficeTime = new Date(told).toISOString();
    push("terminal:server-contact", contactAt(moveTo(now())));
  };

  /** A paired terminal without a recorded contact counts from now, and that time is saved. */
  function serverContactOf(config: TerminalConfig | null): ServerContact {
    if (!isProvisioned(config)) return { contact: { exempt: true } };
    return contactAt(latest ?? config.lastServerContactAt ?? moveTo(now()));
  }

  return { noteServerContact, serverContactOf };
}

/** The present, unless this computer's clock is ahead of everything that head office has told. */
export const certainTime = (config: TerminalConfig | null): number =>
  Math.min(Date.now(), Date.parse(config?.headOfficeTime ?? config?.lastServerContactAt ?? "1970"));

const contactAt = (lastServerContactAt: string): ServerContact => ({ contact: { exempt: false, lastServerContactAt } });
