/*
 * Words the way of a faulty garment back to work, from what needs fixing, through who takes it,
 * why somebody else and what happens to the first pay, to the line kept on the record. {name}
 * changes person from key to key: in the reasons and pay texts it is the one who did the faulty
 * work, in faultConfirmGive and faultRedoneBy the one who takes over. faultRedoneDeducted names
 * both, so it alone needs {first}. {amount} changes as well: the limit in faultTooHigh, the sum
 * kept in faultDeductNo, the deduction in faultConfirmDeduct. dictionary joins the three tables
 * and ties constraint names to their keys.
 */
import { dictionary, type Translated } from "#ui/strings/dictionary.ts";

/** A faulty garment goes back to be cut or sewn again, perhaps by somebody else: `{first}` did the faulty work. */
const en = {
  // What is wrong
  faultFixQ: "What needs fixing?",
  faultFixHint: "The artisan reads this.",
  faultNeedFixNote: "Say what needs fixing.",

  // Who puts it right
  faultRecutTitle: "Give back to re-cut",
  faultWhoDidIt: "Who did it",
  faultWhoCutIt: "Who cut it",
  faultNotOnList: "Not on this branch’s list any more.",
  faultSomeoneElse: "Someone else",
  faultAnotherMaster: "Another cutter",
  faultPaidAsNormal: "Paid as normal — this is new work for them.",
  faultRecutUnavailable: "The cutter who cut this is not on this branch’s list, so it cannot go back to them here.",
  faultSwitchHint: "A brand administrator can allow giving it to someone else, in the dashboard.",

  // Why somebody else
  faultWhyHeading: "Why someone else?",
  faultReasonLeft: "{name} has left",
  faultReasonCannot: "{name} can’t do this fix",
  faultReasonOther: "Another reason",
  faultNoteLabel: "What happened",
  faultNeedReason: "Say why it goes to someone else.",
  faultNeedNote: "Say what happened.",

  // The first artisan's pay
  faultPayHeading: "{name}’s pay for this garment",
  faultSalaried:
    "{name} is paid a salary, so there is no pay for this garment to deduct. To reduce the salary, record a salary deduction on {name}’s record.",
  faultNothingToDeduct: "{name} has no pay left on this garment, so there is nothing to deduct.",
  faultDeductQuestion: "Deduct this from {name}’s pay?",
  faultDeductYes: "Yes — deduct from {name}’s pay",
  faultDeductNo: "No — {name} keeps the {amount}",
  faultDeductAmount: "Amount to deduct ({currency})",
  faultTooHigh: "You can deduct at most {amount} — what {name} earned for this garment.",
  faultEarnedRow: "{name} earned for this garment",
  faultDeductionRow: "Deduction",
  faultNetRow: "{name} is now paid",
  faultDeductHelp: "The deduction and the reason above appear on {name}’s record and on {name}’s own statement.",
  faultKeepHelp: "Nothing is deducted. You can still deduct it later from {name}’s record.",
  faultFixAmount: "Fix the amount to deduct, or choose No.",
  faultPendingLine: "{name} keeps the {amount} for now. A manager decides whether to deduct it.",
  faultPendingHelp: "It shows on {name}’s record as “Pay not decided” until a manager deducts it or keeps it.",
  faultBonusHint: "If {name} is not to blame, a manager can add a bonus to the first pay, on {name}’s record.",

  // Handing it over
  faultConfirmBack: "Give back to {name}",
  faultConfirmGive: "Give to {name}",
  faultConfirmDeduct: "Give to {name} and deduct {amount}",
  faultDecisionReason: "Redone by {name} — {reason}",
  faultRecutAction: "The cut is wrong — re-cut",

  // What the record says of it
  faultRedoneBy: "Redone by {name}",
  faultRedoneUndecided: "Redone by {name} — pay not decided",
  faultRedoneKept: "Redone by {name} — pay kept",
  faultRedoneDeducted: "Redone by {name} — {amount} deducted from {first}’s pay",
  faultRedoneReason: "Reason: {reason}.",
  faultUndecidedHelp: "{name} keeps {amount} until a manager decides.",
  faultActionDeduct: "Deduct from {name}’s pay…",
  faultActionKeep: "Keep {name}’s pay",
  faultRedoBadge: "Redo",
  faultKeptDone: "{name} keeps the pay for this garment.",

  // Refusals
  errorNothingToRecut: "This garment has no finished cut to do again. Close this and look at it again.",
  errorRecutMasterOnly: "Only a cutter can cut a garment again. Choose a cutter.",
  errorRecutSameMaster:
    "A bad cut goes back only to the cutter who cut it. A brand administrator can allow another cutter, in the dashboard.",
  errorPayDecisionWithoutRedo:
    "Only work given to someone else asks about the first artisan’s pay. Close this and give it again.",
} as const;

