/*
 * Keeps the files attached to documents as records of their own, keyed by collection, document id
 * and file name, so that one range read finds all files of a document.
 */
import type { CollectionName } from "#shared/constants/collections.ts";
import type { DocumentNotes } from "#ui/db/outbox/unsent.ts";
import type { WireFile } from "#ui/db/replication/wire.ts";
import type { DocumentStore } from "#ui/db/store/document-store.ts";
import { FILES_TABLE } from "#ui/db/store/internal-tables.ts";
import type { Steps } from "#ui/db/store/port.ts";
import { putRecords, readRecords } from "#ui/db/store/requests.ts";

type Files = Readonly<Record<string, WireFile>>;

/** The files that came with a document, by name. */
export async function filesOf(store: DocumentStore, collection: CollectionName, id: string): Promise<Files> {
  // The closing bar keeps ids apart that begin alike: "orders|7|" matches "orders|7|a.png" but not
  // "orders|70|a.png".
  const start = `${collection}|${id}|`;
  const { value: files } = await store.transact("readonly", [FILES_TABLE], () =>
    readRecords(FILES_TABLE, { range: { lower: start, upper: `${start}\uffff` } }),
  );
  // Cutting by length, not splitting at bars, keeps a name intact that contains a bar itself.
  return Object.fromEntries(
    files.map(({ id: key, ...file }) => [key.slice(start.length), file as unknown as WireFile]),
  );
}

/**
 * Stores attached files in their own table and returns their metadata. A file that comes without data was stored
 * earlier.
 */
export function* keepFiles(
  collection: CollectionName,
  id: string,
  files: Files,
): Steps<NonNullable<DocumentNotes["attachments"]>> {
  const entries = Object.entries(files);
  const sent = entries.filter(([, file]) => file.data !== undefined);
  yield* putRecords(
    FILES_TABLE,
    sent.map(([name, file]) => ({ ...file, id: `${collection}|${id}|${name}` })),
  );
  // Built from all entries, so files that came without data keep their metadata too.
  return Object.fromEntries(entries.map(([name, { digest, length, type }]) => [name, { digest, length, type }]));
}
