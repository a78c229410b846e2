import { dictionary, type Translated } from "#ui/strings/dictionary.ts";

const en = {
  // The header's indicator
  syncOnline: "Connected",
  syncConnecting: "Connecting…",
  syncOffline: "Disconnected",
  syncDiskFull: "Disk full",
  syncNow: "Sync now",
  syncPendingWrites: "waiting to be sent",
  syncNotComparedShort: "Not fully synced yet",
  syncRefusedWrites: "refused",
  syncRefusedWritesHint:
    "Head office did not accept these, or two tills changed the same thing. The sync screen names each one.",
  syncTurnedAway:
    "Head office does not accept the connection at the moment. This till keeps trying; whatever you do here is saved and sent later. Cause:",
  syncDeviceRevoked: "This till was revoked. Pair it again from the dashboard.",

  // The first synchronisation
  syncPreparingTitle: "Preparing this till",
  syncPreparingBody: "Getting the staff accounts from head office. This happens only once, after pairing.",
  syncPreparingOffline: "Waiting for a connection to head office.",
  syncCollectionsReady: "collections ready",

  // The screen
  syncScreenTitle: "Sync",
  syncScreenIntro: "How this till syncs with head office.",
  syncNever: "Never",
  syncSeconds: "seconds",
  syncTestConnection: "Test connection",
  syncTesting: "Testing…",
  syncProbeReachable: "The server answered.",
  syncProbeUnreachable: "The server did not answer.",
  syncProbeRefused: "Head office answered, but does not accept this till.",
  syncNowDone: "Every collection was asked to update.",
  syncFullResync: "Full sync",
  syncFullResyncTitle: "Run a full sync?",
  syncFullResyncBody:
    "This till forgets how far it had got and reads everything from head office again. On a slow connection that can take several minutes.",
  syncFullResyncKeeps:
    "Nothing is deleted. All orders, payments and garments stay where they are, and whatever was not sent yet is sent again.",
  syncFullResyncConfirm: "Start full sync",
  syncFullResyncRunning: "Syncing…",
  syncFullResyncDone: "The full sync is finished.",
  syncFullResyncFailed:
    "The full sync did not finish. Sync was started again; if it fails once more, send the log file.",
  syncFullResyncUnavailable: "Sync is not running on this till, so there is nothing to sync again.",
  syncStoppedAfterFailure: "Sync stopped on this till. Cause:",
  syncStart: "Start sync",
  syncStarting: "Starting…",
  syncStartDone: "Sync started again.",
  syncRefusedTitle: "Refused writes",
  syncRefusedIntro: "Head office did not accept these, or two tills changed the same thing.",
  syncRecordAgainAdvice:
    "Head office does not have it, but this till still counts it. Cancel or void it here first, then record it again: it gets a new number and goes through.",
  syncRestoreCustomerAdvice:
    "The customer is archived. Restore them, and this is sent again by itself. Do not record it again.",
  syncRefusedOrder: "Order",
  syncRefusedPayment: "Receipt",
  syncRefusedGarment: "Garment",
  syncRefusedDesign: "Design of garment",
  syncRefusedDesignAdvice:
    "Another till changed this design too, and its drawing counts. To draw both changes, open the order, press Amend and save the garment.",
  syncRefusedWork: "Work on garment",
  syncUnpaidWorkAdvice:
    "This till finished the work, but another till had taken it back or passed it on, so nothing was earned. If the artisan did it, have a manager add the pay as a bonus.",
  syncWorkGivenTwiceAdvice:
    "Another till gave this garment to a different artisan at the same time. Open the order and give the garment to whoever really has it.",
  syncRefusedPayout: "Payout",
  syncRefusedPayoutAdvice:
    "Head office does not know of enough earned pay yet. This till counts the money as paid, so do not pay it again. It is sent again as more work reaches head office.",
  syncRefusedClosing: "Closing of",
  syncRefusedCustomer: "Customer",
  syncRefusedPerson: "Staff member",
  syncRefusedSet: "Design",
  syncRefusedStrip: "Strip",
  syncNameTakenAdvice: "Another till used this name or code first. Change it here, and this is sent again by itself.",
  syncDismiss: "Remove from the list",
  syncDismissTitle: "Remove this mark?",
  syncDismissBody:
    "The document itself is not deleted and stays where it is. Only the mark that says head office still waits for it goes.",
  syncDismissReturns:
    "If the same document is edited again, this row comes back, because it is sent and refused again.",
  syncDismissConfirm: "Remove",
  syncConnectionCard: "Connection",
  syncSince: "Since",
  syncWaitingCard: "Waiting to be sent",
  syncRefusedCard: "Refused",
  syncLastActivityCard: "Last activity",
  syncSinceStartedTitle: "Since the last start",
  syncReceived: "Received",
  syncSent: "Sent",
  syncErrorCount: "errors",
  syncErrorCountOne: "error",
  syncNotCompared:
    "This till has not finished comparing its data with head office. Unsent work from a restored backup is only counted and sent after that, so keep the till on and connected.",
  syncAwaitsUpdate:
    "Head office cannot read some of this till’s work yet, because one of the two was updated before the other. Do not enter it again: it is kept here, and sent by itself after the next update.",
  syncAwaitsPairing:
    "Some of the unsent work belongs to another branch, with which this till was paired before. It is kept here, and sent only after pairing with that branch again.",
  syncUnreadableTitle: "Records that this till cannot read",
  syncUnreadableIntro:
    "Head office has them from a newer version of the till. Install the newest version, and they arrive by themselves. If they are still listed after that, send this list to head office.",
  syncNotRunning: "Sync is not running on this till.",
  syncHowTitle: "How this till syncs",
  syncHowIntro: "These values are fixed and cannot be changed here.",
  syncHowMode: "Method",
  syncHowModeValue: "Live stream of changes",
  syncHowRetry: "Retry while offline",
  syncHowBatch: "Documents per request",
  syncHowBatchNote: "The server does not accept a larger request.",
  syncHowConflicts: "Conflicts",
  syncHowConflictsValue: "Merged field by field with head office",
  syncHowCollections: "Collections",
  syncHowReplicated: "shared with head office",
  syncHowLocal: "The others are only on this till.",
  syncNotConfigured:
    "No server is set for this country yet, so this till cannot reach head office. Whatever you do here is saved, and is sent once a server is set.",
  syncErrorsTitle: "Errors and log file",
  syncErrorsEmpty: "No errors since sync started.",
  syncErrorsKeptNote:
    "Every error is written to the log file with its time and reason. If somebody is helping you, send them that file.",
  syncLogFile: "Log file",
  syncOpenLogFolder: "Open log folder",
  syncOpenLogFailed: "The log folder did not open.",
} as const;

