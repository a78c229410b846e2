/** In a file of its own, so that the tables which countries.ts reads can name a country without importing it back. */
export type CountryCode = "IR" | "PK" | "US" | "AE";
