import { useState } from "react";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { countryOffers } from "#shared/constants/countries.ts";
import { hasVisibleText } from "#shared/utils/text-folding.ts";
import {
  type CustomerField,
  type CustomerFormValues,
  editsOf,
  type EnteredFields,
  type Problems,
  problemsOf,
  withEntered,
} from "#ui/features/customers/customer-form.ts";
import { useBrand } from "#ui/hooks/frame.ts";
import { useWrite, type Write } from "#ui/hooks/useWrite.ts";
import { useDuplicateCheck } from "#ui/screens/customers/useDuplicateCheck.ts";

export interface CustomerFormModel {
  readonly values: CustomerFormValues;
  readonly change: (field: CustomerField, text: string) => void;
  readonly problems: Problems;
  /** Another customer who already has this phone number. */
  readonly duplicate: Customer | undefined;
  readonly offersEmail: boolean;
  readonly canSave: boolean;
  readonly isSaving: boolean;
  /** Something that differs from what is stored. */
  readonly hasTyped: boolean;
  readonly error: string | undefined;
}

/**
 * State of the customer form: the stored values, overlaid with what the user has typed. An untouched field keeps
 * showing the latest stored value.
 */
export function useCustomerForm(shown: CustomerFormValues, exceptId?: string) {
  const offersEmail = countryOffers(useBrand()?.countryCode, "customerEmail");
  const [entered, setEntered] = useState<EnteredFields>({});
  const [showsProblems, setShowsProblems] = useState(false);
  const { isBusy, error, run } = useWrite("customers");

  const values = withEntered(shown, entered);
  const duplicate = useDuplicateCheck(values.phone, exceptId);
  const problems = problemsOf(values, entered);
  const form: CustomerFormModel = {
    values,
    change: (field, text) =>
      setEntered((entered) => ({ ...entered, [field]: { from: entered[field]?.from ?? shown[field], text } })),
    // Errors appear only after the first submit, so that a half-typed number is not marked wrong.
    problems: showsProblems ? problems : {},
    duplicate: isBusy ? undefined : duplicate,
    offersEmail,
    canSave: !isBusy && !duplicate && hasVisibleText(values.name) && hasVisibleText(values.phone),
    isSaving: isBusy,
    hasTyped: Object.keys(editsOf(entered)).length > 0,
    // The duplicate warning already explains a refused save, and links to the other customer.
    error: duplicate ? undefined : error,
  };
  return {
    form,
    entered,
    /** Validates and saves. Resolves to whether it saved. */
    submit: async (...[failureLog, save]: Parameters<Write["run"]>): Promise<boolean> => {
      setShowsProblems(true);
      return form.canSave && Object.keys(problems).length === 0 && run(failureLog, save);
    },
    /** Drops what was typed, so that the fields show the stored values again. */
    reset: (): void => {
      setEntered({});
      setShowsProblems(false);
    },
  };
}
