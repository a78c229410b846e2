import { useMemo } from "react";
import { type DeclineFacts, poolingWindows, summariseDeclines } from "#ui/db/workshop/declines.ts";
import type { AssignableRoster } from "#ui/db/workshop/roster.ts";
import { usePoolDeclines, usePooledGarments } from "#ui/screens/garments/garment-reads.ts";

interface Quarantine {
  /** By the garment's id, for every garment that was ever handed back at this branch. */
  readonly facts: ReadonlyMap<string, DeclineFacts>;
  /** The pooled garments that are stuck. */
  readonly ids: readonly string[];
}

/** `quarantine` is absent while it loads, and when a read was cut short: a partial count would mislead. */
export function useQuarantine(roster: AssignableRoster | undefined) {
  const pool = usePooledGarments();
  const ledger = usePoolDeclines();
  const eligible = roster?.digital.length;
  const isUnavailable = Boolean(pool?.capped || ledger?.capped);

  const quarantine = useMemo((): Quarantine | undefined => {
    if (!pool || !ledger || eligible === undefined || isUnavailable) return undefined;
    const facts = summariseDeclines(ledger.perGarment, eligible, poolingWindows(pool.garments));
    return { facts, ids: pool.garments.map(({ id }) => id).filter((id) => facts.get(id)?.quarantined) };
  }, [pool, ledger, eligible, isUnavailable]);
  return { quarantine, declinesUnavailable: isUnavailable };
}
