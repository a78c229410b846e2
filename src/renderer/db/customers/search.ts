import { combineLatest, firstValueFrom, map, type Observable } from "rxjs";
import { phoneKeyIn } from "#shared/business/customers/phone-key.ts";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { foldDigitsToAscii, foldLettersForMatching, nameTokensFor } from "#shared/utils/text-folding.ts";
import { projection } from "#ui/db/projection.ts";
import { findBrand$ } from "#ui/db/readers.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** The most customers that one search answers. */
export const CUSTOMER_SEARCH_LIMIT = 25;

/** What a list shows of a customer. */
export type CustomerMatch = Pick<Customer, "id" | "name" | "phone" | "deviceCode" | "customerNumber">;

export interface CustomerSearch {
  readonly brandId: string;
  /** As typed: a piece of a name, or the beginning or the end of a phone number. */
  readonly term: string;
  readonly limit?: number;
}

/**
 * The customers that fit what is typed. No index of the database knows the middle of a word, so the whole directory stands
 * in memory, small, from the first question on: thirty thousand names are searched within a few milliseconds, and the
 * answer is there before the typed letter is painted.
 */
export const customerSearch$ = (
  database: TillDatabase,
  { brandId, term, limit = CUSTOMER_SEARCH_LIMIT }: CustomerSearch,
): Observable<readonly CustomerMatch[]> =>
  combineLatest([directoryOf(database), findBrand$(database, brandId)]).pipe(
    map(([directory, brand]) => findMatches(directory.values(), { brandId, term, limit }, brand?.countryCode)),
  );

/** Reads the directory before anybody asks, so that the first letter is answered as fast as the tenth. */
export const prepareCustomerSearch = (database: TillDatabase): void =>
  void directoryOf(database).subscribe({ error: () => {} }); // Who asks then hears of the failure.

/** The same once, with the whole documents. */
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

/** Who comes first, and who comes after them. */
type Tests = readonly [(entry: Entry) => boolean, (entry: Entry) => boolean];

function nameTests(typed: string): Tests {
  const wanted = nameTokensFor(typed);
  if (wanted.length === 0) return [nobody, nobody];
  const whole = wanted.join(" ");
  return [
    // Many are known by a first name alone, which hundreds of others have too.
    ({ words }) => words === whole,
    ({ words }) => wanted.every((piece) => words.includes(piece)),
  ];
}

function phoneTests(typed: string, country: CountryCode | undefined): Tests {
  const key = phoneKeyIn(country, typed);
  const suffix = phoneSuffixDigits(typed);
  return [
    ({ phoneKey }) => phoneKey.startsWith(key),
    // The number without the zero that it is dialled with; or its last digits.
    ({ phoneKey }) => phoneKey.startsWith(`0${key}`) || phoneKey.endsWith(suffix),
  ];
}

const nobody = () => false;

/** Digits and the signs between them; a name has letters. */
export const isPhoneLikeTerm = (term: string): boolean => /\d/.test(foldDigitsToAscii(term)) && !/\p{L}/u.test(term);

/** A number's last nine digits are the same with and without its country's code, however that was written. */
const phoneSuffixDigits = (typed: string): string => typed.replace(/\D/g, "").slice(-9);
