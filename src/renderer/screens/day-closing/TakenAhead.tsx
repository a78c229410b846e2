import type { BusinessDate } from "#shared/utils/business-date.ts";
import { type ClosingScope, countedHere$, countedLater$ } from "#ui/db/day-closing/reads.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { OtherTakings } from "#ui/screens/day-closing/Figures.tsx";
import { useStrings } from "#ui/strings/language.tsx";

interface TakenAheadProps {
  readonly scope: ClosingScope;
  readonly businessDate: BusinessDate;
  readonly isToday: boolean;
}

/** What was taken while the clock was ahead is in the drawer of one day and in the figures of another. Both days say so. */
export function TakenAhead({ scope, businessDate, isToday }: TakenAheadProps) {
  const t = useStrings();
  const countedLater = useStream(countedLater$, { ...scope, businessDate, isToday });
  const countedHere = useStream(countedHere$, { ...scope, businessDate });
  return (
    <>
      {countedLater && <OtherTakings text={t.dayClosingCountedLater} lines={countedLater} />}
      {countedHere && <OtherTakings text={t.dayClosingCountedHere} lines={countedHere} />}
    </>
  );
}
