import { Dialog as KitDialog } from "@base-ui/react/dialog";
import X from "lucide-react/icons/x";
import type { ComponentProps, ReactNode } from "react";
import { Button } from "#ui/components/Button.tsx";
import { cn, type PartProps } from "#ui/components/cn.ts";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { DialogBackdrop, ModalPopup, type ModalPopupProps } from "#ui/components/modals.tsx";
import { scrollStop } from "#ui/components/scroll-stop.ts";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * In the middle of the window, and never taller. Only its `DialogScrollBody` scrolls: the buttons, and what decides whether
 * to press them (`DialogNotices`), stay in sight. Screens widen it with a class.
 */
export function DialogContent({
  className,
  children,
  showCloseButton = true,
  ...props
}: ModalPopupProps & { readonly showCloseButton?: boolean }) {
  return (
    <KitDialog.Portal>
      <DialogBackdrop />
      <ModalPopup
        data-slot="dialog-content"
        className={cn(
          "fixed inset-0 z-50 m-auto flex h-fit max-h-[calc(100dvh-2rem)] w-[calc(100vw-2rem)] flex-col sm:max-w-96",
          "overflow-hidden rounded-dialog bg-popover text-sm text-popover-foreground shadow-dialog outline-none",
          "transition-[opacity,scale] duration-(--motion-float) ease-(--motion-ease)",
          "data-starting-style:scale-98 data-starting-style:opacity-0 data-ending-style:opacity-0",
          className,
        )}
        {...props}
      >
        {children}
        {showCloseButton && <DialogClose data-slot="dialog-close" />}
      </ModalPopup>
    </KitDialog.Portal>
  );
}

/** The close button in the top corner. Last in the DOM, so that the first field gets the focus. */
export function DialogClose(props: PartProps<typeof KitDialog.Close>) {
  return (
    <KitDialog.Close
      render={<Button variant="ghost" size="icon-sm" className="absolute end-3 top-3 data-disabled:opacity-48" />}
      {...props}
    >
      <X />
      <span className="sr-only">{useStrings().close}</span>
    </KitDialog.Close>
  );
}

export function DialogHeader({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="dialog-header"
      className={cn("grid grid-cols-1 gap-tight ps-group pe-10 pt-group text-start wrap-anywhere", className)}
      {...props}
    />
  );
}

export function DialogTitle({ className, ...props }: PartProps<typeof KitDialog.Title>) {
  return <KitDialog.Title data-slot="dialog-title" className={cn("pe-8 text-lg font-title", className)} {...props} />;
}

export function DialogDescription({ className, ...props }: PartProps<typeof KitDialog.Description>) {
  return (
    <KitDialog.Description
      data-slot="dialog-description"
      className={cn("text-sm text-muted-foreground", className)}
      {...props}
    />
  );
}

export function DialogScrollBody({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      ref={scrollStop}
      className={cn("min-h-0 flex-1 overflow-y-auto overscroll-contain px-group py-field", className)}
      {...props}
    />
  );
}

interface DialogNoticesProps {
  readonly error?: string | undefined;
  readonly children?: ReactNode;
}

/**
 * Between what scrolls and the buttons: what is owed, whom it concerns, what is still missing, and the error. The room of
 * one notice is kept, or the buttons would rise from under the hand when the last digit takes a warning away.
 */
export const DialogNotices = ({ error, children }: DialogNoticesProps) => (
  <div
    ref={scrollStop}
    data-slot="dialog-notices"
    // Scrolls only where the window has hardly any height left, as above a keyboard on the screen.
    className={cn(
      "max-h-[40dvh] shrink-0 overflow-y-auto px-group *:mb-field",
      (children || error) && "border-t pt-near",
      children && "min-h-17",
    )}
  >
    {children}
    <ErrorRegion error={error} />
  </div>
);

const MESSAGE_TONES = {
  alert: { role: "alert", "aria-live": "assertive" },
  status: { role: "status", "aria-live": "polite" },
} as const;

/** Always rendered: a screen reader announces only changes inside a live region that already exists. */
export function DialogMessage({
  className,
  tone = "alert",
  ...props
}: ComponentProps<"div"> & { readonly tone?: keyof typeof MESSAGE_TONES }) {
  return <div {...MESSAGE_TONES[tone]} className={cn("px-group empty:hidden", className)} {...props} />;
}

export function DialogFooter({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="dialog-footer"
      className={cn("flex flex-wrap justify-end gap-near border-t bg-muted px-group py-field", className)}
      {...props}
    />
  );
}

/** Closes without doing anything. Put it before the other buttons: a question starts on its way out. */
export const DialogCancel = ({ children, ...props }: PartProps<typeof KitDialog.Close>) => {
  const t = useStrings();
  return (
    <KitDialog.Close render={<Button variant="outline" />} {...props}>
      {children ?? t.cancel}
    </KitDialog.Close>
  );
};
