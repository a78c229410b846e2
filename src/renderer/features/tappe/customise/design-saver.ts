import { createQueue } from "#shared/utils/queue.ts";
import type { SetChanges } from "#ui/db/tappe/set-writes.ts";
import type { TappeWriteCode, TappeWriteResult } from "#ui/db/tappe/write-result.ts";
import { changesBetween, type DesignPayload } from "#ui/features/tappe/customise/design-payload.ts";

const DEBOUNCE_MS = 400;

export type SaveStatus =
  /** `outdated`: somebody else has changed the design, which the editor does not show. */
  | { readonly kind: "upToDate" | "saved" | "dirty" | "saving" | "outdated" }
  | { readonly kind: "error"; readonly code: TappeWriteCode };

/** The result of the last save, which runs after the editor has closed. */
interface LastSave {
  readonly refusal?: TappeWriteCode | undefined;
  /** The name that another design has, and that was left out. */
  readonly takenName?: string;
}

/** Saves what differs from the stored design shortly after the last change, one save at a time. */
export function createDesignSaver(
  stored: DesignPayload,
  /** Also gets the design that the changes were made to. */
  save: (changes: SetChanges, seen: DesignPayload) => Promise<TappeWriteResult<unknown>>,
  onStatus: (status: SaveStatus) => void,
) {
  const inTurn = createQueue();
  let saved = stored;
  /** As the design stands now; `undefined` from a save until its outcome is seen. */
  let seen: DesignPayload | undefined;
  let latest = stored;
  let typedName = "";
  let isSaving = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const wanted = (name = typedName): DesignPayload => ({ ...latest, name: name || saved.name });

  function reportIdleStatus(): void {
    if (changesBetween(saved, wanted())) onStatus({ kind: "dirty" });
    else if (seen && changesBetween(saved, seen)) onStatus({ kind: "outdated" });
    else onStatus({ kind: saved === stored ? "upToDate" : "saved" });
  }

  /** An edit made while this runs has a timer of its own. */
  async function saveOnce(sent: DesignPayload): Promise<TappeWriteCode | undefined> {
    clearTimeout(timer);
    const changes = changesBetween(saved, sent);
    if (!changes) {
      reportIdleStatus();
      return undefined;
    }
    isSaving = true;
    seen = undefined;
    onStatus({ kind: "saving" });
    const result = await save(changes, saved);
    isSaving = false;
    if (!result.ok) {
      onStatus({ kind: "error", code: result.code });
      return result.code;
    }
    saved = sent;
    reportIdleStatus();
    return undefined;
  }

  /** Saves now. Resolves to the refusal, if there is one. */
  const flush = () => inTurn(() => saveOnce(wanted()));

  /** Drops a duplicate name, so that the rest of the work is saved when the user can no longer change it. */
  async function saveLast(): Promise<LastSave> {
    const refusal = await saveOnce(wanted());
    if (refusal !== "DUPLICATE") return { refusal };
    return { takenName: typedName, refusal: await saveOnce(wanted("")) };
  }

  // Runs even for a change back to the saved state, because a running save is about to store something else.
  function saveSoon(): void {
    clearTimeout(timer);
    timer = setTimeout(() => void flush(), DEBOUNCE_MS);
    if (!isSaving) reportIdleStatus();
  }

  return {
    flush,
    saveSoon,
    saveLast: () => inTurn(saveLast),
    latest: () => wanted(),
    /** Call it with the design as it is stored, whenever that has changed. */
    see(design: DesignPayload): void {
      seen = design;
      // The status of unsaved changes stays: a refusal would otherwise lose its reason and its button.
      if (!isSaving && !changesBetween(saved, wanted())) reportIdleStatus();
    },
    /** The payload's name is not read: `rename` changes that. */
    change(payload: DesignPayload): void {
      if (!changesBetween(latest, payload)) return;
      latest = payload;
      saveSoon();
    },
    /** An empty name keeps the one that was saved last. */
    rename(name: string): void {
      if (name.trim() === typedName) return;
      typedName = name.trim();
      saveSoon();
    },
  };
}
