import { useState } from "react";
import { useLocation, useNavigate } from "react-router";
import { log } from "#bridge/page/client.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { createCustomer } from "#ui/db/customers/create-customer.ts";
import { type CustomerFormValues, formForSearch } from "#ui/features/customers/customer-form.ts";
import { useCrmOn } from "#ui/features/customers/useCrmOn.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { type CustomerFormModel, useCustomerForm } from "#ui/screens/customers/useCustomerForm.ts";
import { useActor, useSession } from "#ui/session/session-value.ts";

export interface NewCustomerModel {
  readonly form: CustomerFormModel;
  /** The consent checkbox. `undefined` hides it, when the brand's CRM switch is off. */
  readonly isConsentGiven: boolean | undefined;
  readonly giveConsent: (isGiven: boolean) => void;
  readonly save: () => void;
  readonly cancel: () => void;
}

export function useNewCustomer(): NewCustomerModel {
  const { database, terminal } = useBoot();
  const { session } = useSession();
  const actor = useActor();
  const navigate = useNavigate();
  const { state } = useLocation();
  const asksConsent = useCrmOn();
  const [isConsentGiven, giveConsent] = useState(false);
  const [isRegistered, setRegistered] = useState(false);
  const { form, submit } = useCustomerForm(startFrom(state));

  const save = () =>
    submit("could not register a customer", async () => {
      const { brandId = "", deviceId } = terminal;
      const context = { brandId, deviceId, actor: actor(), storeId: session?.activeStoreId };
      const { email, ...values } = form.values;
      const { id, customerNumber, deviceCode } = await createCustomer(database, context, {
        ...values,
        email: form.offersEmail ? email : undefined,
        consentGranted: asksConsent && isConsentGiven,
      });
      log.info("customers", "customer registered", { customerNumber, deviceCode });
      setRegistered(true);
      void navigate(pathTo(ROUTES.customerRecord, { customerId: id }), { replace: true });
    });
  return {
    // Until the record has rendered, the form must not offer Save again or call the new customer a duplicate.
    form: isRegistered ? { ...form, isSaving: true, canSave: false, duplicate: undefined } : form,
    isConsentGiven: asksConsent ? isConsentGiven : undefined,
    giveConsent,
    save: () => void save(),
    cancel: () => void navigate(ROUTES.customers.path, { replace: true }),
  };
}

/** Prefills the form with a search term that found no customer. */
function startFrom(state: unknown): CustomerFormValues {
  const searched = typeof state === "object" && state !== null && "searched" in state ? state.searched : undefined;
  return formForSearch(typeof searched === "string" ? searched : "");
}
