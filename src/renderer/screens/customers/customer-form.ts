import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { phoneSchema } from "#shared/inputs/blocks.ts";
import { optionalCustomerEmailSchema } from "#shared/inputs/customers.ts";
import type { CustomerEdits } from "#ui/db/customers/update-customer.ts";
import type { StringKey } from "#ui/strings/string-table.ts";

/** What stands in the boxes. */
export interface CustomerFormValues {
  readonly name: string;
  readonly phone: string;
  readonly address: string;
  readonly notes: string;
  readonly email: string;
}
export type CustomerField = keyof CustomerFormValues;

export const EMPTY_CUSTOMER_FORM: CustomerFormValues = { name: "", phone: "", address: "", notes: "", email: "" };

export const formOf = ({ name, phone, address = "", notes = "", email = "" }: Customer): CustomerFormValues => ({
  name,
  phone,
  address,
  notes,
  email,
});

/** What a person entered, by field, and what stood there when they began. */
export type Entered = Readonly<Partial<Record<CustomerField, { readonly from: string; readonly text: string }>>>;

export const withEntered = (shown: CustomerFormValues, entered: Entered): CustomerFormValues => ({
  ...shown,
  ...Object.fromEntries(Object.entries(entered).map(([field, { text }]) => [field, text])),
});

/** The fields that the person changed. The others are left to whoever changes them meanwhile, at another till perhaps. */
export function editsOf(entered: Entered): CustomerEdits {
  const edits: Record<string, string | null> = {};
  for (const [field, { from, text }] of Object.entries(entered)) {
    const [before, after] = [from.trim(), text.trim()];
    if (after !== before) edits[field] = after === "" ? null : after;
  }
  return edits;
}

export type Problems = Readonly<Partial<Record<CustomerField, StringKey | undefined>>>;

/** What is wrong with what was entered, to be said beside its box. */
export function problemsOf({ phone, email }: Entered): Problems {
  return {
    phone: phone && !phoneSchema.safeParse(phone.text).success ? "customerPhoneInvalid" : undefined,
    email: email && !optionalCustomerEmailSchema.safeParse(email.text).success ? "customerEmailInvalid" : undefined,
  };
}
