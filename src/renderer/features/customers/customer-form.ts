import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { MAX_SHORT_TEXT_LENGTH } from "#shared/constants/field-limits.ts";
import { phoneSchema } from "#shared/inputs/blocks.ts";
import { optionalCustomerEmailSchema } from "#shared/inputs/customers.ts";
import { hasVisibleText } from "#shared/utils/text-folding.ts";
import { isPhoneLikeTerm } from "#ui/db/customers/search.ts";
import type { CustomerEdits } from "#ui/db/customers/update-customer.ts";
import type { StringKey } from "#ui/strings/string-table.ts";

/** The text in the form's fields. */
export type CustomerFormValues = Readonly<Record<keyof CustomerEdits, string>>;
export type CustomerField = keyof CustomerFormValues;

export const EMPTY_CUSTOMER_FORM: CustomerFormValues = { name: "", phone: "", address: "", notes: "", email: "" };

export const formOf = ({ name, phone, address = "", notes = "", email = "" }: Customer): CustomerFormValues => ({
  name,
  phone,
  address,
  notes,
  email,
});

/** A term that is too long for its field is left out: a field's `maxLength` only limits what is typed. */
export const formForSearch = (term: string): CustomerFormValues =>
  term.length > MAX_SHORT_TEXT_LENGTH
    ? EMPTY_CUSTOMER_FORM
    : { ...EMPTY_CUSTOMER_FORM, [isPhoneLikeTerm(term) ? "phone" : "name"]: term };

/** The fields that the user has typed in: the current text, and the value before the first keystroke. */
export type EnteredFields = Readonly<Partial<Record<CustomerField, { readonly from: string; readonly text: string }>>>;

export const withEntered = (shown: CustomerFormValues, entered: EnteredFields): CustomerFormValues => ({
  ...shown,
  ...Object.fromEntries(Object.entries(entered).map(([field, { text }]) => [field, text])),
});

/** Returns only the changed fields, so that saving does not overwrite another till's changes to the others. */
export function editsOf(entered: EnteredFields): CustomerEdits {
  const edits: Record<string, string | null> = {};
  for (const [field, { from, text }] of Object.entries(entered)) {
    const [before, after] = [from.trim(), text.trim()];
    if (after !== before) edits[field] = after === "" ? null : after;
  }
  return edits;
}

/** The stored texts that the user saw in the fields before typing. */
export const seenIn = (entered: EnteredFields): Readonly<Partial<CustomerFormValues>> =>
  Object.fromEntries(Object.entries(entered).map(([field, { from }]) => [field, from]));

export type Problems = Readonly<Partial<Record<CustomerField, StringKey>>>;

/** Checks the required fields always, and the format only of what the user has typed: stored values are not theirs to fix. */
export function problemsOf(values: CustomerFormValues, { phone, email }: EnteredFields): Problems {
  const isPhoneInvalid = phone && !phoneSchema.safeParse(phone.text).success;
  const isEmailInvalid = email && !optionalCustomerEmailSchema.safeParse(email.text).success;
  return {
    ...(!hasVisibleText(values.name) && { name: "customerNameRequired" }),
    ...(isPhoneInvalid && { phone: "customerPhoneInvalid" }),
    ...(!hasVisibleText(values.phone) && { phone: "customerPhoneRequired" }),
    ...(isEmailInvalid && { email: "customerEmailInvalid" }),
  };
}
