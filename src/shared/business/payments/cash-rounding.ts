import { cashRoundingIncrementOf, type CashRoundingMode } from "#shared/constants/countries.ts";

/** Returns how much a cash payment of the full amount owed is rounded down. An amount below one step is not rounded. */
export function cashRoundingFor(owed: number, brand: { readonly cashRounding?: CashRoundingMode | undefined }): number {
  const step = cashRoundingIncrementOf(brand.cashRounding ?? "off");
  return step === undefined || owed < step ? 0 : owed % step;
}
