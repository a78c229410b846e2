import { MAX_LONG_TEXT_LENGTH, MAX_SHORT_TEXT_LENGTH } from "#shared/constants/field-limits.ts";
import { Field } from "#ui/components/Field.tsx";
import { Input, Textarea } from "#ui/components/Input.tsx";
import type { CustomerField } from "#ui/features/customers/customer-form.ts";
import { PhoneHolderWarning } from "#ui/features/customers/PhoneHolderWarning.tsx";
import type { CustomerFormModel } from "#ui/screens/customers/useCustomerForm.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** The customer's fields, shared by the new and edit screens. */
export function CustomerForm({
  values,
  change,
  problems,
  duplicate,
  offersEmail,
  disabled,
}: CustomerFormModel & { readonly disabled: boolean }) {
  const t = useStrings();
  const inputProps = (field: CustomerField) => ({
    value: values[field],
    disabled,
    maxLength: MAX_SHORT_TEXT_LENGTH,
    autoComplete: "off",
    "aria-invalid": problems[field] !== undefined,
  });
  const errorOf = (field: CustomerField) => problems[field] && t[problems[field]];
  return (
    <section className="grid gap-tight rounded-card border bg-card p-group">
      <div className="flex flex-wrap items-start gap-x-field gap-y-tight">
        <div className="w-72">
          <Field label={t.customerName} required error={errorOf("name")} reserveError>
            <Input {...inputProps("name")} autoFocus onValueChange={(text) => change("name", text)} />
          </Field>
        </div>
        <div className="w-72">
          <Field label={t.customerPhone} required error={errorOf("phone")} reserveError>
            <Input {...inputProps("phone")} type="tel" onValueChange={(text) => change("phone", text)} />
          </Field>
        </div>
        <div className="min-w-72 flex-1">
          <Field label={t.customerAddress}>
            <Input
              {...inputProps("address")}
              maxLength={MAX_LONG_TEXT_LENGTH}
              onValueChange={(text) => change("address", text)}
            />
          </Field>
        </div>
        {offersEmail && (
          <div className="w-md">
            <Field label={t.customerEmail} hint={t.customerEmailHint} error={errorOf("email")} reserveError>
              <Input {...inputProps("email")} type="email" onValueChange={(text) => change("email", text)} />
            </Field>
          </div>
        )}
      </div>
      <PhoneHolderWarning holder={duplicate} className="pb-field" />
      <Field label={t.customerNotes}>
        <Textarea
          {...inputProps("notes")}
          maxLength={MAX_LONG_TEXT_LENGTH}
          onChange={(event) => change("notes", event.currentTarget.value)}
        />
      </Field>
    </section>
  );
}
