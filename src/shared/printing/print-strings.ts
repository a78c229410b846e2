import type { LanguageCode } from "#shared/constants/languages.ts";
import type { PaymentMethod } from "#shared/constants/payments.ts";
import type { LengthUnit } from "#shared/constants/products.ts";
import type { ReturnReason } from "#shared/constants/stock.ts";

export type PrintLanguage = "fa" | "en";
export type PrintDirection = "rtl" | "ltr";
/** Absent: the tax is called sales tax. */
export type TaxWording = "vat";

/** The words of the printed documents. A layout or a composer adds the keys that it prints, in both languages. */
export type PrintStrings = Readonly<typeof ENGLISH>;

/** Urdu has no papers of its own: a terminal that works in it prints English. */
export const resolvePrintLanguage = (language: LanguageCode): PrintLanguage => (language === "fa" ? "fa" : "en");

export const printDirectionOf = (language: PrintLanguage): PrintDirection => (language === "fa" ? "rtl" : "ltr");

export const printStringsFor = (language: PrintLanguage, taxWording?: TaxWording): PrintStrings =>
  (taxWording === "vat" ? VAT_STRINGS : PRINT_STRINGS)[language];

/** Tax law asks for these in a language of the country, and no country that taxes sales reads Persian. */
const TAX_LAW_WORDS = {
  columnExcl: "Excl. tax",
  columnTax: "Tax",
  taxStrn: "STRN",
  taxNtn: "NTN",
  taxOffice: "Tax office",
  taxBuyer: "Buyer",
  taxSalesTax: "Sales tax",
  taxValueExcl: "Value excl. tax",
  taxIncludes: "Includes sales tax",
  salesTaxInvoice: "SALES TAX INVOICE",
  notTaxInvoice: "NOT A TAX INVOICE",
  creditNoteTitle: "CREDIT NOTE",
  creditTaxReversed: "Sales tax reversed",
  fbrNotFbrInvoice: "This receipt is not an FBR invoice.",
  fbrReprintNote: "Reprint with the FBR invoice number",
  fbrOurInvoiceNumber: "Invoice no.",
  fbrPaymentMode: "Payment",
  fbrPaymentMixed: "Mixed",
  fbrFee: "FBR POS service fee",
  fbrPayToday: "Paid today, with the fee",
  fbrFeeChargedNote: "The fee is collected for FBR and is not part of the order's total.",
  fbrRefsFinal: "Advance invoices",
  fbrRefsCredit: "Against invoices",
  fbrCredited: "Credited by",
  fbrPosMark: "FBR POS",
  fbrInvoiceNumber: "FBR invoice no.",
  fbrFinalInvoiceNumber: "FBR final invoice no.",
  fbrCreditNoteNumber: "FBR credit note no.",
  fbrSoftwareRegNo: "Software reg. no.",
  fbrVerify: "Verify this invoice with FBR's Tax Asaan app.",
  fbrOfflineTitle: "Issued offline: no FBR number yet",
  fbrOfflineUsin: "USIN",
  fbrOfflineWindow: "It is reported to FBR as soon as the connection is back.",
};

