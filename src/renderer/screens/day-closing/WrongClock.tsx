import type { BusinessDate } from "#shared/utils/business-date.ts";
import { type ClosingScope, wrongClockTakings$ } from "#ui/db/day-closing/reads.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { OtherTakings } from "#ui/screens/day-closing/Figures.tsx";
import { useStrings } from "#ui/strings/language.tsx";

interface WrongClockProps {
  readonly scope: ClosingScope;
  readonly businessDate: BusinessDate;
  readonly isToday: boolean;
}

/** What was taken while the clock was wrong is in the drawer of one day and in the figures of another. Both days say so. */
export function WrongClock({ scope, ...day }: WrongClockProps) {
  const t = useStrings();
  const takings = useStream(wrongClockTakings$, { ...scope, ...day });
  return (
    takings && (
      <>
        <OtherTakings text={t.dayClosingInDrawerOnly} lines={takings.inDrawer} />
        <OtherTakings text={t.dayClosingInFiguresOnly} lines={takings.inFigures} />
      </>
    )
  );
}
