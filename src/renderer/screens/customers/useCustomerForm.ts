import { useState } from "react";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { countryOffers } from "#shared/constants/countries.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { useWrite, type Write } from "#ui/hooks/useWrite.ts";
import {
  type CustomerField,
  type CustomerFormValues,
  type Entered,
  type Problems,
  problemsOf,
  withEntered,
} from "#ui/screens/customers/customer-form.ts";
import { useDuplicateCheck } from "#ui/screens/customers/useDuplicateCheck.ts";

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
  const offersEmail = countryOffers(useBrand()?.countryCode, "customerEmail");
  const [entered, setEntered] = useState<Entered>({});
  const [isJudged, setJudged] = useState(false);
  const { isBusy, error, run } = useWrite("customers");

  const values = withEntered(shown, entered);
  const duplicate = useDuplicateCheck(values.phone, exceptId);
  const problems = problemsOf(entered);
  const form: CustomerFormModel = {
    values,
    change: (field, text) =>
      setEntered((entered) => ({ ...entered, [field]: { from: entered[field]?.from ?? shown[field], text } })),
    // A number that is still being typed isn't wrong yet.
    problems: isJudged ? problems : {},
    duplicate: isBusy ? undefined : duplicate,
    offersEmail,
    canSave: !isBusy && !duplicate && values.name.trim() !== "" && values.phone.trim() !== "",
    isSaving: isBusy,
    // The warning about the number says more than the refusal of it.
    error: duplicate ? undefined : error,
  };
  return {
    form,
    entered,
    /** Saves what is in order. Answers whether it was saved: the boxes then show what is stored. */
    submit: async (...[failed, save]: Parameters<Write["run"]>): Promise<boolean> => {
      setJudged(true);
      const isDone = form.canSave && !problems.phone && !problems.email && (await run(failed, save));
      if (isDone) {
        setEntered({});
        setJudged(false);
      }
      return isDone;
    },
  };
}
