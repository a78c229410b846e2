import type { FormEvent, ReactNode } from "react";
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
import { FIXED_TOP } from "#ui/components/modals.tsx";
import { MoneyRefusalScope, useMoneyRefusals } from "#ui/components/money-refusals.tsx";

interface GoodsDialogProps {
  readonly title: string;
  readonly description: ReactNode;
  /** The dialog cannot be closed meanwhile. */
  readonly isSaving: boolean;
  /** As for `Dialog`. */
  readonly hasTyped?: boolean;
  readonly error: string | undefined;
  readonly onSubmit: () => void;
  readonly onClose: () => void;
  /** Where the focus goes afterwards, if not back to the control that opened the dialog. */
  readonly finalFocus?: (() => HTMLElement | null) | undefined;
  readonly className: string;
  /** As for `WriteDialog`. */
  readonly notices?: ReactNode;
  readonly footer: ReactNode;
  readonly children: ReactNode;
}

/** The frame of the dialogs about one product: a form that is open while it is rendered. A number that cannot be read holds it back. */
export function GoodsDialog(props: GoodsDialogProps) {
  const { title, description, isSaving, hasTyped, error, onSubmit, onClose, finalFocus, className, footer, children } =
    props;
  const refusals = useMoneyRefusals();
  function submit(event: FormEvent) {
    event.preventDefault();
    // React bubbles events out of a portal, into a form that the dialog may be rendered in.
    event.stopPropagation();
    if (!isSaving && !refusals.anyRefused) onSubmit();
  }
  return (
    <Dialog open {...(hasTyped !== undefined && { hasTyped })} isBusy={isSaving} onOpenChange={() => onClose()}>
      <DialogContent className={cn(FIXED_TOP, className)} finalFocus={finalFocus}>
        <form noValidate className="contents" onSubmit={submit}>
          <DialogHeader>
            <DialogTitle>
              <bdi>{title}</bdi>
            </DialogTitle>
            <DialogDescription>{description}</DialogDescription>
          </DialogHeader>
          <MoneyRefusalScope refusals={refusals}>
            <DialogScrollBody className="grid gap-field">{children}</DialogScrollBody>
          </MoneyRefusalScope>
          <DialogNotices error={error}>{props.notices}</DialogNotices>
          <DialogFooter>{footer}</DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}
