import { dictionary, type Translated } from "#ui/strings/dictionary.ts";

/** Labels of codes. Screens get them from `labels.ts`. */
const en = {
  // Orders and garments
  orderStatusPending: "Waiting",
  orderStatusInProgress: "In progress",
  orderStatusReadyForDelivery: "Ready",
  orderStatusPartiallyDelivered: "Partly handed over",
  orderStatusDelivered: "Handed over",
  orderStatusCancelled: "Cancelled",
  garmentStatusWithDesigner: "With an artisan",
  garmentStatusReturnedFromDesigner: "Back from the artisan",
  garmentStatusCut: "Cut",

  // Payment
  orderPaymentUnpaid: "Unpaid",
  orderPaymentPartiallyPaid: "Partly paid",
  orderPaymentPaid: "Paid",
  paymentMethodCash: "Cash",
  paymentMethodCard: "Card",
  paymentMethodBankTransfer: "Bank transfer",

  // Kinds of work
  lineTappe: "Tappe embroidery",
  lineSareeg: "Sareeg",
  lineZehdoozi: "Zehdoozi",
  lineMens: "Men’s tailoring",
  lineWomens: "Women’s tailoring",
  lineRetail: "Goods",
  lineAlterations: "Alterations",
  lineCleaning: "Dry cleaning",

  // Units of goods, short
  goodsUnitM: "m",
  goodsUnitGaz: "gaz",
  goodsUnitCm: "cm",
  goodsUnitWordPcs: "pieces",
  goodsUnitWordM: "metres",
  goodsUnitWordGaz: "gaz",
  goodsUnitWordCm: "centimetres",
} as const;

const fa: Translated<typeof en> = {
  orderStatusPending: "در انتظار",
  orderStatusInProgress: "در دست کار",
  orderStatusReadyForDelivery: "آمادهٔ تحویل",
  orderStatusPartiallyDelivered: "بخشی تحویل شده",
  orderStatusDelivered: "تحویل شده",
  orderStatusCancelled: "لغو شده",
  garmentStatusWithDesigner: "نزد استادکار",
  garmentStatusReturnedFromDesigner: "از استادکار برگشته",
  garmentStatusCut: "بریده شده",

  orderPaymentUnpaid: "پرداخت نشده",
  orderPaymentPartiallyPaid: "بخشی پرداخت شده",
  orderPaymentPaid: "تسویه شده",
  paymentMethodCash: "نقد",
  paymentMethodCard: "کارت",
  paymentMethodBankTransfer: "واریز بانکی",

  lineTappe: "تپه",
  lineSareeg: "سریگ",
  lineZehdoozi: "زه‌دوزی",
  lineMens: "دوخت مردانه",
  lineWomens: "دوخت زنانه",
  lineRetail: "فروش کالا",
  lineAlterations: "تعمیرات لباس",
  lineCleaning: "خشک‌شویی",

  goodsUnitM: "متر",
  goodsUnitGaz: "گز",
  goodsUnitCm: "سانت",
  goodsUnitWordPcs: "عدد",
  goodsUnitWordM: "متر",
  goodsUnitWordGaz: "گز",
  goodsUnitWordCm: "سانتی‌متر",
};

const ur: Translated<typeof en> = {
  orderStatusPending: "منتظر",
  orderStatusInProgress: "کام جاری",
  orderStatusReadyForDelivery: "تیار",
  orderStatusPartiallyDelivered: "کچھ دیا جا چکا",
  orderStatusDelivered: "دے دیا گیا",
  orderStatusCancelled: "منسوخ",
  garmentStatusWithDesigner: "کاریگر کے پاس",
  garmentStatusReturnedFromDesigner: "کاریگر سے واپس",
  garmentStatusCut: "کٹ چکا",

  orderPaymentUnpaid: "ادا نہیں ہوا",
  orderPaymentPartiallyPaid: "کچھ ادا ہوا",
  orderPaymentPaid: "ادا شدہ",
  paymentMethodCash: "نقد",
  paymentMethodCard: "کارڈ",
  paymentMethodBankTransfer: "بینک ٹرانسفر",

  lineTappe: "ٹپے کی کڑھائی",
  lineSareeg: "سریگ",
  lineZehdoozi: "زہ دوزی",
  lineMens: "مردانہ سلائی",
  lineWomens: "زنانہ سلائی",
  lineRetail: "سامان کی فروخت",
  lineAlterations: "آلٹریشن",
  lineCleaning: "ڈرائی کلیننگ",

  goodsUnitM: "میٹر",
  goodsUnitGaz: "گز",
  goodsUnitCm: "سینٹی میٹر",
  goodsUnitWordPcs: "عدد",
  goodsUnitWordM: "میٹر",
  goodsUnitWordGaz: "گز",
  goodsUnitWordCm: "سینٹی میٹر",
};

export const statuses = dictionary({ en, fa, ur });
