import { Dialog as KitDialog } from "@base-ui/react/dialog";
import { type ReactNode, useState } from "react";
import { useDiscardQuestion } from "#ui/components/ConfirmDialog.tsx";
import { createTypingWatch, TypingContext } from "#ui/components/typed-work.ts";

interface DialogProps extends Omit<KitDialog.Root.Props, "children"> {
  /** Whether closing would lose something. By default it is what a person typed for more than a few seconds. */
  readonly hasTyped?: boolean;
  /** While it saves it cannot be closed, nor does it ask whether to discard what is on its way. */
  readonly isBusy?: boolean;
  readonly children: ReactNode;
}

/**
 * Controlled: the screen holds `open`. Dialogs can be stacked; only the top one gets input. Escape, a click beside it and
 * `DialogClose` ask before they throw typed work away. Its frame is in `dialog-parts.tsx`.
 */
export function Dialog({ hasTyped, isBusy, onOpenChange, children, ...props }: DialogProps) {
  const [typing] = useState(createTypingWatch);
  const { leave, question } = useDiscardQuestion("form", () => hasTyped ?? typing.hasTyped(), { isOpen: props.open });
  return (
    <KitDialog.Root
      {...props}
      onOpenChange={(open, details) => {
        if (isBusy) return;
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
