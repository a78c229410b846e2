import type { CountryCode } from "#shared/constants/countries.ts";
import { appError } from "#shared/errors.ts";
import { countryFeatureProblems } from "#shared/utils/country-gate.ts";

/** Customers are written to by e-mail in some countries only; elsewhere no address is kept. */
export function refuseEmailOutsideUs(country: CountryCode | undefined): void {
  if (country && countryFeatureProblems(country, "customers", { email: "somebody" }).length === 0) return;
  throw appError("VALIDATION_FAILED", "A customer email is for US shops only.", {
    field: "email",
    constraint: "us_only",
  });
}
