import { type RefObject, useEffect, useRef, useState } from "react";
import { focusUnlessCovered, selectUnlessCovered } from "#ui/components/focus/modal-focus.tsx";

export interface Task {
  readonly isBusy: boolean;
  /** The error message for the user. Cleared when the task runs again. */
  readonly error: string | undefined;
  /** Resolves to whether the work succeeded. Never rejects. */
  readonly run: (work: () => Promise<unknown>) => Promise<boolean>;
  readonly forgetError: () => void;
  /** Whether the work is under way at this moment, which `isBusy` may not show yet. For event handlers. */
  readonly isRunning: () => boolean;
}

export interface TaskOptions {
  /**
   * Delays `isBusy` until the wait is noticeable, because disabling a large form adds a quarter to a quick write's
   * time. Until then the caller must use `isRunning` to block whatever may not happen during the work.
   */
  readonly showsBusyLate?: boolean;
}

const NOTICEABLE_MS = 150;

/** Tracks an action that the user waits for, such as submitting a form. A second `run` while busy is ignored. */
export function useTask(describeFailure: (failure: unknown) => string, { showsBusyLate }: TaskOptions = {}): Task {
  const [state, setState] = useState<Pick<Task, "isBusy" | "error">>({ isBusy: false, error: undefined });
  const isRunning = useRef(false);
  return {
    ...state,
    async run(work) {
      if (isRunning.current) return false;
      isRunning.current = true;
      const showBusy = () => setState({ isBusy: true, error: undefined });
      // After a failure it shows at once, so that the old message goes.
      const timer = showsBusyLate && !state.error ? setTimeout(showBusy, NOTICEABLE_MS) : undefined;
      if (timer === undefined) showBusy();
      let error: string | undefined;
      try {
        await work();
      } catch (failure) {
        error = describeFailure(failure);
      }
      clearTimeout(timer);
      isRunning.current = false;
      setState({ isBusy: false, error });
      return error === undefined;
    },
    forgetError: () => setState((state) => ({ ...state, error: undefined })),
    isRunning: () => isRunning.current,
  };
}

/** Returns a ref for the input to focus after a failure: it lost the focus when it was disabled during the submit. */
export function useFocusOnFailure(error: string | undefined): RefObject<HTMLInputElement | null> {
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (!error) return;
    // A masked password cannot be corrected, so it is selected and typing replaces it.
    if (input.current?.type === "password") selectUnlessCovered(input.current);
    else focusUnlessCovered(input.current);
  }, [error]);
  return input;
}
