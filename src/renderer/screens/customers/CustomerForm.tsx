import TriangleAlert from "lucide-react/icons/triangle-alert";
import { Link } from "react-router";
import { MAX_LONG_TEXT_LENGTH, MAX_SHORT_TEXT_LENGTH } from "#shared/constants/field-limits.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Input, Textarea } from "#ui/components/Input.tsx";
import { isLiveRecord } from "#ui/db/store/index-helpers.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import type { CustomerField } from "#ui/screens/customers/customer-form.ts";
import type { CustomerFormModel } from "#ui/screens/customers/useCustomerForm.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** The boxes of a customer, for registering and for correcting. */
export function CustomerForm({
  values,
  change,
  problems,
  duplicate,
  offersEmail,
  disabled,
}: CustomerFormModel & { readonly disabled: boolean }) {
  const t = useStrings();
  const boxOf = (field: CustomerField) => ({
    value: values[field],
    disabled,
    maxLength: MAX_SHORT_TEXT_LENGTH,
    autoComplete: "off",
    "aria-invalid": problems[field] !== undefined,
  });
  const errorOf = (field: CustomerField) => problems[field] && t[problems[field]];
  return (
    <section className="grid gap-group rounded-card border bg-card p-group">
      <div className="flex flex-wrap items-start gap-field">
        <div className="w-72">
          <Field label={t.customerName} required>
            <Input {...boxOf("name")} autoFocus onValueChange={(text) => change("name", text)} />
          </Field>
        </div>
        <div className="w-52">
          <Field label={t.customerPhone} required error={errorOf("phone")}>
            <Input {...boxOf("phone")} type="tel" onValueChange={(text) => change("phone", text)} />
          </Field>
        </div>
        <div className="min-w-72 flex-1">
          <Field label={t.customerAddress}>
            <Input
              {...boxOf("address")}
              maxLength={MAX_LONG_TEXT_LENGTH}
              onValueChange={(text) => change("address", text)}
            />
          </Field>
        </div>
        {offersEmail && (
          <div className="w-md">
            <Field label={t.customerEmail} hint={t.customerEmailHint} error={errorOf("email")}>
              <Input {...boxOf("email")} type="email" onValueChange={(text) => change("email", text)} />
            </Field>
          </div>
        )}
      </div>
      {/* Always there: a live region speaks only of what is put into it while it exists. */}
      <div role="status" className="empty:hidden">
        {duplicate && (
          <Alert variant="warning" role="presentation">
            <TriangleAlert />
            <p>
              {isLiveRecord("customers", duplicate) ? t.customerDuplicateWarning : t.customerRetiredWarning}{" "}
              <Link
                to={pathTo(ROUTES.customerRecord, { customerId: duplicate.id })}
                className="font-title underline underline-offset-4"
              >
                <bdi>{duplicate.name}</bdi>
              </Link>
            </p>
          </Alert>
        )}
      </div>
      <Field label={t.customerNotes}>
        <Textarea
          {...boxOf("notes")}
          maxLength={MAX_LONG_TEXT_LENGTH}
          onChange={(event) => change("notes", event.currentTarget.value)}
        />
      </Field>
    </section>
  );
}
