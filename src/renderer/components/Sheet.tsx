/*
 * A dialog that slides in at an edge of the window. `Sheet` is `Dialog` itself, so opening and
 * closing work the same; `SheetContent` puts a backdrop and the popup into a portal and takes
 * position and movement from `SIDES`.
 */
import { Dialog as KitDialog } from "@base-ui/react/dialog";
import { cn } from "#ui/components/cn.ts";
import { DialogClose } from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { DialogBackdrop, ModalPopup, type ModalPopupProps } from "#ui/components/modals.tsx";

export const Sheet = Dialog;

/**
 * The starting and ending styles shift the popup towards its own edge, so it comes in from there
 * and leaves the same way. The keys are also the permitted values of `side`.
 */
const SIDES = {
  right: "inset-y-0 right-0 data-starting-style:translate-x-10 data-ending-style:translate-x-10",
  left: "inset-y-0 left-0 data-starting-style:-translate-x-10 data-ending-style:-translate-x-10",
  top: "inset-x-0 top-0 data-starting-style:-translate-y-10 data-ending-style:-translate-y-10",
  bottom: "inset-x-0 bottom-0 data-starting-style:translate-y-10 data-ending-style:translate-y-10",
};

/** Pinned to a physical side of the window, which is the same in both reading directions. */
export function SheetContent({
  className,
  children,
  side = "right",
  showCloseButton = true,
  ...props
}: ModalPopupProps & { readonly side?: keyof typeof SIDES; readonly showCloseButton?: boolean }) {
  // Only a sheet at the left or right needs a width; one at the top or bottom spans the window and
  // is as high as its content.
  const isUpright = side === "left" || side === "right";
  return (
    <KitDialog.Portal>
      <DialogBackdrop />
      <ModalPopup
        data-slot="sheet-content"
        data-side={side}
        className={cn(
          "fixed z-50 flex flex-col gap-group overflow-y-auto bg-popover p-group text-sm text-popover-foreground",
          "shadow-dialog transition-[opacity,translate] duration-(--motion-panel) ease-(--motion-ease) outline-none",
          "data-starting-style:opacity-0 data-ending-style:opacity-0",
          isUpright && "w-3/4 sm:max-w-96",
          SIDES[side],
          className,
        )}
        {...props}
      >
        {children}
        {showCloseButton && <DialogClose data-slot="sheet-close" />}
      </ModalPopup>
    </KitDialog.Portal>
  );
}
