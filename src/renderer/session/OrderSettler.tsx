import { useEffect, useEffectEvent, useRef } from "react";
import { log } from "#bridge/page/client.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { toAppError } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { useReplication } from "#ui/boot/replication.ts";
import { keepIds, readKeptIds } from "#ui/db/kept-ids.ts";
import { useActing } from "#ui/hooks/useActing.ts";
import { usePendingWrites } from "#ui/hooks/usePendingWrites.ts";
import { useSession } from "#ui/session/session-value.ts";

/**
 * Another till that reconnected at the same moment may still be sending, and half of its change would settle an order
 * wrongly.
 */
const QUIET_MS = 3000;

/** What `settleOrdersAfterSync` puts right depends on these. */
const SETTLED_FROM: ReadonlySet<string> = new Set<CollectionName>([
  "orders",
  "order_details",
  "payments",
  "fiscal_invoices",
]);

/** Two weeks of a busy season without a connection. A workshop's till may never see anybody who records payments. */
const MOST_NOTED = 20_000;
const SETTLED_AT_ONCE = 500;

/**
 * Renders nothing. Notes what this till has sent, also while nobody is signed in, and settles those orders once replication
 * has come to rest and somebody is there who may record payments.
 */
export function OrderSettler() {
  const { database } = useBoot();
  const context = useActing();
  const mayWrite = useSession().can("payment.record") && context !== undefined;
  const { connection, active, ready, total, received } = useReplication();
  const { waiting } = usePendingWrites();
  const previous = useRef(waiting);
  const isAtRest = connection.state === "online" && !active && ready.size === total;
  // Each document that still comes in starts the wait again.
  const restingAfter = mayWrite && isAtRest ? received : undefined;

  const settle = useEffectEvent(async () => {
    const sent = readUnsettled();
    if (!context || sent.length === 0) return;
    try {
      const { settleOrdersAfterSync } = await import("#ui/db/orders/after-sync.ts");
      for (let at = 0; at < sent.length; at += SETTLED_AT_ONCE) {
        const settled = sent.slice(at, at + SETTLED_AT_ONCE);
        await settleOrdersAfterSync(database, settled, context);
        keepUnsettled(readUnsettled().filter((id) => !settled.includes(id)));
      }
    } catch (error) {
      log.warn("orders", "what was sent was not settled with what arrived", { code: toAppError(error).code });
    }
  });

  useEffect(() => {
    const stillWaiting = new Set(waiting.map(({ id }) => id));
    const sent = previous.current.filter(
      ({ id, collectionName }) => SETTLED_FROM.has(collectionName) && !stillWaiting.has(id),
    );
    previous.current = waiting;
    if (sent.length > 0) {
      const ids = sent.map(({ id }) => id);
      keepUnsettled([...readUnsettled().filter((id) => !ids.includes(id)), ...ids].slice(-MOST_NOTED));
    }
    if (restingAfter === undefined) return undefined;
    const timer = setTimeout(() => void settle(), QUIET_MS);
    return () => clearTimeout(timer);
  }, [restingAfter, waiting]);
  return null;
}

/** The outbox rows of the sent writes. Kept across restarts, because people close the till as soon as nothing waits. */
const KEY = "korvanest.orders.unsettled";

const readUnsettled = (): readonly string[] => readKeptIds(KEY);

function keepUnsettled(rowIds: readonly string[]): void {
  try {
    keepIds(KEY, rowIds);
  } catch (error) {
    log.warn("orders", "what was sent could not be noted", { code: toAppError(error).code });
  }
}
