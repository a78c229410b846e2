/** Declared here because a test compiles this file without the types of a page. */
declare const localStorage: { getItem(key: string): string | null; setItem(key: string, value: string): void };

/** Ids that this till keeps outside the database, where neither a restore nor a failed write reaches them. */
export const readKeptIds = (key: string): readonly string[] =>
  localStorage.getItem(key)?.split(" ").filter(Boolean) ?? [];

/** Throws if the storage does not take them. */
export const keepIds = (key: string, ids: readonly string[]): void => localStorage.setItem(key, ids.join(" "));
