import type { CollectionName } from "#shared/constants/collections.ts";
import { integrityRulesFor } from "#shared/rules/registry.ts";
import { uniqueEntriesOf } from "#shared/rules/unique-entries.ts";
import type { PushRow } from "#ui/db/replication/wire.ts";

/**
 * Head office judges the rows of a push one by one. So a document that gives up a unique value, such as a phone number
 * or being the default design, is put before the one that takes it over. Other rows keep their order.
 */
export function inPushOrder<Item extends { readonly row: PushRow }>(
  collection: CollectionName,
  items: readonly Item[],
): Item[] {
  const keys = integrityRulesFor(collection)?.unique ?? [];
  const entriesOf = (document: PushRow["assumedMasterState"]) =>
    keys.flatMap((key, at) => (document ? uniqueEntriesOf(collection, key, document).map((entry) => at + entry) : []));
  const holders = new Map(
    items.flatMap((item) => entriesOf(item.row.assumedMasterState).map((entry) => [entry, item])),
  );

  const ordered: Item[] = [];
  const seen = new Set<Item>();
  function place(item: Item | undefined): void {
    if (!item || seen.has(item)) return;
    seen.add(item);
    for (const entry of entriesOf(item.row.newDocumentState)) place(holders.get(entry));
    ordered.push(item);
  }
  items.forEach(place);
  return ordered;
}
