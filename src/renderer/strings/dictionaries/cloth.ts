import { dictionary, type Translated } from "#ui/strings/dictionary.ts";

/** The cloth that a garment is cut from. */
const en = {
  clothSection: "Cloth",
  clothModeLabel: "Where the cloth comes from",
  clothModeStock: "From stock",
  clothModeOwn: "Customer’s own cloth",
  clothModeNone: "No cloth",
  clothFindLabel: "Find cloth — scan a barcode or type",
  clothFindHint: "Words in any order, each from the start of a word; a SKU or barcode from its start.",
  clothChange: "Change",
  clothChangeOf: "Change the cloth, {name}",
  clothOwnBody: "The customer brought their own cloth. Nothing comes off stock and nothing is charged for it.",
  clothOwnNote: "Note for the cutter (optional)",
  clothNoneBody: "No cloth on this garment.",
  clothPendingFabric: "Pick the cloth from stock, or choose No cloth.",
  clothPendingLength: "Type the length of cloth, or choose No cloth.",
  clothEachUnit: "{price} each",
  clothNewPrice:
    "The whole length will cost {price} each instead of {before}, and still will if it is shortened again. This adds {amount}.",
  clothLeftAfter: "{qty} of {name} left at this branch after this ticket",
  clothBelowStock: "Goes {qty} below stock",
  clothBlocked: "Only {qty} left at this branch. Selling {len} needs a manager to approve.",
  clothDiscount: "Cloth discount",
  clothDiscountHint: "Off the cloth only. The garment’s own discount covers the stitching.",
  clothRailLine: "Cloth: {name} — {len} × {price}",
  clothRailOwn: "Own cloth",
  clothRailDiscount: "Cloth discount {amt}",
  clothSummaryOwn: "Customer’s own cloth",
  clothSummaryNone: "No cloth",
  clothSummaryStock: "{name} · {len}",

  // What must be put right before the order is taken
  clothIssueDiscountShape: "This cloth discount is not an amount the brand’s currency can take.",
  clothIssueDiscountTooBig: "The cloth discount cannot be more than the cloth costs.",
  clothIssueInventoryOff: "Stock is not tracked for this brand any more. Take the cloth off this garment.",
  clothIssueOff: "This brand no longer puts cloth on tickets. Take the cloth off this garment.",
  clothIssueNotProduction: "Cloth goes on tailoring garments only. Take it off this garment.",
  clothStopOne: "1 garment’s cloth needs a manager’s approval, or change it.",
  clothStopMany: "{n} garments’ cloth needs a manager’s approval, or change it.",

  // When a garment is cancelled
  clothRestockHeading: "Back in stock?",
  clothRestockHint:
    "On puts the cloth back on this branch’s stock. Off leaves it as cut for a cancelled ticket; the customer is not charged for it.",
  clothRestockRow: "{garment} — {len} of {name}",
} as const;

const fa: Translated<typeof en> = {
  clothSection: "پارچه",
  clothModeLabel: "پارچه از کجاست",
  clothModeStock: "از انبار",
  clothModeOwn: "پارچهٔ خود مشتری",
  clothModeNone: "بدون پارچه",
  clothFindLabel: "پیدا کردن پارچه — بارکد را اسکن کنید یا بنویسید",
  clothFindHint: "واژه‌ها به هر ترتیب، هر کدام از اول واژه؛ کد کالا یا بارکد از اولش.",
  clothChange: "تغییر",
  clothChangeOf: "تغییر پارچه، {name}",
  clothOwnBody: "مشتری پارچهٔ خودش را آورده است. چیزی از انبار کم نمی‌شود و پولی بابت پارچه گرفته نمی‌شود.",
  clothOwnNote: "یادداشت برای برش‌کار (اختیاری)",
  clothNoneBody: "این لباس پارچه ندارد.",
  clothPendingFabric: "پارچه را از انبار انتخاب کنید، یا «بدون پارچه» را بزنید.",
  clothPendingLength: "متراژ پارچه را بنویسید، یا «بدون پارچه» را بزنید.",
  clothEachUnit: "هر واحد {price}",
  clothNewPrice:
    "قیمت هر واحد برای تمام طول به جای {before} می‌شود {price} و اگر دوباره کوتاه شود هم همین می‌ماند. {amount} اضافه می‌شود.",
  clothLeftAfter: "پس از این سفارش، {qty} از {name} در این شعبه می‌ماند",
  clothBelowStock: "موجودی {qty} کم می‌آید",
  clothBlocked: "در این شعبه فقط {qty} مانده است. فروش {len} تأیید مدیر می‌خواهد.",
  clothDiscount: "تخفیف پارچه",
  clothDiscountHint: "فقط از قیمت پارچه کم می‌شود. تخفیف خود لباس برای دوخت است.",
  clothRailLine: "پارچه: {name} — {len} × {price}",
  clothRailOwn: "پارچهٔ مشتری",
  clothRailDiscount: "تخفیف پارچه {amt}",
  clothSummaryOwn: "پارچهٔ خود مشتری",
  clothSummaryNone: "بدون پارچه",
  clothSummaryStock: "{name} · {len}",

  clothIssueDiscountShape: "این تخفیف پارچه در واحد پول برند مبلغ درستی نیست.",
  clothIssueDiscountTooBig: "تخفیف پارچه نمی‌تواند از قیمت پارچه بیشتر باشد.",
  clothIssueInventoryOff: "موجودی انبار این برند دیگر شمرده نمی‌شود. پارچه را از این لباس بردارید.",
  clothIssueOff: "این برند دیگر پارچه را در سفارش نمی‌آورد. پارچه را از این لباس بردارید.",
  clothIssueNotProduction: "پارچه فقط برای لباس‌های دوختنی است. آن را از این مورد بردارید.",
  clothStopOne: "پارچهٔ 1 لباس تأیید مدیر می‌خواهد، یا آن را تغییر دهید.",
  clothStopMany: "پارچهٔ {n} لباس تأیید مدیر می‌خواهد، یا آن‌ها را تغییر دهید.",

  clothRestockHeading: "به انبار برگردد؟",
  clothRestockHint:
    "روشن باشد، پارچه به موجودی این شعبه برمی‌گردد. خاموش باشد، پارچهٔ بریده‌شدهٔ یک سفارش لغوشده به حساب می‌آید؛ پولش از مشتری گرفته نمی‌شود.",
  clothRestockRow: "{garment} — {len} از {name}",
};

