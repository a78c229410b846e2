import type { Shelf } from "#shared/collections/shelf/shelf.schema.ts";
import { notOnTill } from "#ui/db/acting.ts";
import { refuse } from "#ui/db/refuse.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** A full bin is usable: capacity is not enforced. */
export async function requireUsableBin(
  database: TillDatabase,
  shelfId: string,
  { storeId }: { readonly storeId: string },
): Promise<Shelf> {
  const bin = await database.shelves.get(shelfId);
  if (!bin) throw notOnTill("That shelf", "shelves", shelfId);
  if (bin.deletedAt || !bin.active) refuse("shelfId", "inactive", "That bin is no longer in use.");
  if (bin.storeId !== storeId) refuse("shelfId", "wrong_store", "That bin belongs to another branch.");
  return bin;
}
