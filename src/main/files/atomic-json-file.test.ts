/*
 * Tests the JSON file store in a real temporary folder, looking at the live file, its `.bak` copy
 * and its `.tmp` file. `put` lays out the files, `open` builds a store with some file steps
 * replaced, and `onDisk` reads back what is left. `failing` makes a step reject a set number of
 * times, which plays a lock, a bad sector or a full drive. Each test has a folder of its own.
 */
import * as fs from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { openAtomicJsonFile, type FileSteps } from "#main/files/atomic-json-file.ts";

let folder: string;
let path: string;
beforeEach(async () => {
  folder = await fs.mkdtemp(join(tmpdir(), "till-files-"));
  // The folder "kept" is not made here, so the first write of a new store has to create it.
  path = join(folder, "kept", "a.json");
});
afterEach(() => fs.rm(folder, { recursive: true, force: true }));

interface Counted {
  readonly n: number;
}
/**
 * Throws on a value of the wrong shape, which the store must treat as damage: the text "5" is
 * refused where the number 5 is accepted.
 */
function revive(value: unknown): Counted {
  const { n } = value as Partial<Counted>;
  if (typeof n !== "number") throw new Error("n is missing");
  return { n };
}
/**
 * The steps come after the spread options, so that a partial set is laid over the real functions
 * instead of replacing them all.
 */
const open = (options: { steps?: Partial<FileSteps>; keepsCopy?: boolean } = {}) =>
  openAtomicJsonFile({ path, revive, label: "test", ...options, steps: { ...fs, ...options.steps } });

/**
 * Keys are endings added to the path: an empty one is the live file and ".bak" is its copy. The
 * store itself is bypassed.
 */
const put = async (files: Readonly<Record<string, string>>) => {
  await fs.mkdir(join(folder, "kept"), { recursive: true });
  for (const [ending, text] of Object.entries(files)) await fs.writeFile(path + ending, text);
};
/** Returns the files on disk, keyed by extension. */
async function onDisk(): Promise<Record<string, string>> {
  const names = await fs.readdir(join(folder, "kept"));
  const texts = names.map(async (name) => [
    name.slice("a.json".length),
    await fs.readFile(join(folder, "kept", name), "utf8"),
  ]);
  return Object.fromEntries(await Promise.all(texts));
}
/**
 * The exact text that the store writes. Tests lay out compact text such as {"n":4}, so a
 * comparison also shows whether a file was rewritten.
 */
const textOf = (n: number) => `{\n  "n": ${n}\n}\n`;

const failure = (code: string) => Object.assign(new Error(code), { code });
/** Makes the step fail `times` times for one file, and succeed afterwards. */
function failing(name: keyof FileSteps, code: string, times: number, ending = ""): Partial<FileSteps> {
  // Counts down only for the named file, because the path is compared first. Calls for other files
  // go to the real step.
  let left = times;
  const step = fs[name] as (...args: unknown[]) => unknown;
  const failingStep = (...args: unknown[]) =>
    args[0] === path + ending && left-- > 0 ? Promise.reject(failure(code)) : step(...args);
  return { [name]: failingStep };
}

test("writes are applied in order, and the previous version is kept as the copy", async () => {
  const file = open();
  expect(await file.read()).toBeNull();
  await file.write({ n: 1 });
  expect(await onDisk()).toEqual({ "": textOf(1) });
  // Both writes are queued at once. The second finds version 2 live and keeps that as the copy,
  // not version 1.
  await Promise.all([file.write({ n: 2 }), file.write({ n: 3 })]);
  expect(await onDisk()).toEqual({ "": textOf(3), ".bak": textOf(2) });
});

test.each([
  ["deleted", undefined],
  ["blank", " \n"],
  ["cut short", '{\n  "n": '],
  ["refused", '{"n":"5"}'],
])("a live file that is %s is restored from its copy, which is not changed", async (_, text) => {
  // An undefined text leaves the live file out altogether.
  await put({ ".bak": '{"n":4}', ...(text !== undefined && { "": text }) });
  expect(await open().read()).toEqual({ n: 4 });
  expect(await onDisk()).toEqual({ "": textOf(4), ".bak": '{"n":4}' });
});

// The last row has no live file but a damaged copy. That must fail, whereas a store with neither
// file reads as null.
test.each<Record<string, string>>([{ "": "{", ".bak": "" }, { "": "{" }, { ".bak": "{" }])(
  "with nothing usable left the read fails and touches nothing: %j",
  async (files) => {
    await put(files);
    await expect(open().read()).rejects.toThrow(`test: neither ${path} nor its backup could be read.`);
    expect(await onDisk()).toEqual(files);
  },
);

