import { fileURLToPath } from "node:url";
import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

const path = (file: string) => fileURLToPath(new URL(file, import.meta.url));

/** The pages: the till's own (`index.html`) and the one that every paper is printed from (`print.html`). */
export default defineConfig({
  root: path("./src"),
  base: "/",
  plugins: [react(), tailwindcss()],
  build: {
    outDir: path("./build/pages"),
    emptyOutDir: true,
    target: "chrome120",
    modulePreload: { polyfill: false },
    // Everything is a file of its own: the pages' policy refuses scripts within the page.
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      input: [path("./src/index.html"), path("./src/print.html")],
      // Libraries mark what runs on a server and what does not; here nothing does.
      onwarn: (warning, warn) => warning.code === "MODULE_LEVEL_DIRECTIVE" || warn(warning),
    },
  },
  worker: { format: "es" },
  server: { host: "localhost", port: 5173, strictPort: true, fs: { allow: [path(".")] } },
});
