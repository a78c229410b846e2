/*
 * Holds the sentences the till shows when it cannot start, when a page cannot open and when an
 * action is refused, in English, Persian and Urdu. en sets the keys, fa and ur are typed from it
 * through Translated, and dictionary takes all three into one export. A startup failure is told in
 * two parts, a Body that says what happened and a Next that says what to do, so the two belong
 * together as a pair. Words in braces, such as {size}, {time} and {name}, are slots for values and
 * are spelt the same in each language. The constraints entry leads from a constraint name to one
 * of these keys.
 */
import { dictionary, type Translated } from "#ui/strings/dictionary.ts";

/**
 * as const keeps the texts as literal types, so typeof en carries the exact keys and wording.
 * Schema and Newer must stay apart because their advice is opposite: one forbids installing again,
 * the other asks for the newest version. {size} in startupFailedNoRoomNext is the space still
 * lacking, not the total, and brings its own unit: with 800 MB needed and 300 MB free, 500 MB
 * gives "Free another 500 MB". Five of the Body texts end with "Nothing is lost"; Unreadable and
 * Generic leave it out, so a new case should carry that promise only if it holds.
 */
const en = {
  // The till did not start
  startupFailedTitle: "The till did not open",
  startupFailedSchemaBody:
    "This version of the till cannot open the data that an earlier version stored on this computer. Nothing is lost.",
  startupFailedSchemaNext:
    "Do not delete anything and do not install the program again. Call support and give them the code below.",
  startupFailedNewerBody:
    "A newer version of the till has stored data on this computer, and this older version cannot open it. Nothing is lost.",
  startupFailedNewerNext:
    "Install the newest version of the till and open it again. Do not delete anything. If this page comes back, call support and give them the code below.",
  startupFailedFullBody: "This computer’s disk is full, so the till cannot open. Nothing is lost.",
  startupFailedFullNext:
    "Empty the recycle bin, or move large files such as films to another drive. Do not delete the till’s own files. Then try again.",
  startupFailedNoRoomBody:
    "This computer’s disk has too little room to update the till’s data, so the update has not begun. Nothing is lost.",
  startupFailedNoRoomNext:
    "Free another {size}: empty the recycle bin, or move large files such as films to another drive. Do not delete the till’s own files. Then try again.",
  startupFailedUnreadableBody: "The data on this computer cannot be opened.",
  startupFailedUnreadableNext:
    "Try again. If this page comes back, start the computer again and open the program. If that does not help, call support and give them the code below.",
  startupFailedCopyFound:
    "Or restore the copy of {time} that is on this computer. Work done since then may be missing; the till then says which papers to look for. The data that does not open is kept too.",
  startupFailedGenericBody: "A problem stopped the till from starting.",
  startupFailedStalledBody: "The update of this computer’s data has stopped and is not moving on. Nothing is lost.",
  startupFailedStalledNext:
    "Close the program and open it again, so that the update is tried once more. Do not delete anything. If this page comes back, call support and give them the code below.",
  startupFailedGenericNext:
    "Close the program and open it again. If this page comes back, call support and give them the code below.",
  startupFailedCodeLabel: "Error code for support",
  startupFailedCopy: "Copy details",
  startupFailedCopied: "Copied",
  startupFailedOpenLogs: "Open log folder",
  startupFailedDetails: "Technical details",

  // A screen did not open
  screenFailedTitle: "This page did not open",
  screenFailedDetail: "Your work is saved. Try again; if it goes on, tell support the code below.",
  screenUnavailableDetail:
    "Part of the program could not be read from this till. Your work is unharmed and everything else works. Go back to the home page; if it goes on, the program must be installed again.",
  notAllowedTitle: "You may not open this page",
  notAllowedDetail: "{name} has no access to it. Ask the brand administrator, or go on from the home page.",

  // By error code
  errorUnexpected: "Something went wrong. If it happens again, tell support this code.",
  errorValidationFailed: "Something in this form is not right. Check the marked items.",
  errorEmptyOrder: "This order has no garment. Add at least one before you save it.",
  errorReferenceInactive: "What this belongs to has been archived.",
  errorDuplicate: "This was already recorded.",
  errorCurrencyMismatch: "This amount is not in the brand’s currency.",
  errorCapabilityRequired: "You may not do this. Ask the brand administrator for access.",
  errorRecordNotFound: "This record was not found. It may have been deleted, or not synced yet.",
  errorWriteConflict: "Somebody else changed this. Open the page again and try once more.",
  errorDiskFull:
    "This computer’s disk is full, so nothing can be saved. Empty the recycle bin, or move large files such as films to another drive, and try again. Do not delete the till’s own files.",
  errorStorageUnavailable: "This till’s database does not answer. Close the program and open it again.",
  errorNetworkUnavailable: "The server cannot be reached. Work done here is saved and sent later.",
  errorDeviceNotRegistered: "This till is not paired yet. Get a pairing code from the dashboard.",
} as const;

