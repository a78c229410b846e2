import { type ReactNode, useLayoutEffect, useState } from "react";
import { useBlocker } from "react-router";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { useStrings } from "#ui/strings/language.tsx";

type Ask = (proceed: () => void) => void;

interface QuestionProps {
  readonly title: string;
  readonly onConfirm: () => void;
  readonly onClose: () => void;
}

function DiscardQuestion(props: QuestionProps) {
  const t = useStrings();
  return <ConfirmDialog {...props} body={t.profileDiscardBody} action={t.orderDiscardChanges} variant="destructive" />;
}

/** Asks before typed work is thrown away. Render `question`; for a dialog, inside it. */
export function useDiscardQuestion(title: string): { readonly ask: Ask; readonly question: ReactNode } {
  const [asked, setAsked] = useState<{ readonly proceed: () => void }>();
  const question = asked && (
    <DiscardQuestion title={title} onConfirm={asked.proceed} onClose={() => setAsked(undefined)} />
  );
  const [ask] = useState((): Ask => (proceed) => setAsked({ proceed }));
  return { ask, question };
}

/** That of the page, while something is typed there that would be lost. */
let askOfPage: Ask | undefined;

/** Runs what ends the page without a navigation, such as signing out, unless the user wants to keep what is typed there. */
export const leavePage = (proceed: () => void): void => (askOfPage ? askOfPage(proceed) : proceed());

/**
 * For a page that loses what is typed when it is left. While `hasTyped`, whatever would open another page asks first: a
 * link, a key, a scan, the way back. Render what this returns.
 */
export function useAskBeforeLeaving(hasTyped: boolean): ReactNode {
  const title = useStrings().orderDiscardChangesTitle;
  const blocker = useBlocker(hasTyped);
  const { ask, question } = useDiscardQuestion(title);
  useLayoutEffect(() => {
    if (!hasTyped) return undefined;
    askOfPage = ask;
    return () => {
      askOfPage = undefined;
    };
  }, [ask, hasTyped]);
  if (blocker.state !== "blocked") return question;
  return <DiscardQuestion title={title} onConfirm={blocker.proceed} onClose={blocker.reset} />;
}
