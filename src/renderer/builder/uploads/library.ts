/*
 * Traces pictures into tiles, and traces again, renames, removes, exports and imports the tiles.
 * The tiles themselves live in the store, while this class holds the notices, the current intake,
 * the tracer pool and the way to the source pictures. Tracing and storage take time, so methods
 * that wait for them check afterwards whether the environment is disposed, and `flip` also looks
 * its tile up again. Listeners hear of progress through `onChange`.
 */
import { t } from "#pattern/strings/lookup.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { downloadText } from "#ui/builder/hand-over.ts";
import { countTexts, Intake } from "#ui/builder/uploads/intake.ts";
import { libraryFile, parseUploadsFile } from "#ui/builder/uploads/library-file.ts";
import type { Pictures } from "#ui/builder/uploads/pictures.ts";
import { UploadStorage } from "#ui/builder/uploads/upload-storage.ts";
import { tileOfTrace, traceKindOf, type TracerPool, type UserTile } from "#ui/builder/uploads/user-tile.ts";

/**
 * Used when the environment has no tracer. An intake still starts one worker for a size of 0, so
 * each new picture is tried and reported as failed, and the run comes to an end.
 */
const NO_POOL: TracerPool = { size: 0, run: () => Promise.reject(new Error("no tracer")), cancel() {} };

/** The user's own tiles: tracing, changing, removing and exchanging them. */
export class Library {
  /** They stay until they are dismissed. */
  notices: readonly { readonly id: number; readonly text: string }[] = [];
  /**
   * Stays set after the run has ended, so `running` has to be asked before it is used as a current
   * one.
   */
  intake: Intake | undefined;
  /** Set by the controls. Without them a removal is only reported. */
  undoToast: ((text: string, undo: () => void) => void) | undefined;
  /** Called on every change of the notices or the intake. */
  onChange = (): void => {};
  readonly #inst: Inst;
  readonly #storage: UploadStorage;
  #pool: TracerPool;
  #lastNoticeId = 0;

