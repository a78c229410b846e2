import { type RefObject, useEffect, useRef, useState } from "react";

export interface Task {
  readonly isBusy: boolean;
  /** The error message for the user. Cleared when the task runs again. */
  readonly error: string | undefined;
  /** Resolves to whether the work succeeded. Never rejects. */
  readonly run: (work: () => Promise<unknown>) => Promise<boolean>;
  readonly forgetError: () => void;
}

/** Tracks an action that the user waits for, such as submitting a form. A second `run` while busy is ignored. */
export function useTask(describeFailure: (failure: unknown) => string): Task {
  const [state, setState] = useState<Pick<Task, "isBusy" | "error">>({ isBusy: false, error: undefined });
  const isRunning = useRef(false);
  return {
    ...state,
    async run(work) {
      if (isRunning.current) return false;
      isRunning.current = true;
      setState({ isBusy: true, error: undefined });
      let error: string | undefined;
      try {
        await work();
      } catch (failure) {
        error = describeFailure(failure);
      }
      isRunning.current = false;
      setState({ isBusy: false, error });
      return error === undefined;
    },
    forgetError: () => setState((state) => ({ ...state, error: undefined })),
  };
}

/** Returns a ref for the input to focus after a failure: it lost the focus when it was disabled during the submit. */
export function useFocusOnFailure(error: string | undefined): RefObject<HTMLInputElement | null> {
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (!error) return;
    input.current?.focus();
    // A masked password cannot be corrected, so it is selected and typing replaces it.
    if (input.current?.type === "password") input.current.select();
  }, [error]);
  return input;
}
