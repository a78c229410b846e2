import { log } from "#bridge/page/client.ts";
import { type Task, useTask } from "#ui/hooks/useTask.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** The save of a goods dialog. A failure is logged with the given message and details, and becomes the task's `error`. */
export function useStockWrite(failureLog: string, details?: Readonly<Record<string, string>>): Task {
  const t = useStrings();
  return useTask((failure) => {
    log.warn("stock", failureLog, details);
    return errorText(renderError(failure, t));
  });
}
