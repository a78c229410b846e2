import { useEffect, useState } from "react";
import type { UnlinkedRefundRecord } from "#shared/business/returns/return-record.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { useReplication } from "#ui/boot/replication.ts";
import { unlinkedRefundsOn } from "#ui/db/returns/online-reads.ts";
import { useInventoryOn } from "#ui/hooks/frame.ts";

export type UnlinkedRefundsState =
  | { readonly kind: "off" | "loading" | "offline" | "unavailable" }
  | { readonly kind: "included"; readonly refunds: readonly UnlinkedRefundRecord[] };

export const UNLINKED_WARNINGS = { offline: "dcUnlinkedOffline", unavailable: "dcUnlinkedUnavailable" } as const;

/** Only head office knows the refunds without a ticket. It is asked once for each day, and again on coming online. */
export function useUnlinkedRefunds(day: BusinessDate): UnlinkedRefundsState {
  const enabled = useInventoryOn();
  const online = useReplication().connection.state === "online";
  const [answer, setAnswer] = useState<{ readonly day: BusinessDate; readonly state: UnlinkedRefundsState }>();
  useEffect(() => {
    if (!enabled || !online) return undefined;
    let isCurrent = true;
    async function ask() {
      const read = await unlinkedRefundsOn(day);
      if (!isCurrent) return;
      const state: UnlinkedRefundsState =
        read.status === "ok" ? { kind: "included", refunds: read.value.items } : { kind: read.status };
      setAnswer({ day, state });
    }
    void ask();
    return () => {
      isCurrent = false;
    };
  }, [day, enabled, online]);

  if (!enabled) return { kind: "off" };
  if (!online) return { kind: "offline" };
  return answer?.day === day ? answer.state : { kind: "loading" };
}
