/*
 * Runs whole library imports against a test till and checks the totals, progress and failed codes
 * they report. The helper builds the same file text on each call, parses it and imports the tiles
 * that passed, so a second call shows how codes that are already stored are treated.
 */
import { beforeEach, expect, test } from "vitest";
import { parseLibraryText } from "#shared/business/tappe/library-file.ts";
import { importLibrary, type LibraryImport } from "#ui/db/tappe/import-library.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID, openTestTill } from "#ui/db/testing/till.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { standInForHost } from "#ui/testing/host.ts";

let database: TillDatabase;
beforeEach(async () => {
  standInForHost({});
  ({ database } = await openTestTill());
  // The import takes its brand from this user's row. Without it the first batch would be refused
  // and nothing created.
  await database.users.insert(documentFor("users", { id: "maryam", brandId: BRAND_ID }));
});

/** Forty good tiles, one that the preview refuses, and one that only the write refuses. */
function importFile(onProgress: NonNullable<LibraryImport["onProgress"]>) {
  // An entry's position becomes its id, which ends up as its code: 0 to 39 are good, 40 is dropped
  // by the parser and 41 fails in the write. So 42 entries give a total of 41.
  const paths = [...Array.from({ length: 40 }, () => "M0 0 L9 0 L9 4 Z"), "<svg>", "m0 0 l1 1 z"];
  const entries = paths.map((path, id) => ({ id, widthUnits: 10, heightUnits: 5, paths: [path] }));
  const parsed = parseLibraryText(JSON.stringify(entries));
  return importLibrary(database, "maryam", {
    tiles: parsed.ok ? parsed.tiles : [],
    library: "",
    kind: "auto",
    onProgress,
  });
}

test("the good tiles of a file are imported with progress, and skipped the second time; the others are named", async () => {
  const progress: string[] = [];
  const first = await importFile((done, total) => progress.push(`${done}/${total}`));
  expect(first).toEqual({ totals: { created: 40, updated: 0, skipped: 0, failed: 1 }, failedCodes: ["41"] });
  // One call comes before any write, then one after each batch: 40 tiles, then the last one.
  expect(progress).toEqual(["0/41", "40/41", "41/41"]);
  expect(await importFile(() => {})).toEqual({
    totals: { created: 0, updated: 0, skipped: 40, failed: 1 },
    failedCodes: ["41"],
  });
});

// Closing the dialog does not stop an import, and the file can then be chosen again.
test("the same file imported twice at once creates each tile once", async () => {
  const [first, second] = await Promise.all([importFile(() => {}), importFile(() => {})]);
  expect(first.totals).toEqual({ created: 40, updated: 0, skipped: 0, failed: 1 });
  expect(second.totals).toEqual({ created: 0, updated: 0, skipped: 40, failed: 1 });
});

test("a refused batch ends the import with the totals so far", async () => {
  const outcome = await importFile((done) => {
    // The first call has `done` at 0, and closing there would leave nothing created. At 40 the
    // first batch is stored; the second, which holds the bad tile, meets a closed database, so
    // `failed` stays 0.
    if (done > 0) database.close();
  });
  expect(outcome).toEqual({
    totals: { created: 40, updated: 0, skipped: 0, failed: 0 },
    failedCodes: [],
    stoppedBy: "FAILED",
  });
});
