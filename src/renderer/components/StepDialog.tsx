import { type ReactNode, type RefObject, useEffect, useRef } from "react";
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
import { controlsIn } from "#ui/components/focus/tab-stops.ts";

interface StepDialogProps {
  readonly title: string;
  readonly description: ReactNode;
  /** Keeps the dialog open. */
  readonly isBusy: boolean;
  readonly error: string | undefined;
  readonly buttons: ReactNode;
  /** As for `WriteDialog`. */
  readonly notices?: ReactNode;
  /** As for `Dialog`. */
  readonly hasTyped?: boolean;
  readonly onClose: () => void;
  readonly isWide?: boolean;
  /** Instead of the first control. */
  readonly initialFocus?: RefObject<HTMLElement | null>;
  /** When it changes, the focus starts again at the first control. While it is "loading", no control has the focus. */
  readonly step?: string;
  readonly children: ReactNode;
}

/** The frame of a dialog that takes a garment one step further. Render it to open it. */
export function StepDialog(props: StepDialogProps) {
  const { title, description, isBusy, error, buttons, hasTyped, onClose, isWide, initialFocus, step, children } = props;
  const popup = useRef<HTMLDivElement>(null);
  const lastStep = useRef(step);
  useEffect(() => {
    if (lastStep.current === step) return;
    lastStep.current = step;
    popup.current?.focus();
    // Radios get their place in the tab order a render later: the focus went past forty artisans, to the note.
    queueMicrotask(() => popup.current && controlsIn(popup.current)[0]?.focus());
  }, [step]);

  return (
    <Dialog open {...(hasTyped !== undefined && { hasTyped })} isBusy={isBusy} onOpenChange={() => onClose()}>
      <DialogContent
        ref={popup}
        className={isWide ? "sm:max-w-200" : "sm:max-w-128"}
        showCloseButton={false}
        // While it loads, the first control is Cancel: a double Enter opened the dialog and closed it again.
        initialFocus={initialFocus ?? (step === "loading" ? popup : true)}
      >
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          {description && <DialogDescription>{description}</DialogDescription>}
        </DialogHeader>
        <DialogScrollBody className="flex flex-col gap-field *:shrink-0">{children}</DialogScrollBody>
        <DialogNotices error={error}>{props.notices}</DialogNotices>
        <DialogFooter>{buttons}</DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
