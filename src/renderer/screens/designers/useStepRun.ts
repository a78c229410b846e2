import { useState } from "react";
import { log } from "#bridge/page/client.ts";
import type { Acting } from "#ui/db/acting.ts";
import type { AssignOutcome } from "#ui/db/workshop/change-holder.ts";
import type { StepCompletionOutcome } from "#ui/db/workshop/finish-step.ts";
import { useActing } from "#ui/hooks/useActing.ts";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface LogLines {
  readonly failed: string;
  readonly needsAttention: string;
}

type Operation = (context: Acting) => Promise<AssignOutcome | StepCompletionOutcome>;

/** Runs a dialog's operation, and words a refusal or a run that was undone as `error`. */
export function useStepRun({ failed, needsAttention }: LogLines) {
  const t = useStrings();
  const context = useActing();
  const write = useWrite("orders");
  const [stop, setStop] = useState<string>();

  /** `onWritten` is called while the dialog is still busy, and must close it. */
  async function run(operation: Operation, onWritten: () => unknown): Promise<void> {
    if (!context) return;
    await write.run(failed, async () => {
      setStop(undefined);
      const outcome = await operation(context);
      if (outcome.kind === "needs_attention") {
        log.error("orders", needsAttention, { executionId: outcome.executionId });
        setStop(t.designGiveNeedsAttention);
      } else if (outcome.kind === "rolled_back") setStop(t.designGiveRolledBack);
      else await onWritten();
    });
  }

  return { isReady: context !== undefined, isBusy: write.isBusy, error: write.error ?? stop, run };
}
