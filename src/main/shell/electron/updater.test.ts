import { chmod, mkdtemp, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { createElectronUpdater } from "#main/shell/electron/updater.ts";

async function installWith(script: string, mode = 0o755) {
  const folder = await mkdtemp(join(tmpdir(), "till-installer-"));
  const installer = join(folder, "Setup.exe");
  await writeFile(installer, script);
  await chmod(installer, mode);
  const quit = vi.fn<() => void>();
  const updater = createElectronUpdater({} as Parameters<typeof createElectronUpdater>[0], { quit });
  return { folder, quit, installing: updater.install(installer) };
}

test("the till quits once the installer runs, which is told to install silently and to start the till", async () => {
  const { folder, quit } = await installWith('#!/bin/sh\necho "$@" > "$(dirname "$0")/options"\n');
  await vi.waitFor(async () =>
    expect(await readFile(join(folder, "options"), "utf8")).toBe("--updated /S --force-run\n"),
  );
  expect(quit).toHaveBeenCalledOnce();
});

test("the till goes on when the system refuses to run the installer", async () => {
  const { quit, installing } = await installWith("MZ", 0o644);
  await expect(installing).rejects.toThrow("EACCES");
  expect(quit).not.toHaveBeenCalled();
});
