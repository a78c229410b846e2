import { useEffect } from "react";
import { useBoot } from "#ui/boot/boot-value.ts";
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
    const prepare = async () => (await import("#ui/db/pay/ledger.ts")).prepareLedger(database, { brandId, storeId });
    // A failure to load the code is reported when a pay screen opens.
    const timer = setTimeout(() => void prepare().catch(() => {}), DELAY_MS);
    return () => clearTimeout(timer);
  }, [database, brandId, storeId, mayPay]);
}
