/*
 * Opens a customer for editing once the record has been read. `EditCustomerScreen` follows the id
 * and hands a found customer to `EditCustomer`, whose hook builds the form model that
 * `EditCustomerView` lays out on the shared form page.
 */
import CircleCheck from "lucide-react/icons/circle-check";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import { customerById$ } from "#ui/db/customers/read-customer.ts";
import { CustomerNumber } from "#ui/features/customers/CustomerNumber.tsx";
import { useStream } from "#ui/hooks/streams.ts";
import { CustomerFormPage } from "#ui/screens/customers/CustomerFormPage.tsx";
import { CustomerNotFound } from "#ui/screens/customers/CustomerNotFound.tsx";
import { type EditCustomerModel, useEditCustomer } from "#ui/screens/customers/useEditCustomer.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function EditCustomerScreen({ customerId }: { readonly customerId: string }) {
  const customer = useStream(customerById$, customerId);
  // Must precede the next test, which would take a customer still being read for one that does not
  // exist.
  if (customer === undefined) return <ScreenLoading />;
  return customer ? <EditCustomer customer={customer} /> : <CustomerNotFound />;
}

const EditCustomer = ({ customer }: { readonly customer: Customer }) => (
  <EditCustomerView {...useEditCustomer(customer)} />
);

/**
 * Without `mayEdit` the form is still shown, but read-only and under a warning. The saved message
 * goes away as soon as the user types again or an error appears. Its `status` wrapper stays
 * mounted while empty, so that screen readers notice text arriving in it, and the alert inside is
 * `presentation` to avoid a second live region.
 */
function EditCustomerView({ customer, form, mayEdit, isSaved, save, cancel }: EditCustomerModel) {
  const t = useStrings();
  return (
    <CustomerFormPage
      title={customer.name}
      trailing={<CustomerNumber {...customer} />}
      notice={
        !mayEdit && (
          <Alert variant="warning" role="status">
            <TriangleAlert />
            {t.customerReadOnly}
          </Alert>
        )
      }
      form={form}
      isReadOnly={!mayEdit}
      onSave={save}
      onCancel={cancel}
    >
      <div role="status" className="empty:hidden">
        {isSaved && !form.error && !form.hasTyped && (
          <Alert variant="success" role="presentation">
            <CircleCheck />
            {t.customerSaved}
          </Alert>
        )}
      </div>
    </CustomerFormPage>
  );
}