/**
 * Persian. Two texts quote others and must change with them: faultFixAmount quotes «نه», the first
 * word of faultDeductNo, and faultPendingHelp quotes «دستمزد نامشخص», the ending of
 * faultRedoneUndecided. The same pairs exist in English and Urdu. faultWhoDidIt asks here, as in
 * Urdu, who sewed the garment, so it fits sewing only and faultWhoCutIt is needed for a cut. The
 * reason texts read as whole clauses inside faultDecisionReason: if A takes over because B has
 * left, the line says "Redone by A — B has left", with two different people, so the reason needs
 * its own {name} filled first.
 */
const fa: Translated<typeof en> = {
  faultFixQ: "چه چیزی باید اصلاح شود؟",
  faultFixHint: "کسی که کار را می‌گیرد این را می‌خواند.",
  faultNeedFixNote: "بنویسید چه چیزی باید اصلاح شود.",

  faultRecutTitle: "پس دادن برای برش دوباره",
  faultWhoDidIt: "چه کسی دوخته",
  faultWhoCutIt: "چه کسی بریده",
  faultNotOnList: "دیگر در فهرست این شعبه نیست.",
  faultSomeoneElse: "شخص دیگر",
  faultAnotherMaster: "برش‌کار دیگر",
  faultPaidAsNormal: "دستمزد عادی می‌گیرد — این برای او کار تازه است.",
  faultRecutUnavailable: "برش‌کاری که این را بریده در فهرست این شعبه نیست، پس از اینجا نمی‌شود به او برگرداند.",
  faultSwitchHint: "مدیر برند می‌تواند در پنل مدیریت اجازه دهد که به شخص دیگری داده شود.",

  faultWhyHeading: "چرا شخص دیگر؟",
  faultReasonLeft: "{name} دیگر اینجا کار نمی‌کند",
  faultReasonCannot: "{name} از پس این اصلاح برنمی‌آید",
  faultReasonOther: "دلیل دیگر",
  faultNoteLabel: "چه شد",
  faultNeedReason: "بنویسید چرا به شخص دیگری داده می‌شود.",
  faultNeedNote: "بنویسید چه شد.",

  faultPayHeading: "دستمزد {name} برای این لباس",
  faultSalaried:
    "{name} حقوق ماهانه می‌گیرد، پس برای این لباس دستمزدی نیست که کم شود. برای کم کردن حقوق، در پروندهٔ {name} کسر حقوق ثبت کنید.",
  faultNothingToDeduct: "برای {name} روی این لباس دستمزدی نمانده است، پس چیزی برای کم کردن نیست.",
  faultDeductQuestion: "از دستمزد {name} کم شود؟",
  faultDeductYes: "بله — از دستمزد {name} کم شود",
  faultDeductNo: "نه — {amount} برای {name} می‌ماند",
  faultDeductAmount: "مبلغ کسر ({currency})",
  faultTooHigh: "حداکثر {amount} می‌توانید کم کنید — همان که {name} برای این لباس گرفته است.",
  faultEarnedRow: "دستمزد {name} برای این لباس",
  faultDeductionRow: "کسر",
  faultNetRow: "حالا به {name} می‌رسد",
  faultDeductHelp: "این کسر و دلیل بالا در پروندهٔ {name} و در صورت‌حساب خود {name} دیده می‌شود.",
  faultKeepHelp: "چیزی کم نمی‌شود. بعداً هم می‌توانید از پروندهٔ {name} کم کنید.",
  faultFixAmount: "مبلغ کسر را درست کنید یا «نه» را انتخاب کنید.",
  faultPendingLine: "فعلاً {amount} برای {name} می‌ماند. مدیر تصمیم می‌گیرد که کم شود یا نه.",
  faultPendingHelp: "تا وقتی مدیر آن را کم کند یا ببخشد، در پروندهٔ {name} با عنوان «دستمزد نامشخص» دیده می‌شود.",
  faultBonusHint: "اگر تقصیر {name} نیست، مدیر می‌تواند در پروندهٔ {name} برای کار اول پاداش ثبت کند.",

  faultConfirmBack: "پس دادن به {name}",
  faultConfirmGive: "دادن به {name}",
  faultConfirmDeduct: "دادن به {name} و کسر {amount}",
  faultDecisionReason: "{name} دوباره انجام داد — {reason}",
  faultRecutAction: "برش اشتباه است — برش دوباره",

  faultRedoneBy: "{name} دوباره انجام داد",
  faultRedoneUndecided: "{name} دوباره انجام داد — دستمزد نامشخص",
  faultRedoneKept: "{name} دوباره انجام داد — دستمزد ماند",
  faultRedoneDeducted: "{name} دوباره انجام داد — {amount} از دستمزد {first} کم شد",
  faultRedoneReason: "دلیل: {reason}.",
  faultUndecidedHelp: "تا تصمیم مدیر، {amount} برای {name} می‌ماند.",
  faultActionDeduct: "کم کردن از دستمزد {name}…",
  faultActionKeep: "دستمزد {name} بماند",
  faultRedoBadge: "دوباره‌کاری",
  faultKeptDone: "دستمزد این لباس برای {name} ماند.",

  errorNothingToRecut: "این لباس برش تمام‌شده‌ای ندارد که دوباره انجام شود. این پنجره را ببندید و دوباره نگاه کنید.",
  errorRecutMasterOnly: "فقط برش‌کار می‌تواند لباس را دوباره برش بزند. یک برش‌کار انتخاب کنید.",
  errorRecutSameMaster:
    "برشِ بد فقط به همان برش‌کاری برمی‌گردد که آن را بریده. مدیر برند می‌تواند در پنل مدیریت برش‌کار دیگری را مجاز کند.",
  errorPayDecisionWithoutRedo:
    "فقط کاری که به شخص دیگری داده می‌شود دربارهٔ دستمزد نفر اول می‌پرسد. این پنجره را ببندید و دوباره بدهید.",
};

