/*
 * Asks for a design's name in a modal form and waits while the caller acts on it. Submitting trims
 * the name, marks the dialog as busy and awaits `onConfirm`. A returned code appears as the error
 * of the name field and keeps the dialog open, whereas no code closes it. Draft, busy flag and
 * refusal are local state, so they start afresh with each mount.
 */
import { type FormEvent, type ReactNode, useState } from "react";
import { MAX_TAPPE_NAME_LENGTH } from "#shared/constants/patterns.ts";
import { Button } from "#ui/components/Button.tsx";
import {
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import type { TappeWriteCode } from "#ui/db/tappe/write-result.ts";
import { tappeWriteErrorText } from "#ui/features/tappe/write-error-text.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface DesignNameDialogProps {
  readonly title: string;
  readonly help: string;
  /**
   * Read on mounting only; a later change does not reach the draft.
   */
  readonly initialName: string;
  /**
   * Replaces the four default texts together. They are not merged, so a caller that wants to
   * change one must pass them all.
   */
  readonly labels?: Readonly<Record<"name" | "cancel" | "create" | "creating", string>>;
  /** Gets the trimmed name. Resolves to the refusal, if there is one. */
  readonly onConfirm: (name: string) => Promise<TappeWriteCode | undefined>;
  readonly onClose: () => void;
  /** Further choices, under the name. */
  readonly children?: ReactNode;
}

/** Open for as long as it is rendered. */
export function DesignNameDialog(props: DesignNameDialogProps) {
  const t = useStrings();
  const { title, help, initialName, onConfirm, onClose, children } = props;
  const labels = props.labels ?? {
    name: t.customiseName,
    cancel: t.customiseCancel,
    create: t.customiseCreate,
    creating: t.customiseCreating,
  };
  // `maxLength` limits what a user types but not a value set by code, so an initial name that is
  // too long is cut here.
  const [name, setName] = useState(initialName.slice(0, MAX_TAPPE_NAME_LENGTH));
  const [isBusy, setBusy] = useState(false);
  const [refusal, setRefusal] = useState<TappeWriteCode>();
  // A name of spaces counts as empty. The draft itself is not trimmed, or a space between two
  // words could not be typed.
  const canSubmit = name.trim() !== "" && !isBusy;

  async function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and load a new page.
    event.preventDefault();
    // Repeats the button's condition for any other way a form gets submitted, so a second call
    // cannot start while the first is pending.
    if (!canSubmit) return;
    setBusy(true);
    setRefusal(undefined);
    // A rejected promise becomes a refusal like any other. Uncaught, it would skip the lines below
    // and leave the dialog busy for good.
    const code = await onConfirm(name.trim()).catch(() => "FAILED" as const);
    // Ends the busy state after a refusal too, so the name can be corrected and sent again.
    setBusy(false);
    if (code) setRefusal(code);
    else onClose();
  }

  return (
    <Dialog open isBusy={isBusy} onOpenChange={() => onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          <DialogDescription>
            <bdi>{help}</bdi>
          </DialogDescription>
        </DialogHeader>
        <form className="contents" onSubmit={(event) => void submit(event)}>
          <DialogScrollBody className="grid grid-cols-1 content-start gap-group">
            <Field label={labels.name} required error={refusal && tappeWriteErrorText(t, refusal)} reserveError>
              <Input
                value={name}
                maxLength={MAX_TAPPE_NAME_LENGTH}
                dir={name ? "auto" : undefined}
                autoComplete="off"
                aria-invalid={refusal !== undefined}
                onFocus={(event) => event.currentTarget.select()}
                onChange={(event) => setName(event.currentTarget.value)}
              />
            </Field>
            {children}
          </DialogScrollBody>
          <DialogFooter>
            <Button variant="outline" disabled={isBusy} onClick={onClose}>
              {labels.cancel}
            </Button>
            <Button type="submit" disabled={!canSubmit} focusableWhenDisabled>
              {isBusy ? labels.creating : labels.create}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}
