// Who may import whom. The linter reads this table through plugin.mjs; a new folder gets its row here.
import { posix } from "node:path";

const ui = (...folders) => folders.map((folder) => `src/renderer/${folder}`);

/**
 * These rooms may all import one another, as each gets the whole list in its row.
 */
const FRAME = ui("boot", "session", "hooks", "shortcuts", "routes");
const BELOW_FRAME = ["src/bridge", ...ui("db", "components", "strings", "utils")];
const BELOW_SCREENS = [
  ...FRAME,
  ...BELOW_FRAME,
  ...ui("features", "papers", "images", "builder"),
  "src/pattern",
  // A screen shows a paper with the layout that prints it.
  ...["layouts", "primitives", "styles"].map((folder) => `src/print/${folder}`),
];
/**
 * These screens may import one another. A screen folder without a row may not import another
 * screen, see `roomOf`.
 */
const SHELL_FAMILY = ui("screens/shell", "screens/sign-in", "screens/pairing");

/** Every room may import these, and itself. */
const COMMON = ["src/shared"];
const COMMON_IN_PAGES = ui("constants", "styles");

const pattern = (...folders) => folders.map((folder) => `src/pattern/${folder}`);
/**
 * Matches a package and its subpaths, such as `react-dom/client`, but not other names that merely
 * begin with `react-`.
 */
const NO_REACT = /^react(-dom|-router)?($|\/)/;
const PURE = /^(react(-dom|-router)?|rxjs)($|\/)/;

/** The first row that contains a file is its room. `refuses` matches the packages that it may not import. */
const ROOMS = [
  { folder: "src/shared", may: [], refuses: PURE },
  { folder: "src/bridge", may: [], refuses: NO_REACT },
  { folder: "src/pattern/geometry", may: [], refuses: PURE },
  { folder: "src/pattern/template", may: pattern("geometry"), refuses: PURE },
  { folder: "src/pattern/render", may: pattern("geometry", "template"), refuses: PURE },
  { folder: "src/pattern/export", may: pattern("geometry", "template", "render", "strings"), refuses: PURE },
  { folder: "src/pattern/trace", may: pattern("geometry"), refuses: PURE },
  { folder: "src/pattern", may: [], refuses: PURE },
  { folder: "src/main", may: ["src/bridge"], refuses: NO_REACT },
  { folder: "src/print", may: ["src/bridge"] },
  { folder: "src/renderer/constants", may: [] },
  { folder: "src/renderer/utils", may: [] },
  { folder: "src/renderer/strings", may: ui("utils") },
  { folder: "src/renderer/components", may: ui("strings", "utils") },
  { folder: "src/renderer/db", may: ["src/bridge", "src/pattern/design"], refuses: NO_REACT },
  {
    folder: "src/renderer/papers",
    may: ["src/bridge/print-job.ts", "src/pattern", ...ui("strings", "utils")],
    refuses: PURE,
  },
  { folder: "src/renderer/images", may: ["src/pattern"], refuses: NO_REACT },
  { folder: "src/renderer/builder/BuilderHost.tsx", may: ["src/pattern", ...ui("builder", "images")] },
  { folder: "src/renderer/builder", may: ["src/pattern", ...ui("images")], refuses: NO_REACT },
  ...ui("routes/AppRoutes.tsx", "routes/ShellRoutes.tsx", "routes/screen-loading.ts").map((folder) => ({
    folder,
    may: [...FRAME, ...BELOW_FRAME, ...ui("screens")],
  })),
  ...FRAME.map((folder) => ({ folder, may: [...FRAME, ...BELOW_FRAME] })),
  { folder: "src/renderer/features", may: BELOW_SCREENS },
  ...SHELL_FAMILY.map((folder) => ({ folder, may: [...SHELL_FAMILY, ...BELOW_SCREENS] })),
  { folder: "src/renderer/gallery", may: [...BELOW_SCREENS, "dev/shop/tile-drawings.ts"] },
  ...ui("App.tsx", "main.tsx").map((folder) => ({ folder, may: [...ui("App.tsx"), ...BELOW_SCREENS] })),
  { folder: "dev", may: ["src/bridge", "src/pattern", "src/main/auth"] },
];

