import { useRef, useState } from "react";
import { log } from "#bridge/page/client.ts";
import { newClientId } from "#ui/db/ids.ts";
import type { AssignOutcome } from "#ui/db/workshop/assign.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { useStrings } from "#ui/strings/language.tsx";

type AssignOne = (row: GarmentWithOrder, at: number, payDecisionId: string) => Promise<AssignOutcome>;

/** Gives garments one after another, and stops at the first that fails. Those before it stay given. */
export function useAssignBatch() {
  const t = useStrings();
  const write = useWrite("orders");
  const [stop, setStop] = useState<string>();
  const payDecisionId = useRef<string>(undefined);

  async function assignEach(
    rows: readonly GarmentWithOrder[],
    assignOne: AssignOne,
  ): Promise<GarmentWithOrder[] | undefined> {
    const given: GarmentWithOrder[] = [];
    for (const [at, row] of rows.entries()) {
      const outcome = await assignOne(row, at, (payDecisionId.current ??= newClientId()));
      if (outcome.kind === "assigned") given.push(row);
      if (outcome.kind === "needs_attention") {
        log.error("orders", "giving a garment to an artisan needs attention", { executionId: outcome.executionId });
        setStop(t.designGiveNeedsAttention);
        return undefined;
      }
      if (outcome.kind === "rolled_back") {
        // The undo kept the decision's row, cancelled. With the same id the next attempt would find it and deduct
        // nothing.
        payDecisionId.current = undefined;
        setStop(t.designGiveRolledBack);
        return undefined;
      }
    }
    return given;
  }

  return {
    isSaving: write.isBusy,
    error: write.error ?? stop,
    give: (
      rows: readonly GarmentWithOrder[],
      assignOne: AssignOne,
      onDone: (given: readonly GarmentWithOrder[]) => void,
    ) =>
      write.run("could not give the garment to an artisan", async () => {
        setStop(undefined);
        const given = await assignEach(rows, assignOne);
        if (given) onDone(given);
      }),
  };
}
