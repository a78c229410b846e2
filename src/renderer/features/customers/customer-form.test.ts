import { expect, it } from "vitest";
import { phoneKeyIn } from "#shared/business/customers/phone-key.ts";
import {
  editsOf,
  type EnteredFields,
  formForSearch,
  problemsOf,
  withEntered,
  EMPTY_CUSTOMER_FORM,
} from "#ui/features/customers/customer-form.ts";
import { matchedPart } from "#ui/screens/customers/matched-part.ts";

it("saves what the person changed, and leaves the other boxes to whoever changed them meanwhile", () => {
  const entered: EnteredFields = {
    name: { from: "Sara", text: "Sara " },
    notes: { from: "", text: " calls after lunch " },
    address: { from: "Enqelab 4", text: " " },
  };
  expect(editsOf(entered)).toEqual({ notes: "calls after lunch", address: null });
  const stored = { ...EMPTY_CUSTOMER_FORM, phone: "0913 new", address: "Enqelab 5" };
  expect(withEntered(stored, entered)).toMatchObject({ phone: "0913 new", address: " ", notes: " calls after lunch " });
});

it.each([
  [
    { phone: "none", email: "sara@" },
    { phone: "customerPhoneInvalid", email: "customerEmailInvalid" },
  ],
  [
    { name: "\u200c ", phone: " " },
    { name: "customerNameRequired", phone: "customerPhoneRequired" },
  ],
  [{ phone: "۰۹۱۲", email: " " }, {}],
  [{}, {}],
])("typing %j over a stored customer gives the errors %j", (typed, problems) => {
  const stored = { ...EMPTY_CUSTOMER_FORM, name: "Sara", phone: "0912", email: "stored long ago" };
  const entered = Object.fromEntries(Object.entries(typed).map(([field, text]) => [field, { from: "", text }]));
  expect(problemsOf(withEntered(stored, entered), entered)).toEqual(problems);
});

it.each([
  ["a name", "Sara", { name: "Sara", phone: "" }],
  ["a number", "۰۹۱۲ 348", { name: "", phone: "۰۹۱۲ 348" }],
  ["a text that no field can hold", "a".repeat(201), { name: "", phone: "" }],
])("prefills a new customer from a search for %s", (_, term, form) => {
  expect(formForSearch(term)).toMatchObject(form);
});

it.each([
  ["0912 348 7716", "0912348", "0912 348"],
  ["0912 348 7716", "7716", "7716"],
  ["0912 771 7716", "771", "771"],
  ["+98 (912) 348-7716", "0912348", "912) 348"],
  ["۰۹۱۲ ۳۴۸", "09123", "۰۹۱۲ ۳"],
  ["0912 345 9891", "9891", "9891"],
  ["0912 345 6789", "9891", "091"],
  ["0912 348 7716", "", ""],
  ["0912 348 7716", "555", ""],
])("marks the part of the phone %s that matches %s", (phone, typed, part) => {
  expect(phone.slice(...matchedPart(phone, typed, phoneKeyIn("IR", typed)))).toBe(part);
});
