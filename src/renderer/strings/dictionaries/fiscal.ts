/*
 * Holds what the till says about FBR invoicing: the fee at payment, a missing POS ID, a program
 * that does not answer, and invoices that are missing or late. The texts keep two cases apart:
 * when the FBR program is down, selling goes on and invoices follow later, but without a POS ID
 * the till can neither take nor return money. The three tables share their keys and go into one
 * dictionary.
 */
import { dictionary, type Translated } from "#ui/strings/dictionary.ts";

/**
 * fbrNearOne has its 1 written in, so fbrNearMany is for counts from 2 up. The 20 hours is plain
 * text in both, so another figure means editing six strings across the languages. fbrAge fits the
 * {age} slot: 21 and 5 give "waiting for 21 h 5 min".
 */
const en = {
  fbrTier3Badge: "FBR integrated",
  fbrFee: "FBR fee",
  fbrFeeHint: "(once per payment)",
  fbrCustomerPaysNow: "Customer pays now",
  fbrOfflineHint: "If the FBR program is offline, the payment is still taken and is declared later.",
  fbrNoPosId:
    "This till has no FBR POS ID, so it cannot take or return money at this branch. Ask head office to enter one.",
  fbrDown:
    "The FBR program on this computer has not answered since {time}. Keep selling: invoices are sent once it is running again.",
  fbrFinalMissing: "Handed over without a final FBR invoice: {orders}.",
  fbrFinalStillMissing:
    "It still cannot be written. If this till is still receiving data from head office, try again afterwards.",
  fbrFinalNeedsUpdate: "Only a newer version of the till can read their records: install it, then write them again.",
  fbrNearOne: "1 invoice has gone 20 hours without FBR’s acceptance: its deadline is near or past.",
  fbrNearMany: "{n} invoices have gone 20 hours without FBR’s acceptance: their deadline is near or past.",
  fbrNearDetails: "Show them",
  fbrNearHide: "Hide them",
  fbrNearRow: "Invoice {invoice}, waiting for {age}",
  fbrAge: "{h} h {m} min",
  fbrNearFoot: "Tell head office. Do not record these payments again: FBR may hold them already.",
} as const;

/**
 * Persian. fbrDown puts the word for "o'clock" before {time}, so the value has to be a time of
 * day, not a date or a length of time.
 */
const fa: Translated<typeof en> = {
  fbrTier3Badge: "متصل به FBR",
  fbrFee: "کارمزد FBR",
  fbrFeeHint: "(یک بار در هر پرداخت)",
  fbrCustomerPaysNow: "پرداخت مشتری در این نوبت",
  fbrOfflineHint: "اگر برنامهٔ FBR در دسترس نباشد، پرداخت ثبت و بعداً اعلام می‌شود.",
  fbrNoPosId:
    "این صندوق شناسهٔ FBR ندارد و در این شعبه نمی‌تواند پول بگیرد یا پس بدهد. از دفتر مرکزی بخواهید شناسه را وارد کند.",
  fbrDown:
    "برنامهٔ FBR این رایانه از ساعت {time} پاسخ نمی‌دهد. فروش را ادامه دهید؛ با راه افتادن آن، فاکتورها فرستاده می‌شوند.",
  fbrFinalMissing: "بدون فاکتور نهایی FBR تحویل شده است: {orders}.",
  fbrFinalStillMissing:
    "باز هم نوشته نشد. اگر این صندوق هنوز در حال دریافت داده از دفتر مرکزی است، پس از آن دوباره تلاش کنید.",
  fbrFinalNeedsUpdate:
    "اطلاعات آن‌ها را فقط نسخهٔ تازه‌تر صندوق می‌تواند بخواند: آن را نصب کنید و سپس فاکتورها را دوباره بنویسید.",
  fbrNearOne: "1 فاکتور پس از 20 ساعت هنوز در FBR پذیرفته نشده و مهلتش رو به پایان است یا گذشته است.",
  fbrNearMany: "{n} فاکتور پس از 20 ساعت هنوز در FBR پذیرفته نشده و مهلتشان رو به پایان است یا گذشته است.",
  fbrNearDetails: "نمایش فهرست",
  fbrNearHide: "بستن فهرست",
  fbrNearRow: "فاکتور {invoice}، {age} در انتظار",
  fbrAge: "{h} ساعت و {m} دقیقه",
  fbrNearFoot: "به دفتر مرکزی خبر دهید. این پرداخت‌ها را دوباره ثبت نکنید؛ شاید FBR آن‌ها را دریافت کرده باشد.",
};

/**
 * Urdu. The noun itself changes between fbrNearOne and fbrNearMany, while Persian changes only the
 * ending on "deadline", so both keys are needed.
 */
const ur: Translated<typeof en> = {
  fbrTier3Badge: "FBR سے منسلک",
  fbrFee: "FBR فیس",
  fbrFeeHint: "(ہر ادائیگی پر ایک بار)",
  fbrCustomerPaysNow: "گاہک ابھی ادا کرے گا",
  fbrOfflineHint: "اگر FBR پروگرام بند ہو تب بھی ادائیگی درج ہو گی اور بعد میں بھیجی جائے گی۔",
  fbrNoPosId:
    "اس ٹرمینل کی FBR POS ID نہیں، اس لیے اس برانچ میں رقم لی یا لوٹائی نہیں جا سکتی۔ ہیڈ آفس سے ID درج کروائیں۔",
  fbrDown:
    "اس کمپیوٹر کا FBR پروگرام {time} سے جواب نہیں دے رہا۔ فروخت جاری رکھیں: پروگرام چلتے ہی انوائسیں بھیج دی جائیں گی۔",
  fbrFinalMissing: "حتمی FBR انوائس کے بغیر حوالے کیے گئے: {orders}۔",
  fbrFinalStillMissing:
    "انوائس اب بھی نہیں بن سکی۔ اگر اس ٹرمینل کو ہیڈ آفس سے ابھی ڈیٹا مل رہا ہے تو اس کے بعد دوبارہ کوشش کریں۔",
  fbrFinalNeedsUpdate: "ان کے ریکارڈ صرف پروگرام کا نیا ورژن پڑھ سکتا ہے: اسے انسٹال کریں، پھر انوائسیں دوبارہ بنائیں۔",
  fbrNearOne: "1 انوائس 20 گھنٹے سے FBR میں قبول نہیں ہوئی اور اس کی مہلت ختم ہونے کو ہے یا گزر چکی ہے۔",
  fbrNearMany: "{n} انوائسیں 20 گھنٹے سے FBR میں قبول نہیں ہوئیں اور ان کی مہلت ختم ہونے کو ہے یا گزر چکی ہے۔",
  fbrNearDetails: "فہرست دکھائیں",
  fbrNearHide: "فہرست چھپائیں",
  fbrNearRow: "انوائس {invoice}، {age} سے منتظر",
  fbrAge: "{h} گھنٹے {m} منٹ",
  fbrNearFoot: "ہیڈ آفس کو بتائیں۔ یہ ادائیگیاں دوبارہ درج نہ کریں: ممکن ہے FBR کو مل چکی ہوں۔",
};

/**
 * This refusal concerns the FBR POS ID that head office enters, not the pairing code that
 * errorDeviceNotRegistered asks for, so the two must not be swapped.
 */
export const fiscal = dictionary({ en, fa, ur, constraints: { fbr_device_not_registered: "fbrNoPosId" } });
