import { dictionary, type Translated } from "#ui/strings/dictionary.ts";

/** Handing the till to a colleague without signing out. */
const en = {
  switchOpen: "Switch staff",
  switchQuestion: "Who takes over this till?",
  switchEmpty: "Nobody else can take over this till.",
  switchAtBranch: "At {branch}",
  switchHeadOffice: "Head office",
  switchOffline: "This till is offline. People and passwords are as of its last sync.",
  switchSignedInNow: "Signed in now",
  switchNotClockedIn: "Not clocked in",
  switchPassword: "Till password",
  switchChooseOther: "Choose someone else",
  switchSubmit: "Take over",
  switchSaving: "Switching…",
  switchWrongPassword: "That password is not right.",
  switchDone: "{name} is at the till now",
  switchDoneNotIn: "Not clocked in yet.",
  switchRoleOwner: "Owner",
} as const;

const fa: Translated<typeof en> = {
  switchOpen: "تعویض کاربر",
  switchQuestion: "چه کسی پای صندوق می‌آید؟",
  switchEmpty: "کس دیگری نمی‌تواند این صندوق را تحویل بگیرد.",
  switchAtBranch: "در {branch}",
  switchHeadOffice: "دفتر مرکزی",
  switchOffline: "این صندوق آفلاین است. افراد و رمزها همان‌هایی‌اند که در آخرین همگام‌سازی رسیده‌اند.",
  switchSignedInNow: "الان پای صندوق است",
  switchNotClockedIn: "ورودش ثبت نشده",
  switchPassword: "رمز صندوق",
  switchChooseOther: "انتخاب شخص دیگر",
  switchSubmit: "تحویل گرفتن صندوق",
  switchSaving: "در حال تعویض…",
  switchWrongPassword: "این رمز درست نیست.",
  switchDone: "حالا {name} پای صندوق است",
  switchDoneNotIn: "هنوز ورودش ثبت نشده است.",
  switchRoleOwner: "صاحب کسب‌وکار",
};

const ur: Translated<typeof en> = {
  switchOpen: "عملہ بدلیں",
  switchQuestion: "اب ٹرمینل کون سنبھالے گا؟",
  switchEmpty: "کوئی اور یہ ٹرمینل نہیں سنبھال سکتا۔",
  switchAtBranch: "{branch} میں",
  switchHeadOffice: "ہیڈ آفس",
  switchOffline: "یہ ٹرمینل آف لائن ہے۔ لوگ اور پاس ورڈ پچھلی ہم آہنگی والے ہیں۔",
  switchSignedInNow: "ابھی سائن ان ہیں",
  switchNotClockedIn: "حاضری نہیں لگی",
  switchPassword: "ٹرمینل کا پاس ورڈ",
  switchChooseOther: "کسی اور کو چنیں",
  switchSubmit: "ٹرمینل سنبھالیں",
  switchSaving: "بدل رہا ہے…",
  switchWrongPassword: "یہ پاس ورڈ درست نہیں۔",
  switchDone: "اب ٹرمینل {name} کے پاس ہے",
  switchDoneNotIn: "ابھی حاضری نہیں لگی۔",
  switchRoleOwner: "مالک",
};

export const staffSwitch = dictionary({ en, fa, ur });
