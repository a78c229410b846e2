import { log } from "#bridge/page/client.ts";
import { toAppError } from "#shared/errors.ts";
import { type Task, type TaskOptions, useTask } from "#ui/hooks/useTask.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface Write extends Omit<Task, "run"> {
  /** `failureLog` is the message logged on failure. Resolves to whether the work succeeded. */
  readonly run: (failureLog: string, work: () => Promise<unknown>) => Promise<boolean>;
}

/** `useTask` for database writes: a failure becomes a translated `error` and is logged under `scope`. */
export function useWrite(scope: string, options?: TaskOptions): Write {
  const t = useStrings();
  const task = useTask((failure) => errorText(renderError(failure, t)), options);
  return {
    ...task,
    run: (failureLog, work) =>
      task.run(async () => {
        try {
          await work();
        } catch (error) {
          log.warn(scope, failureLog, { code: toAppError(error).code });
          throw error;
        }
      }),
  };
}
