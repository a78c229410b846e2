import { dictionary, type Translated } from "#ui/strings/dictionary.ts";

const en = {
  // Who works on a garment
  designRoleHand: "Tailor",
  designRoleDigital: "Digital designer",
  designRoleMaster: "Cutter",

  // How a spell of work ended
  designOutcomeInProgress: "In progress",
  designOutcomeCompleted: "Finished",
  designOutcomeReassigned: "Given to someone else",
  designOutcomeReleased: "Handed back",
  designOutcomeCancelled: "Taken back",

  // Giving a garment out
  designGiveTitle: "Give to a tailor",
  designGiveMasterTitle: "Give to a cutter",
  designGiveDigitalTitle: "Give to a digital designer",
  designGiveAnyTitle: "Give to an artisan",
  designFaultFixTitle: "Give back to fix",

  // What the artisan is to put right, above what the counter wrote
  workNoteFault: "To fix since {date}",
  workNoteChanges: "Changes after the trial on {date}",
  workNoteDoneHere: "Changed at the trial on {date}",

  // Why a garment cannot go where it was sent
  designFinishStepTooLarge:
    "The pay for this work is too large to record. Take the garment back, check its quantity and the rate, and give it again.",
  designFinishStepUnpriced:
    "No rate is recorded for this artisan’s work on this garment. Record the rate, take the garment back and give it again.",
  errorNeedsCuttingFirst: "A cutter has to cut this garment before anybody else works on it.",
  errorMasterOnlyCuts: "A cutter only cuts. This garment is cut, so it goes to a tailor now.",
  errorCutOnly: "This garment has only been cut. Give it to the next artisan before it goes on a shelf.",
  errorAfterCutHandOnly: "After the cut, this garment goes to a tailor and nobody else.",
  errorFinishedGoesToShelf: "This garment is finished. Its next place is a shelf.",
  errorFaultFixSameArtisan: "A finished garment goes back only to the tailor who made it, to put right their own work.",
  errorNoPoolOnCuttingLine:
    "Work that starts with cutting goes to a cutter and then to a tailor, never to the digital designers.",
  errorHeldByDesigner: "An artisan has this garment. Take it back on the Designers page first.",
  errorNotWithDesigner:
    "This garment is not with that artisan, or two tills gave it to different people. Look at it again; if it is in work, give it to whoever has it, then finish it.",
  errorNotAssignable: "This garment cannot go to an artisan from where it is now.",
  errorNotReturnable: "This garment has moved on since the artisan took it, so it cannot be taken back.",
  errorNoDesignerStep: "Work on this line does not go to an artisan. It is shelved directly.",
  errorNotADesigner: "That person is not an artisan. Choose someone else.",
  errorInactiveDesigner: "That artisan’s account is closed. Choose someone else.",
  errorNotAtThisStore: "That artisan does not work at this branch. Add them to it in the dashboard first.",
  errorBinInactive: "That bin is no longer in use. Choose another.",
  errorBinWrongStore: "That bin belongs to another branch.",

  // Corrections of an artisan's pay
  errorCorrectionStepNotFinished:
    "Only a finished garment that earned pay can be corrected. Work that was taken back is not paid.",
  errorCorrectionBelowZero: "The deduction is more than this garment pays now.",
  errorCorrectionWithdrawBelowZero:
    "Without this bonus the garment would pay less than nothing. Withdraw the deduction first.",
  errorCorrectionAlreadyWithdrawn: "This correction was already withdrawn.",
} as const;

