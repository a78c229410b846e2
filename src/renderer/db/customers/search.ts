import { combineLatest, firstValueFrom, map, type Observable } from "rxjs";
import { phoneKeyIn } from "#shared/business/customers/phone-key.ts";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { digitsOf } from "#shared/utils/phone.ts";
import { foldDigitsToAscii, foldLettersForMatching, nameTokensFor } from "#shared/utils/text-folding.ts";
import { startAhead } from "#ui/db/branch-reads.ts";
import { projection } from "#ui/db/projection.ts";
import { findBrand$ } from "#ui/db/readers.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** The most customers that a list of them shows. */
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
export const prepareCustomerSearch = (database: TillDatabase): void => void startAhead(directoryOf(database));

/**
 * Everybody whom a term can mean, for finding their orders. Orders outlive their customer, so archived ones are included.
 * Runs once.
 */
export async function customerIdsOfTerm(
  database: TillDatabase,
  { brandId, term }: Pick<CustomerSearch, "brandId" | "term">,
): Promise<readonly string[]> {
  const [directory, brand] = await firstValueFrom(
    combineLatest([directoryOf(database), findBrand$(database, brandId)]),
  );
  const tests = testsOf(term, brand?.countryCode);
  return [...directory.values()]
    .filter((entry) => entry.brandId === brandId && tests.some((matches) => matches(entry)))
    .map(({ id }) => id);
}

/** The same search, for a name and a phone that are at hand. */
export function customerMatcher(
  term: string,
  country: CountryCode | undefined,
): (customer: Pick<Customer, "name" | "phone">) => boolean {
  const tests = testsOf(term, country);
  return ({ name, phone }) => {
    const keys = { words: nameTokensFor(name).join(" "), phoneKey: phoneKeyIn(country, phone) };
    return tests.some((matches) => matches(keys));
  };
}

interface SearchKeys {
  readonly phoneKey: string;
  /** The folded words of the name. */
  readonly words: string;
}

interface Entry extends CustomerMatch, SearchKeys {
  readonly brandId: string;
  readonly isArchived: boolean;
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

function entryOf(customer: Customer): Entry {
  const { id, brandId, name, nameTokens = [], phone, phoneNormalized, deviceCode, customerNumber } = customer;
  const words = nameTokens.length > 0 ? nameTokens.join(" ") : foldLettersForMatching(name);
  const isArchived = customer.deletedAt !== "";
  return { id, brandId, name, phone, deviceCode, customerNumber, phoneKey: phoneNormalized, words, isArchived };
}

function findMatches(
  entries: Iterable<Entry>,
  { brandId, term, limit }: Required<CustomerSearch>,
  country: CountryCode | undefined,
): readonly CustomerMatch[] {
  const ranks = testsOf(term, country).map((matches) => ({ matches, found: [] as Entry[] }));
  for (const entry of entries) {
    if (entry.brandId !== brandId || entry.isArchived) continue;
    // Once a rank is full, nothing after it is listed, so it does not matter what the later ones take.
    const rank = ranks.find(({ matches, found }) => found.length < limit && matches(entry));
    rank?.found.push(entry);
    if (ranks[0]?.found.length === limit) break;
  }
  return ranks.flatMap(({ found }) => found).slice(0, limit);
}

/** Entries that pass an earlier test are listed before those that pass only a later one. */
type Tests = readonly ((keys: SearchKeys) => boolean)[];

function testsOf(term: string, country: CountryCode | undefined): Tests {
  const typed = foldDigitsToAscii(term).trim();
  return isPhoneLikeTerm(typed) ? phoneTests(typed, country) : nameTests(typed);
}

function nameTests(typed: string): Tests {
  const wanted = nameTokensFor(typed);
  if (wanted.length === 0) return [];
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
  const digits = digitsOf(typed);
  // The last nine digits are the same with and without a country code.
  const suffix = digits.slice(-9);
  return [
    ({ phoneKey }) => phoneKey.startsWith(digits),
    ({ phoneKey }) => phoneKey.endsWith(suffix),
    // Typed with a country code, or without the leading zero. This comes last: "9123" and "9891" may also be the last
    // digits of one number, which the thousands that begin with 09123 or 091 would push out of the list.
    ({ phoneKey }) => phoneKey.startsWith(key) || phoneKey.startsWith(`0${key}`),
  ];
}

/** True for a term with digits and no letters. */
export const isPhoneLikeTerm = (term: string): boolean => /\d/.test(foldDigitsToAscii(term)) && !/\p{L}/u.test(term);
