/** Instants are ISO 8601 texts. They are compared by the time that they denote, never as text: offsets may differ. */
export const compareInstants = (a: string, b: string): number => Date.parse(a) - Date.parse(b);
export const isAfter = (a: string, b: string): boolean => compareInstants(a, b) > 0;
export const isAtOrAfter = (a: string, b: string): boolean => compareInstants(a, b) >= 0;

/** Returns the local time, or `floor` if the local clock is behind it. */
export const trustedNow = (localNow: string, floor?: string): string =>
  new Date(floor !== undefined && isAfter(floor, localNow) ? floor : localNow).toISOString();
