/*
 * Runs the protocol handler against real files in a temporary folder, through a fake scheme that
 * captures the handler as `ask`. Each fixture file contains its own relative path, so a response
 * body shows which file was served. The library lookup and `readPicture` carry over from one test
 * to the next, so the order counts: the library test expects 409 before a lookup has been set.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { registerAppProtocolHandler, setLibraryFolderLookup } from "#main/scheme/app-scheme.ts";
import type { Shell } from "#main/shell/shell.ts";

const folder = mkdtempSync(join(tmpdir(), "till-scheme-"));
let ask: (url: string) => Promise<Response>;
let readPicture = async () => {};

beforeAll(() => {
  for (const name of ["pages/assets", "pages/..hidden", "fabrics"]) mkdirSync(join(folder, name), { recursive: true });
  for (const name of ["pages/index.html", "pages/assets/a.js", "secret.txt", "fabrics/A12.jpeg", "fabrics/A12.png"]) {
    writeFileSync(join(folder, name), name);
  }
  const scheme = {
    handle: (_: string, answer: (request: { url: string }) => Promise<Response>) => (ask = (url) => answer({ url })),
    fileResponse: async (file: string) => {
      // Only library pictures wait on `readPicture`, so a test can stall them while page files are
      // still answered.
      if (file.includes("fabrics")) await readPicture();
      return new Response(file.slice(folder.length + 1));
    },
  };
  registerAppProtocolHandler({ scheme } as unknown as Shell, join(folder, "pages"));
});
afterAll(() => rmSync(folder, { recursive: true, force: true }));

// Encoded separators survive URL parsing and become real ones on decoding. For
// "assets%2f..%2f..%2fsecret.txt" the depth runs 1, 0, -1, which gives 403. "..hidden" never goes
// below zero, but is refused for its two leading dots. "%zz" cannot be decoded, hence 400.
test.each([
  ["app://-/", 200, "pages/index.html"],
  ["app://-/orders/42?tab=1", 200, "pages/index.html"],
  ["app://-/assets/a.js", 200, "pages/assets/a.js"],
  ["app://-/missing.png", 404, "Not Found"],
  ["app://-/..%2fsecret.txt", 403, "Forbidden"],
  ["app://-/assets%2f..%2f..%2fsecret.txt", 403, "Forbidden"],
  ["app://-/..%5csecret.txt", 403, "Forbidden"],
  ["app://-/..hidden", 403, "Forbidden"],
  ["app://-/a%00b", 400, "Bad Request"],
  ["app://-/a%zz", 400, "Bad Request"],
])("%s responds with %i", async (url, status, body) => {
  const answer = await ask(url);
  expect([answer.status, await answer.text()]).toEqual([status, body]);
});

test("library images are found by library name and code, and by nothing else", async () => {
  const statusOf = async (path: string) => (await ask(`app://library/${path}`)).status;
  expect(await statusOf("fabrics/A12")).toBe(409);
  setLibraryFolderLookup((library) => (library === "fabrics" ? join(folder, "fabrics") : undefined));
  expect(await (await ask("app://library/fabrics/A12")).text()).toBe("fabrics/A12.jpeg");
  // No file has the Persian spelling, so the folded "A12" is tried next; ".jpeg" comes before
  // ".png" in the extension order.
  expect(await (await ask(`app://library/fabrics/${encodeURIComponent("A۱۲")}`)).text()).toBe("fabrics/A12.jpeg");
  expect(await statusOf("fabrics/B1")).toBe(404);
  expect(await statusOf("fabrics")).toBe(404);
  expect(await statusOf("Fabrics/A12")).toBe(400);
  expect(await statusOf("fabrics/A12.jpg")).toBe(400);
  expect(await statusOf("fabrics/..%5cA12")).toBe(400);
  // "silk" is a well-formed name, so it passes the pattern checks and fails only at the lookup.
  expect(await statusOf("silk/A12")).toBe(409);
});

test("a shared folder that does not respond blocks at most two file accesses at a time", async () => {
  setLibraryFolderLookup(() => join(folder, "fabrics"));
  let reconnect = () => {};
  const isBack = new Promise<void>((resolve) => (reconnect = resolve));
  const read = vi.fn<typeof readPicture>(() => isBack);
  readPicture = read;
  // Two of the six requests take the slots and stall in `read`; the other four queue until
  // `reconnect` lets the first ones finish.
  const pictures = Promise.all(Array.from({ length: 6 }, () => ask("app://library/fabrics/A12")));

  await vi.waitFor(() => expect(read).toHaveBeenCalledTimes(2));
  expect((await ask("app://-/assets/a.js")).status).toBe(200);
  expect(read).toHaveBeenCalledTimes(2);
  reconnect();
  expect((await pictures).map(({ status }) => status)).toEqual(Array(6).fill(200));
});