const fa: Translated<typeof en> = {
  syncOnline: "وصل",
  syncConnecting: "در حال اتصال…",
  syncOffline: "قطع",
  syncDiskFull: "حافظه پر است",
  syncNow: "همگام‌سازی",
  syncPendingWrites: "در انتظار ارسال",
  syncNotComparedShort: "همگام‌سازی هنوز کامل نیست",
  syncRefusedWrites: "ردشده",
  syncRefusedWritesHint:
    "دفتر مرکزی این‌ها را نپذیرفت، یا دو صندوق یک چیز را تغییر داده‌اند. صفحهٔ همگام‌سازی هر کدام را نام می‌برد.",
  syncTurnedAway:
    "دفتر مرکزی در حال حاضر اتصال را نمی‌پذیرد. این صندوق همچنان تلاش می‌کند؛ هر کاری اینجا انجام دهید ذخیره می‌شود و بعداً فرستاده می‌شود. علت:",
  syncDeviceRevoked: "این دستگاه لغو شده است. آن را دوباره از پنل مدیریت جفت کنید.",

  syncPreparingTitle: "آماده‌سازی این دستگاه",
  syncPreparingBody: "در حال دریافت حساب‌های کارکنان از دفتر مرکزی. این کار فقط یک بار و پس از جفت‌شدن انجام می‌شود.",
  syncPreparingOffline: "در انتظار اتصال به دفتر مرکزی.",
  syncCollectionsReady: "مجموعه آماده",

  syncScreenTitle: "همگام‌سازی",
  syncScreenIntro: "همگام‌سازی این صندوق با دفتر مرکزی.",
  syncNever: "هرگز",
  syncSeconds: "ثانیه",
  syncTestConnection: "آزمایش اتصال",
  syncTesting: "در حال آزمایش…",
  syncProbeReachable: "سرور پاسخ داد.",
  syncProbeUnreachable: "سرور پاسخ نداد.",
  syncProbeRefused: "دفتر مرکزی پاسخ داد، اما این صندوق را نمی‌پذیرد.",
  syncNowDone: "از همهٔ مجموعه‌ها خواسته شد به‌روز شوند.",
  syncFullResync: "همگام‌سازی کامل",
  syncFullResyncTitle: "همگام‌سازی کامل انجام شود؟",
  syncFullResyncBody:
    "این پایانه فراموش می‌کند تا کجا پیش رفته بود و همه‌چیز را دوباره از دفتر مرکزی می‌خواند. روی اتصال کند ممکن است چند دقیقه طول بکشد.",
  syncFullResyncKeeps:
    "هیچ چیزی حذف نمی‌شود. همهٔ سفارش‌ها، پرداخت‌ها و لباس‌ها سر جای خود می‌مانند و هر چه هنوز ارسال نشده دوباره فرستاده می‌شود.",
  syncFullResyncConfirm: "شروع همگام‌سازی کامل",
  syncFullResyncRunning: "در حال همگام‌سازی…",
  syncFullResyncDone: "همگام‌سازی کامل انجام شد.",
  syncFullResyncFailed:
    "همگام‌سازی کامل ناتمام ماند. همگام‌سازی دوباره راه افتاد؛ اگر باز هم نشد، پروندهٔ گزارش را بفرستید.",
  syncFullResyncUnavailable: "همگام‌سازی روی این پایانه در حال اجرا نیست، پس چیزی برای همگام‌سازی دوباره وجود ندارد.",
  syncStoppedAfterFailure: "همگام‌سازی روی این پایانه متوقف شد. علت:",
  syncStart: "شروع همگام‌سازی",
  syncStarting: "در حال شروع…",
  syncStartDone: "همگام‌سازی دوباره شروع شد.",
  syncRefusedTitle: "نوشته‌های ردشده",
  syncRefusedIntro: "دفتر مرکزی این‌ها را نپذیرفت، یا دو صندوق یک چیز را تغییر داده‌اند.",
  syncRecordAgainAdvice:
    "دفتر مرکزی این را ندارد، ولی این صندوق هنوز آن را حساب می‌کند. اول آن را همین‌جا لغو یا باطل کنید، بعد دوباره ثبت کنید؛ شمارهٔ تازه می‌گیرد و فرستاده می‌شود.",
  syncRestoreCustomerAdvice:
    "این مشتری بایگانی شده است. او را برگردانید تا این خودبه‌خود دوباره فرستاده شود. دوباره ثبتش نکنید.",
  syncRefusedOrder: "سفارش",
  syncRefusedPayment: "رسید",
  syncRefusedGarment: "لباس",
  syncRefusedDesign: "طرح لباس",
  syncRefusedDesignAdvice:
    "صندوق دیگری هم این طرح را تغییر داده و نقش همان صندوق معتبر است. برای کشیدن هر دو تغییر، سفارش را باز کنید، «اصلاح» را بزنید و لباس را ذخیره کنید.",
  syncRefusedWork: "کار روی لباس",
  syncUnpaidWorkAdvice:
    "این صندوق کار را تمام‌شده ثبت کرد، اما صندوق دیگری آن را پس گرفته یا به دیگری داده بود؛ پس دستمزدی ثبت نشد. اگر کار انجام شده، از مدیر بخواهید دستمزد را به‌صورت پاداش بیفزاید.",
  syncWorkGivenTwiceAdvice:
    "صندوق دیگری هم‌زمان این لباس را به استادکار دیگری داده است. سفارش را باز کنید و لباس را به کسی بدهید که واقعاً نزد اوست.",
  syncRefusedPayout: "پرداخت دستمزد",
  syncRefusedPayoutAdvice:
    "دستمزدی که دفتر مرکزی تا اینجا می‌شناسد به این مبلغ نمی‌رسد. این صندوق آن را پرداخت‌شده می‌داند، پس دوباره نپردازید. با رسیدن کارهای بیشتر به دفتر مرکزی، باز فرستاده می‌شود.",
  syncRefusedClosing: "بستن حساب روز",
  syncRefusedCustomer: "مشتری",
  syncRefusedPerson: "کارمند",
  syncRefusedSet: "طرح",
  syncRefusedStrip: "نوار",
  syncNameTakenAdvice:
    "صندوق دیگری زودتر این نام یا کد را به کار برده است. اینجا آن را عوض کنید تا خودش دوباره فرستاده شود.",
  syncDismiss: "برداشتن از فهرست",
  syncDismissTitle: "این نشانه برداشته شود؟",
  syncDismissBody:
    "خود سند پاک نمی‌شود و همان‌جا می‌ماند. تنها نشانه‌ای که می‌گوید دفتر مرکزی هنوز منتظر آن است برداشته می‌شود.",
  syncDismissReturns: "اگر همین سند دوباره ویرایش شود، این سطر باز می‌گردد؛ چون دوباره فرستاده می‌شود و باز رد می‌شود.",
  syncDismissConfirm: "برداشتن",
  syncConnectionCard: "اتصال",
  syncSince: "از",
  syncWaitingCard: "در انتظار ارسال",
  syncRefusedCard: "ردشده",
  syncLastActivityCard: "آخرین فعالیت",
  syncSinceStartedTitle: "از آخرین شروع",
  syncReceived: "دریافت شده",
  syncSent: "فرستاده شده",
  syncErrorCount: "خطا",
  syncErrorCountOne: "خطا",
  syncNotCompared:
    "مقایسهٔ داده‌های این صندوق با دفتر مرکزی هنوز تمام نشده است. کارهای ارسال‌نشدهٔ پشتیبانِ بازیابی‌شده پس از آن شمرده و فرستاده می‌شوند؛ صندوق را روشن و وصل نگه دارید.",
  syncAwaitsUpdate:
    "دفتر مرکزی هنوز نمی‌تواند بخشی از کارهای این صندوق را بخواند، چون یکی از آن دو زودتر به‌روز شده است. دوباره ثبتشان نکنید؛ همین‌جا می‌مانند و پس از به‌روزرسانی بعدی خودبه‌خود فرستاده می‌شوند.",
  syncAwaitsPairing:
    "بخشی از کارهای ارسال‌نشده مال شعبهٔ دیگری است که این صندوق پیش‌تر با آن جفت بود. همین‌جا محفوظ می‌ماند و فقط پس از جفت شدن دوباره با همان شعبه ارسال می‌شود.",
  syncUnreadableTitle: "اطلاعاتی که این صندوق نمی‌تواند بخواند",
  syncUnreadableIntro:
    "این‌ها با نسخهٔ تازه‌تری از صندوق نوشته شده و در دفتر مرکزی است. تازه‌ترین نسخه را نصب کنید تا خودبه‌خود برسند. اگر پس از آن هم در فهرست ماندند، این فهرست را برای دفتر مرکزی بفرستید.",
  syncNotRunning: "همگام‌سازی روی این پایانه در حال اجرا نیست.",
  syncHowTitle: "این صندوق چطور همگام می‌شود",
  syncHowIntro: "این مقدارها ثابت هستند و از اینجا تغییر نمی‌کنند.",
  syncHowMode: "روش",
  syncHowModeValue: "دریافت زندهٔ تغییرها",
  syncHowRetry: "تلاش دوباره هنگام قطعی",
  syncHowBatch: "سند در هر درخواست",
  syncHowBatchNote: "سرور درخواست بزرگ‌تر را نمی‌پذیرد.",
  syncHowConflicts: "تغییرهای هم‌زمان",
  syncHowConflictsValue: "فیلد به فیلد با دفتر مرکزی ادغام می‌شود",
  syncHowCollections: "مجموعه‌ها",
  syncHowReplicated: "مشترک با دفتر مرکزی",
  syncHowLocal: "بقیه فقط روی این صندوق‌اند.",
  syncNotConfigured:
    "هنوز هیچ سروری برای این کشور تعیین نشده است، بنابراین این پایانه به دفتر مرکزی دسترسی ندارد. هر کاری اینجا انجام دهید ذخیره می‌شود و پس از تعیین سرور ارسال خواهد شد.",
  syncErrorsTitle: "خطاها و پروندهٔ گزارش",
  syncErrorsEmpty: "از زمان شروع همگام‌سازی خطایی رخ نداده است.",
  syncErrorsKeptNote:
    "هر خطا با زمان و دلیلش در پروندهٔ گزارش نوشته می‌شود. اگر کسی به شما کمک می‌کند، همین پرونده را برایش بفرستید.",
  syncLogFile: "پروندهٔ گزارش",
  syncOpenLogFolder: "باز کردن پوشهٔ گزارش",
  syncOpenLogFailed: "پوشهٔ گزارش باز نشد.",
};

