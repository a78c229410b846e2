import { log } from "#bridge/page/client.ts";
import type { PushAnswer } from "#bridge/sync.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import type { SyncClient, PushRow } from "#ui/db/replication/wire.ts";

/** The most characters of JSON in one request. */
const PUSH_BODY_BUDGET = 1_500_000;

/** Splits the rows by size, sends the requests one after another, and joins the answers. */
export async function pushInSlices(
  syncClient: SyncClient,
  collection: CollectionName,
  rows: readonly PushRow[],
): Promise<PushAnswer> {
  const slices = slicesOf(rows);
  if (slices.length > 1)
    log.info("sync", "push sliced by size", { collection, rows: rows.length, slices: slices.length });
  const answers: PushAnswer[] = [];
  for (const slice of slices) answers.push(await syncClient.push({ collection, rows: slice }));
  return {
    conflicts: answers.flatMap((answer) => answer.conflicts),
    rejected: answers.flatMap((answer) => answer.rejected),
  };
}

/** A row that exceeds the budget gets a request of its own. */
function slicesOf(rows: readonly PushRow[]): readonly PushRow[][] {
  const slices: PushRow[][] = [];
  let size = Infinity;
  for (const row of rows) {
    const length = JSON.stringify(row).length;
    if (size + length > PUSH_BODY_BUDGET) {
      slices.push([]);
      size = 0;
    }
    slices.at(-1)?.push(row);
    size += length;
  }
  return slices;
}
