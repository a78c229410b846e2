import { dictionary } from "#ui/strings/dictionary.ts";

export const amendOrder = dictionary({
  en: {
    orderAmendTitle: "Change the order",
    orderAmendPick: "Choose a garment from the list to change it.",
    orderBackToOrder: "Back to the order",
    orderBackToGarments: "Back to the garments",
    orderSaveGarment: "Save garment",
    orderDiscardChanges: "Discard changes",
    orderGarmentSaved: "The garment is saved.",
    orderUnsavedGarment: "This garment has changes that are not saved. Save or discard them first.",
    orderCopyDropped: "These were not copied. Add them if they are wanted:",
    orderWouldDropLines: "Not saved: the change would lose priced options that the customer was sold.",
    orderWouldDropOnRetier:
      "Not saved: some options that the customer was sold have no price at this tier. Keep the tier, or remove them first.",
    designGiveRolledBack: "The change did not go through and was undone. Try again.",
    designGiveNeedsAttention:
      "The change stopped half way and could not be undone. Tell a manager before you try again.",
    retAmendGoodsNote: "Goods are not changed on this screen. Record a return or an exchange instead.",
    retTicketAllReturned: "All returned",
  },
  fa: {
    orderAmendTitle: "ویرایش سفارش",
    orderAmendPick: "برای ویرایش، لباسی را از فهرست انتخاب کنید.",
    orderBackToOrder: "بازگشت به سفارش",
    orderBackToGarments: "بازگشت به لباس‌ها",
    orderSaveGarment: "ذخیرهٔ لباس",
    orderDiscardChanges: "کنار گذاشتن تغییرات",
    orderGarmentSaved: "لباس ذخیره شد.",
    orderUnsavedGarment: "این لباس تغییرات ذخیره‌نشده دارد. نخست آن‌ها را ذخیره کنید یا کنار بگذارید.",
    orderCopyDropped: "این‌ها در رونوشت نیامده‌اند. اگر لازم است، خودتان اضافه کنید:",
    orderWouldDropLines: "ذخیره نشد: با این تغییر، گزینه‌های قیمت‌داری که به مشتری فروخته شده از دست می‌رود.",
    orderWouldDropOnRetier:
      "ذخیره نشد: برخی گزینه‌های فروخته‌شده با این سرعت کار قیمت ندارند. سرعت کار را عوض نکنید یا نخست آن‌ها را بردارید.",
    designGiveRolledBack: "تغییر انجام نشد و همه چیز مثل قبل است. دوباره تلاش کنید.",
    designGiveNeedsAttention: "تغییر نیمه‌کاره ماند و به حالت قبل برنگشت. پیش از تلاش دوباره به مدیر خبر دهید.",
    retAmendGoodsNote: "کالاها در این صفحه تغییر نمی‌کنند. برای آن‌ها مرجوعی یا تعویض ثبت کنید.",
    retTicketAllReturned: "همه مرجوع شد",
  },
  ur: {
    orderAmendTitle: "آرڈر میں ترمیم",
    orderAmendPick: "ترمیم کے لیے فہرست سے کوئی لباس چنیں۔",
    orderBackToOrder: "آرڈر پر واپس",
    orderBackToGarments: "لباسوں پر واپس",
    orderSaveGarment: "لباس محفوظ کریں",
    orderDiscardChanges: "تبدیلیاں رد کریں",
    orderGarmentSaved: "لباس محفوظ ہو گیا۔",
    orderUnsavedGarment: "اس لباس کی تبدیلیاں محفوظ نہیں ہوئیں۔ پہلے انہیں محفوظ یا رد کریں۔",
    orderCopyDropped: "یہ نقل میں شامل نہیں ہوئے۔ ضرورت ہو تو خود شامل کریں:",
    orderWouldDropLines: "محفوظ نہیں ہوا: اس تبدیلی سے گاہک کو بیچے گئے قیمت والے آپشنز نکل جاتے۔",
    orderWouldDropOnRetier:
      "محفوظ نہیں ہوا: گاہک کو بیچے گئے کچھ آپشنز کی اس رفتار پر قیمت نہیں۔ کام کی رفتار نہ بدلیں یا پہلے انہیں ہٹائیں۔",
    designGiveRolledBack: "تبدیلی مکمل نہیں ہوئی اور واپس لے لی گئی۔ دوبارہ کوشش کریں۔",
    designGiveNeedsAttention: "تبدیلی ادھوری رہ گئی اور واپس نہیں ہو سکی۔ دوبارہ کوشش سے پہلے مینیجر کو بتائیں۔",
    retAmendGoodsNote: "سامان اس اسکرین پر نہیں بدلتا۔ اس کے لیے واپسی یا تبادلہ درج کریں۔",
    retTicketAllReturned: "سب واپس ہو گیا",
  },
});
