import { type BackupManifest, DUMP_PIECE_BYTES } from "#bridge/backup.ts";
import { documentDigests } from "#shared/backup/document-digests.ts";
import { type AnyCollectionName, isLocalCollection, type LocalCollectionName } from "#shared/registry/schemas.ts";
import { type BackupSource, readForBackup } from "#ui/db/outbox/backup.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** A restored till finds its unsent writes again without an outbox, and a backup holds no half-done saga. */
const LOCAL_COLLECTIONS_IN_BACKUP: Readonly<Record<LocalCollectionName, boolean>> = {
  order_drafts: true,
  sync_state: false,
  saga_executions: false,
};

type DumpSummary = Pick<BackupManifest, "schemaHashes" | "documentCounts">;

interface DumpTarget {
  /** Takes the next UTF-8 bytes of the dump. Nothing more is read until it resolves. */
  readonly send: (bytes: Uint8Array<ArrayBuffer>) => Promise<void>;
  /** In documents. */
  readonly onProgress: (done: number, total: number) => void;
  readonly pieceBytes?: number;
}

/**
 * Writes a consistent snapshot of the database as a `TerminalDump`, while the till goes on working. Attached files are
 * left out: only head office attaches any, and the first pull after a restore brings them again.
 */
export function dumpTerminal(database: TillDatabase, target: DumpTarget): Promise<DumpSummary> {
  const { send, onProgress, pieceBytes = DUMP_PIECE_BYTES } = target;
  const names = collectionsToBackUp(database);
  return readForBackup(database, names, async (source) => {
    let total = 0;
    for (const name of names) total += await source.count(name);

    const documentCounts = Object.fromEntries(names.map((name) => [name, 0]));
    let done = 0;
    function count(name: AnyCollectionName, documents: number): void {
      documentCounts[name] = (documentCounts[name] ?? 0) + documents;
      done += documents;
    }

    for await (const piece of inPieces(dumpText(database, names, source, count), pieceBytes)) {
      await send(piece);
      onProgress(done, total);
    }
    return {
      schemaHashes: Object.fromEntries(names.map((name) => [name, documentDigests()[name]])),
      documentCounts,
    };
  });
}

const collectionsToBackUp = (database: TillDatabase): readonly AnyCollectionName[] =>
  database.collectionNames.filter((name) => !isLocalCollection(name) || LOCAL_COLLECTIONS_IN_BACKUP[name]);

/** Joined, these texts are what `JSON.stringify` would make of the whole dump. */
async function* dumpText(
  database: TillDatabase,
  names: readonly AnyCollectionName[],
  source: BackupSource,
  onRead: (name: AnyCollectionName, documents: number) => void,
): AsyncGenerator<string> {
  yield withListOpen({ name: database.name, instanceToken: database.instanceToken, collections: [] });
  for (const name of names) {
    if (name !== names[0]) yield ",";
    yield withListOpen({ name, schemaHash: documentDigests()[name], docs: [] });
    let separator = "";
    for await (const documents of source.pages(name)) {
      onRead(name, documents.length);
      yield separator;
      yield JSON.stringify(documents).slice(1, -1);
      separator = ",";
    }
    yield LIST_END;
  }
  yield LIST_END;
}

/** Encodes the texts as UTF-8, in pieces of equal length except the last. */
async function* inPieces(texts: AsyncIterable<string>, pieceBytes: number): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  const encoder = new TextEncoder();
  const piece = new Uint8Array(pieceBytes);
  let filled = 0;
  for await (const text of texts) {
    for (let rest = encoder.encode(text); rest.length > 0;) {
      const part = rest.subarray(0, pieceBytes - filled);
      piece.set(part, filled);
      filled = (filled + part.length) % pieceBytes;
      rest = rest.subarray(part.length);
      if (filled === 0) yield piece.slice();
    }
  }
  yield piece.slice(0, filled);
}

const LIST_END = "]}";
/** Serialises an object whose last field is an empty list, and stops just inside that list. */
const withListOpen = (head: object) => JSON.stringify(head).slice(0, -LIST_END.length);
