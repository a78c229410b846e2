import { useMemo } from "react";
import { type DeclineFacts, poolingWindows, summariseDeclines } from "#ui/db/workshop/declines.ts";
import type { AssignableRoster } from "#ui/db/workshop/roster.ts";
import { usePoolDeclines, usePooledGarments } from "#ui/screens/garments/garment-reads.ts";

interface Quarantine {
  /** By the garment's id, for every garment that was ever handed back at this branch. */
  readonly facts: ReadonlyMap<string, DeclineFacts>;
  /** The pooled garments that are stuck. */
  readonly ids: readonly string[];
  /** No digital designer takes work from the pool. */
  readonly isUnattended: boolean;
}

/** `undefined` while it loads. */
export function useQuarantine(roster: AssignableRoster | undefined): Quarantine | undefined {
  const pool = usePooledGarments();
  const handBacks = usePoolDeclines();
  const eligible = roster?.digital.length;

  return useMemo(() => {
    if (!pool || !handBacks || eligible === undefined) return undefined;
    const facts = summariseDeclines(handBacks, eligible, poolingWindows(pool));
    const isUnattended = eligible === 0;
    const stuck = pool.filter(({ id }) => isUnattended || facts.get(id)?.quarantined);
    return { facts, ids: stuck.map(({ id }) => id), isUnattended };
  }, [pool, handBacks, eligible]);
}
