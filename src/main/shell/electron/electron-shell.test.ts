import { spawnSync } from "node:child_process";
import { existsSync, mkdtempSync, readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "rolldown";
import { beforeAll, describe, expect, test } from "vitest";
import { CONTRACT } from "#main/shell/shell.contract.ts";

/** Importing Electron's package downloads its program, so only check whether the file is there. */
function findElectron(): string | null {
  const folder = join(process.cwd(), "node_modules", "electron");
  const name = join(folder, "path.txt");
  const program = existsSync(name) ? join(folder, "dist", readFileSync(name, "utf8")) : "";
  return existsSync(program) && program !== "" ? program : null;
}

const program = findElectron();

async function bundle(source: string): Promise<string> {
  const file = join(mkdtempSync(join(tmpdir(), "till-electron-")), "program.cjs");
  await build({
    input: join(import.meta.dirname, source),
    platform: "node",
    external: /^(node:|electron$)/,
    logLevel: "warn",
    output: { file, format: "cjs", codeSplitting: false },
  });
  return file;
}

describe.skipIf(program === null)(
  `the contract of a shell${program ? "" : " (Electron's program is not installed here)"}`,
  () => {
    const results = new Map<string, string | null>();

    beforeAll(async () => {
      const main = await bundle("contract-program.ts");
      const TILL_PRELOAD = await bundle("preload.ts");
      const asRoot = process.getuid?.() === 0 ? ["--no-sandbox"] : [];
      const { stdout } = spawnSync(program ?? "", [...asRoot, main], {
        encoding: "utf8",
        env: { ...process.env, TILL_PRELOAD },
        timeout: 240_000,
      });
      for (const line of stdout.split("\n").filter((line) => line.startsWith("{"))) {
        const { name, failure } = JSON.parse(line) as { name: string; failure: string | null };
        results.set(name, failure);
      }
    }, 270_000);

    test.for(CONTRACT)("$name", ({ name }) => {
      expect(results.get(name)).toBeNull();
    });
  },
);
