import CalendarX from "lucide-react/icons/calendar-x";
import { useState } from "react";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { Button } from "#ui/components/Button.tsx";
import { CollapsibleSection } from "#ui/components/CollapsibleSection.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { useStrings } from "#ui/strings/language.tsx";
import { type BrandDateSettings, dayText } from "#ui/utils/brand-dates.ts";

const DAYS_PER_STEP = 28;

interface MissedDaysSectionProps {
  /** Oldest first. */
  readonly days: readonly BusinessDate[];
  readonly brand: BrandDateSettings;
  readonly onOpenDay: (day: BusinessDate) => void;
}

export function MissedDaysSection({ days, brand, onOpenDay }: MissedDaysSectionProps) {
  const t = useStrings();
  const [isOpen, setOpen] = useState(true);
  const [shown, setShown] = useState(DAYS_PER_STEP);
  if (days.length === 0) return null;
  return (
    <CollapsibleSection
      id="missed-days"
      heading={t.dayClosingMissed}
      count={days.length}
      open={isOpen}
      onToggle={() => setOpen(!isOpen)}
    >
      <div className="flex flex-wrap gap-near">
        <p className="w-full text-muted-foreground">{t.dayClosingMissedHint}</p>
        {days.length > shown && (
          <Button variant="ghost" onClick={() => setShown(shown + DAYS_PER_STEP)}>
            {t.customerShowMore}
          </Button>
        )}
        {days.slice(-shown).map((day) => (
          <Button key={day} variant="outline" onClick={() => onOpenDay(day)}>
            <CalendarX className="text-warning" />
            <Latin>{dayText(day, brand)}</Latin>
          </Button>
        ))}
      </div>
    </CollapsibleSection>
  );
}
