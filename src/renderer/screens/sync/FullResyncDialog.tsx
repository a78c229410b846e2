/*
 * Asks for confirmation before a full resync and says what it keeps. The caller owns the open
 * state and the work itself; the dialog only reports the wish to close and the consent.
 */
import Info from "lucide-react/icons/info";
import { Alert } from "#ui/components/Alert.tsx";
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from "#ui/components/AlertDialog.tsx";
import { Button } from "#ui/components/Button.tsx";
import { useStrings } from "#ui/strings/language.tsx";

export function FullResyncDialog({
  open,
  onOpenChange,
  onConfirm,
}: {
  readonly open: boolean;
  readonly onOpenChange: (isOpen: boolean) => void;
  readonly onConfirm: () => void;
}) {
  const t = useStrings();
  return (
    <AlertDialog open={open} onOpenChange={onOpenChange}>
      <AlertDialogContent className="sm:max-w-112!">
        <AlertDialogHeader>
          <AlertDialogTitle>{t.syncFullResyncTitle}</AlertDialogTitle>
          <AlertDialogDescription>{t.syncFullResyncBody}</AlertDialogDescription>
        </AlertDialogHeader>
        <Alert role="presentation">
          <Info />
          {t.syncFullResyncKeeps}
        </Alert>
        <AlertDialogFooter>
          <AlertDialogCancel>{t.cancel}</AlertDialogCancel>
          <Button
            onClick={() => {
              // This is a plain button and not a part of the dialog that closes it, so it has to
              // ask for closing itself. That happens before `onConfirm`, so the dialog does not
              // wait for the work that follows.
              onOpenChange(false);
              onConfirm();
            }}
          >
            {t.syncFullResyncConfirm}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
