import { PAYMENT_METHODS, type PaymentMethod } from "#shared/constants/payments.ts";

export type PrintLanguage = "fa" | "en";
/** Absent: the tax is called sales tax. */
export type TaxWording = "vat";

/** The words of the printed documents. A layout adds the keys that it prints, in both languages. */
export interface PrintStrings {
  readonly paymentMethods: Readonly<Record<PaymentMethod, string>>;
  readonly taxSalesTax: string;
}

const PRINT_STRINGS: Readonly<Record<PrintLanguage, PrintStrings>> = {
  en: { paymentMethods: paymentMethodsBy("name"), taxSalesTax: "Sales tax" },
  fa: { paymentMethods: paymentMethodsBy("nativeName"), taxSalesTax: "مالیات فروش" },
};

/** The words that change where the tax is a value-added tax. Papers in English carry the Arabic beside them. */
const VAT_STRINGS: Readonly<Record<PrintLanguage, PrintStrings>> = {
  en: { ...PRINT_STRINGS.en, taxSalesTax: "VAT ضريبة القيمة المضافة" },
  fa: { ...PRINT_STRINGS.fa, taxSalesTax: "مالیات بر ارزش افزوده" },
};

export const printStringsFor = (language: PrintLanguage, taxWording?: TaxWording): PrintStrings =>
  (taxWording === "vat" ? VAT_STRINGS : PRINT_STRINGS)[language];

function paymentMethodsBy(column: "name" | "nativeName"): Record<PaymentMethod, string> {
  const { cash, card, bank_transfer } = PAYMENT_METHODS;
  return { cash: cash[column], card: card[column], bank_transfer: bank_transfer[column] };
}
