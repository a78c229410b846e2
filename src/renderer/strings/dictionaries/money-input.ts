import { dictionary, type Translated } from "#ui/strings/dictionary.ts";

/** Why a typed text is no amount. */
const en = {
  moneyRefusedGrouping: "Type the amount without commas",
  moneyRefusedNegative: "Type the amount without a minus sign",
  moneyRefusedInvalid: "Type an amount like 12.50",
  moneyRefusedTooManyDecimals: "Use at most {places} digits after the point",
  moneyRefusedTooLarge: "That amount is too large",
  moneyRefusedBeforeSave: "Fix the amount marked in red first",
} as const;

const fa: Translated<typeof en> = {
  moneyRefusedGrouping: "مبلغ را بدون ویرگول بنویسید",
  moneyRefusedNegative: "مبلغ را بدون علامت منفی بنویسید",
  moneyRefusedInvalid: "مبلغ را مانند 12.50 بنویسید",
  moneyRefusedTooManyDecimals: "حداکثر {places} رقم بعد از ممیز",
  moneyRefusedTooLarge: "این مبلغ بیش از حد بزرگ است",
  moneyRefusedBeforeSave: "ابتدا مبلغی را که قرمز شده درست کنید",
};

const ur: Translated<typeof en> = {
  moneyRefusedGrouping: "رقم کوما کے بغیر لکھیں",
  moneyRefusedNegative: "رقم منفی کے نشان کے بغیر لکھیں",
  moneyRefusedInvalid: "رقم 12.50 کی طرح لکھیں",
  moneyRefusedTooManyDecimals: "اعشاریہ کے بعد زیادہ سے زیادہ {places} ہندسے",
  moneyRefusedTooLarge: "یہ رقم بہت زیادہ ہے",
  moneyRefusedBeforeSave: "پہلے سرخ نشان والی رقم درست کریں",
};

export const moneyInput = dictionary({ en, fa, ur });
