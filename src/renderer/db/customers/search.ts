import { combineLatest, firstValueFrom, map, type Observable } from "rxjs";
import { phoneKeyIn } from "#shared/business/customers/phone-key.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { digitsOf } from "#shared/utils/phone.ts";
import { foldDigitsToAscii, nameTokensFor } from "#shared/utils/text-folding.ts";
import { startAhead } from "#ui/db/branch-reads.ts";
import { type CustomerMatch, type DirectoryEntry, directoryOf, type SearchKeys } from "#ui/db/customers/directory.ts";
import { knownSameCustomers$, sameCustomers$ } from "#ui/db/customers/same-customer.ts";
import { findBrand$ } from "#ui/db/readers.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** The most customers that a list of them shows. */
export const CUSTOMER_SEARCH_LIMIT = 25;

interface CustomerSearch {
  readonly brandId: string;
  /** As typed: a piece of a name, or the beginning or the end of a phone number. */
  readonly term: string;
  readonly limit?: number;
}

/** Live search results. Searching 30,000 customers takes a few milliseconds, so they come with the typed letter. */
export const customerSearch$ = (
  database: TillDatabase,
  { brandId, term, limit = CUSTOMER_SEARCH_LIMIT }: CustomerSearch,
): Observable<readonly CustomerMatch[]> =>
  combineLatest([directoryOf(database), findBrand$(database, brandId), sameCustomers$(database, brandId)]).pipe(
    map(([directory, brand, { refused }]) => {
      const all = directory.values();
      const offered = refused.size > 0 ? [...all].filter(({ id }) => !refused.has(id)) : all;
      return findMatches(offered, { brandId, term, limit }, brand?.countryCode);
    }),
  );

/** Loads the directory in advance, so that the first search is as fast as later ones. */
export const prepareCustomerSearch = (database: TillDatabase, brandId: string): void =>
  void startAhead(knownSameCustomers$(database, brandId));

/**
 * Everybody whom a term can mean, for finding their orders. Orders outlive their customer, so archived ones are included.
 * Runs once.
 */
export async function customerIdsOfTerm(
  database: TillDatabase,
  { brandId, term }: Pick<CustomerSearch, "brandId" | "term">,
): Promise<readonly string[]> {
  const [directory, brand, { strangers, idsOf }] = await firstValueFrom(
    combineLatest([directoryOf(database), findBrand$(database, brandId), knownSameCustomers$(database, brandId)]),
  );
  const tests = testsOf(term, brand?.countryCode);
  const found = [...directory.values(), ...strangers].filter(
    (entry) => entry.brandId === brandId && tests.some((matches) => matches(entry)),
  );
  return [...new Set(found.flatMap(({ id }) => idsOf(id)))];
}

/**
 * The same search, by the name and the phone that are printed on an order's ticket. The customer's record may have been
 * changed since.
 */
export function ticketMatcher(
  term: string,
  country: CountryCode | undefined,
): (order: Pick<Order, "customerName" | "customerPhone">) => boolean {
  const tests = testsOf(term, country);
  return ({ customerName, customerPhone }) => {
    const keys = { words: nameTokensFor(customerName).join(" "), phoneKey: phoneKeyIn(country, customerPhone) };
    return tests.some((matches) => matches(keys));
  };
}

function findMatches(
  entries: Iterable<DirectoryEntry>,
  { brandId, term, limit }: Required<CustomerSearch>,
  country: CountryCode | undefined,
): readonly CustomerMatch[] {
  const ranks = testsOf(term, country).map((matches) => ({ matches, found: [] as DirectoryEntry[] }));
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
    ({ words }) => isInOrder(wanted, words),
    ({ words }) => wanted.every((piece) => words.includes(piece)),
  ];
}

/** A compound name may be written as one word or as several. */
function isInOrder(pieces: readonly string[], words: string): boolean {
  let from = 0;
  return pieces.every((piece) => {
    const at = words.indexOf(piece, from);
    from = at + piece.length;
    return at >= 0;
  });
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
