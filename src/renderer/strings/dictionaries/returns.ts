import type { Translated } from "#ui/strings/translated.ts";

export const returnsEn = {
  retNav: "Returns",
  retCancelHasReturns: "This order has a customer return, so it cannot be cancelled. Record another return instead.",
  retPaymentFromReturn: "This money was recorded by a customer return, so it cannot be voided.",
  retClosedSale: "Nothing is added to a finished sale. Ring up a new sale instead.",
} as const;

export const returnsFa: Translated<typeof returnsEn> = {
  retNav: "مرجوعی",
  retCancelHasReturns: "این سفارش مرجوعی دارد و لغو نمی‌شود. به جای آن، مرجوعی دیگری ثبت کنید.",
  retPaymentFromReturn: "این پول را یک مرجوعی ثبت کرده است و باطل نمی‌شود.",
  retClosedSale: "به فروش تمام‌شده چیزی اضافه نمی‌شود. یک فروش تازه ثبت کنید.",
};

export const returnsUr: Translated<typeof returnsEn> = {
  retNav: "واپسی",
  retCancelHasReturns:
    "اس آرڈر میں گاہک کی واپسی ہے، اس لیے یہ منسوخ نہیں ہو سکتا۔ اس کے بجائے ایک اور واپسی درج کریں۔",
  retPaymentFromReturn: "یہ رقم گاہک کی واپسی سے درج ہوئی ہے، اس لیے کالعدم نہیں ہو سکتی۔",
  retClosedSale: "مکمل فروخت میں کچھ شامل نہیں ہوتا۔ نئی فروخت درج کریں۔",
};
