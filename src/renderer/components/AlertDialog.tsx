import { AlertDialog as KitAlertDialog } from "@base-ui/react/alert-dialog";
import type { ComponentProps } from "react";
import { Button, type ButtonProps } from "#ui/components/Button.tsx";
import { cn, type PartProps } from "#ui/components/cn.ts";
import { keepFocus } from "#ui/components/Dialog.tsx";
import { ModalFocus } from "#ui/components/modals.tsx";

export function AlertDialog(props: KitAlertDialog.Root.Props) {
  return <KitAlertDialog.Root {...props} />;
}

export function AlertDialogPortal(props: PartProps<typeof KitAlertDialog.Portal>) {
  return <KitAlertDialog.Portal data-slot="alert-dialog-portal" {...props} />;
}

export function AlertDialogOverlay({ className, ...props }: PartProps<typeof KitAlertDialog.Backdrop>) {
  return (
    <KitAlertDialog.Backdrop
      data-slot="alert-dialog-overlay"
      forceRender
      onMouseDown={keepFocus}
      className={cn(
        "fixed inset-0 z-50 bg-overlay transition-opacity duration-(--motion-float) supports-backdrop-filter:backdrop-blur-xs",
        "data-starting-style:opacity-0 data-ending-style:opacity-0",
        className,
      )}
      {...props}
    />
  );
}

export function AlertDialogContent({
  className,
  children,
  size = "default",
  ...props
}: PartProps<typeof KitAlertDialog.Popup> & { readonly size?: "default" | "sm" }) {
  return (
    <AlertDialogPortal>
      <AlertDialogOverlay />
      <KitAlertDialog.Popup
        data-slot="alert-dialog-content"
        data-size={size}
        className={cn(
          "group/alert-dialog fixed inset-0 z-50 m-auto grid h-fit max-h-[calc(100dvh-2rem)] w-[calc(100vw-2rem)]",
          "max-w-80 gap-group overflow-y-auto sm:data-[size=default]:max-w-96",
          "rounded-dialog bg-popover p-group text-sm text-popover-foreground shadow-dialog outline-none",
          "transition-[opacity,scale] duration-(--motion-float) ease-(--motion-ease)",
          "data-starting-style:scale-98 data-starting-style:opacity-0 data-ending-style:opacity-0",
          className,
        )}
        {...props}
      >
        {children}
        <ModalFocus />
      </KitAlertDialog.Popup>
    </AlertDialogPortal>
  );
}

export function AlertDialogHeader({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="alert-dialog-header"
      className={cn("grid gap-tight text-center sm:group-data-[size=default]/alert-dialog:text-start", className)}
      {...props}
    />
  );
}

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

/** The way out. The kit gives the first button the focus, so it stands before the confirming one. */
export function AlertDialogCancel({
  variant = "outline",
  size = "default",
  ...props
}: PartProps<typeof KitAlertDialog.Close> & Pick<ButtonProps, "variant" | "size">) {
  return (
    <KitAlertDialog.Close
      data-slot="alert-dialog-cancel"
      render={<Button variant={variant} size={size} />}
      {...props}
    />
  );
}
