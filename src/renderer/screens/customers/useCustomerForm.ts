import { useState } from "react";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { countryOffers } from "#shared/constants/countries.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import {
  type CustomerField,
  type CustomerFormValues,
  editsOf,
  type Entered,
  type Problems,
  problemsOf,
  withEntered,
} from "#ui/screens/customers/customer-form.ts";
import { useDuplicateCheck } from "#ui/screens/customers/useDuplicateCheck.ts";
import { useTask } from "#ui/screens/useTask.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface CustomerFormModel {
  readonly values: CustomerFormValues;
  readonly change: (field: CustomerField, text: string) => void;
  readonly problems: Problems;
  /** Who has the phone number already. */
  readonly duplicate: Customer | undefined;
  readonly offersEmail: boolean;
  readonly canSave: boolean;
  readonly isSaving: boolean;
  readonly error: string | undefined;
}

/**
 * The boxes of a customer: what is shown, with what the person has entered laid over it. Where nothing was entered, a box
 * follows what is stored.
 */
export function useCustomerForm(shown: CustomerFormValues, exceptId?: string) {
  const t = useStrings();
  const offersEmail = countryOffers(useBrand()?.countryCode, "customerEmail");
  const [entered, setEntered] = useState<Entered>({});
  const [isJudged, setJudged] = useState(false);
  const { isBusy, error, run } = useTask((failure) => errorText(renderError(failure, t)));

  const values = withEntered(shown, entered);
  const duplicate = useDuplicateCheck(values.phone, exceptId);
  const problems = problemsOf(entered);
  // Two tills may have registered one number: whose it was before may keep it, and everything else can be changed.
  const keepsOwnPhone = exceptId !== undefined && editsOf(entered).phone === undefined;
  const form: CustomerFormModel = {
    values,
    change: (field, text) =>
      setEntered((entered) => ({ ...entered, [field]: { from: entered[field]?.from ?? shown[field], text } })),
    // A number that is still being typed isn't wrong yet.
    problems: isJudged ? problems : {},
    duplicate: isBusy ? undefined : duplicate,
    offersEmail,
    canSave: !isBusy && values.name.trim() !== "" && values.phone.trim() !== "" && (!duplicate || keepsOwnPhone),
    isSaving: isBusy,
    error,
  };
  return {
    form,
    entered,
    /** Saves what is in order, and answers whether it was saved. */
    submit: async (save: () => Promise<unknown>): Promise<boolean> => {
      setJudged(true);
      return form.canSave && !problems.phone && !problems.email && run(save);
    },
    forgetEntered: () => setEntered({}),
  };
}