const ENGLISH = {
  paymentMethods: { cash: "Cash", card: "Card", bank_transfer: "Bank transfer" } satisfies Record<
    PaymentMethod,
    string
  >,

  previewPrint: "Print",
  previewClose: "Close",
  previewFailed: "Printing failed.",
  previewNoPrinter: "The printer is not installed on this computer.",
  previewScanned: "Scanned, but not used. Close this window and scan it again:",
  previewSheet: "Window {index} of {count}",
  previewPaper: "Paper",
  previewNote: "The paper's proportions are exact; its size on the screen depends on the display.",

  customer: "Customer",
  phone: "Phone",
  terminal: "Till",
  takenBy: "Served by",
  takenAt: "Date",
  editedBy: "Edited by",
  promised: "Ready",
  trial: "Trial",
  notes: "Notes",
  footerAddress: "Address",
  footerPhone: "Phone",
  trackingHint: "Scan to follow your order.",
  orderBarcode: "Show this code when you collect.",
  letterCustomerHeading: "Bill to",
  letterTicketHeading: "Order",

  columnPosition: "#",
  columnDescription: "Description",
  columnQuantity: "Qty",
  columnUnitAmount: "Price",
  columnLineTotal: "Amount",
  cancelled: "Cancelled",

  cloth: "Cloth",
  clothOwn: "Customer's own",
  clothFromStock: "From our stock",
  clothForPieces: "{length} for all {n} pieces",
  lengthUnits: { m: "m", gaz: "gaz", cm: "cm" } satisfies Record<LengthUnit, string>,
  goodsWas: "Was",
  goodsWindowBoth: "Returns within {r} days, exchanges within {e} days.",
  goodsWindowReturn: "Returns within {r} days.",
  goodsWindowExchange: "Exchanges within {e} days.",
  goodsKeepReceipt: "Please keep this receipt.",
  tagTaxNote: "Includes sales tax",

  grossTotal: "Subtotal",
  discount: "Discount",
  payable: "Total",
  cashRounding: "Cash rounding",
  amountPaid: "Paid",
  balanceDue: "Balance due",

  fbrNotThisCode: "This is not the FBR code.",

  ...TAX_LAW_WORDS,

  ticketProvisional: "PROVISIONAL",
  ticketRush: "RUSH",
  ticketSpecification: "Specification",
  ticketNoSpecification: "None was recorded.",
  ticketFault: "To fix since {date}",
  ticketTrialChanges: "Changes after the trial on {date}",
  ticketPrice: "This item",
  pieceOf: "{n} of {total}",

  slipTitleReturn: "Return and exchange slip",
  slipTitleUnlinked: "Refund without a receipt",
  slipOriginalSale: "Original sale",
  slipComingBack: "Returned",
  slipGoingOut: "Given in exchange",
  slipTicketTotal: "Order total",
  slipApprovedBy: "Approved by",
  slipRestocked: "Back in stock",
  slipDamaged: "Written off",
  slipInExchangeFor: "In exchange for {piece}",
  slipRefunded: "Refunded",
  slipPaidNow: "Paid now",
  slipEven: "Even exchange",
  slipPaidBefore: "Paid before",
  slipNewPieceBoth: "The new piece can be returned within {r} days or exchanged within {e} days.",
  slipNewPieceReturn: "The new piece can be returned within {r} days.",
  slipNewPieceExchange: "The new piece can be exchanged within {e} days.",
  returnReasons: {
    too_big: "Too big",
    too_small: "Too small",
    not_as_expected: "Not as expected",
    damaged_defective: "Damaged or defective",
    changed_mind: "Changed their mind",
    other: "Other reason",
  } satisfies Record<ReturnReason, string>,

  designTitle: "Embroidery design",
  designGarment: "Garment",
  designCodes: "Patterns",
  designApproval: "I approve this design (customer's signature)",
};

const PERSIAN: PrintStrings = {
  paymentMethods: { cash: "نقد", card: "کارت", bank_transfer: "واریز بانکی" },

  previewPrint: "چاپ",
  previewClose: "بستن",
  previewFailed: "چاپ انجام نشد.",
  previewNoPrinter: "چاپگر روی این رایانه نصب نیست.",
  previewScanned: "اسکن شد، ولی استفاده نشد. این پنجره را ببندید و دوباره اسکن کنید:",
  previewSheet: "پنجرهٔ {index} از {count}",
  previewPaper: "کاغذ",
  previewNote: "تناسب کاغذ دقیق است؛ اندازهٔ آن روی صفحه به نمایشگر بستگی دارد.",

  customer: "مشتری",
  phone: "تلفن",
  terminal: "صندوق",
  takenBy: "ثبت‌کننده",
  takenAt: "تاریخ",
  editedBy: "ویرایش",
  promised: "تحویل",
  trial: "پرو",
  notes: "یادداشت",
  footerAddress: "نشانی",
  footerPhone: "تلفن",
  trackingHint: "برای پیگیری سفارش اسکن کنید.",
  orderBarcode: "هنگام تحویل این کد را نشان دهید.",
  letterCustomerHeading: "مشخصات مشتری",
  letterTicketHeading: "مشخصات سفارش",

  columnPosition: "#",
  columnDescription: "شرح",
  columnQuantity: "تعداد",
  columnUnitAmount: "فی",
  columnLineTotal: "مبلغ",
  cancelled: "لغو شده",

  cloth: "پارچه",
  clothOwn: "از خود مشتری",
  clothFromStock: "از موجودی فروشگاه",
  clothForPieces: "{length} روی هم برای {n} عدد",
  lengthUnits: { m: "متر", gaz: "گز", cm: "سانتی‌متر" },
  goodsWas: "قیمت قبلی",
  goodsWindowBoth: "مهلت مرجوعی {r} روز و مهلت تعویض {e} روز است.",
  goodsWindowReturn: "مهلت مرجوعی {r} روز است.",
  goodsWindowExchange: "مهلت تعویض {e} روز است.",
  goodsKeepReceipt: "لطفاً این رسید را نگه دارید.",
  tagTaxNote: "با احتساب مالیات",

  grossTotal: "جمع",
  discount: "تخفیف",
  payable: "قابل پرداخت",
  cashRounding: "گرد کردن نقدی",
  amountPaid: "پرداخت‌شده",
  balanceDue: "مانده",

  fbrNotThisCode: "این کدِ FBR نیست.",

  ...TAX_LAW_WORDS,

  ticketProvisional: "موقت، ثبت نشده",
  ticketRush: "فوری",
  ticketSpecification: "مشخصات",
  ticketNoSpecification: "چیزی ثبت نشده است.",
  ticketFault: "برای اصلاح از {date}",
  ticketTrialChanges: "تغییرهای پس از پروی {date}",
  ticketPrice: "این لباس",
  pieceOf: "{n} از {total}",

  slipTitleReturn: "برگهٔ مرجوعی و تعویض",
  slipTitleUnlinked: "بازپرداخت بدون رسید",
  slipOriginalSale: "فروش اصلی",
  slipComingBack: "کالای برگشتی",
  slipGoingOut: "کالای جایگزین",
  slipTicketTotal: "جمع سفارش",
  slipApprovedBy: "تأییدکننده",
  slipRestocked: "به موجودی برگشت",
  slipDamaged: "ضایعات",
  slipInExchangeFor: "به جای {piece}",
  slipRefunded: "بازپرداخت",
  slipPaidNow: "پرداخت امروز",
  slipEven: "تعویض سربه‌سر",
  slipPaidBefore: "پرداخت قبلی",
  slipNewPieceBoth: "مهلت مرجوعی کالای جدید {r} روز و مهلت تعویض آن {e} روز است.",
  slipNewPieceReturn: "مهلت مرجوعی کالای جدید {r} روز است.",
  slipNewPieceExchange: "مهلت تعویض کالای جدید {e} روز است.",
  returnReasons: {
    too_big: "بزرگ بود",
    too_small: "کوچک بود",
    not_as_expected: "مطابق انتظار نبود",
    damaged_defective: "آسیب‌دیده یا معیوب",
    changed_mind: "انصراف از خرید",
    other: "دلیل دیگر",
  },

  designTitle: "طرح تپه",
  designGarment: "لباس",
  designCodes: "کد نقش‌ها",
  designApproval: "این طرح را تأیید می‌کنم (امضای مشتری)",
};

