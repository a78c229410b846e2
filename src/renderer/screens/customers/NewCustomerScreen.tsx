/*
 * Draws the form for registering a customer, with a consent tick below the fields when the model
 * calls for one.
 */
import { ConsentTick } from "#ui/features/customers/ConsentTick.tsx";
import { CustomerFormPage } from "#ui/screens/customers/CustomerFormPage.tsx";
import { type NewCustomerModel, useNewCustomer } from "#ui/screens/customers/useNewCustomer.ts";
import { useStrings } from "#ui/strings/language.tsx";

export const NewCustomerScreen = () => <NewCustomerView {...useNewCustomer()} />;

/**
 * `isConsentGiven` has three states: `undefined` leaves the tick out, while `false` shows it
 * unticked. A plain truth test would hide it before anyone could tick it.
 */
function NewCustomerView({ form, isConsentGiven, giveConsent, save, cancel }: NewCustomerModel) {
  const t = useStrings();
  return (
    <CustomerFormPage title={t.addCustomer} form={form} onSave={save} onCancel={cancel}>
      {isConsentGiven !== undefined && (
        <ConsentTick
          checked={isConsentGiven}
          onChange={giveConsent}
          disabled={form.isSaving}
          forEmail={form.offersEmail}
        />
      )}
    </CustomerFormPage>
  );
}
