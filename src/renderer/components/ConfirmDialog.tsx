import type { ReactNode } from "react";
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
import { useStrings } from "#ui/strings/language.tsx";

/** Open for as long as it is shown. Says what an act does before it is done. */
export function ConfirmDialog({
  title,
  body,
  action,
  variant,
  onClose,
  onConfirm,
  children,
}: {
  readonly title: string;
  readonly body: string;
  readonly action: string;
  readonly variant?: ButtonProps["variant"];
  readonly onClose: () => void;
  readonly onConfirm: () => void;
  /** What the person should know besides. */
  readonly children: ReactNode;
}) {
  const t = useStrings();
  const confirm = () => {
    onClose();
    onConfirm();
  };
  return (
    <AlertDialog open onOpenChange={onClose}>
      <AlertDialogContent className="sm:max-w-112!">
        <AlertDialogHeader>
          <AlertDialogTitle>{title}</AlertDialogTitle>
          <AlertDialogDescription>{body}</AlertDialogDescription>
        </AlertDialogHeader>
        {children}
        <AlertDialogFooter>
          <AlertDialogCancel>{t.cancel}</AlertDialogCancel>
          <Button variant={variant} onClick={confirm}>
            {action}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