const fa: Translated<typeof en> = {
  designRoleHand: "خیاط",
  designRoleDigital: "طراح دیجیتال",
  designRoleMaster: "برش‌کار",

  designOutcomeInProgress: "در دست کار",
  designOutcomeCompleted: "تمام شده",
  designOutcomeReassigned: "به دیگری داده شده",
  designOutcomeReleased: "پس داده شده",
  designOutcomeCancelled: "پس گرفته شده",

  designGiveTitle: "دادن به خیاط",
  designGiveMasterTitle: "دادن به برش‌کار",
  designGiveDigitalTitle: "دادن به طراح دیجیتال",
  designGiveAnyTitle: "واگذاری کار",
  designFaultFixTitle: "پس دادن برای اصلاح",

  workNoteFault: "برای اصلاح از {date}",
  workNoteChanges: "تغییرهای پس از پروی {date}",
  workNoteDoneHere: "تغییر داده‌شده در پروی {date}",

  designFinishStepTooLarge:
    "دستمزد این کار بیش از حدی است که بتوان ثبت کرد. لباس را پس بگیرید، تعداد و نرخ را بررسی کنید و دوباره بسپارید.",
  designFinishStepUnpriced:
    "برای کار این استادکار روی این لباس نرخی ثبت نشده است. نرخ را ثبت کنید، لباس را پس بگیرید و دوباره بدهید.",
  errorNeedsCuttingFirst: "پیش از هر کار دیگری، برش‌کار باید این لباس را برش بزند.",
  errorMasterOnlyCuts: "برش‌کار فقط برش می‌زند. این لباس بریده شده و حالا نوبت خیاط است.",
  errorCutOnly: "این لباس فقط بریده شده است. پیش از گذاشتن در قفسه، آن را به نفر بعدی بدهید.",
  errorAfterCutHandOnly: "این لباس پس از برش فقط به خیاط داده می‌شود.",
  errorFinishedGoesToShelf: "این لباس تمام شده است و جای بعدی‌اش قفسه است.",
  errorFaultFixSameArtisan: "لباس تمام‌شده فقط به همان خیاطی برمی‌گردد که آن را دوخته، تا کار خودش را درست کند.",
  errorNoPoolOnCuttingLine: "کاری که با برش شروع می‌شود به برش‌کار و سپس به خیاط داده می‌شود، نه به طراحان دیجیتال.",
  errorHeldByDesigner: "این لباس نزد استادکار است. اول آن را در صفحهٔ «استادکاران» پس بگیرید.",
  errorNotWithDesigner:
    "این لباس نزد این شخص نیست، یا دو صندوق آن را به دو نفر داده‌اند. دوباره نگاه کنید؛ اگر در دست کار است، آن را به همان کسی که دستش است بدهید و بعد تمام کنید.",
  errorNotAssignable: "این لباس را در وضعیت فعلی نمی‌شود به کسی سپرد.",
  errorNotReturnable: "این لباس از وقتی سپرده شده به مرحلهٔ دیگری رفته است و نمی‌شود آن را پس گرفت.",
  errorNoDesignerStep: "این نوع کار به کسی سپرده نمی‌شود و مستقیم به قفسه می‌رود.",
  errorNotADesigner: "این شخص خیاط، برش‌کار یا طراح نیست. شخص دیگری را انتخاب کنید.",
  errorInactiveDesigner: "حساب این شخص بسته شده است. شخص دیگری را انتخاب کنید.",
  errorNotAtThisStore: "این شخص در این شعبه کار نمی‌کند. اول در پنل مدیریت او را به شعبه اضافه کنید.",
  errorBinInactive: "این خانهٔ قفسه دیگر استفاده نمی‌شود. خانهٔ دیگری انتخاب کنید.",
  errorBinWrongStore: "این خانهٔ قفسه مال شعبهٔ دیگری است.",

  errorCorrectionStepNotFinished: "فقط دستمزد لباسِ تمام‌شده را می‌توان اصلاح کرد. کار پس‌گرفته‌شده دستمزدی ندارد.",
  errorCorrectionBelowZero: "این کسر از دستمزد فعلی این لباس بیشتر است.",
  errorCorrectionWithdrawBelowZero: "بدون این پاداش، دستمزد این لباس منفی می‌شود. اول کسر را پس بگیرید.",
  errorCorrectionAlreadyWithdrawn: "این اصلاح پیش از این پس گرفته شده است.",
};