// The copy holds an older number, so falling back to it too soon would give 4.
test("a locked live file is retried, not treated as damaged", async () => {
  await put({ "": '{"n":5}', ".bak": '{"n":4}' });
  expect(await open({ steps: failing("readFile", "EBUSY", 2) }).read()).toEqual({ n: 5 });
});

test("a live file on a bad sector is restored from its copy", async () => {
  await put({ "": '{"n":5}', ".bak": '{"n":4}' });
  expect(await open({ steps: failing("readFile", "EIO", 2) }).read()).toEqual({ n: 4 });
  expect(await onDisk()).toEqual({ "": textOf(4), ".bak": '{"n":4}' });
});

// EMFILE means too many open files, which says nothing about this file's content. Restoring the
// copy would lose version 5.
test("a read that fails for another reason does not bring back an older version", async () => {
  const files = { "": '{"n":5}', ".bak": '{"n":4}' };
  await put(files);
  await expect(open({ steps: failing("readFile", "EMFILE", 1) }).read()).rejects.toMatchObject({ code: "EMFILE" });
  expect(await onDisk()).toEqual(files);
});

// Version 4 is the only good one when the write starts, so the damaged text must not take its
// place as the copy.
test("a write over a damaged live file leaves the good copy alone", async () => {
  await put({ "": "{", ".bak": '{"n":4}' });
  await open().write({ n: 6 });
  expect(await onDisk()).toEqual({ "": textOf(6), ".bak": '{"n":4}' });
});

// The read starts while the write is still pending, and must not put version 4 back over version
// 6.
test("a recovery queued behind a write returns what was written", async () => {
  await put({ "": "{", ".bak": '{"n":4}' });
  const file = open();
  const written = file.write({ n: 6 });
  expect(await file.read()).toEqual({ n: 6 });
  await written;
  expect(await file.read()).toEqual({ n: 6 });
});

// The first argument of a rename is its source, so the ending ".tmp" picks the step that moves the
// new text into place.
test.each(["EPERM", "EBUSY", "EACCES"])("a rename that fails with %s is tried again", async (code) => {
  await put({ "": '{"n":1}' });
  await open({ steps: failing("rename", code, 2, ".tmp") }).write({ n: 2 });
  expect(await onDisk()).toEqual({ "": textOf(2), ".bak": '{"n":1}' });
});

// Version 2 never becomes live. The read therefore sees 1, and the third call keeps 1 as the copy.
test("a failed write rejects, keeps the live file and does not block the next write", async () => {
  const file = open({ steps: failing("rename", "ENOSPC", 1, ".tmp") });
  await put({ "": textOf(1) });
  const outcomes = await Promise.allSettled([file.write({ n: 2 }), file.read(), file.write({ n: 3 })]);
  expect(outcomes[0]).toMatchObject({ status: "rejected", reason: { code: "ENOSPC" } });
  expect(outcomes[1]).toMatchObject({ value: { n: 1 } });
  expect(await onDisk()).toEqual({ "": textOf(3), ".bak": textOf(1) });
});

test("a file without copies neither makes nor reads one", async () => {
  await put({ ".bak": '{"n":4}' });
  const file = open({ keepsCopy: false });
  expect(await file.read()).toBeNull();
  await file.write({ n: 5 });
  await file.write({ n: 6 });
  expect(await onDisk()).toEqual({ "": textOf(6), ".bak": '{"n":4}' });
  // A usable copy still lies beside the damaged file, but this store must not turn to it.
  await put({ "": "{" });
  await expect(file.read()).rejects.toThrow("test: ");
});

// A missing live file is restored from its copy, so a copy that outlived it could bring the data
// back.
test("destroy runs after queued writes, and removes the copies before the live file", async () => {
  await put({ "": textOf(1), ".bak": textOf(0), ".tmp": "{" });
  const removed: unknown[] = [];
  const locked = failing("rm", "EBUSY", 1).rm!;
  const rm: FileSteps["rm"] = async (file, options) => {
    await locked(file, options);
    // Reached only when a removal succeeds, so the locked first attempt on the live file is not
    // listed.
    removed.push(file);
  };
  const file = open({ steps: { rm } });
  await Promise.all([file.write({ n: 2 }), file.destroy()]);
  expect(removed.slice(0, 3)).toEqual([`${path}.bak`, `${path}.tmp`, path]);
  expect(await onDisk()).toEqual({});
});
