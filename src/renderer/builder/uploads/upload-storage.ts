/*
 * Loads the user's tiles from the host's backend into the store, then writes the later changes
 * back there. `load` has to come first: it sets the backend and installs the hook through which
 * the store reports changes, and until then `#persist` returns at once. Pictures wait in memory
 * until a put that contains their tile takes them along. The first save that fails for good drops
 * the backend, and from then on nothing more is written.
 */
import { t } from "#pattern/strings/lookup.ts";
import type { Inst } from "#ui/builder/env/inst.ts";
import { lsSet } from "#ui/builder/env/persistence.ts";
import { logWarning } from "#ui/builder/log.ts";
import { UPLOADS_KEY } from "#ui/builder/store/design.ts";
import type { LibraryBackend, UserTile } from "#ui/builder/uploads/user-tile.ts";

/** Keeps the uploads and their pictures in the host's backend, for as long as that works. */
export class UploadStorage {
  readonly #inst: Inst;
  readonly #note: (text: string) => void;
  readonly #sources = new Map<string, Blob>();
  readonly #unsavedSources = new Set<string>();
  #backend: LibraryBackend | undefined;
  /** Saves run in turn, or an undo could overtake the removal that it takes back. */
  #saving = Promise.resolve();

  constructor(inst: Inst, note: (text: string) => void) {
    this.#inst = inst;
    this.#note = note;
  }

  async load(): Promise<void> {
    const { store, init } = this.#inst;
    const backend = init.persistence?.library;
    const saved = await backend?.loadAll().catch((error: unknown) => {
      logWarning("library", error);
      this.#note(t("lib.noStorage"));
    });
    // `saved` is undefined without a backend and after a failed read. The store then keeps what it
    // had, and no hook is installed.
    if (!saved || this.#inst.disposed) return;
    this.#backend = backend;
    // Uploads from the older key-value store are migrated.
    const older = store.uploads;
    const savedIds = new Set(saved.map(({ id }) => id));
    store.uploads = [...saved, ...older];
    // An older tile whose id is already taken gets a new one. With `a` saved and `a` and `b`
    // older, only the older `a` is renamed.
    const moved = older.map((tile) => (savedIds.has(tile.id) ? { ...tile, id: store.nextUploadId() } : tile));
    store.uploads = [...saved, ...moved];
    store.uploadsHook = {
      changed: (put, removedIds) => void (this.#saving = this.#saving.then(() => this.#persist(put, removedIds))),
    };
    store.emit();
    if (moved.length === 0 || store.readOnly) return;
    await this.#persist(moved, []);
    // `#persist` does not throw but clears `#backend` when it fails, so the older copy is removed
    // only after the move has succeeded.
    if (this.#backend) this.#forgetOlder();
  }

  keepSource(id: string, source: Blob): void {
    this.#sources.set(id, source);
    this.#unsavedSources.add(id);
  }

  forgetSource(id: string): void {
    this.#sources.delete(id);
    this.#unsavedSources.delete(id);
  }

  async sourceOf(id: string): Promise<Blob | undefined> {
    return this.#sources.get(id) ?? this.#inst.init.persistence?.library?.getSource(id).catch(() => undefined);
  }

  #forgetOlder(): void {
    const { local } = this.#inst;
    if (local?.remove) local.remove(UPLOADS_KEY);
    else lsSet(local, UPLOADS_KEY, []);
  }

  async #persist(put: readonly UserTile[], removedIds: readonly string[]): Promise<void> {
    const backend = this.#backend;
    if (!backend) return;
    try {
      if (removedIds.length > 0) await backend.removeMany(removedIds);
      if (put.length > 0) await this.#put(backend, put);
    } catch (error) {
      logWarning("library", error);
      this.#backend = undefined;
      this.#note(t("lib.saveFailed"));
    }
  }

  async #put(backend: LibraryBackend, tiles: readonly UserTile[]): Promise<void> {
    const sources = new Map<string, Blob>();
    for (const { id } of tiles) {
      const source = this.#sources.get(id);
      // `delete` returns true only for a source that has not been sent yet, so a later change to
      // the same tile does not send its picture again.
      if (source && this.#unsavedSources.delete(id)) sources.set(id, source);
    }
    try {
      await backend.putMany(tiles, sources);
    } catch (error) {
      // If no pictures were sent, a second try would be the same call. Otherwise the tiles are
      // saved alone, and their pictures last only as long as `#sources`.
      if (sources.size === 0) throw error;
      await backend.putMany(tiles);
      this.#note(t("lib.noRoomForOriginals"));
    }
  }
}
