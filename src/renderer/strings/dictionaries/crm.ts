import { dictionary, type Translated } from "#ui/strings/dictionary.ts";

/** Tags on a customer, and whether they want to hear from the shop. */
const en = {
  // Tags
  crmTagsTitle: "Tags",
  crmTagInputLabel: "New tag",
  crmTagInputHint: "At most {max} characters. Capital and small letters are the same.",
  crmTagAdd: "Add tag",
  crmTagRemove: "Remove tag {tag}",
  crmTagsNone: "No tags yet.",
  crmTagsSaving: "Saving…",

  // Consent to offers
  crmConsentTitle: "Offers on WhatsApp",
  crmConsentStateYes: "This customer agreed to get offers on WhatsApp.",
  crmConsentStateNo: "Not asked yet. Ask the customer before you record a yes.",
  crmConsentStateStopped: "This customer asked not to get offers.",
  crmConsentStoppedNote:
    "Staff cannot simply turn this back on. Record it only when the customer says yes again; it becomes a new row.",
  crmConsentAgree: "The customer agreed…",
  crmConsentAgreeAgain: "The customer agreed again…",
  crmConsentStop: "The customer asked to stop",
  crmConsentConfirmTitle: "Record {name}’s consent?",
  crmConsentConfirmBody:
    "Record this only if {name} said yes to you. They get offers on WhatsApp until they send STOP or you record a stop.",
  crmConsentAgainTitle: "Record {name}’s consent again?",
  crmConsentAgainBody:
    "{name} had stopped the offers. Record this only if they said yes again. It shows as a new row in the history.",
  crmConsentConfirmAction: "Record the yes",
  crmConsentKeep: "Leave it as it is",
  crmConsentRecorded: "Recorded.",
  crmConsentStoppedByCustomer: "The customer stopped it: they answered STOP.",
  crmConsentEmailNote:
    "A stop ends every store email to this customer, receipts and order-ready emails included, not only offers.",
  crmConsentEmailTitle: "Emails from the store",
  crmConsentEmailStateYes: "This customer agreed to receipt and order-ready emails.",
  crmConsentEmailStateStopped: "This customer asked not to get emails from the store.",
  crmConsentEmailConfirmBody: "Record this only if {name} said yes to receipt and order-ready emails.",
  crmConsentEmailAgainBody:
    "{name} had stopped the emails. Record this only if they said yes again. It shows as a new row in the history.",

  // Asked while a customer is registered
  crmAskOffers: "May we send you offers on WhatsApp?",
  crmAskOffersHint: "Tick this only if the customer said yes. They can send STOP at any time.",
  crmAskEmails: "The customer agrees to receipt and order-ready emails",
  crmAskEmailsHint:
    "If the store sends receipts and order-ready emails, they go to the recorded address unless the customer asks to stop. Tick this to record their consent.",
} as const;

const fa: Translated<typeof en> = {
  crmTagsTitle: "برچسب‌ها",
  crmTagInputLabel: "برچسب تازه",
  crmTagInputHint: "حداکثر {max} نویسه. بزرگی و کوچکی حروف مهم نیست.",
  crmTagAdd: "افزودن برچسب",
  crmTagRemove: "برداشتن برچسب {tag}",
  crmTagsNone: "هنوز برچسبی نیست.",
  crmTagsSaving: "در حال ذخیره…",

  crmConsentTitle: "پیشنهاد در واتس‌اپ",
  crmConsentStateYes: "این مشتری پذیرفته است که پیشنهادها را در واتس‌اپ دریافت کند.",
  crmConsentStateNo: "هنوز پرسیده نشده. پیش از ثبت «بله» از مشتری بپرسید.",
  crmConsentStateStopped: "این مشتری خواسته است پیشنهادی دریافت نکند.",
  crmConsentStoppedNote:
    "کارکنان نمی‌توانند این را دوباره به‌سادگی روشن کنند. فقط وقتی مشتری دوباره «بله» گفت ثبت کنید؛ یک ردیف تازه می‌شود.",
  crmConsentAgree: "مشتری موافقت کرد…",
  crmConsentAgreeAgain: "مشتری دوباره موافقت کرد…",
  crmConsentStop: "مشتری خواست متوقف شود",
  crmConsentConfirmTitle: "ثبت موافقت {name}؟",
  crmConsentConfirmBody:
    "فقط اگر {name} به شما «بله» گفته ثبت کنید. تا وقتی STOP بفرستد یا شما توقف را ثبت کنید، پیشنهادها را در واتس‌اپ دریافت می‌کند.",
  crmConsentAgainTitle: "ثبت موافقت دوباره {name}؟",
  crmConsentAgainBody:
    "{name} پیش‌تر پیشنهادها را متوقف کرده بود. فقط اگر دوباره «بله» گفته ثبت کنید. به‌صورت ردیفی تازه در تاریخچه می‌آید.",
  crmConsentConfirmAction: "ثبت «بله»",
  crmConsentKeep: "همان‌طور بماند",
  crmConsentRecorded: "ثبت شد.",
  crmConsentStoppedByCustomer: "مشتری خودش متوقف کرد — پاسخ STOP داد.",
  crmConsentEmailNote:
    "این کار همه ایمیل‌های فروشگاه به این مشتری را متوقف می‌کند، از جمله رسیدها و ایمیل آماده بودن سفارش، نه فقط پیشنهادها.",
  crmConsentEmailTitle: "ایمیل‌های فروشگاه",
  crmConsentEmailStateYes: "این مشتری با ایمیل رسید و آماده بودن سفارش موافقت کرده است.",
  crmConsentEmailStateStopped: "این مشتری خواسته است ایمیلی از فروشگاه دریافت نکند.",
  crmConsentEmailConfirmBody: "فقط اگر {name} به ایمیل رسید و آماده بودن سفارش «بله» گفته ثبت کنید.",
  crmConsentEmailAgainBody:
    "{name} پیش‌تر ایمیل‌ها را متوقف کرده بود. فقط اگر دوباره «بله» گفته ثبت کنید. به‌صورت ردیفی تازه در تاریخچه می‌آید.",

  crmAskOffers: "می‌توانیم پیشنهادها را در واتس‌اپ برایتان بفرستیم؟",
  crmAskOffersHint: "فقط اگر مشتری گفت بله تیک بزنید. هر زمان می‌تواند STOP بفرستد.",
  crmAskEmails: "مشتری با ایمیل رسید و آماده بودن سفارش موافق است",
  crmAskEmailsHint:
    "اگر فروشگاه رسید و ایمیل آماده بودن سفارش بفرستد، به ایمیل ثبت‌شده فرستاده می‌شوند، مگر مشتری بخواهد متوقف شوند. تیک بزنید تا موافقت او ثبت شود.",
};

