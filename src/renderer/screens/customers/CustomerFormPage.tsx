import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import { Button } from "#ui/components/Button.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { Screen, ScreenBody, ScreenHeader } from "#ui/components/Screen.tsx";
import { useAskBeforeLeaving } from "#ui/components/useAskBeforeLeaving.ts";
import { CustomerForm } from "#ui/screens/customers/CustomerForm.tsx";
import type { CustomerFormModel } from "#ui/screens/customers/useCustomerForm.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** The page around the form. Enter in a field saves, or shows the errors and focuses the first invalid field. */
export function CustomerFormPage({
  title,
  trailing,
  notice,
  form,
  isReadOnly = false,
  onSave,
  onCancel,
  children,
}: {
  readonly title: string;
  readonly trailing?: ReactNode;
  /** Shown above the fields. */
  readonly notice?: ReactNode;
  readonly form: CustomerFormModel;
  readonly isReadOnly?: boolean;
  readonly onSave: () => void;
  readonly onCancel: () => void;
  /** Shown between the fields and the buttons. */
  readonly children?: ReactNode;
}) {
  const t = useStrings();
  const { isSaving, canSave, error, duplicate } = form;
  // A save that succeeds leaves the page itself, and of a customer who is registered already there is nothing to keep.
  const question = useAskBeforeLeaving(form.hasTyped && !isSaving && !duplicate);

  function submit(element: HTMLFormElement) {
    // Renders the errors at once, so that there is an invalid field to focus.
    flushSync(onSave);
    element.querySelector<HTMLElement>("[aria-invalid=true]")?.focus();
  }

  return (
    <Screen>
      <ScreenHeader title={title}>{trailing}</ScreenHeader>
      <ScreenBody>
        <form
          noValidate
          className="grid gap-group"
          onSubmit={(event) => {
            event.preventDefault();
            submit(event.currentTarget);
          }}
          // While Save is disabled the browser ignores Enter, and the user would not learn what is missing.
          onKeyDown={(event) => {
            if (event.key !== "Enter" || canSave) return;
            if (event.target instanceof HTMLInputElement) submit(event.currentTarget);
          }}
        >
          <ErrorRegion error={error} />
          {notice}
          <CustomerForm {...form} disabled={isSaving || isReadOnly} />
          {children}
          <div className="flex gap-near">
            {!isReadOnly && (
              <Button type="submit" disabled={!canSave}>
                {isSaving ? t.savingCustomer : t.saveCustomer}
              </Button>
            )}
            <Button variant="outline" disabled={isSaving} onClick={onCancel}>
              {t.cancel}
            </Button>
          </div>
        </form>
      </ScreenBody>
      {question}
    </Screen>
  );
}