  constructor(inst: Inst) {
    this.#inst = inst;
    this.#storage = new UploadStorage(inst, this.note);
    this.#pool = this.#newPool();
    // Reads the field only at disposal, because `cancel` may have put another pool in its place by
    // then.
    inst.onDispose(() => this.#pool.cancel());
  }

  init(): Promise<void> {
    return this.#storage.load();
  }

  /**
   * An arrow function, since the storage and the intake receive it without its object. As a field
   * it is ready before the constructor's body passes it on.
   */
  readonly note = (text: string): void => {
    this.notices = [...this.notices, { id: ++this.#lastNoticeId, text }];
    this.onChange();
  };

  dismiss(id: number): void {
    this.notices = this.notices.filter((notice) => notice.id !== id);
    this.onChange();
  }

  add(pictures: Pictures): Promise<void> {
    // Pictures join a running intake and its single report. An ended one is replaced, and its
    // counts start again from zero.
    if (!this.intake?.running) {
      this.intake = new Intake({
        inst: this.#inst,
        pool: this.#pool,
        note: this.note,
        keepSource: (id, file) => this.#storage.keepSource(id, file),
        // Looks `onChange` up at each call, so a listener that is set during an intake is heard as
        // well.
        changed: () => this.onChange(),
      });
    }
    return this.intake.add(pictures);
  }

  cancel(): void {
    if (!this.intake?.running) return;
    // The intake ends before the pool is cancelled, so that jobs which the pool then rejects are
    // not counted as failures. The next intake gets a new pool.
    this.intake.cancel();
    this.#pool.cancel();
    this.#pool = this.#newPool();
  }

  /** Traces the picture again as the other kind. The places that showed it are emptied, since it no longer suits them. */
  async flip(id: string): Promise<void> {
    const { store, toast } = this.#inst;
    const tile = this.#upload(id);
    if (!tile) return;
    const source = await this.#storage.sourceOf(id);
    toast(source ? t("lib.retracing", { name: tile.name }) : t("lib.noOriginal"));
    if (!source) return;
    const kind = traceKindOf(tile) === "border" ? "motif" : "border";
    try {
      // `run` takes a file, so a source without a name of its own is wrapped in one.
      const file = source instanceof File ? source : new File([source], tile.srcName ?? tile.name);
      const trace = await this.#pool.run(file, id, tile.name, kind);
      // It may have been renamed or removed meanwhile.
      const current = this.#upload(id);
      if (!current || this.#inst.disposed) return;
      store.edit(({ groupAssignments, laneOverrides }) => {
        for (const places of [groupAssignments, laneOverrides]) {
          for (const [key, tileId] of Object.entries(places)) if (tileId === id) places[key] = null;
        }
      });
      // The requested kind wins over the one in the trace, and the old preview stays if the trace
      // brings none.
      const traced = tileOfTrace({ ...trace, kind, preview: trace.preview ?? current.sourcePreview });
      // The order matters: the trace overrides the old tile, and the current name overrides the
      // trace, so a rename made during the tracing survives.
      store.replaceUpload({ ...current, ...traced, name: current.name });
      toast(t(kind === "border" ? "lib.nowBorder" : "lib.nowMotif", { name: current.name }));
    } catch (error) {
      toast(t("lib.cantRetrace", { why: messageOf(error) }));
    }
  }

  rename(id: string, typed: string): void {
    const tile = this.#upload(id);
    const name = typed.trim();
    // A blank or unchanged name leaves the store alone.
    if (tile && name && name !== tile.name) this.#inst.store.replaceUpload({ ...tile, name });
  }

  async askRemove(ids: readonly string[]): Promise<void> {
    const { store, toast } = this.#inst;
    // The backend drops the pictures with the tiles, and an undo needs them.
    const sources = await Promise.all(ids.map(async (id) => [id, await this.#storage.sourceOf(id)] as const));
    // The environment may have been disposed while the sources were being read.
    const removed = this.#inst.disposed ? null : store.removeUploads(ids);
    if (!removed) return;
    for (const id of ids) this.#storage.forgetSource(id);
    const undo = () => {
      // Tiles whose source could not be found are still restored, just without a picture.
      for (const [id, source] of sources) if (source) this.#storage.keepSource(id, source);
      store.restoreUploads(removed);
    };
    const [first, ...others] = removed.tiles;
    const isOne = first && others.length === 0;
    const text = isOne ? t("lib.deleted", { name: first.name }) : t("lib.deletedMany", { n: removed.tiles.length });
    if (this.undoToast) this.undoToast(text, undo);
    else toast(text, { label: t("lib.undo"), run: undo });
  }

  async askRemoveAll(): Promise<void> {
    const inst = this.#inst;
    // The ids are taken before the question is asked, so a tile that arrives while it is open is
    // not removed.
    const ids = inst.store.uploads.map(({ id }) => id);
    if (ids.length === 0) inst.toast(t("lib.nothingToExport"));
    else if (await inst.confirm(t("lib.confirmAll", { n: ids.length }))) await this.askRemove(ids);
  }

  async exportJson(): Promise<void> {
    const inst = this.#inst;
    const { uploads } = inst.store;
    const { name, text } = libraryFile(uploads);
    if (uploads.length === 0) inst.toast(t("lib.nothingToExport"));
    else if (await downloadText(inst, "library", text, name)) inst.toast(t("lib.exported", { n: uploads.length }));
  }

  async importJson(file: File): Promise<void> {
    const { store, toast } = this.#inst;
    const text = await file.text().catch(() => "");
    // After a disposal the text is not parsed. Otherwise the uploads are read after the wait, so
    // tiles that arrived meanwhile count as known.
    const read = this.#inst.disposed ? undefined : parseUploadsFile(text, store.uploads);
    if (!read) {
      toast(t("lib.importBad"));
      return;
    }
    const { tiles, dups, failed } = read;
    // The new id comes after the spread, because unknown fields are carried along and the file's
    // own `id` may be among them.
    store.addUploads(tiles.map((tile) => ({ ...tile, id: store.nextUploadId() })));
    toast([t("lib.imported", { n: tiles.length }), ...countTexts({ dups, failed })].join(" · "));
  }

  #upload(id: string): UserTile | undefined {
    return this.#inst.store.uploads.find((tile) => tile.id === id);
  }

  #newPool(): TracerPool {
    return this.#inst.init.tracer?.createPool() ?? NO_POOL;
  }
}
