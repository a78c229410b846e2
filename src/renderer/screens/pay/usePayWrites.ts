import { useState } from "react";
import { useWrite } from "#ui/hooks/useWrite.ts";

/** A screen's writes, one at a time, with the dialog that is open and the message of the last success. */
export function usePayWrites<Dialog, Done = string>(logScope: string) {
  const { isBusy, error, run, forgetError } = useWrite(logScope);
  const [dialog, setDialog] = useState<Dialog>();
  const [done, setDone] = useState<Done>();

  function close() {
    setDialog(undefined);
    forgetError();
  }

  return {
    dialog,
    done,
    setDone,
    dialogProps: { saving: isBusy, error, onClose: close },
    open: (next: Dialog) => {
      setDone(undefined);
      forgetError();
      setDialog(next);
    },
    write: (failureLog: string, message: Done, work: () => Promise<unknown>) =>
      run(failureLog, async () => {
        setDone(undefined);
        await work();
        setDone(message);
      }),
  };
}
