import { dictionary, type Translated } from "#ui/strings/dictionary.ts";

/** Why a typed text is not the amount or the number that a box asks for. */
const en = {
  moneyRefusedGrouping: "Type the amount without commas",
  moneyRefusedNegative: "Type the amount without a minus sign",
  moneyRefusedInvalid: "Type an amount like 12.50",
  moneyRefusedTooManyDecimals: "Use at most {places} digits after the point",
  moneyRefusedTooLarge: "That amount is too large",
  moneyRefusedBeforeSave: "Fix the amount marked in red first",
  moneyRefusedWhole: "Type a whole amount, like 12,500",
  numberRefusedInvalid: "Type a number like {example}",
  numberRefusedNegative: "Type the number without a minus sign",
  numberRefusedWhole: "Type a whole number",
  numberRefusedTooSmall: "At least {min}",
  numberRefusedTooLarge: "At most {max}",
} as const;

const fa: Translated<typeof en> = {
  moneyRefusedGrouping: "مبلغ را بدون ویرگول بنویسید",
  moneyRefusedNegative: "مبلغ را بدون علامت منفی بنویسید",
  moneyRefusedInvalid: "مبلغ را مانند 12.50 بنویسید",
  moneyRefusedTooManyDecimals: "حداکثر {places} رقم بعد از ممیز",
  moneyRefusedTooLarge: "این مبلغ بیش از حد بزرگ است",
  moneyRefusedBeforeSave: "ابتدا عددی را که قرمز شده درست کنید",
  moneyRefusedWhole: "مبلغ را بدون اعشار بنویسید، مانند 12,500",
  numberRefusedInvalid: "عدد را مانند {example} بنویسید",
  numberRefusedNegative: "عدد را بدون علامت منفی بنویسید",
  numberRefusedWhole: "عدد صحیح بنویسید",
  numberRefusedTooSmall: "حداقل {min}",
  numberRefusedTooLarge: "حداکثر {max}",
};

const ur: Translated<typeof en> = {
  moneyRefusedGrouping: "رقم کوما کے بغیر لکھیں",
  moneyRefusedNegative: "رقم منفی کے نشان کے بغیر لکھیں",
  moneyRefusedInvalid: "رقم 12.50 کی طرح لکھیں",
  moneyRefusedTooManyDecimals: "اعشاریہ کے بعد زیادہ سے زیادہ {places} ہندسے",
  moneyRefusedTooLarge: "یہ رقم بہت زیادہ ہے",
  moneyRefusedBeforeSave: "پہلے سرخ نشان والا عدد درست کریں",
  moneyRefusedWhole: "رقم اعشاریہ کے بغیر لکھیں، جیسے 12,500",
  numberRefusedInvalid: "عدد {example} کی طرح لکھیں",
  numberRefusedNegative: "عدد منفی کے نشان کے بغیر لکھیں",
  numberRefusedWhole: "پورا عدد لکھیں",
  numberRefusedTooSmall: "کم سے کم {min}",
  numberRefusedTooLarge: "زیادہ سے زیادہ {max}",
};

export const moneyInput = dictionary({ en, fa, ur });
