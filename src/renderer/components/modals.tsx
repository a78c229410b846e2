import { Dialog as KitDialog } from "@base-ui/react/dialog";
import { type MouseEvent, use } from "react";
import { cn, type PartProps } from "#ui/components/cn.ts";
import { type FinalFocus, ModalFocus } from "#ui/components/focus/modal-focus.tsx";
import { TypingContext } from "#ui/components/typed-work.ts";

export interface ModalPopupProps extends Omit<PartProps<typeof KitDialog.Popup>, "finalFocus"> {
  readonly finalFocus?: FinalFocus;
}

/** For a dialog that grows after it has opened, as when head office answers: nothing in it moves under the finger. */
export const FIXED_TOP = "mt-[4dvh] max-h-[calc(96dvh-1rem)]";

/** Without this, a click on the backdrop would move the focus out of a dialog that stays open. */
const keepFocus = (event: MouseEvent) => event.preventDefault();

export function DialogBackdrop({ className, ...props }: PartProps<typeof KitDialog.Backdrop>) {
  return (
    <KitDialog.Backdrop
      data-slot="dialog-backdrop"
      // A dialog over a dialog dims the lower one too.
      forceRender
      onMouseDown={keepFocus}
      className={cn(
        "fixed inset-0 z-50 bg-overlay transition-opacity duration-(--motion-float)",
        "data-starting-style:opacity-0 data-ending-style:opacity-0",
        className,
      )}
      {...props}
    />
  );
}

/** The box of every dialog and sheet. */
export function ModalPopup({ finalFocus, children, ...props }: ModalPopupProps) {
  return (
    <KitDialog.Popup onInput={use(TypingContext)} {...props} finalFocus={false}>
      {children}
      <ModalFocus finalFocus={finalFocus} />
    </KitDialog.Popup>
  );
}
