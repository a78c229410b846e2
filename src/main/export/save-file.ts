/*
 * Saves a page's bytes to a file that the user picks. The content is checked against its kind, the
 * suggested name is cleaned to become the dialog's default, and the chosen path is given the right
 * extension before the bytes are written by way of a temporary file. A cancelled dialog is an
 * ordinary result, while wrong content and failed writes are thrown.
 */
import { randomBytes } from "node:crypto";
import { stat } from "node:fs/promises";
import { basename, join, posix } from "node:path";
import type { AcceptedRequestOf, SavedFile } from "#bridge/contract.ts";
import { replaceFile } from "#main/files/replace-file.ts";
import { logger } from "#main/log/logger.ts";
import type { ShellDialogs, ShellWindow } from "#main/shell/shell.ts";
import { appError } from "#shared/errors.ts";

type Export = AcceptedRequestOf<"export:save-file">;
type ExportKind = Export["kind"];

const PNG_SIGNATURE = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);

/**
 * Each kind has a label for the dialog and a test of the file's first bytes. The key itself serves
 * as the file extension.
 */
const KINDS: Readonly<
  Record<ExportKind, { readonly filter: string; readonly hasSignature: (start: Buffer) => boolean }>
> = {
  // Decoding drops a leading byte order mark.
  svg: { filter: "SVG", hasSignature: (start) => /^\s*<(svg|\?xml)/.test(new TextDecoder().decode(start)) },
  png: { filter: "PNG", hasSignature: (start) => start.subarray(0, PNG_SIGNATURE.length).equals(PNG_SIGNATURE) },
  // A layered PDF, saved with the extension that the drawing program expects.
  ai: { filter: "Illustrator (.ai)", hasSignature: (start) => start.toString("latin1").startsWith("%PDF-") },
};

interface FileExportOptions {
  readonly dialogs: Pick<ShellDialogs, "saveFile">;
  readonly documentsFolder: () => string;
}

export type FileExport = ReturnType<typeof createFileExport>;

/** Saves a page's file where the user chooses. No path crosses the bridge in either direction. */
export function createFileExport({ dialogs, documentsFolder }: FileExportOptions) {
  // Returns null when the user cancels. If "sheet" is chosen for a PNG and "sheet.png" exists, the
  // dialog opens again with that name, so the user is asked about the file that would really be
  // replaced.
  async function chooseTarget(
    kind: ExportKind,
    defaultPath: string,
    window: ShellWindow | null,
  ): Promise<string | null> {
    const filters = [{ name: KINDS[kind].filter, extensions: [kind] }];
    const chosen = await dialogs.saveFile(window, { defaultPath, filters });
    if (!chosen) return null;
    // Ignores case, so "A.PNG" is kept as chosen.
    if (chosen.toLowerCase().endsWith(`.${kind}`)) return chosen;
    const target = `${chosen}.${kind}`;
    // The dialog's overwrite warning was for the name without the extension.
    return (await exists(target)) ? chooseTarget(kind, target, window) : target;
  }

  return {
    async saveGeneratedFile({ kind, suggestedName, bytes }: Export, window: ShellWindow | null): Promise<SavedFile> {
      // Checked before the dialog, so the user is not asked to place a file that will be refused.
      if (!matchesKind(kind, bytes)) {
        throw appError("VALIDATION_FAILED", "The file content does not match its type.", {
          field: "bytes",
          constraint: "kind",
        });
      }
      const defaultPath = join(documentsFolder(), sanitiseSuggestedName(suggestedName, kind));
      const target = await chooseTarget(kind, defaultPath, window);
      if (!target) return { saved: false };
      // The temporary file lies beside the target under a random name, and `wx` makes opening it
      // fail if that name is already taken.
      await replaceFile(target, bytes, { path: `${target}.${randomBytes(4).toString("hex")}.tmp`, flags: "wx" });
      logger.info("export", "a generated file was saved", { kind, bytes: bytes.length });
      return { saved: true, fileName: basename(target) };
    },
  };
}

/**
 * Views at most the first 64 bytes without copying them. The offset is needed because the array
 * may start inside a larger buffer.
 */
export const matchesKind = (kind: ExportKind, { buffer, byteOffset, length }: Uint8Array): boolean =>
  KINDS[kind].hasSignature(Buffer.from(buffer, byteOffset, Math.min(length, 64)));

// oxlint-disable-next-line no-control-regex -- Windows forbids them in names
const FORBIDDEN_CHARACTERS = /[\u0000-\u001f/\\:*?"<>|]/g;
/**
 * Matches whole names only: "con" is reserved, but "console" is not.
 */
const WINDOWS_RESERVED = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])$/i;
const FALLBACK_NAME = "tappe-set";

/**
 * For "svg", "  Design: A/B  .SVG " first becomes "Design- A-B .SVG", then loses its extension and
 * the space before it, and ends as "Design- A-B.svg".
 */
export function sanitiseSuggestedName(suggested: string, kind: ExportKind): string {
  let name = suggested.replace(FORBIDDEN_CHARACTERS, "-").replace(/\s+/g, " ").trim();
  const extension = posix.extname(name);
  // Only the extension of the same kind is dropped, so "a.png" saved as SVG becomes "a.png.svg".
  if (extension.toLowerCase() === `.${kind}`) name = name.slice(0, -extension.length);
  name = name
    .replace(/^[.\s-]+/, "")
    .replace(/[.\s]+$/, "")
    .slice(0, 100)
    // Half of a surrogate pair.
    .replace(/[\ud800-\udbff]$/, "");
  // A name such as "..." has nothing left by now.
  if (name === "") name = FALLBACK_NAME;
  else if (WINDOWS_RESERVED.test(name)) name = `${FALLBACK_NAME}-${name}`;
  return `${name}.${kind}`;
}

const exists = (file: string): Promise<boolean> =>
  stat(file).then(
    () => true,
    () => false,
  );
