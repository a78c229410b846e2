import { dictionary, type Translated } from "#ui/strings/dictionary.ts";

const en = {
  retNav: "Returns",
  retCancelHasReturns: "This order has a customer return, so it cannot be cancelled. Record another return instead.",
  retPaymentFromReturn: "This money was recorded by a customer return, so it cannot be voided.",
  retClosedSale: "Nothing is added to a finished sale. Ring up a new sale instead.",
} as const;

const fa: Translated<typeof en> = {
  retNav: "مرجوعی",
  retCancelHasReturns: "این سفارش مرجوعی دارد و لغو نمی‌شود. به جای آن، مرجوعی دیگری ثبت کنید.",
  retPaymentFromReturn: "این پول را یک مرجوعی ثبت کرده است و باطل نمی‌شود.",
  retClosedSale: "به فروش تمام‌شده چیزی اضافه نمی‌شود. یک فروش تازه ثبت کنید.",
};

const ur: Translated<typeof en> = {
  retNav: "واپسی",
  retCancelHasReturns:
    "اس آرڈر میں گاہک کی واپسی ہے، اس لیے یہ منسوخ نہیں ہو سکتا۔ اس کے بجائے ایک اور واپسی درج کریں۔",
  retPaymentFromReturn: "یہ رقم گاہک کی واپسی سے درج ہوئی ہے، اس لیے کالعدم نہیں ہو سکتی۔",
  retClosedSale: "مکمل فروخت میں کچھ شامل نہیں ہوتا۔ نئی فروخت درج کریں۔",
};

export const returns = dictionary({
  en,
  fa,
  ur,
  constraints: {
    order_has_returns: "retCancelHasReturns",
    return_payment: "retPaymentFromReturn",
    order_closed_sale: "retClosedSale",
  },
});
