// Builds the host (one program per platform), the small scripts that run in every page, and the pages.
import { rmSync } from "node:fs";
import { join, resolve } from "node:path";
import { installPackages, run } from "./prepare.mjs";
import { ROOT } from "./root.mjs";

const at = (...parts) => join(ROOT, ...parts);

/** The build-time constant for the edition's country. Without a country, the Iranian edition is built. */
const editionOf = (country) => (country ? { TILL_BUILD_COUNTRY: JSON.stringify(country) } : {});

export async function buildHost(country, folder = at("build")) {
  const { build } = await import("rolldown");
  const shared = { logLevel: "warn", resolve: { conditionNames: ["node", "import", "default"] } };
  const entries = [
    { input: at("src/main/shell/chromium/entry.ts"), platform: "node", file: "till-chromium.mjs", format: "es" },
    {
      input: at("src/main/shell/chromium/preload.ts"),
      platform: "browser",
      file: "preload-chromium.js",
      format: "iife",
    },
    { input: at("src/main/shell/electron/entry.ts"), platform: "node", file: "till-electron.mjs", format: "es" },
    { input: at("src/main/shell/electron/preload.ts"), platform: "node", file: "preload-electron.cjs", format: "cjs" },
    { input: at("src/main/auth/argon2-worker.ts"), platform: "node", file: "argon2-worker.cjs", format: "cjs" },
    { input: at("dev/head-office/main.ts"), platform: "node", file: "head-office.mjs", format: "es" },
  ];
  // With code splitting off, each entry becomes one file with its packages inside. Only `node:`
  // modules and `electron` remain as imports.
  await Promise.all(
    entries.map(({ input, platform, file, format }) =>
      build({
        ...shared,
        input,
        platform,
        external: /^(node:|electron$)/,
        transform: { define: editionOf(country) },
        output: { file: join(folder, file), format, codeSplitting: false, sourcemap: format === "es" },
      }),
    ),
  );
}

export async function buildPages(country, folder = at("build")) {
  // Loaded here and not at the top, so that a tool that imports only `generate` does not load the
  // bundler.
  const { build } = await import("vite");
  await build({ ...pagesConfig(country), build: { outDir: join(folder, "pages") }, logLevel: "warn" });
}

export const pagesConfig = (country) => ({ configFile: at("vite.config.ts"), define: editionOf(country) });

export const generate = () => run("node", ["tools/generate-validators.mjs"]);

const [, script, otherCountry, otherFolder] = process.argv;
// Comparing the script's path keeps an import of this module from starting a build.
if (script === import.meta.filename && otherFolder) {
  // `node tools/build.mjs PK build/PK`: another edition, beside a finished build.
  const folder = resolve(otherFolder);
  // Nothing is installed, deleted or generated here, so the packages and the generated validators
  // must already be in place.
  await Promise.all([buildHost(otherCountry, folder), buildPages(otherCountry, folder)]);
} else if (script === import.meta.filename) {
  installPackages();
  // This also deletes other editions under `build`, such as `build/PK`, so they have to be built
  // after this one.
  rmSync(at("build"), { recursive: true, force: true });
  // Must finish before the bundles start, because they take in the generated validators. The host
  // and the pages write to separate paths and can then be built together.
  generate();
  await Promise.all([buildHost(), buildPages()]);
}
