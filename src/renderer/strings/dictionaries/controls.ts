import { dictionary, type Translated } from "#ui/strings/dictionary.ts";

/** What the widgets say by themselves. */
const en = {
  // Filter bars and dates
  filterApplied: "filters applied",
  filterAppliedOne: "filter applied",
  filterClear: "Clear",
  filterClearAll: "Clear the filters",
  filterClearDates: "Clear dates",
  filterClearGroup: "Clear {label}",
  filterClearSearch: "Clear search",
  filterToday: "Today",
  filterYesterday: "Yesterday",
  filterThisWeek: "This week",
  filterLast7Days: "Last 7 days",
  filterThisMonth: "This month",
  filterLast30Days: "Last 30 days",
  filterLastMonth: "Last month",
  filterPreviousMonth: "Previous month",
  filterNextMonth: "Next month",
  dateAgo3Days: "3 days ago",
  dateAgo1Week: "A week ago",

  // Quantities
  stepperDecrease: "One less",
  stepperIncrease: "One more",

  // What is scanned where nothing uses it
  scanUnused: "Scanned, but not used: {code}",

  // Keyboard shortcuts
  shortcutsTitle: "Keyboard shortcuts",
  shortcutsNote: "These keys work on this page.",
  shortcutsKeyFinishReturn: "Finish the return",
  shortcutsKeyList: "Show this list",
  shortcutsKeyFind: "Search on this page",
  shortcutsKeyEscape: "Close what is open",
} as const;

const fa: Translated<typeof en> = {
  filterApplied: "فیلتر",
  filterAppliedOne: "فیلتر",
  filterClear: "پاک کردن",
  filterClearAll: "پاک کردن فیلترها",
  filterClearDates: "پاک کردن تاریخ",
  filterClearGroup: "پاک کردن «{label}»",
  filterClearSearch: "پاک کردن جست‌وجو",
  filterToday: "امروز",
  filterYesterday: "دیروز",
  filterThisWeek: "این هفته",
  filterLast7Days: "7 روز گذشته",
  filterThisMonth: "این ماه",
  filterLast30Days: "30 روز گذشته",
  filterLastMonth: "ماه گذشته",
  filterPreviousMonth: "ماه قبل",
  filterNextMonth: "ماه بعد",
  dateAgo3Days: "3 روز پیش",
  dateAgo1Week: "یک هفته پیش",

  stepperDecrease: "یکی کمتر",
  stepperIncrease: "یکی بیشتر",

  scanUnused: "اسکن شد، ولی استفاده نشد: {code}",

  shortcutsTitle: "میان‌برهای صفحه‌کلید",
  shortcutsNote: "این کلیدها در همین صفحه کار می‌کنند.",
  shortcutsKeyFinishReturn: "ثبت مرجوعی",
  shortcutsKeyList: "نمایش همین فهرست",
  shortcutsKeyFind: "جست‌وجو در همین صفحه",
  shortcutsKeyEscape: "بستن پنجرهٔ باز",
};

const ur: Translated<typeof en> = {
  filterApplied: "فلٹر",
  filterAppliedOne: "فلٹر",
  filterClear: "صاف کریں",
  filterClearAll: "فلٹر صاف کریں",
  filterClearDates: "تاریخ ہٹائیں",
  filterClearGroup: "”{label}“ صاف کریں",
  filterClearSearch: "تلاش صاف کریں",
  filterToday: "آج",
  filterYesterday: "گزشتہ کل",
  filterThisWeek: "اس ہفتے",
  filterLast7Days: "پچھلے 7 دن",
  filterThisMonth: "اس مہینے",
  filterLast30Days: "پچھلے 30 دن",
  filterLastMonth: "پچھلا مہینہ",
  filterPreviousMonth: "پچھلا مہینہ دکھائیں",
  filterNextMonth: "اگلا مہینہ دکھائیں",
  dateAgo3Days: "3 دن پہلے",
  dateAgo1Week: "ایک ہفتہ پہلے",

  stepperDecrease: "کم کریں",
  stepperIncrease: "بڑھائیں",

  scanUnused: "اسکین ہوا، مگر استعمال نہیں ہوا: {code}",

  shortcutsTitle: "کی بورڈ شارٹ کٹ",
  shortcutsNote: "یہ کلیدیں اسی صفحے پر کام کرتی ہیں۔",
  shortcutsKeyFinishReturn: "واپسی مکمل کریں",
  shortcutsKeyList: "یہی فہرست دکھائیں",
  shortcutsKeyFind: "اسی صفحے پر تلاش کریں",
  shortcutsKeyEscape: "کھلی ہوئی چیز بند کریں",
};

export const controls = dictionary({ en, fa, ur });