/**
 * Persian. The Next texts of Schema, Newer, Unreadable, Stalled and Generic, and also
 * screenFailedDetail, point to the code below, so a layout that moves the code above the text, or
 * hides it, makes them wrong in all three languages. Full and NoRoom name no code and no call to
 * support, because the user can free the space alone. {size} opens startupFailedNoRoomNext here
 * but stands inside the sentence in English, so its value must also read well as the first word.
 * The till is صندوق in the startup texts but ترمینال in errorStorageUnavailable and
 * errorDeviceNotRegistered; a change of term has to look for both.
 */
const fa: Translated<typeof en> = {
  startupFailedTitle: "صندوق باز نشد",
  startupFailedSchemaBody:
    "این نسخه از صندوق نمی‌تواند اطلاعاتی را که نسخهٔ قبلی روی این رایانه ذخیره کرده باز کند. چیزی از دست نرفته است.",
  startupFailedSchemaNext:
    "چیزی را پاک نکنید و برنامه را دوباره نصب نکنید. با پشتیبانی تماس بگیرید و کد زیر را به آن‌ها بدهید.",
  startupFailedNewerBody:
    "نسخهٔ جدیدتری از صندوق روی این رایانه اطلاعات ذخیره کرده و این نسخهٔ قدیمی نمی‌تواند آن را باز کند. چیزی از دست نرفته است.",
  startupFailedNewerNext:
    "تازه‌ترین نسخهٔ صندوق را نصب و دوباره باز کنید. چیزی را پاک نکنید. اگر این صفحه دوباره آمد، با پشتیبانی تماس بگیرید و کد زیر را به آن‌ها بدهید.",
  startupFailedFullBody: "حافظهٔ این رایانه پر است و صندوق باز نمی‌شود. چیزی از دست نرفته است.",
  startupFailedFullNext:
    "سطل بازیافت را خالی کنید یا فایل‌های بزرگ مثل فیلم‌ها را به حافظهٔ دیگری ببرید. فایل‌های خود صندوق را پاک نکنید. سپس دوباره تلاش کنید.",
  startupFailedNoRoomBody:
    "حافظهٔ این رایانه برای به‌روزرسانی اطلاعات صندوق جای کافی ندارد، پس به‌روزرسانی آغاز نشده است. چیزی از دست نرفته است.",
  startupFailedNoRoomNext:
    "{size} دیگر جا باز کنید: سطل بازیافت را خالی کنید یا فایل‌های بزرگ مثل فیلم‌ها را به حافظهٔ دیگری ببرید. فایل‌های خود صندوق را پاک نکنید. سپس دوباره تلاش کنید.",
  startupFailedUnreadableBody: "داده‌های این رایانه باز نمی‌شود.",
  startupFailedUnreadableNext:
    "دوباره تلاش کنید. اگر این صفحه باز هم آمد، رایانه را دوباره راه‌اندازی و برنامه را باز کنید. اگر کمکی نکرد، با پشتیبانی تماس بگیرید و کد زیر را به آن‌ها بدهید.",
  startupFailedCopyFound:
    "یا نسخهٔ {time} را که روی این رایانه هست بازیابی کنید. شاید کارهای پس از آن کم باشد؛ صندوق می‌گوید دنبال کدام برگه‌ها بگردید. داده‌هایی که باز نمی‌شود هم نگه داشته می‌شود.",
  startupFailedGenericBody: "مشکلی مانع شروع صندوق شد.",
  startupFailedStalledBody: "به‌روزرسانی اطلاعات این رایانه متوقف شده و پیش نمی‌رود. چیزی از دست نرفته است.",
  startupFailedStalledNext:
    "برنامه را ببندید و دوباره باز کنید تا به‌روزرسانی دوباره امتحان شود. چیزی را پاک نکنید. اگر این صفحه دوباره آمد، با پشتیبانی تماس بگیرید و کد زیر را به آن‌ها بدهید.",
  startupFailedGenericNext:
    "برنامه را ببندید و دوباره باز کنید. اگر این صفحه دوباره آمد، با پشتیبانی تماس بگیرید و کد زیر را به آن‌ها بدهید.",
  startupFailedCodeLabel: "کد خطا برای پشتیبانی",
  startupFailedCopy: "کپی جزئیات",
  startupFailedCopied: "کپی شد",
  startupFailedOpenLogs: "باز کردن پوشه گزارش‌ها",
  startupFailedDetails: "جزئیات فنی",

  screenFailedTitle: "این صفحه باز نشد",
  screenFailedDetail: "کار شما ذخیره شده است. دوباره تلاش کنید؛ اگر ادامه داشت، کد زیر را بگویید.",
  screenUnavailableDetail:
    "بخشی از برنامه از روی این دستگاه خوانده نشد. کار شما آسیبی ندیده و بقیهٔ صندوق کار می‌کند. به صفحهٔ اصلی برگردید؛ اگر ادامه داشت، برنامه باید دوباره نصب شود.",
  notAllowedTitle: "شما اجازهٔ باز کردن این صفحه را ندارید",
  notAllowedDetail: "{name} به این صفحه دسترسی ندارد. از مدیر برند بخواهید، یا از صفحهٔ اصلی ادامه دهید.",

  errorUnexpected: "مشکلی پیش آمد. اگر دوباره تکرار شد، این کد را به پشتیبانی بگویید.",
  errorValidationFailed: "چیزی در این فرم درست نیست. موارد مشخص‌شده را بررسی کنید.",
  errorEmptyOrder: "این سفارش هیچ لباسی ندارد. پیش از ثبت، دست‌کم یکی اضافه کنید.",
  errorReferenceInactive: "آنچه این به آن تعلق دارد بایگانی شده است.",
  errorDuplicate: "این مورد از قبل ثبت شده است.",
  errorCurrencyMismatch: "واحد پول این مبلغ با واحد پول برند یکی نیست.",
  errorCapabilityRequired: "شما اجازه این کار را ندارید. از مدیر برند بخواهید دسترسی بدهد.",
  errorRecordNotFound: "این رکورد پیدا نشد. شاید حذف شده یا هنوز همگام‌سازی نشده است.",
  errorWriteConflict: "شخص دیگری این را تغییر داده است. صفحه را دوباره باز کنید و از نو تلاش کنید.",
  errorDiskFull:
    "حافظهٔ این رایانه پر است و چیزی ذخیره نمی‌شود. سطل بازیافت را خالی کنید یا فایل‌های بزرگ مثل فیلم‌ها را به حافظهٔ دیگری ببرید و دوباره تلاش کنید. فایل‌های خود صندوق را پاک نکنید.",
  errorStorageUnavailable: "پایگاه داده این ترمینال پاسخ نمی‌دهد. برنامه را ببندید و دوباره باز کنید.",
  errorNetworkUnavailable: "سرور در دسترس نیست. کار محلی ذخیره می‌شود و بعداً ارسال خواهد شد.",
  errorDeviceNotRegistered: "این ترمینال هنوز جفت نشده است. یک کد جفت‌سازی از پنل مدیریت بگیرید.",
};

