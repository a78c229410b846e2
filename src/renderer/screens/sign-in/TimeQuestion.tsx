/*
 * Asks for a day and a time of day, turns them into one instant in the given zone and sends that
 * to the host. The fields start from `likelyTime` and belong to the user from then on. Text that
 * gives no instant stops at the form with its own error, while a failed write shows the error from
 * `useWrite`.
 */
import { useState } from "react";
import { invoke } from "#bridge/page/client.ts";
import { clockFor } from "#shared/constants/countries.ts";
import { instantAtTimeOfDayInZone } from "#shared/utils/business-date.ts";
import type { ClockReading } from "#shared/utils/current-time.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { DatePicker } from "#ui/components/DatePicker.tsx";
import { Field } from "#ui/components/Field.tsx";
import { TimeInput } from "#ui/components/TimeInput.tsx";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { EntranceCard } from "#ui/screens/sign-in/EntranceCard.tsx";
import { EntranceForm } from "#ui/screens/sign-in/EntranceForm.tsx";
import { likelyTime } from "#ui/screens/sign-in/likely-time.ts";
import { SubmitButton } from "#ui/screens/sign-in/SubmitButton.tsx";
import { useLanguage } from "#ui/strings/language.tsx";
import { type BrandDateSettings, dayWithWeekdayText } from "#ui/utils/brand-dates.ts";
import { typedTimeOfDay } from "#ui/utils/typed-time.ts";

interface TimeQuestionProps {
  readonly brand: BrandDateSettings;
  readonly zone: TradingZone;
  /**
   * Read on the first render only, to work out the suggested answer.
   */
  readonly reading: ClockReading;
}

/** Asks for the day and the time, with the likely answer filled in. */
export function TimeQuestion({ brand, zone, reading }: TimeQuestionProps) {
  const { language, t } = useLanguage();
  // The initialiser runs once per mount, so a later `reading` or `zone` does not overwrite what
  // has been typed.
  const [likely] = useState(() => likelyTime(reading, zone));
  const [day, setDay] = useState(likely.day);
  const [time, setTime] = useState(likely.time);
  // Changes only on submit, so the mark stays while the time is being corrected.
  const [isTimeBad, setTimeBad] = useState(false);
  const { isBusy, error, run } = useWrite("device");

  // The typed text is parsed first and then combined with the day in the zone. For example, "925"
  // on 27 December 2026 in a zone at UTC+3:30 means 09:25 and is sent as 05:55 UTC. Without an
  // instant nothing is invoked, and `isTimeBad` takes precedence over any earlier write error.
  function confirm() {
    const at = instantAtTimeOfDayInZone(day, typedTimeOfDay(time), zone);
    setTimeBad(!at);
    if (at) void run("could not confirm the time", () => invoke("terminal:confirm-time", { at }));
  }

  return (
    <EntranceCard title={t.timeLostTitle} detail={t.timeLostDetail}>
      <EntranceForm error={isTimeBad ? t.clockFixBadTime : error} onSubmit={confirm}>
        <div className="grid grid-cols-[1fr_auto] gap-field">
          <Field label={dayWithWeekdayText(day, brand, language)}>
            <DatePicker
              calendarSystem={brand.calendarSystem}
              countryCode={brand.countryCode}
              zone={zone}
              label={t.clockFixDay}
              value={day}
              onChange={(chosen) => chosen && setDay(chosen)}
              bound="any"
            />
          </Field>
          <Field label={t.clockFixTime}>
            <TimeInput
              autoFocus
              clock={clockFor(brand.countryCode)}
              value={time}
              onValueChange={setTime}
              aria-invalid={isTimeBad}
            />
          </Field>
        </div>
        <SubmitButton isBusy={isBusy} label={t.timeLostConfirm} busyLabel={t.clockSaving} />
      </EntranceForm>
    </EntranceCard>
  );
}
