/*
 * Wraps the parts of Base UI's alert dialog in the app's styling. Base UI's root holds the open
 * state, and the content brings its own portal and backdrop, so a caller puts only the header, the
 * footer and their parts inside it. The size is set once on the content, and the header and footer
 * read it from there through CSS.
 */
import { AlertDialog as KitAlertDialog } from "@base-ui/react/alert-dialog";
import type { ComponentProps } from "react";
import { Button, type ButtonProps } from "#ui/components/Button.tsx";
import { cn, type PartProps } from "#ui/components/cn.ts";
import { DIALOG_SURFACE, DialogBackdrop, ModalPopup, type ModalPopupProps } from "#ui/components/modals.tsx";

export function AlertDialog(props: KitAlertDialog.Root.Props) {
  return <KitAlertDialog.Root {...props} />;
}

function AlertDialogPortal(props: PartProps<typeof KitAlertDialog.Portal>) {
  return <KitAlertDialog.Portal data-slot="alert-dialog-portal" {...props} />;
}

function AlertDialogOverlay(props: PartProps<typeof KitAlertDialog.Backdrop>) {
  return <DialogBackdrop data-slot="alert-dialog-overlay" {...props} />;
}

/**
 * `data-size` and the `group/alert-dialog` class belong together: the
 * `group-data-[size=…]/alert-dialog` classes of the header and footer match only inside an element
 * that has both. The wider maximum applies from the `sm` breakpoint on, and only to the default
 * size.
 */
export function AlertDialogContent({
  className,
  size = "default",
  ...props
}: ModalPopupProps & { readonly size?: "default" | "sm" }) {
  return (
    <AlertDialogPortal>
      <AlertDialogOverlay />
      <ModalPopup
        data-slot="alert-dialog-content"
        data-size={size}
        className={cn(DIALOG_SURFACE, "group/alert-dialog max-w-80 sm:data-[size=default]:max-w-96", className)}
        {...props}
      />
    </AlertDialogPortal>
  );
}

/**
 * The text is centred on narrow screens and in the small size. It moves to the start only from
 * `sm` on in the default size.
 */
export function AlertDialogHeader({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="alert-dialog-header"
      className={cn("grid gap-tight text-center sm:group-data-[size=default]/alert-dialog:text-start", className)}
      {...props}
    />
  );
}

/**
 * The negative margins pull the bar outwards by one `group` step at the sides and the bottom, and
 * `px-group` moves its buttons back in. On narrow screens the column is reversed, so Cancel, which
 * comes first in the markup, is shown at the bottom. The small size uses two equal columns
 * instead.
 */
export function AlertDialogFooter({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="alert-dialog-footer"
      className={cn(
        "-mx-group -mb-group flex flex-col-reverse gap-near border-t bg-muted px-group py-field",
        "sm:flex-row sm:justify-end",
        "group-data-[size=sm]/alert-dialog:grid group-data-[size=sm]/alert-dialog:grid-cols-2",
        className,
      )}
      {...props}
    />
  );
}

export function AlertDialogTitle({ className, ...props }: PartProps<typeof KitAlertDialog.Title>) {
  return (
    <KitAlertDialog.Title data-slot="alert-dialog-title" className={cn("text-lg font-title", className)} {...props} />
  );
}

export function AlertDialogDescription({ className, ...props }: PartProps<typeof KitAlertDialog.Description>) {
  return (
    <KitAlertDialog.Description
      data-slot="alert-dialog-description"
      className={cn("text-muted-foreground *:[a]:underline *:[a]:underline-offset-4", className)}
      {...props}
    />
  );
}

/** Put it before the confirming button: Base UI focuses the first button, and that should be Cancel. */
export function AlertDialogCancel({
  variant = "outline",
  size = "default",
  ...props
}: PartProps<typeof KitAlertDialog.Close> & Pick<ButtonProps, "variant" | "size">) {
  // `render` makes Base UI draw its closing button as the app's `Button`, so a single element has
  // both the closing behaviour and the look.
  return (
    <KitAlertDialog.Close
      data-slot="alert-dialog-cancel"
      render={<Button variant={variant} size={size} />}
      {...props}
    />
  );
}
