import { DirectionProvider } from "@base-ui/react/direction-provider";
import { createContext, type ReactNode, useContext, useMemo } from "react";
import { type LanguageCode, SUPPORTED_LANGUAGES } from "#shared/constants/languages.ts";

/** The words that widgets say by themselves. Their names are those of the string tables, so that a table fits as it is. */
export type WidgetWord =
  | "dateAgo1Week"
  | "dateAgo3Days"
  | "filterApplied"
  | "filterClear"
  | "filterClearDates"
  | "filterClearGroup"
  | "filterClearSearch"
  | "filterLast30Days"
  | "filterLast7Days"
  | "filterLastMonth"
  | "filterNextMonth"
  | "filterPreviousMonth"
  | "filterThisMonth"
  | "filterThisWeek"
  | "filterToday"
  | "filterYesterday"
  | "moneyRefusedGrouping"
  | "moneyRefusedInvalid"
  | "moneyRefusedNegative"
  | "moneyRefusedTooLarge"
  | "moneyRefusedTooManyDecimals"
  | "orderClearDate"
  | "orderIn1Week"
  | "orderIn2Weeks"
  | "orderIn3Days"
  | "orderToday"
  | "stepperDecrease"
  | "stepperIncrease";

/** Names that only assistive technology hears. A table that lacks one leaves the English word standing. */
const SPOKEN_NAMES = { clear: "Clear", close: "Close", loading: "Loading", toggleSidebar: "Toggle Sidebar" };

export type WidgetWords = Readonly<Record<WidgetWord, string> & Partial<typeof SPOKEN_NAMES>>;

interface WidgetLanguageValue {
  readonly language: LanguageCode;
  readonly direction: "ltr" | "rtl";
  readonly words: WidgetWords;
}

const WidgetLanguageContext = createContext<WidgetLanguageValue | null>(null);

/** Stands around every screen, and tells the kit beneath the widgets which way the page reads. */
export function WidgetLanguage({
  language,
  words,
  children,
}: {
  readonly language: LanguageCode;
  readonly words: WidgetWords;
  readonly children: ReactNode;
}) {
  const { direction } = SUPPORTED_LANGUAGES[language];
  const value = useMemo(() => ({ language, direction, words }), [language, direction, words]);
  return (
    <WidgetLanguageContext value={value}>
      <DirectionProvider direction={direction}>{children}</DirectionProvider>
    </WidgetLanguageContext>
  );
}

export function useWidgetLanguage(): WidgetLanguageValue {
  const value = useContext(WidgetLanguageContext);
  if (!value) throw new Error("This widget must be used within <WidgetLanguage>.");
  return value;
}

/** Works outside `WidgetLanguage` too: some of these widgets are shown before a language is known. */
export const useSpokenName = (name: keyof typeof SPOKEN_NAMES): string =>
  useContext(WidgetLanguageContext)?.words[name] ?? SPOKEN_NAMES[name];
