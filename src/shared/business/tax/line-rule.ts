import type { Product } from "#shared/collections/product/product.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { ShopClothMode, TaxAuthority } from "#shared/constants/tax.ts";
import type { TaxSettings } from "#shared/schema/tax-blocks.ts";

export type ProductTaxOverride = NonNullable<Product["taxOverride"]>;

export interface LineTaxRule {
  readonly ratePercent: number;
  readonly pctCode?: string;
  readonly authority: TaxAuthority;
}

/** Lines owed to any other authority are taxed and printed, but never declared. */
const FBR_INVOICE_AUTHORITIES: readonly TaxAuthority[] = ["fbr"];

export const onFbrInvoice = (authority: TaxAuthority): boolean => FBR_INVOICE_AUTHORITIES.includes(authority);

export const tier3Switches = (
  tax: TaxSettings,
): { readonly shopCloth: ShopClothMode; readonly lateNumberWhatsApp: boolean } => ({
  shopCloth: tax.shopCloth ?? "whole_fbr",
  lateNumberWhatsApp: tax.lateNumberWhatsApp ?? false,
});

/** A garment sewn from the shop's own cloth is a whole suit and taxed as goods, unless the brand splits the two. */
export function lineTaxRule(
  tax: TaxSettings,
  line: BusinessLine,
  productOverride?: ProductTaxOverride,
  { onShopCloth = false }: { readonly onShopCloth?: boolean } = {},
): LineTaxRule {
  const wholeSuit = onShopCloth && tier3Switches(tax).shopCloth === "whole_fbr";
  const source = wholeSuit ? "retail" : line;
  const pctCode = productOverride?.pctCode ?? pctCodeForLine(tax, source);
  return {
    ratePercent: productOverride?.ratePercent ?? rateForLine(tax, source),
    ...(pctCode !== undefined && { pctCode }),
    authority: wholeSuit ? "fbr" : authorityForLine(tax, line),
  };
}

export const rateForLine = (tax: TaxSettings, line: BusinessLine): number =>
  perLine(tax)?.lineRates?.[line] ?? tax.ratePercent;

const pctCodeForLine = (tax: TaxSettings, line: BusinessLine): string | undefined =>
  perLine(tax)?.linePctCodes?.[line] ?? tax.pctCode;

const authorityForLine = (tax: TaxSettings, line: BusinessLine): TaxAuthority =>
  perLine(tax)?.lineAuthorities?.[line] ?? tax.authority ?? "fbr";

/** The per-line tables may be stored in either mode, but apply only in "per_line" mode. */
const perLine = (tax: TaxSettings) => (tax.rateMode === "per_line" ? tax : undefined);
