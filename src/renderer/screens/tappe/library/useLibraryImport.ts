/*
 * Holds the state of a library import: a file is read or a folder is traced, and the parsed tiles
 * are then imported. The three jobs report through `work`, none starts while it is set, and each
 * ends in `finish`, which stores the result and clears it. A new choice replaces `source`, and
 * with it the former outcome.
 */
import { useEffect, useRef, useState } from "react";
import { type ParsedLibrary, parseLibraryText, readLibraryFile } from "#shared/business/tappe/library-file.ts";
import { type ImportKind, isLibraryName } from "#shared/business/tappe/library-import.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { importLibrary, type LibraryImportOutcome } from "#ui/db/tappe/import-library.ts";
import { type FolderTrace, traceFolder } from "#ui/images/trace-folder.ts";

export interface TraceOutcome extends Omit<FolderTrace, "libraryText"> {
  readonly wasStopped: boolean;
}

/** The file or folder that was chosen last, and what became of it. */
interface Source {
  readonly name?: string | undefined;
  readonly parsed?: ParsedLibrary | undefined;
  readonly trace?: TraceOutcome;
  readonly imported?: LibraryImportOutcome | undefined;
}

export interface ImportWork {
  readonly kind: "reading" | "tracing" | "importing";
  readonly done: number;
  readonly total: number;
}

export type LibraryImportModel = ReturnType<typeof useLibraryImport>;

/** When its component goes, a trace stops and an import runs on. */
export function useLibraryImport(userId: string) {
  const { database } = useBoot();
  const [source, setSource] = useState<Source>({});
  const [work, setWork] = useState<ImportWork>();
  const [library, setLibrary] = useState("");
  const [kind, setKind] = useState<ImportKind>("auto");
  const tracing = useRef<AbortController>(undefined);
  // Reads the ref at unmount, so it stops the latest trace and not the one of the first render.
  useEffect(() => () => tracing.current?.abort(), []);

  const tiles = source.parsed?.ok ? source.parsed.tiles : undefined;
  // Of 10 parsed tiles, 3 of them with problems, 7 count. One is enough to allow the import.
  const sendable = tiles?.filter(({ problems }) => problems.length === 0).length ?? 0;
  const canImport = !work && sendable > 0 && isLibraryName(library);
  // Called with a kind, it gives the callback for that job: `progressOf("tracing")(3, 12)` shows 3
  // of 12.
  const progressOf = (doing: ImportWork["kind"]) => (done: number, total: number) =>
    setWork({ kind: doing, done, total });

  function finish(next: Source) {
    setSource(next);
    setWork(undefined);
  }

  async function readFile([file]: readonly File[]) {
    if (!file || work) return;
    setSource({ name: file.name });
    setWork({ kind: "reading", done: 0, total: 1 });
    finish({ name: file.name, parsed: await readLibraryFile(file) });
  }

  async function traceFiles(files: readonly File[]) {
    if (files.length === 0 || work) return;
    // The first part of the path is the chosen folder: "roses/a.png" gives "roses".
    const name = files[0]?.webkitRelativePath.split("/")[0];
    setSource({ name });
    tracing.current = new AbortController();
    const { signal } = tracing.current;
    const { libraryText, ...trace } = await traceFolder(files, { signal, onProgress: progressOf("tracing") });
    // Without a text there is nothing parsed, so `tiles` stays undefined and no import can start.
    const parsed = libraryText === undefined ? undefined : parseLibraryText(libraryText);
    finish({ name, parsed, trace: { ...trace, wasStopped: signal.aborted } });
  }

  async function runImport() {
    if (!tiles || !canImport) return;
    setSource({ ...source, imported: undefined });
    const onProgress = progressOf("importing");
    // `source` is still the one of this render, so name, parsed tiles and trace are kept beside
    // the new outcome.
    finish({ ...source, imported: await importLibrary(database, userId, { tiles, library, kind, onProgress }) });
  }

  return {
    source,
    tiles,
    work,
    library,
    kind,
    sendable,
    canImport,
    readFile,
    traceFiles,
    stopTracing: () => tracing.current?.abort(),
    setLibrary: (text: string) => setLibrary(text.toLowerCase()),
    setKind,
    runImport,
  };
}
