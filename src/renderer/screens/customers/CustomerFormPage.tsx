import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import { Button } from "#ui/components/Button.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { Screen, ScreenBody, ScreenHeader } from "#ui/components/Screen.tsx";
import { CustomerForm } from "#ui/screens/customers/CustomerForm.tsx";
import type { CustomerFormModel } from "#ui/screens/customers/useCustomerForm.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** The page around the boxes. Enter in a box saves, or leads to the first one with something wrong in it. */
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
  /** Above the boxes. */
  readonly notice?: ReactNode;
  readonly form: CustomerFormModel;
  readonly isReadOnly?: boolean;
  readonly onSave: () => void;
  readonly onCancel: () => void;
  /** Between the boxes and the buttons. */
  readonly children?: ReactNode;
}) {
  const t = useStrings();
  const { isSaving, canSave, error } = form;
  return (
    <Screen>
      <ScreenHeader title={title}>{trailing}</ScreenHeader>
      <ScreenBody>
        <form
          noValidate
          className="grid gap-group"
          onSubmit={(event) => {
            event.preventDefault();
            flushSync(onSave);
            event.currentTarget.querySelector<HTMLElement>("[aria-invalid=true]")?.focus();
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
    </Screen>
  );
}
