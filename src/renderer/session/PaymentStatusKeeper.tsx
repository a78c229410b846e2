import { useEffect, useEffectEvent, useRef } from "react";
import { log } from "#bridge/page/client.ts";
import { toAppError } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { useReplication } from "#ui/boot/replication.ts";
import type { SentWrite } from "#ui/db/payments/status-after-sync.ts";
import { useActing } from "#ui/hooks/useActing.ts";
import { usePendingWrites } from "#ui/hooks/usePendingWrites.ts";
import { useSession } from "#ui/session/session-value.ts";

/**
 * Another till that reconnected at the same moment may still be sending, and half of its change would give a wrong
 * status.
 */
const QUIET_MS = 3000;

/**
 * Renders nothing. Notes what this till sends, also while nobody is signed in, and checks the payment status of those
 * orders once replication has come to rest and somebody is there who may record payments.
 */
export function PaymentStatusKeeper() {
  const { database } = useBoot();
  const context = useActing();
  const mayWrite = useSession().can("payment.record") && context !== undefined;
  const { connection, active, ready, total, received } = useReplication();
  const { waiting } = usePendingWrites();
  const unchecked = useRef(new Map<string, SentWrite>());
  const isAtRest = connection.state === "online" && !active && ready.size === total;
  // Each document that still comes in starts the wait again.
  const restingAfter = mayWrite && isAtRest ? received : undefined;

  const check = useEffectEvent(() => {
    // A write that keeps waiting, such as one of an earlier pairing, must not hold up the others.
    const sent = [...unchecked.current].filter(([id]) => !waiting.some((row) => row.id === id));
    if (!context || sent.length === 0) return;
    for (const [id] of sent) unchecked.current.delete(id);
    import("#ui/db/payments/status-after-sync.ts")
      .then(({ syncPaymentStatusAfter }) =>
        syncPaymentStatusAfter(
          database,
          sent.map(([, write]) => write),
          context,
        ),
      )
      .catch((error: unknown) =>
        log.warn("payments", "the payment status was not checked after a sync", { code: toAppError(error).code }),
      );
  });

  useEffect(() => {
    for (const row of waiting) unchecked.current.set(row.id, row);
    if (restingAfter === undefined || unchecked.current.size === 0) return undefined;
    const timer = setTimeout(() => check(), QUIET_MS);
    return () => clearTimeout(timer);
  }, [restingAfter, waiting]);
  return null;
}