const ur: Translated<typeof en> = {
  designRoleHand: "درزی",
  designRoleDigital: "ڈیجیٹل ڈیزائنر",
  designRoleMaster: "کٹنگ ماسٹر",

  designOutcomeInProgress: "کام جاری",
  designOutcomeCompleted: "مکمل",
  designOutcomeReassigned: "کسی اور کو دیا گیا",
  designOutcomeReleased: "لوٹایا گیا",
  designOutcomeCancelled: "واپس لیا گیا",

  designGiveTitle: "درزی کو دیں",
  designGiveMasterTitle: "کٹنگ ماسٹر کو دیں",
  designGiveDigitalTitle: "ڈیجیٹل ڈیزائنر کو دیں",
  designGiveAnyTitle: "کاریگر کو دیں",
  designFaultFixTitle: "ٹھیک کرنے کے لیے واپس دیں",

  workNoteFault: "{date} سے ٹھیک کرنا ہے",
  workNoteChanges: "{date} کے ٹرائل کے بعد کی تبدیلیاں",
  workNoteDoneHere: "{date} کے ٹرائل پر بدلا گیا",

  designFinishStepTooLarge:
    "اس کام کی اجرت اتنی زیادہ ہے کہ درج نہیں ہو سکتی۔ لباس واپس لیں، تعداد اور ریٹ دیکھیں، اور دوبارہ دیں۔",
  designFinishStepUnpriced: "اس لباس پر اس کاریگر کے کام کا ریٹ درج نہیں۔ ریٹ درج کریں، لباس واپس لیں اور دوبارہ دیں۔",
  errorNeedsCuttingFirst: "کسی اور کے کام سے پہلے کٹنگ ماسٹر کو یہ لباس کاٹنا ہو گا۔",
  errorMasterOnlyCuts: "کٹنگ ماسٹر صرف کاٹتا ہے۔ یہ لباس کٹ چکا ہے، اب درزی کو جائے گا۔",
  errorCutOnly: "یہ لباس ابھی صرف کٹا ہے۔ شیلف پر رکھنے سے پہلے اسے اگلے کاریگر کو دیں۔",
  errorAfterCutHandOnly: "کٹائی کے بعد یہ لباس صرف درزی کو جاتا ہے۔",
  errorFinishedGoesToShelf: "یہ لباس مکمل ہے۔ اب اس کی جگہ شیلف ہے۔",
  errorFaultFixSameArtisan: "مکمل لباس صرف اسی درزی کو واپس جاتا ہے جس نے اسے سیا، تاکہ وہ اپنا کام درست کرے۔",
  errorNoPoolOnCuttingLine: "جو کام کٹائی سے شروع ہو وہ کٹنگ ماسٹر اور پھر درزی کو جاتا ہے، ڈیجیٹل ڈیزائنروں کو نہیں۔",
  errorHeldByDesigner: "یہ لباس کاریگر کے پاس ہے۔ پہلے ”کاریگر“ کے صفحے پر اسے واپس لیں۔",
  errorNotWithDesigner:
    "یہ لباس اس کاریگر کے پاس نہیں، یا دو ٹرمینلوں نے اسے الگ الگ لوگوں کو دیا ہے۔ دوبارہ دیکھیں؛ کام جاری ہو تو جس کے پاس ہے اسی کو دیں، پھر مکمل کریں۔",
  errorNotAssignable: "یہ لباس اپنی موجودہ حالت میں کسی کاریگر کو نہیں دیا جا سکتا۔",
  errorNotReturnable: "کاریگر کے لینے کے بعد یہ لباس آگے جا چکا ہے، اس لیے واپس نہیں لیا جا سکتا۔",
  errorNoDesignerStep: "اس قسم کا کام کاریگر کو نہیں جاتا۔ یہ سیدھا شیلف پر رکھا جاتا ہے۔",
  errorNotADesigner: "یہ شخص کاریگر نہیں۔ کسی اور کو چنیں۔",
  errorInactiveDesigner: "اس کاریگر کا اکاؤنٹ بند ہے۔ کسی اور کو چنیں۔",
  errorNotAtThisStore: "یہ کاریگر اس برانچ میں کام نہیں کرتا۔ پہلے ڈیش بورڈ میں اسے اس برانچ میں شامل کریں۔",
  errorBinInactive: "یہ خانہ اب استعمال میں نہیں۔ کوئی اور چنیں۔",
  errorBinWrongStore: "یہ خانہ کسی اور برانچ کا ہے۔",

  errorCorrectionStepNotFinished: "صرف مکمل لباس کی اجرت درست کی جا سکتی ہے۔ واپس لیے گئے کام کی اجرت نہیں ہوتی۔",
  errorCorrectionBelowZero: "یہ کٹوتی اس لباس کی موجودہ اجرت سے زیادہ ہے۔",
  errorCorrectionWithdrawBelowZero: "اس بونس کے بغیر اس لباس کی اجرت منفی ہو جائے گی۔ پہلے کٹوتی واپس لیں۔",
  errorCorrectionAlreadyWithdrawn: "یہ درستی پہلے ہی واپس لی جا چکی ہے۔",
};

export const workshop = dictionary({
  en,
  fa,
  ur,
  constraints: {
    needs_cutting_first: "errorNeedsCuttingFirst",
    master_only_cuts: "errorMasterOnlyCuts",
    cut_only: "errorCutOnly",
    earning_too_large: "designFinishStepTooLarge",
    unpriced_spell: "designFinishStepUnpriced",
    after_cut_hand_only: "errorAfterCutHandOnly",
    finished_goes_to_shelf: "errorFinishedGoesToShelf",
    fault_fix_same_artisan: "errorFaultFixSameArtisan",
    no_pool_on_cutting_line: "errorNoPoolOnCuttingLine",
    correction_step_not_finished: "errorCorrectionStepNotFinished",
    correction_below_zero: "errorCorrectionBelowZero",
    correction_withdraw_below_zero: "errorCorrectionWithdrawBelowZero",
    correction_already_withdrawn: "errorCorrectionAlreadyWithdrawn",
    not_with_designer: "errorNotWithDesigner",
    not_assignable: "errorNotAssignable",
    not_returnable: "errorNotReturnable",
    no_designer_step: "errorNoDesignerStep",
    not_a_designer: "errorNotADesigner",
    inactive_designer: "errorInactiveDesigner",
    not_at_this_store: "errorNotAtThisStore",
    inactive: "errorBinInactive",
    wrong_store: "errorBinWrongStore",
    with_designer: "errorHeldByDesigner",
  },
});
