import { log } from "#bridge/page/client.ts";
import { toAppError } from "#shared/errors.ts";
import { type Task, useTask } from "#ui/hooks/useTask.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface Write extends Omit<Task, "run"> {
  /** `failed` is the line that a failure leaves in the log. Answers whether the work was done. */
  readonly run: (failed: string, work: () => Promise<unknown>) => Promise<boolean>;
}

/** What a person writes into the database. When it fails, they read why and the log of `scope` gets a line. */
export function useWrite(scope: string): Write {
  const t = useStrings();
  const task = useTask((failure) => errorText(renderError(failure, t)));
  return {
    ...task,
    run: (failed, work) =>
      task.run(async () => {
        try {
          await work();
        } catch (error) {
          log.warn(scope, failed, { code: toAppError(error).code });
          throw error;
        }
      }),
  };
}
