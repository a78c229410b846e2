import { useState } from "react";
import { useNavigate } from "react-router";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { editsOf, formOf } from "#ui/screens/customers/customer-form.ts";
import { saveCustomer } from "#ui/screens/customers/customerActions.ts";
import { customerPath } from "#ui/screens/customers/paths.ts";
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
  const { form, entered, submit, forgetEntered } = useCustomerForm(formOf(customer), customer.id);

  async function save() {
    setSaved(false);
    const isDone = await submit(() => saveCustomer(database, customer, editsOf(entered), actor()));
    if (!isDone) return;
    forgetEntered();
    setSaved(true);
  }
  return {
    customer,
    form,
    mayEdit: useSession().can("customer.update"),
    isSaved,
    save: () => void save(),
    cancel: () => void navigate(customerPath(customer.id), { replace: true }),
  };
}
