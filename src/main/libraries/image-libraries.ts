import { readdir } from "node:fs/promises";
import type { LibraryFolders } from "#bridge/contract.ts";
import { logger } from "#main/log/logger.ts";
import {
  IMAGE_CODE_PATTERN,
  IMAGE_EXTENSIONS,
  LIBRARY_NAME_PATTERN,
  type setLibraryFolderLookup,
} from "#main/scheme/app-scheme.ts";
import { accessLibrary } from "#main/scheme/library-access.ts";
import type { ShellDialogs, ShellWindow } from "#main/shell/shell.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";

interface ImageLibrariesOptions {
  readonly record: Pick<TerminalRecord, "readTerminalConfig" | "mutateTerminalConfig">;
  readonly dialogs: Pick<ShellDialogs, "chooseFolder">;
  readonly setLookup: typeof setLibraryFolderLookup;
}

export type ImageLibraries = ReturnType<typeof createImageLibraries>;

/** The local folders that hold the images named in a brand's catalogue, one folder for each library. */
export function createImageLibraries({ record, dialogs, setLookup }: ImageLibrariesOptions) {
  let folders: LibraryFolders | null = null;
  /** Files added to a folder later show after the next choice of a folder, or a restart. */
  let codesOf = new Map<string, readonly string[]>();

  const imageLibraryFolders = (): LibraryFolders => folders ?? {};

  // A library may be called "constructor".
  const folderFor = (library: string): string | undefined =>
    folders && Object.hasOwn(folders, library) ? folders[library] : undefined;

  /** Changes only this entry of the stored record, whatever this process has cached of the others. */
  async function commit(library: string, folder: string | null): Promise<LibraryFolders> {
    const config = await record.mutateTerminalConfig((current) => {
      const { [library]: _, ...others } = current.imageLibraries ?? {};
      return { ...current, imageLibraries: folder === null ? others : { ...others, [library]: folder } };
    });
    folders = config.imageLibraries ?? {};
    codesOf = new Map();
    return folders;
  }

  return {
    imageLibraryFolders,

    async initialiseImageLibraries(): Promise<void> {
      // Set before the read, which may fail: a folder chosen later must still be found.
      setLookup(folderFor);
      const config = await record.readTerminalConfig();
      // A folder chosen meanwhile is newer than what was read.
      folders ??= config?.imageLibraries ?? {};
      logger.info("libraries", "image library folders loaded", { count: Object.keys(folders).length });
    },

    async chooseImageLibraryFolder(library: string, window: ShellWindow | null): Promise<LibraryFolders> {
      assertLibraryName(library);
      const folder = await dialogs.chooseFolder(window, {});
      if (!folder) return imageLibraryFolders();
      logger.info("libraries", "image library folder set", { library });
      return commit(library, folder);
    },

    async clearImageLibraryFolder(library: string): Promise<LibraryFolders> {
      assertLibraryName(library);
      if (folderFor(library) === undefined) return imageLibraryFolders();
      logger.info("libraries", "image library folder cleared", { library });
      return commit(library, null);
    },

    async listImageLibraryCodes(library: string): Promise<readonly string[]> {
      assertLibraryName(library);
      const known = codesOf.get(library);
      if (known) return known;
      const folder = folderFor(library);
      if (!folder) return [];
      // Cached by the folder that was read, because the library may have another one by now.
      const cache = codesOf;
      let names: readonly string[];
      try {
        names = await accessLibrary(() => readdir(folder));
      } catch {
        logger.warn("libraries", "could not read image library folder", { library });
        return [];
      }
      const codes = codesAmong(names);
      cache.set(library, codes);
      logger.info("libraries", "image library codes read", { library, count: codes.length });
      return codes;
    },
  };
}

function codesAmong(names: readonly string[]): readonly string[] {
  const codes = new Set<string>();
  for (const name of names) {
    const extension = IMAGE_EXTENSIONS.find((ending) => name.toLowerCase().endsWith(ending));
    if (!extension) continue;
    const code = name.slice(0, -extension.length);
    if (IMAGE_CODE_PATTERN.test(code)) codes.add(code);
  }
  return [...codes].sort();
}

function assertLibraryName(library: string): void {
  if (!LIBRARY_NAME_PATTERN.test(library)) throw new Error(`Not a valid image library name: ${library}`);
}
