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

/** `undefined` while it loads. */
export function useQuarantine(roster: AssignableRoster | undefined): Quarantine | undefined {
  const pool = usePooledGarments();
  const handBacks = usePoolDeclines();
  const eligible = roster?.digital.length;

  return useMemo(() => {
    if (!pool || !handBacks || eligible === undefined) return undefined;
    const facts = summariseDeclines(handBacks, eligible, poolingWindows(pool));
    return { facts, ids: pool.map(({ id }) => id).filter((id) => facts.get(id)?.quarantined) };
  }, [pool, handBacks, eligible]);
}