/**
 * Urdu. The startup texts speak of پروگرام, the software, while screenUnavailableDetail,
 * errorStorageUnavailable and errorDeviceNotRegistered speak of ٹرمینل, the machine.
 * startupFailedCopyFound begins with "or" in each language, so it makes sense only after other
 * advice, such as startupFailedUnreadableNext. Its {time} is the age limit of what comes back: a
 * copy of 09:00 restored at 14:00 may lack five hours of work, which the text has to say before
 * the user chooses. The advice on freeing the disk stands in startupFailedFullNext,
 * startupFailedNoRoomNext and errorDiskFull, so a change to one belongs in all three, and in each
 * language.
 */
const ur: Translated<typeof en> = {
  startupFailedTitle: "پروگرام نہیں کھلا",
  startupFailedSchemaBody:
    "پروگرام کا یہ ورژن وہ ڈیٹا نہیں کھول سکتا جو پچھلے ورژن نے اس کمپیوٹر پر محفوظ کیا تھا۔ کچھ ضائع نہیں ہوا۔",
  startupFailedSchemaNext:
    "کچھ حذف نہ کریں اور پروگرام دوبارہ انسٹال نہ کریں۔ سپورٹ سے رابطہ کریں اور نیچے لکھا کوڈ انہیں بتائیں۔",
  startupFailedNewerBody:
    "پروگرام کے نئے ورژن نے اس کمپیوٹر پر ڈیٹا محفوظ کیا ہے اور یہ پرانا ورژن اسے نہیں کھول سکتا۔ کچھ ضائع نہیں ہوا۔",
  startupFailedNewerNext:
    "پروگرام کا تازہ ترین ورژن انسٹال کر کے دوبارہ کھولیں۔ کچھ حذف نہ کریں۔ اگر یہ صفحہ دوبارہ آئے تو سپورٹ سے رابطہ کریں اور نیچے لکھا کوڈ انہیں بتائیں۔",
  startupFailedFullBody: "اس کمپیوٹر کی ڈسک بھر گئی ہے، اس لیے پروگرام نہیں کھل سکتا۔ کچھ ضائع نہیں ہوا۔",
  startupFailedFullNext:
    "ری سائیکل بن خالی کریں یا فلموں جیسی بڑی فائلیں کسی اور ڈرائیو پر منتقل کریں۔ پروگرام کی اپنی فائلیں حذف نہ کریں۔ پھر دوبارہ کوشش کریں۔",
  startupFailedNoRoomBody:
    "اس کمپیوٹر کی ڈسک پر پروگرام کا ڈیٹا اپڈیٹ کرنے کی جگہ نہیں، اس لیے اپڈیٹ شروع نہیں ہوئی۔ کچھ ضائع نہیں ہوا۔",
  startupFailedNoRoomNext:
    "مزید {size} جگہ خالی کریں: ری سائیکل بن خالی کریں یا فلموں جیسی بڑی فائلیں کسی اور ڈرائیو پر منتقل کریں۔ پروگرام کی اپنی فائلیں حذف نہ کریں۔ پھر دوبارہ کوشش کریں۔",
  startupFailedUnreadableBody: "اس کمپیوٹر کا ڈیٹا نہیں کھل رہا۔",
  startupFailedUnreadableNext:
    "دوبارہ کوشش کریں۔ اگر یہ صفحہ پھر آئے تو کمپیوٹر دوبارہ چلائیں اور پروگرام کھولیں۔ اگر اس سے بھی کام نہ بنے تو سپورٹ سے رابطہ کریں اور نیچے لکھا کوڈ انہیں بتائیں۔",
  startupFailedCopyFound:
    "یا {time} کی وہ کاپی بحال کریں جو اس کمپیوٹر پر ہے۔ شاید اس کے بعد کا کام موجود نہ ہو؛ پروگرام بتائے گا کہ کون سے کاغذات تلاش کرنے ہیں۔ جو ڈیٹا نہیں کھلتا وہ بھی محفوظ رہے گا۔",
  startupFailedGenericBody: "کسی مسئلے نے پروگرام کو شروع ہونے سے روک دیا۔",
  startupFailedStalledBody: "اس کمپیوٹر کے ڈیٹا کی اپڈیٹ رک گئی ہے اور آگے نہیں بڑھ رہی۔ کچھ ضائع نہیں ہوا۔",
  startupFailedStalledNext:
    "پروگرام بند کر کے دوبارہ کھولیں تاکہ اپڈیٹ کی پھر کوشش ہو۔ کچھ حذف نہ کریں۔ اگر یہ صفحہ دوبارہ آئے تو سپورٹ سے رابطہ کریں اور نیچے لکھا کوڈ انہیں بتائیں۔",
  startupFailedGenericNext:
    "پروگرام بند کر کے دوبارہ کھولیں۔ اگر یہ صفحہ دوبارہ آئے تو سپورٹ سے رابطہ کریں اور نیچے لکھا کوڈ انہیں بتائیں۔",
  startupFailedCodeLabel: "سپورٹ کے لیے خرابی کا کوڈ",
  startupFailedCopy: "تفصیل کاپی کریں",
  startupFailedCopied: "کاپی ہو گیا",
  startupFailedOpenLogs: "لاگ فولڈر کھولیں",
  startupFailedDetails: "تکنیکی تفصیل",

  screenFailedTitle: "یہ صفحہ نہیں کھلا",
  screenFailedDetail: "آپ کا کام محفوظ ہے۔ دوبارہ کوشش کریں؛ اگر پھر بھی نہ کھلے تو نیچے لکھا کوڈ بتائیں۔",
  screenUnavailableDetail:
    "پروگرام کا ایک حصہ اس ٹرمینل سے پڑھا نہیں جا سکا۔ آپ کا کام محفوظ ہے اور باقی پروگرام چل رہا ہے۔ ہوم پر جائیں؛ اگر پھر بھی ایسا ہو تو پروگرام دوبارہ انسٹال کرنا ہو گا۔",
  notAllowedTitle: "آپ یہ صفحہ نہیں کھول سکتے",
  notAllowedDetail: "{name} کو اس صفحے کی اجازت نہیں۔ برانڈ کے منتظم سے کہیں، یا ہوم پیج سے آگے بڑھیں۔",

  errorUnexpected: "کوئی مسئلہ پیش آ گیا۔ اگر دوبارہ ہو تو سپورٹ کو یہ کوڈ بتائیں۔",
  errorValidationFailed: "اس فارم میں کچھ درست نہیں۔ نشان زدہ چیزیں دیکھیں۔",
  errorEmptyOrder: "اس آرڈر میں کوئی لباس نہیں۔ محفوظ کرنے سے پہلے کم از کم ایک شامل کریں۔",
  errorReferenceInactive: "یہ جس چیز سے متعلق ہے وہ آرکائیو ہو چکی ہے۔",
  errorDuplicate: "یہ پہلے سے درج ہے۔",
  errorCurrencyMismatch: "اس رقم کی کرنسی برانڈ کی کرنسی سے مختلف ہے۔",
  errorCapabilityRequired: "آپ کو اس کی اجازت نہیں۔ برانڈ کے منتظم سے رسائی مانگیں۔",
  errorRecordNotFound: "یہ ریکارڈ نہیں ملا۔ شاید حذف ہو گیا ہے یا ابھی ہم آہنگ نہیں ہوا۔",
  errorWriteConflict: "کسی اور نے اسے بدل دیا ہے۔ صفحہ دوبارہ کھولیں اور پھر کوشش کریں۔",
  errorDiskFull:
    "اس کمپیوٹر کی ڈسک بھر گئی ہے، اس لیے کچھ محفوظ نہیں ہو رہا۔ ری سائیکل بن خالی کریں یا فلموں جیسی بڑی فائلیں کسی اور ڈرائیو پر منتقل کریں، پھر دوبارہ کوشش کریں۔ پروگرام کی اپنی فائلیں حذف نہ کریں۔",
  errorStorageUnavailable: "اس ٹرمینل کا ڈیٹا بیس جواب نہیں دے رہا۔ پروگرام بند کر کے دوبارہ کھولیں۔",
  errorNetworkUnavailable: "سرور تک رسائی نہیں۔ یہاں کا کام محفوظ ہو رہا ہے اور بعد میں بھیج دیا جائے گا۔",
  errorDeviceNotRegistered: "یہ ٹرمینل ابھی پیئر نہیں ہوا۔ ڈیش بورڈ سے پیئرنگ کوڈ لیں۔",
};

/**
 * The constraint's value is the name of a key, not a text, so one entry serves all three
 * languages; renaming errorDeviceNotRegistered in the tables means renaming it here too. The name
 * on the left needs quotes because it contains a dot, and it has to match the reported constraint
 * letter for letter. A missing deviceId gets its own message because the general
 * errorValidationFailed sends the user to the marked items of a form, and no item there can pair a
 * till; this text sends them to the dashboard for a pairing code instead. The other error keys
 * have no constraint entry here.
 */
export const failures = dictionary({ en, fa, ur, constraints: { "deviceId.required": "errorDeviceNotRegistered" } });
