import { createQueue } from "#shared/utils/queue.ts";
import type { SetChanges } from "#ui/db/tappe/set-writes.ts";
import type { TappeWriteCode, TappeWriteResult } from "#ui/db/tappe/write-result.ts";
import { changesBetween, type DesignPayload } from "#ui/features/tappe/customise/design-payload.ts";

const DEBOUNCE_MS = 400;

export type SaveStatus =
  | { readonly kind: "upToDate" | "saved" | "dirty" | "saving" }
  | { readonly kind: "error"; readonly code: TappeWriteCode };

/** Saves what differs from the stored design shortly after the last change, one save at a time. */
export function createDesignSaver(
  stored: DesignPayload,
  save: (changes: SetChanges) => Promise<TappeWriteResult<unknown>>,
  onStatus: (status: SaveStatus) => void,
) {
  const inTurn = createQueue();
  let saved = stored;
  let latest = stored;
  let isSaving = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function reportRest(): void {
    if (changesBetween(saved, latest)) onStatus({ kind: "dirty" });
    else onStatus({ kind: saved === stored ? "upToDate" : "saved" });
  }

  async function saveLatest(): Promise<TappeWriteCode | undefined> {
    const sent = latest;
    const changes = changesBetween(saved, sent);
    if (changes) {
      isSaving = true;
      onStatus({ kind: "saving" });
      const result = await save(changes);
      isSaving = false;
      if (!result.ok) {
        onStatus({ kind: "error", code: result.code });
        return result.code;
      }
      saved = sent;
    }
    reportRest();
    return undefined;
  }

  /** Saves now. Resolves to the refusal, if there is one. */
  function flush(): Promise<TappeWriteCode | undefined> {
    clearTimeout(timer);
    return inTurn(saveLatest);
  }

  return {
    flush,
    latest: () => latest,
    change(payload: DesignPayload): void {
      if (!changesBetween(latest, payload)) return;
      latest = payload;
      // Also for a change back to what was saved: a save under way is about to store something else.
      clearTimeout(timer);
      timer = setTimeout(() => void flush(), DEBOUNCE_MS);
      if (!isSaving) reportRest();
    },
  };
}
