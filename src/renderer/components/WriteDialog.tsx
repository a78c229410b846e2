import type { FormEvent, KeyboardEventHandler, ReactNode } from "react";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import {
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogNotices,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { MoneyRefusalScope, useMoneyRefusals } from "#ui/components/money-refusals.tsx";
import { useStrings } from "#ui/strings/language.tsx";

interface WriteDialogProps {
  readonly title: ReactNode;
  readonly description: string;
  /** The label of the submit button. */
  readonly action: string;
  readonly canSubmit: boolean;
  /** Disables every control and keeps the dialog open. */
  readonly isBusy: boolean;
  readonly error: string | undefined;
  readonly onSubmit: () => unknown;
  readonly onClose: () => void;
  readonly onKeyDown?: KeyboardEventHandler<HTMLFormElement>;
  readonly className?: string;
  /** What decides whether to press the button. It stands beside it, and never scrolls out of sight. */
  readonly notices?: ReactNode;
  readonly children: ReactNode;
}

/** The frame of a dialog whose form writes something. Render it to open it. A number that cannot be read holds it back. */
export function WriteDialog(props: WriteDialogProps) {
  const { title, description, action, isBusy, error, onSubmit, onClose, className, children } = props;
  const t = useStrings();
  const refusals = useMoneyRefusals();
  const canSubmit = props.canSubmit && !refusals.anyRefused;

  function submit(event: FormEvent) {
    event.preventDefault();
    if (canSubmit) onSubmit();
  }

  return (
    <Dialog open isBusy={isBusy} onOpenChange={() => onClose()}>
      {/* Its top edge is fixed, so that a message does not move the fields. */}
      <DialogContent
        className={cn("mt-[15dvh] max-h-[calc(85dvh-1rem)] sm:max-w-112", className)}
        showCloseButton={false}
      >
        <form noValidate className="contents" onSubmit={submit} onKeyDown={props.onKeyDown}>
          <DialogHeader>
            <DialogTitle className="flex items-center gap-near [&>svg]:size-5">{title}</DialogTitle>
            <DialogDescription>{description}</DialogDescription>
          </DialogHeader>
          <DialogScrollBody>
            <fieldset disabled={isBusy} className="flex min-w-0 flex-col gap-field">
              <MoneyRefusalScope refusals={refusals}>{children}</MoneyRefusalScope>
            </fieldset>
          </DialogScrollBody>
          <DialogNotices error={error}>{props.notices}</DialogNotices>
          <DialogFooter>
            <Button variant="outline" disabled={isBusy} onClick={onClose}>
              {t.cancel}
            </Button>
            <Button type="submit" disabled={isBusy || !canSubmit}>
              {action}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}
