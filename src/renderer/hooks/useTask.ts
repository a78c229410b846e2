import { type RefObject, useEffect, useRef, useState } from "react";

export interface Task {
  readonly isBusy: boolean;
  /** Why it failed, in words for the person who asked. Goes when they ask again. */
  readonly error: string | undefined;
  /** Answers whether it was done. */
  readonly run: (work: () => Promise<unknown>) => Promise<boolean>;
  readonly forgetError: () => void;
}

/** What a person asks for and waits for: a form that is sent, a button that takes its time. Asking twice does it once. */
export function useTask(wordFailure: (failure: unknown) => string): Task {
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
        error = wordFailure(failure);
      }
      isRunning.current = false;
      setState({ isBusy: false, error });
      return error === undefined;
    },
    forgetError: () => setState((state) => ({ ...state, error: undefined })),
  };
}

/** For the box that has to be filled again: disabled while the form was sent, it has lost the keyboard. */
export function useFocusOnFailure(error: string | undefined): RefObject<HTMLInputElement | null> {
  const box = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (!error) return;
    box.current?.focus();
    // Behind dots nothing can be put right, only typed again.
    if (box.current?.type === "password") box.current.select();
  }, [error]);
  return box;
}
