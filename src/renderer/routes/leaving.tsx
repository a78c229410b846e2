import { type ReactNode, useContext, useLayoutEffect, useState } from "react";
import { type Navigator, UNSAFE_NavigationContext as NavigationContext } from "react-router";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { useStrings } from "#ui/strings/language.tsx";

type Ask = (proceed: () => void) => void;

/** Asks before typed work is thrown away. Render `question`; for a dialog, inside it. */
export function useDiscardQuestion(title: string): { readonly ask: Ask; readonly question: ReactNode } {
  const t = useStrings();
  const [asked, setAsked] = useState<{ readonly proceed: () => void }>();
  const question = asked && (
    <ConfirmDialog
      title={title}
      body={t.profileDiscardBody}
      action={t.orderDiscardChanges}
      variant="destructive"
      onConfirm={asked.proceed}
      onClose={() => setAsked(undefined)}
    />
  );
  const [ask] = useState((): Ask => (proceed) => setAsked({ proceed }));
  return { ask, question };
}

/** That of the page, while something is typed there that would be lost. */
let askOfPage: Ask | undefined;

/** Runs what ends the page, such as signing out, unless the user wants to keep what is typed there. */
export const leavePage = (proceed: () => void): void => (askOfPage ? askOfPage(proceed) : proceed());

/**
 * For a page that loses what is typed when it is left. While `hasTyped`, whatever would open another page asks first: a
 * link, a key, a scan. Render what this returns.
 */
export function useAskBeforeLeaving(hasTyped: boolean): ReactNode {
  const { navigator } = useContext(NavigationContext);
  const { ask, question } = useDiscardQuestion(useStrings().orderDiscardChangesTitle);
  useLayoutEffect(() => {
    if (!hasTyped) return undefined;
    guard(navigator);
    askOfPage = ask;
    return () => {
      askOfPage = undefined;
    };
  }, [navigator, ask, hasTyped]);
  return question;
}

const guarded = new WeakSet<Navigator>();

/** React Router can block navigation only with its data routers, which the till does not use. */
function guard(navigator: Navigator): void {
  if (guarded.has(navigator)) return;
  guarded.add(navigator);
  const push = navigator.push.bind(navigator);
  const replace = navigator.replace.bind(navigator);
  navigator.push = (...target) => leavePage(() => push(...target));
  navigator.replace = (...target) => leavePage(() => replace(...target));
}
