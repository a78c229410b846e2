/*
 * Labels the view of a design saved with a garment: its versions, the sheet drawn from it and the
 * export. "Version" has two senses here: {n} counts the saved states of one design, while
 * gdUnavailable speaks of the sheet layout's version, which decides whether this till can draw it.
 * gdCauseOrder and gdCauseAmend are worded to fill {cause} in gdVersionLine.
 */
import { dictionary, type Translated } from "#ui/strings/dictionary.ts";

/** The design saved with a garment. */
const en = {
  gdButton: "Design",
  gdButtonLabel: "Design of garment {garment}, version {n}",
  gdTitle: "Design — {garment}",
  gdDescription: "The design saved against this garment, as the customer was shown it.",
  gdVersionHeading: "Version",
  gdVersionName: "Version {n}",
  gdLatest: "latest",
  gdCauseOrder: "Order taken",
  gdCauseAmend: "Amended",
  gdVersionLine: "{cause} · {date} · by {name}",
  gdFrozenNote: "This is the design as saved on the order — later changes to the shared design do not change it.",
  gdSheetCaption: "Sheet {size} mm · Version {n} of {total}",
  gdExportHeading: "Export",
  gdOfflineNote: "Works offline. Reprinting never changes after a design edit.",
  gdSheetAlt: "Saved embroidery sheet",
  gdUnavailable:
    "This saved design cannot be drawn on this till, because it was saved with another version of the sheet layout. Update the till to see it.",
  gdDrawing: "Drawing the sheet…",
} as const;

/**
 * Persian. The unit after {size} in gdSheetCaption is part of the text in each language, so the
 * value comes without one: 210 × 297 gives "Sheet 210 × 297 mm".
 */
const fa: Translated<typeof en> = {
  gdButton: "طرح",
  gdButtonLabel: "طرح قطعهٔ {garment}، نسخهٔ {n}",
  gdTitle: "طرح — {garment}",
  gdDescription: "طرحی که برای این قطعه ذخیره شده است، همان‌طور که به مشتری نشان داده شد.",
  gdVersionHeading: "نسخه",
  gdVersionName: "نسخهٔ {n}",
  gdLatest: "آخرین",
  gdCauseOrder: "ثبت سفارش",
  gdCauseAmend: "اصلاح‌شده",
  gdVersionLine: "{cause} · {date} · توسط {name}",
  gdFrozenNote: "این طرح همان است که روی سفارش ذخیره شده است؛ تغییرهای بعدیِ طرح مشترک آن را تغییر نمی‌دهند.",
  gdSheetCaption: "ورقه {size} میلی‌متر · نسخهٔ {n} از {total}",
  gdExportHeading: "خروجی",
  gdOfflineNote: "بدون اینترنت هم کار می‌کند. چاپ دوباره پس از ویرایش طرح هرگز تغییر نمی‌کند.",
  gdSheetAlt: "ورقهٔ ذخیره‌شدهٔ طرح",
  gdUnavailable:
    "این طرح ذخیره‌شده روی این صندوق کشیده نمی‌شود، چون با نسخهٔ دیگری از چیدمان ورقه ذخیره شده است. برای دیدن آن، صندوق را به‌روز کنید.",
  gdDrawing: "در حال کشیدن ورقه…",
};

/**
 * Urdu. gdSheetCaption names {total} before {n}, the reverse of English, so version 2 of 3 reads
 * "out of 3, version 2"; filling the slots by position would swap the numbers.
 */
const ur: Translated<typeof en> = {
  gdButton: "ڈیزائن",
  gdButtonLabel: "لباس {garment} کا ڈیزائن، ورژن {n}",
  gdTitle: "ڈیزائن — {garment}",
  gdDescription: "وہ ڈیزائن جو اس لباس کے ساتھ محفوظ ہے، جیسا گاہک کو دکھایا گیا تھا۔",
  gdVersionHeading: "ورژن",
  gdVersionName: "ورژن {n}",
  gdLatest: "تازہ ترین",
  gdCauseOrder: "آرڈر لیا گیا",
  gdCauseAmend: "ترمیم ہوئی",
  gdVersionLine: "{cause} · {date} · از {name}",
  gdFrozenNote: "یہ وہی ڈیزائن ہے جو آرڈر پر محفوظ ہوا تھا۔ مشترکہ ڈیزائن میں بعد کی تبدیلیاں اسے نہیں بدلتیں۔",
  gdSheetCaption: "شیٹ {size} ملی میٹر · {total} میں سے ورژن {n}",
  gdExportHeading: "فائل بنائیں",
  gdOfflineNote: "انٹرنیٹ کے بغیر بھی کام کرتا ہے۔ ڈیزائن بدلنے کے بعد بھی دوبارہ پرنٹ وہی رہتا ہے۔",
  gdSheetAlt: "کڑھائی کی محفوظ شیٹ",
  gdUnavailable:
    "یہ محفوظ ڈیزائن اس ٹرمینل پر نہیں بن سکتا، کیونکہ یہ شیٹ کی ترتیب کے کسی اور ورژن کے ساتھ محفوظ ہوا تھا۔ دیکھنے کے لیے ٹرمینل اپڈیٹ کریں۔",
  gdDrawing: "شیٹ بن رہی ہے…",
};

/**
 * No constraints are passed, since none of these texts explains a refused action.
 */
export const garmentDesign = dictionary({ en, fa, ur });
