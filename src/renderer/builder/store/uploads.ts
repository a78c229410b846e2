import type { EngineTile } from "#pattern/render/tile.ts";
import { lsSet } from "#ui/builder/env/persistence.ts";
import { UPLOADS_KEY } from "#ui/builder/store/design.ts";
import { LinksStoreLayer } from "#ui/builder/store/links.ts";
import { isUserTile, UPLOAD_PREFIX } from "#ui/builder/tile-kind.ts";

type TileIds = Readonly<Record<string, string | null>>;

/** Removed tiles, and the entries of the design that named them. */
interface RemovedUploads {
  readonly tiles: readonly EngineTile[];
  readonly groupAssignments: TileIds;
  readonly laneOverrides: TileIds;
}

interface UploadsHook {
  changed(put: readonly EngineTile[], removedIds: readonly string[]): void;
}

/** The user's own tiles. */
export class UploadsStoreLayer extends LinksStoreLayer {
  /** Set by the user tile library, which then keeps the uploads in its own storage. */
  uploadsHook: UploadsHook | null = null;
  #lastUploadNumber = 0;

  /** Never repeats, even while the tiles of earlier ids are still being traced. */
  nextUploadId(): string {
    const numbers = this.uploads.filter(isUserTile).map(({ id }) => Number(id.slice(UPLOAD_PREFIX.length)));
    const highest = numbers.filter(Number.isSafeInteger).reduce((a, b) => Math.max(a, b), this.#lastUploadNumber);
    this.#lastUploadNumber = highest + 1;
    return `${UPLOAD_PREFIX}${this.#lastUploadNumber}`;
  }

  /** Returns whether the tile was stored. */
  addUpload(tile: EngineTile): boolean {
    return this.addUploads([tile]);
  }

  addUploads(tiles: readonly EngineTile[]): boolean {
    if (this.readOnly || tiles.length === 0) return false;
    const stored = this.#setUploads([...this.uploads, ...tiles], tiles, []);
    this.emit();
    return stored;
  }

  replaceUpload(tile: EngineTile): void {
    const index = this.uploads.findIndex(({ id }) => id === tile.id);
    if (this.readOnly || index < 0) return;
    this.#setUploads(this.uploads.with(index, tile), [tile], []);
    this.emit();
  }

  /** Also empties the groups that showed the tiles. Returns what `restoreUploads` needs. */
  removeUploads(ids: readonly string[]): RemovedUploads | null {
    const asked = new Set(ids);
    const tiles = this.uploads.filter(({ id }) => asked.has(id));
    if (this.readOnly || tiles.length === 0) return null;
    const gone = new Set(tiles.map(({ id }) => id));
    const naming = (entries: TileIds) =>
      Object.fromEntries(Object.entries(entries).filter(([, id]) => id !== null && gone.has(id)));
    const groupAssignments = naming(this.state.groupAssignments);
    const laneOverrides = naming(this.state.laneOverrides);

    const staying = this.uploads.filter(({ id }) => !gone.has(id));
    this.#setUploads(staying, [], [...gone]);
    this.edit((state) => {
      for (const key of Object.keys(groupAssignments)) state.groupAssignments[key] = null;
      for (const key of Object.keys(laneOverrides)) state.laneOverrides[key] = null;
    });
    this.emit();
    return { tiles, groupAssignments, laneOverrides };
  }

  restoreUploads({ tiles, groupAssignments, laneOverrides }: RemovedUploads): void {
    if (this.readOnly) return;
    this.#setUploads([...this.uploads, ...tiles], tiles, []);
    this.edit((state) => {
      Object.assign(state.groupAssignments, groupAssignments);
      Object.assign(state.laneOverrides, laneOverrides);
    });
    this.emit();
  }

  /** Returns false when storage refused the list, even without the pictures that the tiles were traced from. */
  #setUploads(uploads: readonly EngineTile[], put: readonly EngineTile[], removedIds: readonly string[]): boolean {
    this.uploads = uploads;
    this.uploadsHook?.changed(put, removedIds);
    if (this.uploadsHook || !this.local) return true;
    return lsSet(this.local, UPLOADS_KEY, uploads) || lsSet(this.local, UPLOADS_KEY, uploads.map(withoutPreview));
  }
}

function withoutPreview(tile: EngineTile & { readonly sourcePreview?: unknown }): EngineTile {
  const { sourcePreview: _, ...rest } = tile;
  return rest;
}
