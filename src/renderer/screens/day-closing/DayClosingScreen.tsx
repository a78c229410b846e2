/*
 * Lets the user pick a business day of the branch and either close it or look at its close.
 * DayClosingScreen waits for the acting context, brand, zone and today's date, then hands over to
 * BranchDays. There useDayClosing holds the chosen day, the open dialog and the write actions, and
 * the sections below the day feed their choice back into it through openFromList. The day's area
 * shows a filed close, or the open day while there is none or while a filing is under way.
 */
import CircleCheck from "lucide-react/icons/circle-check";
import { useId, useRef } from "react";
import { type BusinessDate, shiftBusinessDate } from "#shared/utils/business-date.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { DatePicker } from "#ui/components/DatePicker.tsx";
import { Below, Screen, ScreenBody, ScreenHeader, ScreenLoading } from "#ui/components/Screen.tsx";
import type { ClosingContext } from "#ui/db/day-closing/writes.ts";
import { useBrand, useBusinessDateIn, useStoreZone } from "#ui/hooks/frame.ts";
import { useActing } from "#ui/hooks/useActing.ts";
import { ClosingHistory } from "#ui/screens/day-closing/ClosingHistory.tsx";
import { FiledClose } from "#ui/screens/day-closing/FiledClose.tsx";
import { MissedDaysSection } from "#ui/screens/day-closing/MissedDaysSection.tsx";
import { OpenDay } from "#ui/screens/day-closing/OpenDay.tsx";
import { StillClockedIn } from "#ui/screens/day-closing/StillClockedIn.tsx";
import { useDayClosing } from "#ui/screens/day-closing/useDayClosing.ts";
import { WrongClock } from "#ui/screens/day-closing/WrongClock.tsx";
import { useStrings } from "#ui/strings/language.tsx";
import type { BrandDateSettings } from "#ui/utils/brand-dates.ts";

export function DayClosingScreen() {
  const t = useStrings();
  const context = useActing();
  const brand = useBrand();
  const zone = useStoreZone();
  const today = useBusinessDateIn(zone);
  // BranchDays takes all four as settled values, so it mounts only once they are there. Until then
  // the same header stands above a loading state. The store's zone is spread in last and so wins
  // over a zone the context may carry.
  if (context && brand && zone && today)
    return <BranchDays context={{ ...context, zone }} brand={brand} today={today} />;
  return (
    <Screen>
      <ScreenHeader title={t.dayClosingTitle} />
      <ScreenLoading />
    </Screen>
  );
}

interface BranchDaysProps {
  readonly context: ClosingContext;
  readonly brand: BrandDateSettings;
  readonly today: BusinessDate;
}

function BranchDays({ context, brand, today }: BranchDaysProps) {
  const t = useStrings();
  const pickerId = useId();
  // The element stays mounted when the day changes, because the keys sit on its children. It can
  // therefore take the focus before the new day has rendered. Its tabIndex of -1 lets code focus
  // it without adding a tab stop.
  const dayRegion = useRef<HTMLDivElement>(null);
  const model = useDayClosing(context, today);
  // booksArrived has three states. While undefined, the day shows loading, because it is not yet
  // known what to offer. False is an answer as well: the day is shown, and the sections below stop
  // waiting even if the missed days are not known.
  const { scope, businessDate, day, booksArrived } = model;
  // Used for openEvening, which is set when the chosen day is today and yesterday is among the
  // missed days. On a Tuesday with Monday unclosed, OpenDay gets Monday; with any other day chosen
  // it gets undefined.
  const yesterday = shiftBusinessDate(today, -1);

  /** The lists are below the day, which may have scrolled out of sight. */
  function openFromList(chosen: BusinessDate) {
    // The day changes first; focus and scroll then bring its area into view. The date picker calls
    // showDay directly, since it stays in the header, and falls back to today when it is cleared.
    model.showDay(chosen);
    // Moves keyboard and screen reader users from the list to the day. The browser's own scrolling
    // is held back so that the next line alone sets the position.
    dayRegion.current?.focus({ preventScroll: true });
    // The scrolling element belongs to ScreenBody, so it is looked up by its data-slot. If that
    // name changes, the lookup finds nothing and the scroll is skipped without an error.
    dayRegion.current?.closest("[data-slot=screen-body]")?.scrollTo({ top: 0 });
  }

  return (
    <Screen>
      <ScreenHeader title={t.dayClosingTitle}>
        <label htmlFor={pickerId} className="text-xs text-muted-foreground">
          {t.dayClosingDate}
        </label>
        <div className="w-40">
          <DatePicker
            id={pickerId}
            label={t.dayClosingDate}
            value={businessDate}
            onChange={(day) => model.showDay(day ?? today)}
            calendarSystem={brand.calendarSystem}
            countryCode={brand.countryCode}
            zone={scope.zone}
            bound="past"
          />
        </div>
      </ScreenHeader>
      <ScreenBody>
        <div className="mx-auto flex max-w-4xl flex-col gap-group">
          <div role="status" className="empty:hidden">
            {model.done && (
              <Alert variant="success" role="presentation">
                <CircleCheck />
                {model.done}
              </Alert>
            )}
          </div>
          <div ref={dayRegion} tabIndex={-1} data-slot="day" className="flex min-h-80 flex-col gap-field outline-none">
            <WrongClock key={`clock ${businessDate}`} {...{ scope, businessDate }} isToday={businessDate === today} />
            {/* A close that arrives from another till must not take the dialog away, with what was counted. */}
            {!day || booksArrived === undefined ? (
              <ScreenLoading />
            ) : day.closing && !model.isFiling ? (
              <FiledClose
                key={day.closing.id}
                closing={day.closing}
                lostHere={day.lostHere}
                ambiguous={day.ambiguous}
                isDuplicate={day.isDuplicate}
                correctionRefused={day.correctionRefused}
                scope={scope}
                today={today}
                brand={brand}
                isJustDone={model.done !== undefined}
                isAmending={model.isAmending}
                onOpenDialog={model.openAmending}
                onCloseDialog={model.closeAmending}
                onAmend={model.amend}
              />
            ) : (
              <OpenDay
                key={businessDate}
                businessDate={businessDate}
                today={today}
                openEvening={businessDate === today && model.missed?.includes(yesterday) ? yesterday : undefined}
                wasRefused={day.wasRefused}
                booksArrived={booksArrived}
                scope={scope}
                brand={brand}
                closing={day.closing}
                isFiling={model.isFiling}
                onOpenDialog={model.openFiling}
                onCloseDialog={model.closeFiling}
                onFile={model.file}
              />
            )}
          </div>
          {model.missed && <MissedDaysSection days={model.missed} brand={brand} onOpenDay={openFromList} />}
          <Below isWaiting={!model.missed && booksArrived !== false}>
            {/* For another day it names other people, so the missed days stand above it. */}
            <StillClockedIn context={context} today={today} businessDate={businessDate} />
            <ClosingHistory scope={scope} brand={brand} onOpenDay={openFromList} />
          </Below>
          <p className="text-xs text-muted-foreground">{t.dayClosingBranchOnly}</p>
        </div>
      </ScreenBody>
    </Screen>
  );
}
