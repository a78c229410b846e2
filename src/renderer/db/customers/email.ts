import { countryFeatureProblems } from "#shared/business/access/country-gate.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import { appError } from "#shared/errors.ts";

/** Throws in countries where shops do not e-mail their customers: no address is stored there. */
export function refuseEmailOutsideUs(country: CountryCode | undefined): void {
  if (country && countryFeatureProblems(country, "customers", { email: "somebody" }).length === 0) return;
  throw appError("VALIDATION_FAILED", "A customer email is for US shops only.", {
    field: "email",
    constraint: "us_only",
  });
}
