import { cashRoundingIncrementOf, type CashRoundingMode } from "#shared/constants/countries.ts";

/** By how much the cash that settles what is owed is rounded down. Less than one step is paid as it is. */
export function cashRoundingFor(owed: number, brand: { readonly cashRounding?: CashRoundingMode | undefined }): number {
  const step = cashRoundingIncrementOf(brand.cashRounding ?? "off");
  return step === undefined || owed < step ? 0 : owed % step;
}
