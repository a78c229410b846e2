import { Dialog as KitDialog } from "@base-ui/react/dialog";
import X from "lucide-react/icons/x";
import { type ComponentProps, type ReactNode, useState } from "react";
import { Button } from "#ui/components/Button.tsx";
import { cn, type PartProps } from "#ui/components/cn.ts";
import { useDiscardQuestion } from "#ui/components/ConfirmDialog.tsx";
import { DIALOG_SURFACE, DialogBackdrop, ModalPopup, type ModalPopupProps } from "#ui/components/modals.tsx";
import { scrollStop } from "#ui/components/scroll-stop.ts";
import { createTypingWatch, TypingContext } from "#ui/components/typed-work.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface DialogProps extends Omit<KitDialog.Root.Props, "children"> {
  /** Whether closing would lose something. By default it is what a person typed for more than a few seconds. */
  readonly hasTyped?: boolean;
  readonly children: ReactNode;
}

/**
 * Controlled: the screen holds `open`, and ignores `onOpenChange(false)` while it saves. Dialogs can be stacked; only
 * the top one gets input. Escape, a click beside it and `DialogClose` ask before they throw typed work away.
 */
export function Dialog({ hasTyped, onOpenChange, children, ...props }: DialogProps) {
  const [typing] = useState(createTypingWatch);
  const { leave, question } = useDiscardQuestion("form", () => hasTyped ?? typing.hasTyped(), props.open);
  return (
    <KitDialog.Root
      {...props}
      onOpenChange={(open, details) => {
        // The press closes a calendar over the dialog, and is not meant for both.
        if (details.reason === "outside-press" && document.querySelector("[data-slot=popover-content][data-open]"))
          return;
        const change = () => onOpenChange?.(open, details);
        if (open) change();
        else leave(change);
      }}
    >
      <TypingContext value={typing.onInput}>{children}</TypingContext>
      {question}
    </KitDialog.Root>
  );
}

/** Screens widen it with a class. */
export function DialogContent({
  className,
  children,
  showCloseButton = true,
  ...props
}: ModalPopupProps & { readonly showCloseButton?: boolean }) {
  return (
    <KitDialog.Portal>
      <DialogBackdrop />
      <ModalPopup data-slot="dialog-content" className={cn(DIALOG_SURFACE, "sm:max-w-96", className)} {...props}>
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
  return <div data-slot="dialog-header" className={cn("grid gap-tight text-start", className)} {...props} />;
}

export function DialogFooter({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="dialog-footer"
      className={cn(
        "-mx-group -mb-group flex flex-wrap justify-end gap-near border-t bg-muted px-group py-field",
        className,
      )}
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

const MESSAGE_TONES = {
  alert: { role: "alert", "aria-live": "assertive" },
  status: { role: "status", "aria-live": "polite" },
} as const;

/** Cancels a form that is too much work to lose by a slip. */
export const DialogCancel = (props: PartProps<typeof KitDialog.Close>) => (
  <KitDialog.Close render={<Button variant="outline" />} {...props}>
    {useStrings().cancel}
  </KitDialog.Close>
);

/** Always rendered: a screen reader announces only changes inside a live region that already exists. */
export function DialogMessage({
  className,
  tone = "alert",
  ...props
}: ComponentProps<"div"> & { readonly tone?: keyof typeof MESSAGE_TONES }) {
  return <div {...MESSAGE_TONES[tone]} className={cn("px-group empty:hidden", className)} {...props} />;
}

/** Never taller than the window; only its `DialogScrollBody` scrolls. */
export function CappedDialogContent({ className, ...props }: ComponentProps<typeof DialogContent>) {
  return <DialogContent className={cn("flex flex-col gap-0 overflow-hidden p-0", className)} {...props} />;
}

export function CappedDialogHeader({ className, ...props }: ComponentProps<typeof DialogHeader>) {
  return <DialogHeader className={cn("ps-group pe-10 pt-group", className)} {...props} />;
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

export function FlushDialogFooter({ className, ...props }: ComponentProps<typeof DialogFooter>) {
  return <DialogFooter className={cn("m-0", className)} {...props} />;
}
