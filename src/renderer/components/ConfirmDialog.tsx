import { AlertDialog } from "@base-ui/react/alert-dialog";
import { type FormEvent, type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { Button, type ButtonProps } from "#ui/components/Button.tsx";
import {
  DialogCancel,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogNotices,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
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
  /** As for `WriteDialog`. */
  readonly notices?: ReactNode;
  /** What scrolls if there is much of it, or a field such as a reason. */
  readonly children?: ReactNode;
}

/** The one way to ask "are you sure". Render it to open it. Its first field, or else Cancel, has the focus. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  const { title, body, action, cancelLabel, variant, isBusy = false, error, onClose, onConfirm, children } = props;
  const { canConfirm = true, notices } = props;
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
    <AlertDialog.Root
      open={isOpen}
      onOpenChange={(_, { reason }) => {
        if (isBusy) return;
        if (reason === "escape-key") leave(() => setOpen(false));
        else setOpen(false);
      }}
      onOpenChangeComplete={(open) => !open && onClose()}
    >
      <TypingContext value={typing.onInput}>
        <DialogContent className="sm:max-w-112" showCloseButton={false}>
          <form noValidate className="contents" onSubmit={(event) => void confirm(event)}>
            <DialogHeader>
              <DialogTitle>{title}</DialogTitle>
              <DialogDescription>{body}</DialogDescription>
            </DialogHeader>
            <DialogScrollBody className="grid grid-cols-1 content-start gap-group">{children}</DialogScrollBody>
            <DialogNotices error={error}>{notices}</DialogNotices>
            <DialogFooter>
              <DialogCancel disabled={isBusy}>{cancelLabel}</DialogCancel>
              {action && (
                <Button type="submit" variant={variant} disabled={isBusy || !canConfirm}>
                  {action}
                </Button>
              )}
            </DialogFooter>
          </form>
        </DialogContent>
      </TypingContext>
      {question}
    </AlertDialog.Root>
  );
}

/**
 * Has everything that would close a page or a dialog ask before it throws typed work away. Render `question`; that of a
 * dialog inside it. `leave` is for a way out that belongs to the page or the dialog itself.
 */
export function useDiscardQuestion(
  kind: TypedPlace["kind"],
  hasTyped: () => boolean,
  { isOpen = true, body }: { readonly isOpen?: boolean | undefined; readonly body?: string | undefined } = {},
) {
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
      body={body ?? t.profileDiscardBody}
      action={t.orderDiscardChanges}
      cancelLabel={t.orderKeepEditing}
      variant="destructive"
      onConfirm={asked.leave}
      onClose={() => setAsked((now) => (now === asked ? undefined : now))}
    />
  );
  return { leave: (close: () => void) => (hasTyped() ? ask(close) : close()), question };
}
