import type { DocStore, LocalStore, Persistence } from "#ui/builder/env/persistence.ts";
import type { LibraryBackend, Tracer, UserTile } from "#ui/builder/uploads/user-tile.ts";
import { TracePool } from "#ui/images/trace-pool.ts";

/* The minimal working host for the stand-alone builder. */

const local: LocalStore = {
  get: (key) => JSON.parse(localStorage.getItem(key) ?? "null"),
  set(key, value) {
    try {
      localStorage.setItem(key, JSON.stringify(value));
      return true;
    } catch {
      return false;
    }
  },
  remove: (key) => localStorage.removeItem(key),
};

const allUnder = (prefix: string) =>
  Object.keys(localStorage).flatMap((key) => (key.startsWith(prefix) ? [local.get(key)] : []));

const docs: DocStore = {
  put: async (collection, record, key) => local.set(`${collection}/${key ?? (record as { id: string }).id}`, record),
  get: async (collection, key) => local.get(`${collection}/${key}`),
  all: async (collection) => allUnder(`${collection}/`),
  delete: async (collection, id) => localStorage.removeItem(`${collection}/${id}`),
};

const pictures = () => caches.open("builder-pictures");

const library: LibraryBackend = {
  loadAll: async () => allUnder("uploads/") as UserTile[],
  async putMany(tiles, sources = new Map()) {
    for (const tile of tiles) localStorage.setItem(`uploads/${tile.id}`, JSON.stringify(tile));
    for (const [id, source] of sources) await (await pictures()).put(id, new Response(source));
  },
  async removeMany(ids) {
    for (const id of ids) localStorage.removeItem(`uploads/${id}`);
    for (const id of ids) await (await pictures()).delete(id);
  },
  getSource: async (id) => (await (await pictures()).match(id))?.blob(),
};

export const browserPersistence: Persistence = { local, docs, library };

export const tracer: Tracer = { createPool: () => new TracePool() };
