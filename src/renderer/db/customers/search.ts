import { combineLatest, firstValueFrom, map, type Observable } from "rxjs";
import { phoneKeyIn } from "#shared/business/customers/phone-key.ts";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { foldDigitsToAscii, foldLettersForMatching, nameTokensFor } from "#shared/utils/text-folding.ts";
import { projection } from "#ui/db/projection.ts";
import { findBrand$ } from "#ui/db/readers.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** The most customers that one search returns. */
export const CUSTOMER_SEARCH_LIMIT = 25;

/** The fields that a result row shows. */
export type CustomerMatch = Pick<Customer, "id" | "name" | "phone" | "deviceCode" | "customerNumber">;

interface CustomerSearch {
  readonly brandId: string;
  /** As typed: a piece of a name, or the beginning or the end of a phone number. */
  readonly term: string;
  readonly limit?: number;
}

/**
 * Live search results. A database index cannot match the middle of a word, so a small entry per customer is kept in
 * memory. Searching 30,000 takes a few milliseconds, and the results render in the same frame as the typed letter.
 */
export const customerSearch$ = (
  database: TillDatabase,
  { brandId, term, limit = CUSTOMER_SEARCH_LIMIT }: CustomerSearch,
): Observable<readonly CustomerMatch[]> =>
  combineLatest([directoryOf(database), findBrand$(database, brandId)]).pipe(
    map(([directory, brand]) => findMatches(directory.values(), { brandId, term, limit }, brand?.countryCode)),
  );

/** Loads the directory in advance, so that the first search is as fast as later ones. */
export const prepareCustomerSearch = (database: TillDatabase): void =>
  void directoryOf(database).subscribe({ error: () => {} }); // The next search reports a failure.

/** Runs the search once and returns whole documents. */
export async function searchCustomers(database: TillDatabase, search: CustomerSearch): Promise<readonly Customer[]> {
  if (search.term.trim() === "") return [];
  const matches = await firstValueFrom(customerSearch$(database, search));
  return database.customers.getMany(matches.map(({ id }) => id));
}

interface Entry extends CustomerMatch {
  readonly brandId: string;
  readonly phoneKey: string;
  /** The folded words of the name. */
  readonly words: string;
}

const directories = new WeakMap<TillDatabase, Observable<ReadonlyMap<string, Entry>>>();

function directoryOf(database: TillDatabase): Observable<ReadonlyMap<string, Entry>> {
  let directory = directories.get(database);
  if (!directory) {
    directory = projection(database, "customers", entryOf);
    directories.set(database, directory);
  }
  return directory;
}

function entryOf(customer: Customer): Entry | undefined {
  if (customer.deletedAt !== "") return undefined;
  const { id, brandId, name, nameTokens = [], phone, phoneNormalized, deviceCode, customerNumber } = customer;
  const words = nameTokens.length > 0 ? nameTokens.join(" ") : foldLettersForMatching(name);
  return { id, brandId, name, phone, deviceCode, customerNumber, phoneKey: phoneNormalized, words };
}

function findMatches(
  entries: Iterable<Entry>,
  { brandId, term, limit }: Required<CustomerSearch>,
  country: CountryCode | undefined,
): readonly CustomerMatch[] {
  const typed = foldDigitsToAscii(term).trim();
  const [first, then] = isPhoneLikeTerm(typed) ? phoneTests(typed, country) : nameTests(typed);
  const found: Entry[] = [];
  const others: Entry[] = [];
  for (const entry of entries) {
    if (entry.brandId !== brandId) continue;
    if (first(entry)) found.push(entry);
    else if (others.length < limit && then(entry)) others.push(entry);
    if (found.length === limit) break;
  }
  return [...found, ...others].slice(0, limit);
}

/** Entries that pass the first test are listed before those that pass the second. */
type Tests = readonly [(entry: Entry) => boolean, (entry: Entry) => boolean];

function nameTests(typed: string): Tests {
  const wanted = nameTokensFor(typed);
  if (wanted.length === 0) return [matchesNothing, matchesNothing];
  const whole = wanted.join(" ");
  return [
    // Exact matches first: many customers are registered under a first name alone, which hundreds of longer names
    // contain.
    ({ words }) => words === whole,
    ({ words }) => wanted.every((piece) => words.includes(piece)),
  ];
}

function phoneTests(typed: string, country: CountryCode | undefined): Tests {
  const key = phoneKeyIn(country, typed);
  const suffix = phoneSuffixDigits(typed);
  return [
    ({ phoneKey }) => phoneKey.startsWith(key),
    // Typed without the leading zero, or only the last digits.
    ({ phoneKey }) => phoneKey.startsWith(`0${key}`) || phoneKey.endsWith(suffix),
  ];
}

const matchesNothing = () => false;

/** True for a term with digits and no letters. */
export const isPhoneLikeTerm = (term: string): boolean => /\d/.test(foldDigitsToAscii(term)) && !/\p{L}/u.test(term);

/** The last nine digits are the same with and without a country code. */
const phoneSuffixDigits = (typed: string): string => typed.replace(/\D/g, "").slice(-9);
