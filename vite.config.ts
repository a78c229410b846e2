import { fileURLToPath } from "node:url";
import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

const path = (file: string) => fileURLToPath(new URL(file, import.meta.url));

/**
 * The code that every start needs, split into files that are fetched and compiled in parallel: a third faster than one
 * file.
 */
const START_FILES = [
  { name: "react", test: /node_modules\/(react|react-dom|react-router|scheduler|sonner|tailwind-merge)\// },
  { name: "streams", test: /node_modules\/rxjs\// },
  { name: "validators", test: /shared\/generated\// },
  { name: "words", test: /renderer\/strings\/dictionaries\// },
  // What the start shares with later screens would otherwise be dozens of small files, each a round trip to the host.
  // What the print page needs of it has a file of its own, so that that page does not load the store.
  sharedAtStart("common", ["index.html", "print.html"]),
  sharedAtStart("start", ["index.html"]),
];

interface ModuleGraph {
  getModuleInfo(id: string): { readonly importers: readonly string[] } | null;
}

/** A file for the modules that all of `pages` import statically, and that more than one page or screen uses. */
function sharedAtStart(name: string, pages: readonly string[]) {
  function nameOf(id: string, graph: ModuleGraph): string | null {
    // A set's iterator also visits what is added meanwhile.
    const importers = new Set([id]);
    for (const one of importers) for (const next of graph.getModuleInfo(one)?.importers ?? []) importers.add(next);
    return pages.every((page) => [...importers].some((one) => one.endsWith(`/src/${page}`))) ? name : null;
  }
  return { name: nameOf, debugName: name, minShareCount: 2 };
}

/** The pages: the till's own (`index.html`), the one that papers are printed from, and the one shown during a slow start. */
export default defineConfig({
  root: path("./src"),
  base: "/",
  plugins: [react(), tailwindcss()],
  build: {
    outDir: path("./build/pages"),
    emptyOutDir: true,
    target: "chrome120",
    modulePreload: { polyfill: false },
    // Nothing is inlined, because the pages' policy forbids inline scripts.
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      input: [path("./src/index.html"), path("./src/print.html"), path("./src/waiting.html")],
      // The streaming JSON parser imports it only when it finds itself in Node.
      external: ["node:string_decoder"],
      // Libraries mark what runs on a server and what does not; here nothing does.
      onwarn: (warning, warn) => warning.code === "MODULE_LEVEL_DIRECTIVE" || warn(warning),
      output: { codeSplitting: { groups: START_FILES } },
    },
  },
  worker: { format: "es" },
  server: { host: "localhost", port: 5173, strictPort: true, fs: { allow: [path(".")] } },
});
