import CalendarX from "lucide-react/icons/calendar-x";
import { useState } from "react";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { Button } from "#ui/components/Button.tsx";
import { CollapsibleSection } from "#ui/components/CollapsibleSection.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import type { MissedDays } from "#ui/db/day-closing/reads.ts";
import { Warning } from "#ui/screens/day-closing/Figures.tsx";
import { useStrings } from "#ui/strings/language.tsx";
import { type BrandDateSettings, dayText } from "#ui/utils/brand-dates.ts";

interface MissedDaysSectionProps {
  readonly missed: MissedDays;
  readonly brand: BrandDateSettings;
  readonly onOpenDay: (day: BusinessDate) => void;
}

export function MissedDaysSection({ missed: { days, capped }, brand, onOpenDay }: MissedDaysSectionProps) {
  const t = useStrings();
  const [isOpen, setOpen] = useState(true);
  if (days.length === 0 && !capped) return null;
  return (
    <CollapsibleSection
      id="missed-days"
      heading={t.dayClosingMissed}
      count={capped ? undefined : days.length}
      open={isOpen}
      onToggle={() => setOpen(!isOpen)}
    >
      {capped ? (
        <Warning>{t.dayClosingMissedUnavailable}</Warning>
      ) : (
        <div className="flex flex-wrap gap-near">
          <p className="w-full text-muted-foreground">{t.dayClosingMissedHint}</p>
          {days.map((day) => (
            <Button key={day} variant="outline" onClick={() => onOpenDay(day)}>
              <CalendarX className="text-warning" />
              <Latin>{dayText(day, brand)}</Latin>
            </Button>
          ))}
        </div>
      )}
    </CollapsibleSection>
  );
}
