import { useState } from "react";
import { useNavigate } from "react-router";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { updateCustomer } from "#ui/db/customers/update-customer.ts";
import { editsOf, formOf, seenIn } from "#ui/features/customers/customer-form.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { type CustomerFormModel, useCustomerForm } from "#ui/screens/customers/useCustomerForm.ts";
import { useActor, useSession } from "#ui/session/session-value.ts";

export interface EditCustomerModel {
  readonly customer: Customer;
  readonly form: CustomerFormModel;
  readonly mayEdit: boolean;
  /** The last save succeeded. */
  readonly isSaved: boolean;
  readonly save: () => void;
  readonly cancel: () => void;
}

export function useEditCustomer(customer: Customer): EditCustomerModel {
  const { database } = useBoot();
  const actor = useActor();
  const navigate = useNavigate();
  const [isSaved, setSaved] = useState(false);
  const { form, entered, submit, reset } = useCustomerForm(formOf(customer), customer.id);

  async function save() {
    setSaved(false);
    const edits = editsOf(entered);
    const isDone = await submit("could not save a customer", async () => {
      if (Object.keys(edits).length === 0) return;
      await updateCustomer(database, customer.id, edits, actor(), { seen: seenIn(entered) });
    });
    if (isDone) reset();
    setSaved(isDone);
  }
  return {
    customer,
    form,
    mayEdit: useSession().can("customer.update"),
    isSaved,
    save: () => void save(),
    cancel: () => void navigate(pathTo(ROUTES.customerRecord, { customerId: customer.id }), { replace: true }),
  };
}
