import { dictionary, type Translated } from "#ui/strings/dictionary.ts";

const en = {
  orderNewTitle: "New order",
  orderFinderTitle: "Find an order",
  orderParked: "Parked orders",
  orderPark: "Park",
  orderTake: "Take order",
  orderToday: "Today",
  orderIn3Days: "In 3 days",
  orderIn1Week: "In a week",
  orderIn2Weeks: "In two weeks",
  orderClearDate: "Clear date",
} as const;

const fa: Translated<typeof en> = {
  orderNewTitle: "سفارش تازه",
  orderFinderTitle: "پیدا کردن سفارش",
  orderParked: "سفارش‌های نگه‌داشته",
  orderPark: "نگه داشتن",
  orderTake: "ثبت سفارش",
  orderToday: "امروز",
  orderIn3Days: "3 روز دیگر",
  orderIn1Week: "یک هفتهٔ دیگر",
  orderIn2Weeks: "دو هفتهٔ دیگر",
  orderClearDate: "پاک کردن تاریخ",
};

const ur: Translated<typeof en> = {
  orderNewTitle: "نیا آرڈر",
  orderFinderTitle: "آرڈر تلاش کریں",
  orderParked: "روکے ہوئے آرڈر",
  orderPark: "روک رکھیں",
  orderTake: "آرڈر لیں",
  orderToday: "آج",
  orderIn3Days: "3 دن بعد",
  orderIn1Week: "ایک ہفتے بعد",
  orderIn2Weeks: "دو ہفتے بعد",
  orderClearDate: "تاریخ ہٹائیں",
};

export const orders = dictionary({ en, fa, ur });
