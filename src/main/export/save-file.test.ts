/*
 * Tests the export of generated files in a real temporary folder, with only the dialog replaced.
 * Two tables cover the cleaning of names and the check of content. The remaining tests run a whole
 * save and compare the folder's contents and the names that the dialogs offered.
 */
import { mkdtemp, readdir, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { expect, test } from "vitest";
import { createFileExport, matchesKind, sanitiseSuggestedName } from "#main/export/save-file.ts";

/**
 * Starts with a byte order mark and a line break, both of which the check must accept.
 */
const SVG = Buffer.from("\ufeff\n<svg xmlns='http://www.w3.org/2000/svg'/>");
const PNG = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10, 0]);
const PDF = Buffer.from("%PDF-1.7");

/** Each argument is the name chosen in the next dialog. Null cancels that dialog. */
async function startTill(...answers: (string | null)[]) {
  const folder = await mkdtemp(join(tmpdir(), "till-export-"));
  // Gets one entry for each dialog, so a test can also tell how many were opened.
  const offered: string[] = [];
  const fileExport = createFileExport({
    documentsFolder: () => folder,
    dialogs: {
      saveFile: async (_, { defaultPath }) => {
        offered.push(basename(defaultPath));
        // Once the answers run out this is undefined, which cancels the dialog as null does.
        const name = answers.shift();
        return name ? join(folder, name) : null;
      },
    },
  });
  type Request = Parameters<typeof fileExport.saveGeneratedFile>[0];
  return { folder, offered, save: (request: Request) => fileExport.saveGeneratedFile(request, null) };
}

// In the last row the emoji takes two UTF-16 units, so a cut at 100 would keep half of it. That
// half must go, which leaves 99 letters.
test.each([
  ["svg", "  Design: A/B  .SVG ", "Design- A-B.svg"],
  ["svg", "con", "tappe-set-con.svg"],
  ["png", "...", "tappe-set.png"],
  ["ai", "../../etc/passwd", "etc-passwd.ai"],
  ["png", "x".repeat(300), `${"x".repeat(100)}.png`],
  ["png", `${"x".repeat(99)}🧵`, `${"x".repeat(99)}.png`],
] as const)("for %s the name %o becomes %o", (kind, suggested, name) => {
  expect(sanitiseSuggestedName(suggested, kind)).toBe(name);
});

test.each([
  ["svg", SVG, true],
  ["svg", Buffer.from("<?xml version='1.0'?><svg/>"), true],
  ["svg", PNG, false],
  ["png", PNG, true],
  ["png", PDF, false],
  ["ai", PDF, true],
] as const)("a %s export accepts a file that starts with %o: %s", (kind, bytes, expected) => {
  expect(matchesKind(kind, bytes)).toBe(expected);
});

// The chosen name has no extension, so the save must add ".ai".
test("the whole file is saved where the user chooses, with its extension", async () => {
  const till = await startTill("sheet");
  const saved = await till.save({ kind: "ai", suggestedName: "Sheet", bytes: PDF });
  expect(saved).toEqual({ saved: true, fileName: "sheet.ai" });
  expect(await readdir(till.folder)).toEqual(["sheet.ai"]);
  expect(await readFile(join(till.folder, "sheet.ai"))).toEqual(PDF);
});

test("adding the extension never overwrites a file without asking", async () => {
  const till = await startTill("sheet", null);
  await writeFile(join(till.folder, "sheet.png"), "older work");
  expect(await till.save({ kind: "png", suggestedName: "a", bytes: PNG })).toEqual({ saved: false });
  // The first answer, "sheet", leads to a file that exists, so a second dialog offers "sheet.png",
  // and that one is cancelled.
  expect(till.offered).toEqual(["a.png", "sheet.png"]);
  expect(await readFile(join(till.folder, "sheet.png"), "utf8")).toBe("older work");
});

test("a failed write leaves nothing behind, and content of the wrong type opens no dialog", async () => {
  // The folder "missing" does not exist, so the write fails after the dialog has been answered.
  const till = await startTill("missing/sheet.png");
  await expect(till.save({ kind: "png", suggestedName: "a", bytes: PNG })).rejects.toThrow("ENOENT");
  expect(await readdir(till.folder)).toEqual([]);
  await expect(till.save({ kind: "svg", suggestedName: "a", bytes: PNG })).rejects.toMatchObject({
    code: "VALIDATION_FAILED",
    params: { field: "bytes", constraint: "kind" },
  });
  // The one entry is from the first save; the refused content added none.
  expect(till.offered).toHaveLength(1);
});
