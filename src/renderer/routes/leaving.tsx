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

/**
 * For a page that loses what is typed when it is left. While `hasTyped`, whatever would open another page asks first: a
 * link, a key, a scan. Render what this returns.
 */
export function useAskBeforeLeaving(hasTyped: boolean): ReactNode {
  const { navigator } = useContext(NavigationContext);
  const { ask, question } = useDiscardQuestion(useStrings().orderDiscardChangesTitle);
  useLayoutEffect(() => (hasTyped ? holdPage(navigator, ask) : undefined), [navigator, ask, hasTyped]);
  return question;
}

/** Runs what ends the page without opening another, such as signing out. It asks first, too. */
export const leavePage = (proceed: () => void): void => (askOfPage ? askOfPage(proceed) : proceed());

let askOfPage: Ask | undefined;

/** React Router can block navigation only with its data routers, which the till does not use. */
function holdPage(navigator: Navigator, ask: Ask): () => void {
  const { push, replace } = navigator;
  navigator.push = (...target) => ask(() => push(...target));
  navigator.replace = (...target) => ask(() => replace(...target));
  askOfPage = ask;
  return () => {
    Object.assign(navigator, { push, replace });
    askOfPage = undefined;
  };
}
