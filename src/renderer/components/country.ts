import { createContext, useContext } from "react";
import type { CountryCode } from "#shared/constants/countries.ts";

/** The shop's country: what is typed into a number box means what it means there. `undefined` until it is known. */
export const CountryContext = createContext<CountryCode | undefined>(undefined);

export const useCountry = (): CountryCode | undefined => useContext(CountryContext);
