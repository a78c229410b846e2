import { extname, join, normalize, resolve } from "node:path";
import { logger } from "#main/log/logger.ts";
import { accessLibrary } from "#main/scheme/library-access.ts";
import { isContainedIn, isReadableFile } from "#main/scheme/paths.ts";
import type { Shell } from "#main/shell/shell.ts";
import { foldDigitsToAscii } from "#shared/utils/text-folding.ts";

/** The pages' URL scheme. Their storage is keyed by its origin, so renaming it would orphan every local database. */
const SCHEME = "app";
const HOST = "-";
const LIBRARY_HOST = "library";
export const RENDERER_ORIGIN = `${SCHEME}://${HOST}`;
export const LIBRARY_ORIGIN = `${SCHEME}://${LIBRARY_HOST}`;
export const RENDERER_ENTRY = `${RENDERER_ORIGIN}/`;
/** A page that says the till is busy, and does not open the local database. */
export const WAITING_ENTRY = `${RENDERER_ORIGIN}/waiting.html`;
export const PRINT_ENTRY = `${RENDERER_ORIGIN}/print.html`;

/** Tried in this order: the first that exists is shown. */
export const IMAGE_EXTENSIONS = [".jpg", ".jpeg", ".png", ".webp"];
export const LIBRARY_NAME_PATTERN = /^[a-z0-9-]+$/;
export const IMAGE_CODE_PATTERN = /^[^/\\.]+$/;

type LibraryFolderLookup = (library: string) => string | undefined;
let libraryFolder: LibraryFolderLookup = () => undefined;

/** Until the library folders are loaded, every library counts as not configured. */
export function setLibraryFolderLookup(lookup: LibraryFolderLookup): void {
  libraryFolder = lookup;
}

export function registerAppScheme(shell: Shell): void {
  shell.scheme.register(SCHEME, {
    standard: true,
    secure: true,
    supportFetchAPI: true,
    stream: true,
    corsEnabled: false,
  });
}

export function registerAppProtocolHandler(shell: Shell, rendererRoot: string): void {
  const root = resolve(rendererRoot);
  shell.scheme.handle(SCHEME, ({ url }) => answer(shell, root, url));
  logger.info("protocol", "serving app://- from disk", { root });
}

async function answer(shell: Shell, root: string, url: string): Promise<Response> {
  const address = parse(url);
  if (!address || address.path.includes("\0")) return refusal(400, "Bad Request");
  if (address.host === LIBRARY_HOST) return serveLibraryImage(shell, address.path);

  const pathname = address.path === "/" ? "/index.html" : address.path;
  const file = resolve(join(root, normalize(`.${pathname}`)));
  if (escapesRoot(pathname) || !isContainedIn(root, file)) {
    logger.warn("protocol", "refused a request outside the renderer root", { url });
    return refusal(403, "Forbidden");
  }
  if (await isReadableFile(file)) return shell.scheme.fileResponse(file);
  // Routes such as "/orders/42" have no extension, and all load the application.
  if (extname(pathname) === "") return shell.scheme.fileResponse(join(root, "index.html"));
  logger.warn("protocol", "asset not found", { pathname });
  return refusal(404, "Not Found");
}

/**
 * Checks the decoded path before it is normalised. Normalising clamps it at the root, which would turn a path traversal
 * attempt into a plain "not found".
 */
function escapesRoot(pathname: string): boolean {
  let depth = 0;
  for (const part of pathname.split(/[/\\]/)) {
    if (part === "..") depth -= 1;
    else if (part !== "" && part !== ".") depth += 1;
    if (depth < 0) return true;
  }
  return false;
}

async function serveLibraryImage(shell: Shell, path: string): Promise<Response> {
  const pieces = path.split("/").filter((piece) => piece !== "");
  const [library, code] = pieces;
  if (pieces.length !== 2 || library === undefined || code === undefined) return refusal(404, "Not Found");
  if (!LIBRARY_NAME_PATTERN.test(library) || !IMAGE_CODE_PATTERN.test(code)) {
    logger.warn("protocol", "refused a malformed library request", { library, code });
    return refusal(400, "Bad Request");
  }
  const configured = libraryFolder(library);
  if (!configured) return refusal(409, "No folder is configured for this image library.");
  return accessLibrary(() => findLibraryImage(shell, library, resolve(configured), code));
}

async function findLibraryImage(shell: Shell, library: string, folder: string, code: string): Promise<Response> {
  // The order form may write the code in Persian digits. The drawn strips are found by it too.
  const spellings = new Set([code, foldDigitsToAscii(code)]);
  const names = [...spellings].flatMap((name) => IMAGE_EXTENSIONS.map((extension) => name + extension));
  for (const name of names) {
    const file = resolve(join(folder, normalize(name)));
    if (!isContainedIn(folder, file)) {
      logger.warn("protocol", "refused a library request outside its folder", { library, code });
      return refusal(403, "Forbidden");
    }
    // oxlint-disable-next-line no-await-in-loop -- the first that exists wins
    if (await isReadableFile(file)) return shell.scheme.fileResponse(file);
  }
  return refusal(404, "Not Found");
}

function parse(url: string): { host: string; path: string } | null {
  try {
    const { host, pathname } = new URL(url);
    return { host, path: decodeURIComponent(pathname) };
  } catch {
    return null;
  }
}

const refusal = (status: number, body: string) =>
  new Response(body, { status, headers: { "content-type": "text/plain; charset=utf-8" } });