const ur: Translated<typeof en> = {
  syncOnline: "منسلک",
  syncConnecting: "جڑ رہا ہے…",
  syncOffline: "منقطع",
  syncDiskFull: "ڈسک بھر گئی",
  syncNow: "ابھی ہم آہنگ کریں",
  syncPendingWrites: "بھیجے جانے کے منتظر",
  syncNotComparedShort: "ہم آہنگی ابھی مکمل نہیں",
  syncRefusedWrites: "مسترد",
  syncRefusedWritesHint:
    "ہیڈ آفس نے یہ قبول نہیں کیے، یا دو ٹرمینلز نے ایک ہی چیز بدلی۔ ہم آہنگی کی اسکرین ہر ایک کا نام بتاتی ہے۔",
  syncTurnedAway:
    "ہیڈ آفس فی الحال کنکشن قبول نہیں کر رہا۔ یہ ٹرمینل کوشش جاری رکھتا ہے؛ آپ یہاں جو کریں گے محفوظ ہو گا اور بعد میں بھیجا جائے گا۔ وجہ:",
  syncDeviceRevoked: "یہ ٹرمینل منسوخ کر دیا گیا ہے۔ اسے ڈیش بورڈ سے دوبارہ پیئر کریں۔",

  syncPreparingTitle: "یہ ٹرمینل تیار ہو رہا ہے",
  syncPreparingBody: "ہیڈ آفس سے عملے کے اکاؤنٹ آ رہے ہیں۔ یہ کام پیئرنگ کے بعد صرف ایک بار ہوتا ہے۔",
  syncPreparingOffline: "ہیڈ آفس سے رابطے کا انتظار ہے۔",
  syncCollectionsReady: "مجموعے تیار",

  syncScreenTitle: "ہم آہنگی",
  syncScreenIntro: "ہیڈ آفس کے ساتھ اس ٹرمینل کی ہم آہنگی۔",
  syncNever: "کبھی نہیں",
  syncSeconds: "سیکنڈ",
  syncTestConnection: "کنکشن جانچیں",
  syncTesting: "جانچ ہو رہی ہے…",
  syncProbeReachable: "سرور نے جواب دیا۔",
  syncProbeUnreachable: "سرور نے جواب نہیں دیا۔",
  syncProbeRefused: "ہیڈ آفس نے جواب دیا، مگر اس ٹرمینل کو قبول نہیں کرتا۔",
  syncNowDone: "سب مجموعوں کو اپڈیٹ ہونے کا کہہ دیا گیا۔",
  syncFullResync: "مکمل ہم آہنگی",
  syncFullResyncTitle: "مکمل ہم آہنگی کریں؟",
  syncFullResyncBody:
    "یہ ٹرمینل بھول جائے گا کہ کہاں تک پہنچا تھا اور سب کچھ ہیڈ آفس سے دوبارہ پڑھے گا۔ سست انٹرنیٹ پر چند منٹ لگ سکتے ہیں۔",
  syncFullResyncKeeps:
    "کچھ حذف نہیں ہوتا۔ سب آرڈر، ادائیگیاں اور لباس اپنی جگہ رہیں گے اور جو ابھی نہیں بھیجا گیا وہ دوبارہ بھیجا جائے گا۔",
  syncFullResyncConfirm: "مکمل ہم آہنگی شروع کریں",
  syncFullResyncRunning: "ہم آہنگی ہو رہی ہے…",
  syncFullResyncDone: "مکمل ہم آہنگی ہو گئی۔",
  syncFullResyncFailed: "مکمل ہم آہنگی ادھوری رہ گئی۔ ہم آہنگی دوبارہ چل پڑی ہے؛ اگر پھر نہ ہو تو لاگ فائل بھیجیں۔",
  syncFullResyncUnavailable: "اس ٹرمینل پر ہم آہنگی چل نہیں رہی، اس لیے دوبارہ ہم آہنگ کرنے کو کچھ نہیں۔",
  syncStoppedAfterFailure: "اس ٹرمینل پر ہم آہنگی رک گئی۔ وجہ:",
  syncStart: "ہم آہنگی شروع کریں",
  syncStarting: "شروع ہو رہی ہے…",
  syncStartDone: "ہم آہنگی دوبارہ شروع ہو گئی۔",
  syncRefusedTitle: "مسترد اندراج",
  syncRefusedIntro: "ہیڈ آفس نے یہ قبول نہیں کیے، یا دو ٹرمینلز نے ایک ہی چیز بدلی۔",
  syncRecordAgainAdvice:
    "یہ ہیڈ آفس کے پاس نہیں ہے، مگر یہ ٹرمینل اسے اب بھی شمار کرتا ہے۔ پہلے اسے یہیں منسوخ یا کالعدم کریں، پھر دوبارہ درج کریں؛ اسے نیا نمبر ملے گا اور وہ چلا جائے گا۔",
  syncRestoreCustomerAdvice:
    "گاہک آرکائیو ہے۔ اسے بحال کریں تو یہ خود بخود دوبارہ بھیج دیا جائے گا۔ اسے دوبارہ درج نہ کریں۔",
  syncRefusedOrder: "آرڈر",
  syncRefusedPayment: "رسید",
  syncRefusedGarment: "لباس",
  syncRefusedDesign: "لباس کا ڈیزائن",
  syncRefusedDesignAdvice:
    "دوسرے ٹرمینل نے بھی یہ ڈیزائن بدلا اور اسی کا نقش معتبر ہے۔ نقش میں دونوں تبدیلیاں لانے کے لیے آرڈر کھولیں، ”ترمیم“ دبائیں اور لباس محفوظ کریں۔",
  syncRefusedWork: "لباس پر کام",
  syncUnpaidWorkAdvice:
    "اس ٹرمینل نے کام مکمل درج کیا، مگر دوسرا ٹرمینل اسے واپس لے چکا یا کسی اور کو دے چکا تھا، اس لیے اجرت نہیں بنی۔ کام ہوا ہو تو مینیجر سے اجرت بونس کے طور پر شامل کرائیں۔",
  syncWorkGivenTwiceAdvice:
    "دوسرے ٹرمینل نے اسی وقت یہ لباس کسی اور کاریگر کو دیا۔ آرڈر کھولیں اور لباس اسی کو دیں جس کے پاس وہ واقعی ہے۔",
  syncRefusedPayout: "اجرت کی ادائیگی",
  syncRefusedPayoutAdvice:
    "ہیڈ آفس کو ابھی اتنی اجرت کا علم نہیں۔ یہ ٹرمینل اسے ادا شدہ شمار کرتا ہے، اس لیے دوبارہ ادا نہ کریں۔ مزید کام ہیڈ آفس پہنچنے پر یہ پھر بھیجی جائے گی۔",
  syncRefusedClosing: "دن کی کلوزنگ",
  syncRefusedCustomer: "گاہک",
  syncRefusedPerson: "عملے کا فرد",
  syncRefusedSet: "ڈیزائن",
  syncRefusedStrip: "پٹی",
  syncNameTakenAdvice:
    "دوسرے ٹرمینل نے یہ نام یا کوڈ پہلے استعمال کر لیا۔ اسے یہاں بدل دیں، پھر یہ خود دوبارہ بھیجا جائے گا۔",
  syncDismiss: "فہرست سے ہٹائیں",
  syncDismissTitle: "یہ نشان ہٹا دیں؟",
  syncDismissBody: "خود دستاویز حذف نہیں ہوتی، وہیں رہتی ہے۔ صرف یہ نشان ہٹتا ہے کہ ہیڈ آفس کو ابھی اس کا انتظار ہے۔",
  syncDismissReturns:
    "اگر یہی دستاویز دوبارہ بدلی گئی تو یہ سطر واپس آ جائے گی، کیونکہ وہ پھر بھیجی اور پھر مسترد ہو گی۔",
  syncDismissConfirm: "ہٹائیں",
  syncConnectionCard: "کنکشن",
  syncSince: "شروع:",
  syncWaitingCard: "بھیجے جانے کے منتظر",
  syncRefusedCard: "مسترد",
  syncLastActivityCard: "آخری سرگرمی",
  syncSinceStartedTitle: "پچھلی بار شروع ہونے کے بعد",
  syncReceived: "موصول",
  syncSent: "بھیجے گئے",
  syncErrorCount: "خرابیاں",
  syncErrorCountOne: "خرابی",
  syncNotCompared:
    "اس ٹرمینل نے ابھی اپنے ڈیٹا کا ہیڈ آفس سے موازنہ مکمل نہیں کیا۔ بحال کیے گئے بیک اپ کا نہ بھیجا گیا کام اس کے بعد ہی گنا اور بھیجا جاتا ہے، اس لیے ٹرمینل کو چالو اور منسلک رکھیں۔",
  syncAwaitsUpdate:
    "ہیڈ آفس ابھی اس ٹرمینل کا کچھ کام نہیں پڑھ سکتا، کیونکہ دونوں میں سے ایک پہلے اپڈیٹ ہو گیا ہے۔ اسے دوبارہ درج نہ کریں: وہ یہیں محفوظ ہے اور اگلی اپڈیٹ کے بعد خود بھیج دیا جائے گا۔",
  syncAwaitsPairing:
    "نہ بھیجے گئے کام کا کچھ حصہ دوسری برانچ کا ہے، جس سے یہ ٹرمینل پہلے پیئر تھا۔ وہ یہیں محفوظ ہے اور اسی برانچ سے دوبارہ پیئر ہونے کے بعد ہی بھیجا جائے گا۔",
  syncUnreadableTitle: "وہ ریکارڈ جو یہ ٹرمینل نہیں پڑھ سکتا",
  syncUnreadableIntro:
    "یہ پروگرام کے نئے ورژن سے لکھے گئے اور ہیڈ آفس کے پاس ہیں۔ تازہ ترین ورژن انسٹال کریں تو خود آ جائیں گے۔ اس کے بعد بھی یہاں رہیں تو یہ فہرست ہیڈ آفس کو بھیجیں۔",
  syncNotRunning: "اس ٹرمینل پر ہم آہنگی چل نہیں رہی۔",
  syncHowTitle: "یہ ٹرمینل کیسے ہم آہنگ ہوتا ہے",
  syncHowIntro: "یہ قدریں طے شدہ ہیں اور یہاں سے نہیں بدلتیں۔",
  syncHowMode: "طریقہ",
  syncHowModeValue: "تبدیلیاں فوراً آتی ہیں",
  syncHowRetry: "کنکشن نہ ہو تو دوبارہ کوشش",
  syncHowBatch: "فی درخواست دستاویزات",
  syncHowBatchNote: "سرور اس سے بڑی درخواست نہیں لیتا۔",
  syncHowConflicts: "ایک ساتھ ہونے والی تبدیلیاں",
  syncHowConflictsValue: "ہیڈ آفس کے ساتھ خانہ بہ خانہ ملائی جاتی ہیں",
  syncHowCollections: "مجموعے",
  syncHowReplicated: "ہیڈ آفس کے ساتھ مشترک",
  syncHowLocal: "باقی صرف اس ٹرمینل پر ہیں۔",
  syncNotConfigured:
    "اس ملک کے لیے ابھی کوئی سرور مقرر نہیں، اس لیے یہ ٹرمینل ہیڈ آفس تک نہیں پہنچ سکتا۔ آپ یہاں جو کریں گے محفوظ ہو گا اور سرور مقرر ہونے پر بھیج دیا جائے گا۔",
  syncErrorsTitle: "خرابیاں اور لاگ فائل",
  syncErrorsEmpty: "ہم آہنگی شروع ہونے کے بعد کوئی خرابی نہیں آئی۔",
  syncErrorsKeptNote:
    "ہر خرابی وقت اور وجہ کے ساتھ لاگ فائل میں لکھی جاتی ہے۔ اگر کوئی آپ کی مدد کر رہا ہے تو اسے یہی فائل بھیجیں۔",
  syncLogFile: "لاگ فائل",
  syncOpenLogFolder: "لاگ فولڈر کھولیں",
  syncOpenLogFailed: "لاگ فولڈر نہیں کھلا۔",
};

export const sync = dictionary({ en, fa, ur });
