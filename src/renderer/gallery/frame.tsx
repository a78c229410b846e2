import type { ReactNode } from "react";
import type { CalendarSystem } from "#shared/constants/calendars.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";
import { cn } from "#ui/components/cn.ts";
import { useLanguage } from "#ui/strings/language.tsx";

/** Picks a sample text: `say("فارسی", "اردو", "English")`. */
export function useSampleText() {
  const { language } = useLanguage();
  return (fa: string, ur: string, en: string) => ({ fa, ur, en })[language];
}

interface SampleBrand {
  readonly countryCode: CountryCode;
  readonly calendarSystem: CalendarSystem;
  readonly currencyCode: CurrencyCode;
}

const BRANDS: Readonly<Record<LanguageCode, SampleBrand>> = {
  fa: { countryCode: "IR", calendarSystem: "jalali", currencyCode: "IRT" },
  ur: { countryCode: "PK", calendarSystem: "gregorian", currencyCode: "PKR" },
  en: { countryCode: "AE", calendarSystem: "gregorian", currencyCode: "AED" },
};

/** A shop of the kind that works in the shown language. */
export const useBrand = (): SampleBrand => BRANDS[useLanguage().language];

export function Panel({
  title,
  className,
  children,
}: {
  readonly title: string;
  readonly className?: string;
  readonly children: ReactNode;
}) {
  return (
    <section className={cn("flex min-w-0 flex-col gap-field rounded-card border bg-card p-field", className)}>
      <h3 dir="ltr" className="text-xs font-label text-muted-foreground">
        {title}
      </h3>
      {children}
    </section>
  );
}
