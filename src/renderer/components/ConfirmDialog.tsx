import { type FormEvent, type ReactNode, useLayoutEffect, useRef, useState } from "react";
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from "#ui/components/AlertDialog.tsx";
import { Button, type ButtonProps } from "#ui/components/Button.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import {
  addTypedPlace,
  type AskToLeave,
  createTypingWatch,
  type TypedPlace,
  TypingContext,
} from "#ui/components/typed-work.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface ConfirmDialogProps {
  readonly title: string;
  /** What the action will do. */
  readonly body: ReactNode;
  /** The label of the confirming button; `undefined` when the dialog can only explain why the action is refused. */
  readonly action: string | undefined;
  /** `false` disables the confirming button, as while a required reason is empty. */
  readonly canConfirm?: boolean;
  readonly cancelLabel?: string;
  readonly variant?: ButtonProps["variant"];
  /** Disables the buttons and keeps the dialog open. */
  readonly isBusy?: boolean;
  readonly error?: string | undefined;
  /** Called once the dialog has closed, confirmed or not. Stop rendering it then. */
  readonly onClose: () => void;
  /** The dialog closes unless this returns or resolves to `false`, as a failed `useWrite` does. */
  readonly onConfirm: () => unknown;
  /** Further notices, or a field such as a reason. */
  readonly children?: ReactNode;
}

/** The one way to ask "are you sure". Render it to open it. Its first field, or else Cancel, has the focus. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  const { title, body, action, cancelLabel, variant, isBusy = false, error, onClose, onConfirm, children } = props;
  const { canConfirm = true } = props;
  const t = useStrings();
  const [isOpen, setOpen] = useState(true);
  const [typing] = useState(createTypingWatch);
  const { leave, question } = useDiscardQuestion("confirmation", typing.hasTyped);

  async function confirm(event: FormEvent) {
    event.preventDefault();
    // React bubbles events out of a portal, into a form that the dialog may be rendered in.
    event.stopPropagation();
    if (isOpen && (await onConfirm()) !== false) setOpen(false);
  }

  return (
    <AlertDialog
      open={isOpen}
      onOpenChange={(_, { reason }) => {
        if (isBusy) return;
        if (reason === "escape-key") leave(() => setOpen(false));
        else setOpen(false);
      }}
      onOpenChangeComplete={(open) => !open && onClose()}
    >
      <TypingContext value={typing.onInput}>
        <AlertDialogContent className="sm:max-w-112!">
          <form noValidate className="contents" onSubmit={(event) => void confirm(event)}>
            <AlertDialogHeader>
              <AlertDialogTitle>{title}</AlertDialogTitle>
              <AlertDialogDescription>{body}</AlertDialogDescription>
            </AlertDialogHeader>
            {children}
            <ErrorRegion error={error} />
            <AlertDialogFooter>
              <AlertDialogCancel disabled={isBusy}>{cancelLabel ?? t.cancel}</AlertDialogCancel>
              {action && (
                <Button type="submit" variant={variant} disabled={isBusy || !canConfirm}>
                  {action}
                </Button>
              )}
            </AlertDialogFooter>
          </form>
        </AlertDialogContent>
      </TypingContext>
      {question}
    </AlertDialog>
  );
}

/**
 * Has everything that would close a page or a dialog ask before it throws typed work away. Render `question`; that of a
 * dialog inside it. `leave` is for a way out that belongs to the page or the dialog itself.
 */
export function useDiscardQuestion(kind: TypedPlace["kind"], hasTyped: () => boolean, isOpen = true) {
  const t = useStrings();
  const [asked, setAsked] = useState<{ readonly number: number; readonly leave: () => void }>();
  const questions = useRef(0);
  const [ask] = useState((): AskToLeave => (leave) => setAsked({ number: (questions.current += 1), leave }));
  const latest = useRef(hasTyped);
  useLayoutEffect(() => {
    latest.current = hasTyped;
  });
  useLayoutEffect(
    () => (isOpen ? addTypedPlace({ kind, hasTyped: () => latest.current(), ask }) : undefined),
    [kind, isOpen, ask],
  );

  const question = asked && (
    <ConfirmDialog
      // Somebody may ask again while the last question fades out.
      key={asked.number}
      title={t.orderDiscardChangesTitle}
      body={t.profileDiscardBody}
      action={t.orderDiscardChanges}
      variant="destructive"
      onConfirm={asked.leave}
      onClose={() => setAsked((now) => (now === asked ? undefined : now))}
    />
  );
  return { leave: (close: () => void) => (hasTyped() ? ask(close) : close()), question };
}
