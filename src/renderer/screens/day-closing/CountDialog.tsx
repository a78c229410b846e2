import type { KeyboardEvent, ReactNode } from "react";
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { Field } from "#ui/components/Field.tsx";
import { FiguresAndFields } from "#ui/components/FiguresAndFields.tsx";
import type { MoneyInputProps } from "#ui/components/money-input-props.ts";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { WriteDialog } from "#ui/components/WriteDialog.tsx";
import { useWrite } from "#ui/hooks/useWrite.ts";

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
  /** What the cash is counted against. */
  readonly figures: ReactNode;
  /** What the count comes to. It stays in sight beside the button. */
  readonly outcome: ReactNode;
  readonly children: ReactNode;
}

/** The frame of the filing and the correction dialog. Render it to open it. */
export function CountDialog(props: CountDialogProps) {
  const { icon, title, intro, action, canConfirm, failureLog, onConfirm, onClose, figures, outcome, children } = props;
  const { isBusy, error, run } = useWrite("day-closing");

  async function confirm() {
    if (await run(failureLog, onConfirm)) onClose();
  }

  return (
    <WriteDialog
      title={
        <>
          {icon}
          {title}
        </>
      }
      description={intro}
      action={action}
      canSubmit={canConfirm}
      isBusy={isBusy}
      error={error}
      onSubmit={confirm}
      onClose={onClose}
      onKeyDown={moveOnEnter}
      notices={outcome}
      // As high as with every notice: without them the form gets the room, and the button stays where it is.
      className="my-auto h-142 max-h-[calc(100dvh-1rem)] sm:max-w-200"
    >
      <FiguresAndFields figures={figures}>{children}</FiguresAndFields>
    </WriteDialog>
  );
}

/** A close cannot be taken back, so Enter in a box leads to the next one and only the button confirms. */
function moveOnEnter(event: KeyboardEvent<HTMLFormElement>) {
  if (event.key !== "Enter" || !(event.target instanceof HTMLInputElement)) return;
  event.preventDefault();
  const controls = [...event.currentTarget.querySelectorAll<HTMLElement>("input, textarea, [type=submit]")];
  const at = controls.indexOf(event.target);
  // After a double press of the button that opened the dialog, the count would be typed into the next box.
  if (at === 0 && event.target.value === "") return;
  controls[at + 1]?.focus();
}

type CashFieldProps = MoneyInputProps & { readonly hint?: string; readonly required?: true };

export function CashField({ hint, required, ...input }: CashFieldProps) {
  const label = `${input.label} (${SUPPORTED_CURRENCIES[input.currencyCode].symbol})`;
  return (
    <Field label={label} hint={hint} required={required}>
      <MoneyInput {...input} label={label} />
    </Field>
  );
}
