import { fileURLToPath } from "node:url";
import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

const path = (file: string) => fileURLToPath(new URL(file, import.meta.url));

/** What every start needs, in files that are fetched and compiled side by side: a third sooner than as one. */
const START_FILES = [
  { name: "react", test: /node_modules\/(react|react-dom|react-router|scheduler|sonner|tailwind-merge)\// },
  { name: "store", test: /node_modules\/(dexie|rxjs|zod)\// },
  { name: "validators", test: /shared\/generated\// },
  { name: "words", test: /renderer\/strings\/dictionaries\// },
  // The rest of the start would otherwise fall into dozens of small files, one for each set of screens that share it.
  { name: "domain", test: /src\/(shared|bridge)\//, tags: ["$initial" as const] },
  { name: "widgets", test: /node_modules\/(@base-ui|@floating-ui|lucide-react)\//, tags: ["$initial" as const] },
  { name: "frame", test: /src\/renderer\/(?!main\.tsx).*\.tsx?$/, tags: ["$initial" as const] },
];

/**
 * The pages: the till's own (`index.html`) and the one shown during a slow start. The page that papers are printed from is
 * built apart, in the mode "print", so that it loads none of the start files.
 */
export default defineConfig(({ mode }) => ({
  root: path("./src"),
  base: "/",
  plugins: [react(), tailwindcss()],
  build: {
    outDir: path("./build/pages"),
    emptyOutDir: mode !== "print",
    target: "chrome120",
    modulePreload: { polyfill: false },
    // Everything is a file of its own: the pages' policy refuses scripts within the page.
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      input: mode === "print" ? path("./src/print.html") : [path("./src/index.html"), path("./src/waiting.html")],
      // The streaming JSON parser imports it only when it finds itself in Node.
      external: ["node:string_decoder"],
      // Libraries mark what runs on a server and what does not; here nothing does.
      onwarn: (warning, warn) => warning.code === "MODULE_LEVEL_DIRECTIVE" || warn(warning),
      output: { codeSplitting: { groups: mode === "print" ? [] : START_FILES } },
    },
  },
  worker: { format: "es" },
  server: { host: "localhost", port: 5173, strictPort: true, fs: { allow: [path(".")] } },
}));
