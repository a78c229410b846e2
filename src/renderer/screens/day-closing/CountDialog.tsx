import type { FormEvent, KeyboardEvent, ReactNode } from "react";
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { Button } from "#ui/components/Button.tsx";
import {
  CappedDialogContent,
  CappedDialogHeader,
  Dialog,
  DialogDescription,
  DialogScrollBody,
  DialogTitle,
  FlushDialogFooter,
} from "#ui/components/Dialog.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { Field } from "#ui/components/Field.tsx";
import type { MoneyInputProps } from "#ui/components/money-input-props.ts";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface CountDialogProps {
  readonly icon: ReactNode;
  readonly title: string;
  readonly intro: string;
  readonly action: string;
  readonly canConfirm: boolean;
  readonly failureLog: string;
  /** When it rejects, the dialog stays open with the error and what was typed. */
  readonly onConfirm: () => Promise<void>;
  readonly onClose: () => void;
  readonly children: ReactNode;
}

/** The frame of the filing and the correction dialog. Render it to open it. */
export function CountDialog(props: CountDialogProps) {
  const { icon, title, intro, action, canConfirm, failureLog, onConfirm, onClose, children } = props;
  const t = useStrings();
  const { isBusy, error, run } = useWrite("day-closing");

  async function confirm(event: FormEvent) {
    event.preventDefault();
    if (canConfirm && (await run(failureLog, onConfirm))) onClose();
  }

  return (
    <Dialog open onOpenChange={() => !isBusy && onClose()}>
      {/* Its top edge is fixed, so that the boxes stay where they are when a warning appears below them. */}
      <CappedDialogContent className="mt-[max(1rem,50dvh-22rem)] sm:max-w-lg" showCloseButton={false}>
        <form noValidate className="contents" onSubmit={(event) => void confirm(event)} onKeyDown={moveOnEnter}>
          <CappedDialogHeader>
            <DialogTitle className="flex items-center gap-near [&>svg]:size-5">
              {icon}
              {title}
            </DialogTitle>
            <DialogDescription>{intro}</DialogDescription>
          </CappedDialogHeader>
          <DialogScrollBody className="flex flex-col gap-field">
            <fieldset disabled={isBusy} className="flex min-w-0 flex-col gap-field">
              {children}
            </fieldset>
            <ErrorRegion error={error} />
          </DialogScrollBody>
          <FlushDialogFooter>
            <Button variant="outline" disabled={isBusy} onClick={onClose}>
              {t.cancel}
            </Button>
            <Button type="submit" disabled={isBusy || !canConfirm}>
              {action}
            </Button>
          </FlushDialogFooter>
        </form>
      </CappedDialogContent>
    </Dialog>
  );
}

/** A close cannot be taken back, so Enter in a box leads to the next one and only the button confirms. */
function moveOnEnter(event: KeyboardEvent<HTMLFormElement>) {
  if (event.key !== "Enter" || !(event.target instanceof HTMLInputElement)) return;
  event.preventDefault();
  const controls = [...event.currentTarget.querySelectorAll<HTMLElement>("input, textarea, [type=submit]")];
  controls[controls.indexOf(event.target) + 1]?.focus();
}

export function CashField({ hint, ...input }: MoneyInputProps & { readonly hint?: string }) {
  const label = `${input.label} (${SUPPORTED_CURRENCIES[input.currencyCode].symbol})`;
  return (
    <Field label={label} hint={hint}>
      <MoneyInput {...input} label={label} />
    </Field>
  );
}
