import { rateForLine } from "#shared/business/tax/line-rule.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { Store } from "#shared/collections/store/store.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { COUNTRY_FEATURES, type CountryCode } from "#shared/constants/countries.ts";
import type { FbrTier, TaxPricing } from "#shared/constants/tax.ts";
import { DEFAULT_TAX_SETTINGS, DEFAULT_VAT_TAX_SETTINGS, type TaxSettings } from "#shared/schema/tax-blocks.ts";

type TaxRegistration = NonNullable<Brand["taxRegistration"]>;
export type BusinessBuyer = NonNullable<Customer["businessBuyer"]>;
export type PaymentFbrSnapshot = NonNullable<Payment["fbrStanding"]>;

/** One store's status with the tax authority today. */
export interface TaxStanding {
  readonly tier: FbrTier;
  /** Trimmed, and without blank keys. */
  readonly registration: TaxRegistration;
  readonly tax: TaxSettings;
}

/** Stored on each garment when it is taken. Later settings never change it. */
export interface TicketTaxSnapshot {
  readonly taxRatePercent: number;
  readonly taxPricing: TaxPricing;
}

/** Used while a terminal has not received its brand yet. */
export const UNREGISTERED_STANDING: TaxStanding = { tier: 1, registration: {}, tax: DEFAULT_TAX_SETTINGS };

const REGISTRATION_KEYS = ["strn", "ntn", "taxOffice"] as const;
const VAT_REGISTRATION_KEYS = ["strn"] as const;

export const defaultTaxSettingsFor = (country: CountryCode): TaxSettings =>
  COUNTRY_FEATURES[country].taxRegime === "vat" ? DEFAULT_VAT_TAX_SETTINGS : DEFAULT_TAX_SETTINGS;

/** The store's tier and numbers override the brand's. A country without a tax regime is always at tier 1. */
export function resolveFbrStanding(
  brand: Pick<Brand, "countryCode" | "fbrTier" | "taxRegistration" | "taxSettings">,
  store?: Pick<Store, "fbrTier" | "taxRegistration">,
): TaxStanding {
  const tax = brand.taxSettings ?? defaultTaxSettingsFor(brand.countryCode);
  const { taxRegime } = COUNTRY_FEATURES[brand.countryCode];
  if (taxRegime === "none") return { tier: 1, registration: {}, tax };

  const numbers = (taxRegime === "vat" ? VAT_REGISTRATION_KEYS : REGISTRATION_KEYS).flatMap((key) => {
    const value = store?.taxRegistration?.[key]?.trim() || brand.taxRegistration?.[key]?.trim();
    return value ? [[key, value] as const] : [];
  });
  return { tier: store?.fbrTier ?? brand.fbrTier ?? 1, registration: Object.fromEntries(numbers), tax };
}

export const taxApplies = ({ tier }: Pick<TaxStanding, "tier">): boolean => tier >= 2;

export const shouldPrintSalesTaxInvoice = (standing: Pick<TaxStanding, "tier">, buyer?: BusinessBuyer): boolean =>
  taxApplies(standing) && Boolean(buyer?.name.trim());

/** The part of the standing that a payment stores, so that its receipt reads the same whenever it is printed. */
export function paymentFbrSnapshot(standing: TaxStanding, buyer?: BusinessBuyer): PaymentFbrSnapshot | undefined {
  if (!taxApplies(standing)) return undefined;
  return {
    tier: standing.tier,
    registration: { ...standing.registration },
    ...(buyer && shouldPrintSalesTaxInvoice(standing, buyer) && { buyer: trimmedBuyer(buyer) }),
  };
}

function trimmedBuyer(buyer: BusinessBuyer): BusinessBuyer {
  const ntn = buyer.ntn?.trim();
  const strn = buyer.strn?.trim();
  return { name: buyer.name.trim(), ...(ntn && { ntn }), ...(strn && { strn }) };
}

interface TaxedSale {
  readonly brand: Pick<Brand, "countryCode" | "salesTaxableLines">;
  readonly store?: Pick<Store, "salesTaxRatePercent"> | undefined;
  readonly businessLine: BusinessLine;
}

export function ticketTaxSnapshot(sale: TaxedSale & { readonly standing: TaxStanding }): TicketTaxSnapshot | undefined {
  const salesTax = salesTaxFor(sale);
  return (
    garmentTaxSnapshot(sale.standing, sale.businessLine) ??
    (salesTax && { taxRatePercent: salesTax.ratePercent, taxPricing: salesTax.pricing })
  );
}

export const garmentTaxSnapshot = (standing: TaxStanding, line: BusinessLine): TicketTaxSnapshot | undefined =>
  taxApplies(standing)
    ? { taxRatePercent: rateForLine(standing.tax, line), taxPricing: standing.tax.pricing }
    : undefined;

/** The state or city tax that a store in the United States adds to the line's prices. */
export function salesTaxFor({
  brand,
  store,
  businessLine,
}: TaxedSale): { readonly ratePercent: number; readonly pricing: "on_top" } | undefined {
  const ratePercent = store?.salesTaxRatePercent ?? 0;
  const taxable = COUNTRY_FEATURES[brand.countryCode].salesTaxOnTop && brand.salesTaxableLines?.includes(businessLine);
  return taxable && Number.isFinite(ratePercent) && ratePercent > 0 ? { ratePercent, pricing: "on_top" } : undefined;
}
