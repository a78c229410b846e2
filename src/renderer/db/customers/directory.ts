import type { Observable } from "rxjs";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { foldLettersForMatching } from "#shared/utils/text-folding.ts";
import { projection } from "#ui/db/projection.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** The fields that a result row shows. */
export type CustomerMatch = Pick<Customer, "id" | "name" | "phone" | "deviceCode" | "customerNumber">;

export interface SearchKeys {
  readonly phoneKey: string;
  /** The folded words of the name. */
  readonly words: string;
}

export interface DirectoryEntry extends CustomerMatch, SearchKeys {
  readonly brandId: string;
  readonly isArchived: boolean;
}

const directories = new WeakMap<TillDatabase, Observable<ReadonlyMap<string, DirectoryEntry>>>();

/** A small entry per customer, by id, kept in memory: a database index cannot match the middle of a word. */
export function directoryOf(database: TillDatabase): Observable<ReadonlyMap<string, DirectoryEntry>> {
  let directory = directories.get(database);
  if (!directory) {
    directory = projection(database, "customers", entryOf);
    directories.set(database, directory);
  }
  return directory;
}

function entryOf(customer: Customer): DirectoryEntry {
  const { id, brandId, name, nameTokens = [], phone, phoneNormalized, deviceCode, customerNumber } = customer;
  const words = nameTokens.length > 0 ? nameTokens.join(" ") : foldLettersForMatching(name);
  const isArchived = customer.deletedAt !== "";
  return { id, brandId, name, phone, deviceCode, customerNumber, phoneKey: phoneNormalized, words, isArchived };
}