const PRINT_STRINGS: Readonly<Record<PrintLanguage, PrintStrings>> = { en: ENGLISH, fa: PERSIAN };

/**
 * The words that change where the tax is a value-added tax. The law there asks for English or Arabic, whatever language the
 * rest of the paper is in.
 */
const VAT_WORDS = {
  columnDescription: withArabic("Description", "الوصف"),
  columnQuantity: withArabic("Qty", "الكمية"),
  columnUnitAmount: withArabic("Price", "السعر"),
  columnLineTotal: withArabic("Amount", "المبلغ"),
  columnExcl: withArabic("Net", "الصافي"),
  columnTax: withArabic("VAT", "الضريبة"),
  grossTotal: withArabic("Subtotal", "المجموع"),
  discount: withArabic("Discount", "الخصم"),
  payable: withArabic("Total", "الإجمالي"),
  cashRounding: withArabic("Rounding", "التقريب"),
  amountPaid: withArabic("Paid", "المدفوع"),
  balanceDue: withArabic("Balance", "المتبقي"),
  taxStrn: withArabic("TRN", "الرقم الضريبي"),
  taxBuyer: withArabic("Buyer", "المشتري"),
  taxSalesTax: withArabic("VAT", "ضريبة القيمة المضافة"),
  taxValueExcl: withArabic("Excl. VAT", "قبل الضريبة"),
  taxIncludes: withArabic("Includes VAT", "شامل الضريبة"),
  salesTaxInvoice: withArabic("TAX INVOICE", "فاتورة ضريبية"),
  notTaxInvoice: withArabic("NOT A TAX INVOICE", "ليست فاتورة ضريبية"),
  creditNoteTitle: withArabic("TAX CREDIT NOTE", "إشعار دائن ضريبي"),
  creditTaxReversed: withArabic("VAT reversed", "الضريبة المستردة"),
  tagTaxNote: withArabic("Incl. VAT", "شامل الضريبة"),
} satisfies Partial<PrintStrings>;

const VAT_STRINGS: Readonly<Record<PrintLanguage, PrintStrings>> = {
  en: { ...ENGLISH, ...VAT_WORDS },
  fa: { ...PERSIAN, ...VAT_WORDS },
};

/** The Arabic is isolated, or a rate after it would take its direction. Non-breaking spaces keep it on one line. */
function withArabic(english: string, arabic: string): string {
  return `${english} \u2067${arabic.replaceAll(" ", "\u00A0")}\u2069`;
}