const ALIASES = {
  "#shared/": "src/shared/",
  "#bridge/": "src/bridge/",
  "#main/": "src/main/",
  "#pattern/": "src/pattern/",
  "#print/": "src/print/",
  "#ui/": "src/renderer/",
  "#dev/": "dev/",
};

/** Returns why `file` (relative to the project) may not import `specifier`, or `undefined` when it may. */
export function importProblem(file, specifier) {
  // Files outside `src` and `dev`, such as the tools, are free to import anything.
  if (!within(file, "src") && !within(file, "dev")) return undefined;
  if (specifier.startsWith("../")) return "Import by a # name (see `imports` in package.json), never through ../.";
  // `undefined` here means a package. The index check comes before the exemption for tests, so it
  // binds them too.
  const target = resolve(file, specifier);
  if (target && /\/index\.tsx?$/.test(target)) return "Import from the file that defines the thing, not an index file.";
  // A test may set up whatever it needs, from any room.
  if (isForTests(file)) return undefined;
  const room = roomOf(file);
  if (!room) return "This file is in no room. Move it, or give its folder a row in tools/lint/rooms.mjs.";
  return target ? folderProblem(room, target) : packageProblem(room, file, specifier);
}

function folderProblem({ folder, may }, target) {
  if (isForTests(target)) return "Only tests may import testing helpers.";
  const allowed = [...COMMON, ...(within(folder, "src/renderer") ? COMMON_IN_PAGES : []), ...may];
  // A file in `src/renderer/utils` that imports `#ui/strings/x.ts` fails here: its row allows
  // nothing extra, which leaves its own folder, `src/shared` and the common page folders.
  if ([folder, ...allowed].some((one) => within(target, one))) return undefined;
  // Some rows list their own folder among the allowed ones, which the message already covers with
  // "itself".
  const others = allowed.filter((one) => one !== folder).join(", ");
  return `${folder} may import only itself${others && ` and ${others}`}. Move the shared code down, or pass it in.`;
}

function packageProblem({ folder, refuses }, file, name) {
  // Judged by the file's path and not by its room, because all of `src/main` is one room.
  if (/^electron($|[/-])/.test(name) && !within(file, "src/main/shell/electron")) {
    return "Only src/main/shell/electron names a platform. Ask for what you need in src/main/shell/shell.ts.";
  }
  if (name.startsWith("node:") && !within(file, "src/main") && !within(file, "dev")) {
    return "Only the host may use Node. Ask it through the bridge, or let the caller pass the value in.";
  }
  return refuses?.test(name) ? `${folder} may not import ${name}.` : undefined;
}

/**
 * A screen folder without a row becomes a room of its own: `src/renderer/screens/sale/List.tsx`
 * belongs to `src/renderer/screens/sale`. A file directly in `screens` gets no room, because the
 * pattern needs a folder after it.
 */
function roomOf(file) {
  const room = ROOMS.find(({ folder }) => within(file, folder));
  const family = /^src\/renderer\/screens\/[^/]+(?=\/)/.exec(file)?.[0];
  return room ?? (family ? { folder: family, may: BELOW_SCREENS } : undefined);
}

/** Returns the project file that a specifier names, or `undefined` for a package. */
export function resolve(file, specifier) {
  // Drops a query such as `?raw`, which is not part of the file's path.
  const path = specifier.replace(/\?.*$/, "");
  if (path.startsWith(".")) return posix.join(posix.dirname(file), path);
  const alias = Object.keys(ALIASES).find((prefix) => path.startsWith(prefix));
  // `#shared/utils/x.ts` becomes `src/shared/utils/x.ts`. Normalising makes `#shared/../main/x.ts`
  // count as `src/main/x.ts`, so a detour cannot hide the real room. A specifier with no known
  // prefix gives `undefined`.
  return alias && posix.normalize(ALIASES[alias] + path.slice(alias.length));
}

/**
 * The added slash keeps `src/printer/x.ts` out of `src/print`.
 */
const within = (path, folder) => path === folder || path.startsWith(`${folder}/`);
/**
 * Covers `testing` folders, files named `testing.ts`, `.test.ts` and `.contract.ts` files, and
 * `contract-program.ts`. These may import from any room, and other files may not import them.
 */
const isForTests = (path) => /(^|\/)testing(\/|\.tsx?$)|\.(test|contract)\.tsx?$|\/contract-program\.ts$/.test(path);
