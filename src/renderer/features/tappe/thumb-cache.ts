import { log } from "#bridge/page/client.ts";
import { createQueue } from "#shared/utils/queue.ts";

const PICTURES_KEPT = 64;

export interface Thumb {
  /** `undefined` when the drawing failed, which is remembered too. */
  readonly url: string | undefined;
}

/** Resolves to `undefined` for a set that cannot be drawn. */
type Draw = () => Promise<Blob | undefined>;

/** Draws each picture once, one after another, and keeps the most recently used ones and all that are shown. */
export function createThumbCache() {
  /** Least recently used first. */
  const entries = new Map<string, Thumb & { holders: number }>();
  const inTurn = createQueue();

  function retain(key: string, until: AbortSignal): Thumb | undefined {
    const entry = entries.get(key);
    if (!entry) return undefined;
    entries.delete(key);
    entries.set(key, entry);
    entry.holders++;
    until.addEventListener("abort", () => entry.holders--, { once: true });
    return entry;
  }

  function store(key: string, picture: Blob | undefined): void {
    for (const [oldKey, { url, holders }] of entries) {
      if (entries.size < PICTURES_KEPT) break;
      if (holders > 0) continue;
      entries.delete(oldKey);
      if (url) URL.revokeObjectURL(url);
    }
    entries.set(key, { url: picture && URL.createObjectURL(picture), holders: 0 });
  }

  return {
    /** The picture's address is valid until the signal is aborted. Aborted before its turn, nothing is drawn. */
    async hold(key: string, draw: Draw, until: AbortSignal): Promise<Thumb | undefined> {
      return (
        retain(key, until) ??
        inTurn(async () => {
          if (!until.aborted && !entries.has(key)) store(key, await draw().catch(logFailure));
          return until.aborted ? undefined : retain(key, until);
        })
      );
    },
  };
}

function logFailure(failure: unknown): undefined {
  log.warn("tappe", "a thumbnail could not be drawn", { reason: String(failure).slice(0, 200) });
  return undefined;
}
