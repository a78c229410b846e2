/** In its own file, so that the tables that countries.ts imports can use it without an import cycle. */
export type CountryCode = "IR" | "PK" | "US" | "AE";