const ur: Translated<typeof en> = {
  clothSection: "کپڑا",
  clothModeLabel: "کپڑا کہاں سے آئے گا",
  clothModeStock: "اسٹاک سے",
  clothModeOwn: "گاہک کا اپنا کپڑا",
  clothModeNone: "بغیر کپڑے کے",
  clothFindLabel: "کپڑا تلاش کریں — بارکوڈ اسکین کریں یا لکھیں",
  clothFindHint: "الفاظ کسی بھی ترتیب سے، ہر لفظ شروع سے؛ SKU یا بارکوڈ بھی شروع سے۔",
  clothChange: "بدلیں",
  clothChangeOf: "کپڑا بدلیں، {name}",
  clothOwnBody: "گاہک اپنا کپڑا لایا ہے۔ اسٹاک سے کچھ نہیں نکلے گا اور کپڑے کے پیسے نہیں لگیں گے۔",
  clothOwnNote: "کٹنگ ماسٹر کے لیے نوٹ (اختیاری)",
  clothNoneBody: "اس لباس پر کوئی کپڑا نہیں۔",
  clothPendingFabric: "اسٹاک سے کپڑا چنیں، یا ”بغیر کپڑے کے“ چنیں۔",
  clothPendingLength: "کپڑے کی لمبائی لکھیں، یا ”بغیر کپڑے کے“ چنیں۔",
  clothEachUnit: "فی اکائی {price}",
  clothNewPrice:
    "پوری لمبائی کی فی اکائی قیمت {before} کے بجائے {price} ہو گی، اور دوبارہ کم کرنے پر بھی یہی رہے گی۔ اس سے {amount} کا اضافہ ہو گا۔",
  clothLeftAfter: "اس آرڈر کے بعد اس برانچ میں {name} کا {qty} بچے گا",
  clothBelowStock: "اسٹاک {qty} کم پڑے گا",
  clothBlocked: "اس برانچ میں صرف {qty} باقی ہے۔ {len} بیچنے کے لیے مینیجر کی منظوری چاہیے۔",
  clothDiscount: "کپڑے پر رعایت",
  clothDiscountHint: "صرف کپڑے کی قیمت سے۔ لباس کی اپنی رعایت سلائی پر ہے۔",
  clothRailLine: "کپڑا: {name} — {len} × {price}",
  clothRailOwn: "اپنا کپڑا",
  clothRailDiscount: "کپڑے پر رعایت {amt}",
  clothSummaryOwn: "گاہک کا اپنا کپڑا",
  clothSummaryNone: "بغیر کپڑے کے",
  clothSummaryStock: "{name} · {len}",

  clothIssueDiscountShape: "کپڑے کی یہ رعایت برانڈ کی کرنسی میں درست رقم نہیں۔",
  clothIssueDiscountTooBig: "کپڑے کی رعایت کپڑے کی قیمت سے زیادہ نہیں ہو سکتی۔",
  clothIssueInventoryOff: "اس برانڈ کا اسٹاک اب نہیں گنا جاتا۔ اس لباس سے کپڑا ہٹا دیں۔",
  clothIssueOff: "یہ برانڈ اب آرڈر میں کپڑا شامل نہیں کرتا۔ اس لباس سے کپڑا ہٹا دیں۔",
  clothIssueNotProduction: "کپڑا صرف سلائی والے لباس پر لگتا ہے۔ اسے یہاں سے ہٹا دیں۔",
  clothStopOne: "1 لباس کے کپڑے کو مینیجر کی منظوری چاہیے، یا اسے بدل دیں۔",
  clothStopMany: "{n} لباسوں کے کپڑے کو مینیجر کی منظوری چاہیے، یا انہیں بدل دیں۔",

  clothRestockHeading: "واپس اسٹاک میں؟",
  clothRestockHint:
    "آن ہو تو کپڑا اس برانچ کے اسٹاک میں واپس آئے گا۔ آف ہو تو منسوخ آرڈر کا کٹا ہوا کپڑا مانا جائے گا؛ گاہک سے اس کے پیسے نہیں لیے جائیں گے۔",
  clothRestockRow: "{garment} — {name} کا {len}",
};

export const cloth = dictionary({ en, fa, ur });
