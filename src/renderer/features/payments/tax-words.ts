import { taxPaperKind, taxWordingSet } from "#shared/business/tax/receipt-tax.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { Strings } from "#ui/strings/string-table.ts";

/** What the currency's country calls its tax. */
export const taxWordsFor = (t: Strings, currencyCode: CurrencyCode) =>
  taxWordingSet(taxPaperKind(currencyCode)) === "vat"
    ? { salesTax: t.orderVat, valueExcl: t.orderVatValueExcl, includes: t.orderVatIncludes }
    : { salesTax: t.orderSalesTax, valueExcl: t.orderTaxValueExcl, includes: t.orderTaxIncludes };
