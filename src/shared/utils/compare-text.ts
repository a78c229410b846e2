/** Orders texts by UTF-16 code units, so that the order does not depend on the language of the terminal. */
export const compareText = (a: string, b: string): number => (a < b ? -1 : a > b ? 1 : 0);
