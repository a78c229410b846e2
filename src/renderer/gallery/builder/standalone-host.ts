import type { DocStore, LocalStore, Persistence } from "#ui/builder/env/persistence.ts";
import type { LibraryBackend, Tracer, TracerPool, UserTile } from "#ui/builder/uploads/user-tile.ts";

/* What a host of the stand-alone builder has to bring, in the least that really works. */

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

const ROWS = 48;
const THRESHOLD = 128;

/** Turns each run of dark pixels of a reduced picture into a rectangle. A wide picture counts as a border. */
const traceCoarsely: TracerPool["run"] = async (file, id, name, force) => {
  const picture = await createImageBitmap(file, { resizeHeight: ROWS });
  const { width, height } = picture;
  const surface = new OffscreenCanvas(width, height).getContext("2d")!;
  surface.drawImage(picture, 0, 0);
  const paths = Array.from({ length: height }, (_, y) => {
    const { data } = surface.getImageData(0, y, width, 1);
    const row = Array.from({ length: width }, (__, x) => Number(data[4 * x + 1]! < THRESHOLD && data[4 * x + 3]! > 0));
    return [...row.join("").matchAll(/1+/g)].map(({ index: left, 0: run }) => {
      const right = left + run.length;
      return `M${left} ${y} L${right} ${y} L${right} ${y + 1} L${left} ${y + 1} Z`;
    });
  }).flat();
  if (paths.length === 0) throw new Error("The picture has nothing dark in it.");
  const kind = force ?? (width > 1.5 * height ? "border" : "motif");
  const periodPx = kind === "border" ? width : 0;
  const meta = { sourceWidthPx: width, sourceHeightPx: height, periodPx, threshold: THRESHOLD, watermarkMasked: false };
  return { tile: { id, name, widthUnits: width, heightUnits: height, paths, meta }, kind, inverted: false };
};

export const coarseTracer: Tracer = {
  createPool() {
    const rejections = new Set<(error: Error) => void>();
    return {
      size: 1,
      run: (...job) =>
        new Promise((resolve, reject) => {
          rejections.add(reject);
          void traceCoarsely(...job)
            .then(resolve, reject)
            .finally(() => rejections.delete(reject));
        }),
      cancel() {
        for (const reject of rejections) reject(new Error("cancelled"));
      },
    };
  },
};