const ur: Translated<typeof en> = {
  crmTagsTitle: "ٹیگ",
  crmTagInputLabel: "نیا ٹیگ",
  crmTagInputHint: "زیادہ سے زیادہ {max} حروف۔ چھوٹے بڑے کا فرق نہیں۔",
  crmTagAdd: "ٹیگ شامل کریں",
  crmTagRemove: "ٹیگ {tag} ہٹائیں",
  crmTagsNone: "ابھی کوئی ٹیگ نہیں۔",
  crmTagsSaving: "محفوظ ہو رہا ہے…",

  crmConsentTitle: "واٹس ایپ پر آفرز",
  crmConsentStateYes: "اس گاہک نے واٹس ایپ پر آفرز لینا قبول کیا ہے۔",
  crmConsentStateNo: "ابھی پوچھا نہیں گیا۔ ”ہاں“ درج کرنے سے پہلے گاہک سے پوچھیں۔",
  crmConsentStateStopped: "اس گاہک نے آفرز نہ بھیجنے کو کہا ہے۔",
  crmConsentStoppedNote:
    "عملہ اسے یونہی دوبارہ چالو نہیں کر سکتا۔ صرف تب درج کریں جب گاہک پھر ”ہاں“ کہے؛ یہ نئی سطر بنے گی۔",
  crmConsentAgree: "گاہک نے ہاں کہی…",
  crmConsentAgreeAgain: "گاہک نے دوبارہ ہاں کہی…",
  crmConsentStop: "گاہک نے بند کرنے کو کہا",
  crmConsentConfirmTitle: "{name} کی رضامندی درج کریں؟",
  crmConsentConfirmBody:
    "صرف تب درج کریں جب {name} نے آپ سے ”ہاں“ کہا ہو۔ جب تک وہ STOP نہ بھیجیں یا آپ بند کرنا درج نہ کریں، واٹس ایپ پر آفرز آتی رہیں گی۔",
  crmConsentAgainTitle: "{name} کی رضامندی دوبارہ درج کریں؟",
  crmConsentAgainBody:
    "{name} نے پہلے آفرز بند کرائی تھیں۔ صرف تب درج کریں جب انہوں نے دوبارہ ”ہاں“ کہا ہو۔ یہ ریکارڈ میں نئی سطر بنے گی۔",
  crmConsentConfirmAction: "”ہاں“ درج کریں",
  crmConsentKeep: "ایسے ہی رہنے دیں",
  crmConsentRecorded: "درج ہو گیا۔",
  crmConsentStoppedByCustomer: "گاہک نے خود بند کیا — STOP کا جواب دیا۔",
  crmConsentEmailNote:
    "بند کرنے سے اس گاہک کو دکان کی سب ای میلز بند ہو جائیں گی، رسیدیں اور آرڈر تیار ہونے کی ای میل بھی، صرف آفرز نہیں۔",
  crmConsentEmailTitle: "دکان کی ای میلز",
  crmConsentEmailStateYes: "اس گاہک نے رسید اور آرڈر تیار ہونے کی ای میل لینا قبول کیا ہے۔",
  crmConsentEmailStateStopped: "اس گاہک نے دکان کی ای میلز نہ بھیجنے کو کہا ہے۔",
  crmConsentEmailConfirmBody: "صرف تب درج کریں جب {name} نے رسید اور آرڈر تیار ہونے کی ای میل کے لیے ”ہاں“ کہا ہو۔",
  crmConsentEmailAgainBody:
    "{name} نے پہلے ای میلز بند کرائی تھیں۔ صرف تب درج کریں جب انہوں نے دوبارہ ”ہاں“ کہا ہو۔ یہ ریکارڈ میں نئی سطر بنے گی۔",

  crmAskOffers: "کیا ہم آپ کو واٹس ایپ پر آفرز بھیج سکتے ہیں؟",
  crmAskOffersHint: "صرف تب نشان لگائیں جب گاہک نے ہاں کہا ہو۔ وہ جب چاہیں STOP بھیج سکتے ہیں۔",
  crmAskEmails: "گاہک رسید اور آرڈر تیار ہونے کی ای میل پر راضی ہے",
  crmAskEmailsHint:
    "اگر دکان رسید اور آرڈر تیار ہونے کی ای میل بھیجتی ہے تو وہ درج شدہ ای میل پر جائے گی، جب تک گاہک بند کرنے کو نہ کہے۔ رضامندی درج کرنے کے لیے نشان لگائیں۔",
};

export const crm = dictionary({ en, fa, ur });
