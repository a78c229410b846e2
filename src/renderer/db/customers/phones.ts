import { from, map, type Observable, of, switchMap } from "rxjs";
import { phoneKeyIn } from "#shared/business/customers/phone-key.ts";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { type AppError, appError } from "#shared/errors.ts";
import { readHeadOfficeHas } from "#ui/db/outbox/outbox.ts";
import type { ReadSteps } from "#ui/db/store/collection-steps.ts";
import { isLiveRecord } from "#ui/db/store/index-helpers.ts";
import type { Steps } from "#ui/db/store/port.ts";
import type { Query } from "#ui/db/store/query.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/*
 * A phone number identifies a customer: it is unique within a brand, retired customers included. Numbers are compared
 * by a normalised key, so the way they were typed does not matter.
 *
 * Two tills can still register the same person while offline. Head office keeps the record that arrives first, and the
 * other one stays at its till, where it is listed as refused until its number is free again.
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
export const findCustomerByPhone = async (
  database: TillDatabase,
  { brandId, phone, exceptId }: PhoneLookup,
): Promise<Customer | undefined> => {
  const key = phoneKeyIn(await brandCountry(database, brandId), phone);
  return database.read(["customers", "sync_state"], ({ customers }) =>
    holderOfPhone(customers, brandId, key, exceptId),
  );
};

/** The live version of `findCustomerByPhone`, for the duplicate warning while typing. */
export const customerWithPhone$ = (database: TillDatabase, lookup: PhoneLookup): Observable<Customer | undefined> =>
  from(brandCountry(database, lookup.brandId)).pipe(
    map((country) => phoneKeyIn(country, lookup.phone)),
    switchMap((key) => (key === "" ? of([]) : database.customers.find(holdersOf(lookup.brandId, key)).$)),
    switchMap((holders) => (holders.length === 0 ? of(undefined) : from(findCustomerByPhone(database, lookup)))),
  );

/**
 * A step for a transaction over `customers` and `sync_state`. Runs inside it, so that no other write can take the number
 * between the check and the insert.
 */
export function* holderOfPhone(
  customers: ReadSteps<"customers">,
  brandId: string,
  phoneNormalized: string,
  exceptId?: string,
): Steps<Customer | undefined> {
  if (phoneNormalized === "") return undefined;
  for (const holder of yield* customers.find(holdersOf(brandId, phoneNormalized))) {
    const kept = yield* keptRecordOf(customers, holder);
    if (holder.id !== exceptId && kept.id !== exceptId) return kept;
  }
  return undefined;
}

/**
 * Returns the record that head office kept instead of this one, or this one. A step for a transaction over `customers` and
 * `sync_state`.
 */
export function* keptRecordOf(customers: ReadSteps<"customers">, customer: Customer): Steps<Customer> {
  const { id, brandId, phoneNormalized } = customer;
  const others = (yield* customers.find(holdersOf(brandId, phoneNormalized))).filter((one) => one.id !== id);
  if (others.length === 0 || (yield* readHeadOfficeHas("customers", id)) === "yes") return customer;
  for (const other of others) if ((yield* readHeadOfficeHas("customers", other.id)) === "yes") return other;
  return customer;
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
