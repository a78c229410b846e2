import { useEffect } from "react";
import { canInStore } from "#shared/business/access/capability-checks.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { findUsersByPrefix } from "#ui/session/people.ts";
import { useSession } from "#ui/session/session-value.ts";

/** The reads that the counter needs go first. */
const DELAY_MS = 5000;

/** Reads the years of work behind the payout ledger in the background, once somebody who pays people has signed in. */
export function usePreparedLedger(): void {
  const { database, terminal } = useBoot();
  const { brandId, storeId } = terminal;
  const mayPay = useSession().can("designer_payment.record");
  useEffect(() => {
    if (!mayPay || !brandId || !storeId) return undefined;
    const timer = setTimeout(() => void prepare(database, { brandId, storeId }).catch(ignore), DELAY_MS);
    return () => clearTimeout(timer);
  }, [database, brandId, storeId, mayPay]);
}

/**
 * Starts that read on the sign-in screen, where the till has nothing else to do, as soon as the username typed so far
 * can only be that of somebody who pays people. Nothing is shown.
 */
export function useLedgerPreparedFor(username: string): void {
  const { database, terminal } = useBoot();
  const { brandId, storeId } = terminal;
  const { roleConfigs } = useSession();
  useEffect(() => {
    if (!username || !brandId || !storeId) return;
    const prepareIfPayer = async () => {
      const people = await findUsersByPrefix(database, brandId, username);
      const store = { id: storeId, brandId };
      const allMayPay = people.every((person) => canInStore(person, "designer_payment.record", store, roleConfigs));
      if (people.length > 0 && allMayPay) await prepare(database, { brandId, storeId });
    };
    prepareIfPayer().catch(ignore);
  }, [database, brandId, storeId, roleConfigs, username]);
}

async function prepare(database: TillDatabase, branch: Branch): Promise<void> {
  (await import("#ui/db/pay/ledger.ts")).prepareLedger(database, branch);
}

/** A pay screen loads and reads again when it opens, and reports the failure then. */
const ignore = () => {};
