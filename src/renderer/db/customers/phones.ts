import { from, map, type Observable, of, switchMap } from "rxjs";
import { phoneKeyIn } from "#shared/business/customers/phone-key.ts";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { type AppError, appError } from "#shared/errors.ts";
import type { ReadSteps } from "#ui/db/store/collection-steps.ts";
import { isLiveRecord } from "#ui/db/store/index-helpers.ts";
import type { Steps } from "#ui/db/store/port.ts";
import type { Query } from "#ui/db/store/query.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/*
 * A phone number identifies a customer: it is unique within a brand, retired customers included. Numbers are compared
 * by a normalised key, so the way they were typed does not matter.
 */

/** Returns `undefined` until the brand has been replicated to this terminal. */
export const brandCountry = async (database: TillDatabase, brandId: string): Promise<CountryCode | undefined> =>
  (await database.brands.get(brandId))?.countryCode;

interface PhoneLookup {
  readonly brandId: string;
  /** As typed. */
  readonly phone: string;
  /** The customer being edited, whose own number is not a duplicate. */
  readonly exceptId?: string | undefined;
}

/** Returns the customer with this number, preferring a live record to a retired one. */
export const findCustomerByPhone = async (database: TillDatabase, lookup: PhoneLookup): Promise<Customer | undefined> =>
  (await findCustomersByPhone(database, lookup))[0];

/** Returns the live records first. There are several if two tills registered the same person while offline. */
export async function findCustomersByPhone(
  database: TillDatabase,
  { brandId, phone, exceptId }: PhoneLookup,
): Promise<readonly Customer[]> {
  const key = phoneKeyIn(await brandCountry(database, brandId), phone);
  const holders = key === "" ? [] : await database.customers.find(holdersOf(brandId, key)).exec();
  return holders.filter(({ id }) => id !== exceptId);
}

/** The live version of `findCustomerByPhone`, for the duplicate warning while typing. */
export const customerWithPhone$ = (
  database: TillDatabase,
  { brandId, phone, exceptId }: PhoneLookup,
): Observable<Customer | undefined> =>
  from(brandCountry(database, brandId)).pipe(
    map((country) => phoneKeyIn(country, phone)),
    switchMap((key) => (key === "" ? of([]) : database.customers.find(holdersOf(brandId, key)).$)),
    map((holders) => holders.find(({ id }) => id !== exceptId)),
  );

/** Runs inside a transaction, so that no other write can take the number between the check and the insert. */
export function* holderOfPhone(
  customers: ReadSteps<"customers">,
  brandId: string,
  phoneNormalized: string,
  exceptId?: string,
): Steps<Customer | undefined> {
  return (yield* holdersOfPhone(customers, brandId, phoneNormalized)).find(({ id }) => id !== exceptId);
}

export function* holdersOfPhone(
  customers: ReadSteps<"customers">,
  brandId: string,
  phoneNormalized: string,
): Steps<readonly Customer[]> {
  return phoneNormalized === "" ? [] : yield* customers.find(holdersOf(brandId, phoneNormalized));
}

const PHONE_INDEX = ["deletedAt", "brandId", "phoneNormalized"] as const;

const holdersOf = (brandId: string, phoneNormalized: string): Query<"customers"> => ({
  anyOf: [
    { selector: { deletedAt: "", brandId, phoneNormalized }, index: PHONE_INDEX },
    { selector: { deletedAt: { $gt: "" }, brandId, phoneNormalized }, index: PHONE_INDEX },
  ],
  sort: { deletedAt: "asc" },
});

export const duplicatePhoneError = (holder: Customer): AppError =>
  appError(
    "DUPLICATE",
    isLiveRecord("customers", holder)
      ? "A customer with this phone number already exists. Open that record instead of creating a second one, so their order history and balance stay together."
      : "This phone number belongs to a customer who was retired. Restore that record rather than creating a second one, so their order history and balance stay together.",
    { collection: "customers", field: "phone" },
  );
