import { mkdir, mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createImageLibraries } from "#main/libraries/image-libraries.ts";
import { createTerminalRecord } from "#main/terminal/record.ts";

async function startTill(imageLibraries: Record<string, string> = {}) {
  const folder = await mkdtemp(join(tmpdir(), "till-libraries-"));
  const record = createTerminalRecord({ folder });
  await record.writeTerminalConfig({ version: 1, hardwareFingerprint: "0011AABB", source: "hardware", imageLibraries });
  let choice: string | null = null;
  let lookup: (library: string) => string | undefined = () => undefined;
  const libraries = createImageLibraries({
    record,
    dialogs: { chooseFolder: async () => choice },
    setLookup: (next) => (lookup = next),
  });
  await libraries.initialiseImageLibraries();
  return {
    ...libraries,
    record,
    folderFor: (library: string) => lookup(library),
    choose: (library: string, chosen: string | null) => {
      choice = chosen;
      return libraries.chooseImageLibraryFolder(library, null);
    },
    async pictures(name: string, ...files: string[]) {
      const pictures = join(folder, name);
      await mkdir(pictures);
      await Promise.all(files.map((file) => writeFile(join(pictures, file), "")));
      return pictures;
    },
  };
}

test("a chosen folder is remembered, shown and cleared without touching the others", async () => {
  const till = await startTill({ cloth: "/cloth" });
  expect(await till.choose("yokes", null)).toEqual({ cloth: "/cloth" });
  // Somebody else changed the record since this process read it.
  await till.record.updateTerminalConfig({ imageLibraries: { cloth: "/cloth", tiles: "/tiles" } });
  expect(await till.choose("yokes", "/yokes")).toEqual({ cloth: "/cloth", tiles: "/tiles", yokes: "/yokes" });
  expect(till.folderFor("yokes")).toBe("/yokes");
  expect(await till.clearImageLibraryFolder("cloth")).toEqual({ tiles: "/tiles", yokes: "/yokes" });
  expect((await till.record.readTerminalConfig())?.imageLibraries).toEqual({ tiles: "/tiles", yokes: "/yokes" });
  expect(till.folderFor("constructor")).toBeUndefined();
});

test("two folders chosen at once both stay", async () => {
  const till = await startTill();
  await Promise.all([till.choose("a", "/a"), till.choose("b", "/b")]);
  expect(Object.keys((await till.record.readTerminalConfig())?.imageLibraries ?? {}).sort()).toEqual(["a", "b"]);
});

test("codes are image file names, and are read again when a folder is chosen", async () => {
  const till = await startTill();
  const first = await till.pictures(
    "1",
    "b.jpg",
    "Kurta.PNG",
    "kurta.jpg",
    "a.png",
    "a.webp",
    "a.b.png",
    ".png",
    "x.txt",
  );
  expect(await till.listImageLibraryCodes("yokes")).toEqual([]);
  await till.choose("yokes", first);
  expect(await till.listImageLibraryCodes("yokes")).toEqual(["Kurta", "a", "b", "kurta"]);
  await till.choose("yokes", await till.pictures("2", "new.jpeg"));
  expect(await till.listImageLibraryCodes("yokes")).toEqual(["new"]);
});

test("a missing folder counts as empty until it is back", async () => {
  const till = await startTill();
  const away = join(tmpdir(), `till-away-${process.pid}`);
  await till.choose("yokes", away);
  expect(await till.listImageLibraryCodes("yokes")).toEqual([]);
  const back = await till.pictures("back", "a.jpg");
  await till.choose("yokes", back);
  expect(await till.listImageLibraryCodes("yokes")).toEqual(["a"]);
  await expect(till.listImageLibraryCodes("../back")).rejects.toThrow("Not a valid image library name: ../back");
});

test("after a failed read at start-up, a folder chosen later is served", async () => {
  const { record } = await startTill();
  let lookup: ((library: string) => string | undefined) | undefined;
  const libraries = createImageLibraries({
    record: { ...record, readTerminalConfig: () => Promise.reject(new Error("locked")) },
    dialogs: { chooseFolder: async () => "/yokes" },
    setLookup: (next) => (lookup = next),
  });
  await expect(libraries.initialiseImageLibraries()).rejects.toThrow("locked");
  await libraries.chooseImageLibraryFolder("yokes", null);
  expect(lookup?.("yokes")).toBe("/yokes");
});
