import { createContext, useContext } from "react";
import { type MeasurementStyle, measurementStyleFor } from "#shared/business/customers/measurements.ts";
import type { CountryCode } from "#shared/constants/countries.ts";

/** The shop's country: what is typed into a number box means what it means there. `undefined` until it is known. */
export const CountryContext = createContext<CountryCode | undefined>(undefined);

export const useCountry = (): CountryCode | undefined => useContext(CountryContext);

/** A size is written in one way wherever it is shown, as tailors there read it off the tape. */
export function useMeasurementStyle(): MeasurementStyle {
  const country = useCountry();
  return country ? measurementStyleFor(country) : "decimal";
}
