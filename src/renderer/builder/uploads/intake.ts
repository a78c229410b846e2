import { t } from "#pattern/strings/lookup.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { stem } from "#ui/builder/library/constants.ts";
import { logWarning } from "#ui/builder/log.ts";
import { type Pictures, sha256 } from "#ui/builder/uploads/pictures.ts";
import { tileOfTrace, type TracerPool, type UserTile } from "#ui/builder/uploads/user-tile.ts";

/** Every new tile redraws the strips panel, so they are handed over in batches. */
const FLUSH_MS = 700;
const NAMED_FAILURES = 3;

interface IntakeHost {
  readonly inst: Inst;
  readonly pool: TracerPool;
  readonly keepSource: (id: string, file: File) => void;
  readonly note: (text: string) => void;
  readonly changed: () => void;
}

/** The counts of a report that are worth naming, such as "2 skipped". */
export const countTexts = (counts: Readonly<Record<string, number>>): string[] =>
  Object.entries(counts).flatMap(([key, n]) => (n > 0 ? t(`lib.${key}`, { n }) : []));

/** One run of tracing. Pictures that arrive meanwhile join it; once it has ended, late results are dropped. */
export class Intake {
  running = true;
  total = 0;
  readonly #host: IntakeHost;
  readonly #failedNames: string[] = [];
  /** The hashes of the accepted pictures that are not among the uploads yet. */
  readonly #hashes = new Set<string>();
  #added = 0;
  #dups = 0;
  #skipped = 0;
  #draining = 0;
  #waiting: UserTile[] = [];
  #flushTimer: number | undefined;

  constructor(host: IntakeHost) {
    this.#host = host;
  }

  get done(): number {
    return this.#added + this.#dups + this.#failedNames.length;
  }

  async add({ items, skipped }: Pictures): Promise<void> {
    this.total += items.length;
    this.#skipped += skipped;
    this.#draining++;
    this.#host.changed();
    const queue = [...items];
    const work = async () => {
      for (let item = queue.shift(); item && this.#isWanted(); item = queue.shift()) await this.#one(item);
    };
    // One more than the pool traces, so that the next picture is already hashed.
    await Promise.all(Array.from({ length: this.#host.pool.size + 1 }, work));
    if (--this.#draining > 0 || !this.#isWanted()) return;
    this.#end();
    this.#report();
  }

  cancel(): void {
    this.#end();
    this.#host.note(t("lib.stopped", { n: this.#added }));
  }

  #isWanted(): boolean {
    return this.running && !this.#host.inst.disposed;
  }

  async #one({ file, group }: Pictures["items"][number]): Promise<void> {
    try {
      const hash = await sha256(file);
      const uploads: readonly UserTile[] = this.#host.inst.store.uploads;
      if (!this.#isWanted()) return;
      if (this.#hashes.has(hash) || uploads.some((tile) => tile.hash === hash)) this.#dups++;
      else await this.#trace(file, group, hash);
    } catch (error) {
      if (!this.#isWanted()) return;
      logWarning("trace", error);
      this.#failedNames.push(file.name);
    }
    this.#host.changed();
  }

  async #trace(file: File, group: string, hash: string): Promise<void> {
    const { inst, pool, keepSource } = this.#host;
    const id = inst.store.nextUploadId();
    this.#hashes.add(hash);
    const trace = await pool.run(file, id, stem(file.name)).catch((error: unknown) => {
      this.#hashes.delete(hash);
      throw error;
    });
    if (!this.#isWanted()) return;
    keepSource(id, file);
    this.#added++;
    const origin = { group: group || undefined, auto: trace.kind, hash, srcName: file.name, addedAt: currentTime() };
    this.#waiting.push({ ...tileOfTrace(trace), ...origin });
    this.#flushTimer ??= inst.setTimeout(() => this.#flush(), FLUSH_MS);
  }

  #flush(): void {
    const { inst } = this.#host;
    inst.clearTimeout(this.#flushTimer);
    this.#flushTimer = undefined;
    inst.store.addUploads(this.#waiting);
    // From here on the uploads tell: a removed picture may be added again, also while this intake runs.
    for (const { hash = "" } of this.#waiting) this.#hashes.delete(hash);
    this.#waiting = [];
  }

  #end(): void {
    this.#flush();
    this.running = false;
    this.#host.changed();
  }

  #report(): void {
    const failed = this.#failedNames;
    const added = t("lib.done", { n: this.#added });
    const problemTexts = countTexts({ skipped: this.#skipped, dups: this.#dups, failed: failed.length });
    const names = failed.slice(0, NAMED_FAILURES).join(", ") + (failed.length > NAMED_FAILURES ? "…" : "");
    if (problemTexts.length === 0 && this.#added > 0) this.#host.inst.toast(added);
    else this.#host.note([added, ...problemTexts].join(" · ") + (names && ` (${names})`));
  }
}
