import { useEffect } from "react";
import { type NavigateOptions, NavigationType, useBlocker, useNavigate } from "react-router";
import { subscribe, tryInvoke } from "#bridge/page/client.ts";
import { hasLastSaves } from "#ui/boot/last-saves.ts";
import { typeAhead } from "#ui/components/focus/type-ahead.ts";
import { isSomethingTyped, isTypedOnPage, leaveTypedWork } from "#ui/components/typed-work.ts";

/** Asks before another page replaces typed work. Call it once, around all pages. */
export function useAskBeforeNavigating(): void {
  // A page replaces its own address beneath an open form, which then stays.
  const blocker = useBlocker(({ historyAction }) =>
    historyAction === NavigationType.Replace ? isTypedOnPage() : isSomethingTyped(),
  );
  useEffect(() => {
    // Whoever stays leaves it blocked, until the next page is asked for.
    if (blocker.state === "blocked") leaveTypedWork(blocker.proceed);
  }, [blocker]);
}

/** For the keys that open a page. What is typed before it has the focus goes there, or nowhere if typed work is asked about. */
export function useOpenPage(): (path: string, options?: NavigateOptions) => void {
  const navigate = useNavigate();
  return (path, options) =>
    void typeAhead(async () => {
      await navigate(path, options);
      return true;
    });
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