/**
 * Urdu. Slots go by name, not by place: faultRedoneDeducted has {first} before {amount} here and
 * after it in English. The pay rows read as a sum: earned 1,000, deduction 300, now paid 700; a
 * deduction of 1,200 calls for faultTooHigh with 1,000 as {amount}. faultSalaried and
 * faultNothingToDeduct both rule out a deduction but are not interchangeable, since only the first
 * sends the user on, to record a salary deduction. faultRedoneReason puts a full stop after
 * {reason}, so a value that ends with its own shows two; faultDecisionReason adds none.
 */
const ur: Translated<typeof en> = {
  faultFixQ: "کیا ٹھیک کرنا ہے؟",
  faultFixHint: "کاریگر یہی پڑھے گا۔",
  faultNeedFixNote: "لکھیں کہ کیا ٹھیک کرنا ہے۔",

  faultRecutTitle: "دوبارہ کاٹنے کے لیے واپس دیں",
  faultWhoDidIt: "کس نے سیا",
  faultWhoCutIt: "کس نے کاٹا",
  faultNotOnList: "اب اس برانچ کی فہرست میں نہیں۔",
  faultSomeoneElse: "کوئی اور",
  faultAnotherMaster: "کوئی اور کٹنگ ماسٹر",
  faultPaidAsNormal: "معمول کی اجرت ملے گی — یہ اس کے لیے نیا کام ہے۔",
  faultRecutUnavailable:
    "جس کٹنگ ماسٹر نے یہ کاٹا وہ اس برانچ کی فہرست میں نہیں، اس لیے یہاں سے اسے واپس نہیں دیا جا سکتا۔",
  faultSwitchHint: "برانڈ کا منتظم ڈیش بورڈ میں اسے کسی اور کو دینے کی اجازت دے سکتا ہے۔",

  faultWhyHeading: "کسی اور کو کیوں؟",
  faultReasonLeft: "{name} کام چھوڑ چکے ہیں",
  faultReasonCannot: "{name} یہ ٹھیک نہیں کر سکتے",
  faultReasonOther: "کوئی اور وجہ",
  faultNoteLabel: "کیا ہوا",
  faultNeedReason: "بتائیں کہ یہ کسی اور کو کیوں جا رہا ہے۔",
  faultNeedNote: "بتائیں کہ کیا ہوا۔",

  faultPayHeading: "اس لباس پر {name} کی اجرت",
  faultSalaried:
    "{name} کی ماہانہ تنخواہ ہے، اس لیے اس لباس کی کوئی اجرت نہیں جو کاٹی جائے۔ تنخواہ کم کرنے کے لیے {name} کے ریکارڈ میں تنخواہ کی کٹوتی درج کریں۔",
  faultNothingToDeduct: "اس لباس پر {name} کی کوئی اجرت باقی نہیں، اس لیے کاٹنے کو کچھ نہیں۔",
  faultDeductQuestion: "{name} کی اجرت سے کاٹیں؟",
  faultDeductYes: "ہاں — {name} کی اجرت سے کاٹیں",
  faultDeductNo: "نہیں — {amount} {name} کے پاس رہیں",
  faultDeductAmount: "کٹوتی کی رقم ({currency})",
  faultTooHigh: "زیادہ سے زیادہ {amount} کاٹ سکتے ہیں — جو {name} نے اس لباس پر کمایا۔",
  faultEarnedRow: "اس لباس پر {name} کی کمائی",
  faultDeductionRow: "کٹوتی",
  faultNetRow: "اب {name} کو ملیں گے",
  faultDeductHelp: "یہ کٹوتی اور اوپر لکھی وجہ {name} کے ریکارڈ اور {name} کے اپنے حساب میں نظر آئے گی۔",
  faultKeepHelp: "کچھ نہیں کٹے گا۔ آپ بعد میں بھی {name} کے ریکارڈ سے کاٹ سکتے ہیں۔",
  faultFixAmount: "کٹوتی کی رقم درست کریں، یا ”نہیں“ چنیں۔",
  faultPendingLine: "فی الحال {amount} {name} کے پاس رہیں گے۔ کاٹنے کا فیصلہ مینیجر کرے گا۔",
  faultPendingHelp: "جب تک مینیجر فیصلہ نہ کرے، یہ {name} کے ریکارڈ میں ”اجرت طے نہیں“ کے طور پر رہے گا۔",
  faultBonusHint: "اگر {name} کا قصور نہیں تو مینیجر {name} کے ریکارڈ میں پہلی اجرت پر بونس درج کر سکتا ہے۔",

  faultConfirmBack: "{name} کو واپس دیں",
  faultConfirmGive: "{name} کو دیں",
  faultConfirmDeduct: "{name} کو دیں اور {amount} کاٹیں",
  faultDecisionReason: "{name} نے دوبارہ کیا — {reason}",
  faultRecutAction: "کٹائی غلط ہے — دوبارہ کاٹیں",

  faultRedoneBy: "{name} نے دوبارہ کیا",
  faultRedoneUndecided: "{name} نے دوبارہ کیا — اجرت طے نہیں",
  faultRedoneKept: "{name} نے دوبارہ کیا — اجرت برقرار",
  faultRedoneDeducted: "{name} نے دوبارہ کیا — {first} کی اجرت سے {amount} کٹے",
  faultRedoneReason: "وجہ: {reason}۔",
  faultUndecidedHelp: "مینیجر کے فیصلے تک {amount} {name} کے پاس رہیں گے۔",
  faultActionDeduct: "{name} کی اجرت سے کاٹیں…",
  faultActionKeep: "{name} کی اجرت رہنے دیں",
  faultRedoBadge: "دوبارہ کام",
  faultKeptDone: "اس لباس کی اجرت {name} کے پاس رہی۔",

  errorNothingToRecut: "اس لباس کی کوئی مکمل کٹائی نہیں جو دوبارہ کی جائے۔ اسے بند کر کے پھر دیکھیں۔",
  errorRecutMasterOnly: "لباس صرف کٹنگ ماسٹر دوبارہ کاٹ سکتا ہے۔ کوئی کٹنگ ماسٹر چنیں۔",
  errorRecutSameMaster:
    "خراب کٹائی صرف اسی ماسٹر کو واپس جاتی ہے جس نے کاٹا۔ برانڈ کا منتظم ڈیش بورڈ میں کسی اور ماسٹر کی اجازت دے سکتا ہے۔",
  errorPayDecisionWithoutRedo:
    "پہلے کاریگر کی اجرت کا سوال صرف تب ہوتا ہے جب کام کسی اور کو دیا جائے۔ اسے بند کر کے دوبارہ دیں۔",
};

/**
 * Each constraint name leads to a key in the tables, so a refusal is explained in the user's
 * language and a renamed key must be renamed here too. redo_reason_required and redo_note_required
 * reuse faultNeedReason and faultNeedNote, the form's own prompts, so those two must read well
 * both beside a field and as the answer to a refused request. The other four have error texts of
 * their own, because filling in a field does not cure them: the garment, the chosen cutter or the
 * whole handover has to change. Two of these tell the user to close what is open, so they suit a
 * place that can be closed.
 */
export const faultFix = dictionary({
  en,
  fa,
  ur,
  constraints: {
    nothing_to_recut: "errorNothingToRecut",
    recut_master_only: "errorRecutMasterOnly",
    recut_same_master: "errorRecutSameMaster",
    redo_reason_required: "faultNeedReason",
    redo_note_required: "faultNeedNote",
    pay_decision_without_redo: "errorPayDecisionWithoutRedo",
  },
});
