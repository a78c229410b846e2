import { useEffect } from "react";
import { NavigationType, useBlocker } from "react-router";
import { subscribe, tryInvoke } from "#bridge/page/client.ts";
import { hasLastSaves } from "#ui/boot/last-saves.ts";
import { isSomethingTyped, isTypedIn, leaveTypedWork } from "#ui/components/typed-work.ts";

/** Asks before another page replaces typed work. Call it once, around all pages. */
export function useAskBeforeNavigating(): void {
  const blocker = useBlocker(({ historyAction }) => {
    // The mouse's side button goes back whatever is open.
    if (historyAction === NavigationType.Pop) return isSomethingTyped();
    // A dialog opens a page only once its work is saved, and a page replaces its own address beneath an open form.
    return historyAction === NavigationType.Replace ? isTypedIn("page") : isTypedIn("page", "form");
  });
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
