import { useEffect } from "react";
import { NavigationType, useBlocker } from "react-router";
import { subscribe, tryInvoke } from "#bridge/page/client.ts";
import { hasLastSaves } from "#ui/boot/last-saves.ts";
import { isSomethingTyped, isTypedOnPage, leaveTypedWork } from "#ui/components/typed-work.ts";

/** Asks before another page replaces typed work. Call it once, around all pages. */
export function useAskBeforeNavigating(): void {
  // A page replaces its own address beneath an open form, which then stays.
  const blocker = useBlocker(({ historyAction }) =>
    historyAction === NavigationType.Replace ? isTypedOnPage() : isSomethingTyped(),
  );
  useEffect(() => {
    if (blocker.state === "blocked") leaveTypedWork(blocker.proceed, blocker.reset);
  }, [blocker]);
}

/** Asks before the till is closed with typed work in it. */
export function useAskBeforeQuitting(): void {
  useEffect(() => {
    const answer = (mayQuit: boolean) => void tryInvoke("app:answer-quit", { mayQuit });
    const unsubscribe = subscribe("app:may-quit", () => {
      answer(!isSomethingTyped());
      if (isSomethingTyped()) leaveTypedWork(() => answer(true));
    });
    // Where a platform would close the window without asking the host, this makes it ask.
    const object = (event: BeforeUnloadEvent) => {
      if (isSomethingTyped() || hasLastSaves()) event.preventDefault();
    };
    window.addEventListener("beforeunload", object);
    return () => {
      unsubscribe();
      window.removeEventListener("beforeunload", object);
    };
  }, []);
}
