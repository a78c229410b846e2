import type { Branch } from "#ui/db/branch-reads.ts";
import { prepareGoods } from "#ui/db/stock/prepare-goods.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Reads years of stock movements and of paid work before somebody asks for them. */
export async function readAhead(database: TillDatabase, branch: Branch): Promise<void> {
  await Promise.all([prepareGoods(database, branch), prepareEarnings(database, branch)]);
}

/** The code of the payouts is not needed at the start. If it cannot be loaded, their screen says so. */
async function prepareEarnings(database: TillDatabase, branch: Branch): Promise<void> {
  const ledger = await import("#ui/db/pay/ledger.ts").catch(() => undefined);
  await ledger?.prepareLedger(database, branch);
}
