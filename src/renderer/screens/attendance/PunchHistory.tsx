import Plus from "lucide-react/icons/plus";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import { useState } from "react";
import { clockGapMinutes, hasClockGap, standingPunchesOn } from "#shared/business/attendance/punches.ts";
import type { TimePunch } from "#shared/collections/time-punch/time-punch.schema.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import type { ClockRow } from "#ui/db/attendance/board.ts";
import { mayCorrectPunchesOf } from "#ui/db/attendance/permissions.ts";
import { clockTime, punchText } from "#ui/features/attendance/punch-texts.ts";
import { FixDialog, type FixTarget } from "#ui/screens/attendance/FixDialog.tsx";
import type { ClockManager } from "#ui/screens/attendance/useClock.ts";
import { fill } from "#ui/strings/fill.ts";
import { useLanguage, useStrings } from "#ui/strings/language.tsx";
import { dayWithWeekdayText } from "#ui/utils/brand-dates.ts";

export function PunchHistory({ row, manager }: { readonly row: ClockRow; readonly manager: ClockManager }) {
  const { language, t } = useLanguage();
  const [target, setTarget] = useState<FixTarget>();
  const { context, clock } = manager;
  const { user, recent, missing } = row;
  const mayFix = mayCorrectPunchesOf(context, user);
  const days = [...groupBy(recent, ({ businessDate }) => businessDate)].reverse();
  const standing = new Set(days.flatMap(([date, punches]) => standingPunchesOn(punches, date)));

  return (
    <div className="grid gap-field border-t bg-muted p-group">
      {missing.map(({ date }) => (
        <Alert key={date} variant="warning" role="status" className="flex items-center [&>svg]:mt-0">
          <TriangleAlert />
          <p className="flex-1">{fill(t.clockMissing, { day: dayWithWeekdayText(date, clock, language) })}</p>
          {mayFix && (
            <Button variant="outline" size="sm" onClick={() => setTarget({ kind: "out", date })}>
              {t.clockAddClockOut}
            </Button>
          )}
        </Alert>
      ))}
      {days.length === 0 && <p className="text-muted-foreground">{t.clockNoRecent}</p>}
      <dl className="divide-y empty:hidden">
        {days.map(([date, punches]) => (
          <div key={date} className="grid grid-cols-[12rem_1fr] items-baseline gap-field py-tight">
            <dt className="text-muted-foreground">{dayWithWeekdayText(date, clock, language)}</dt>
            <dd className="grid grid-cols-[repeat(auto-fill,minmax(11rem,1fr))] items-start gap-x-field">
              {punches.map((punch) => (
                <PunchLine
                  key={punch.id}
                  punch={punch}
                  counts={standing.has(punch)}
                  label={punchText(punch, clock, t)}
                  onFix={mayFix ? () => setTarget({ kind: punch.kind, date, replaces: punch }) : undefined}
                  fixName={fill(t.clockFixName, { name: user.name, time: clockTime(punch.at, clock) })}
                />
              ))}
            </dd>
          </div>
        ))}
      </dl>
      {mayFix ? (
        <Button variant="outline" className="justify-self-start" onClick={() => setTarget({ kind: "in" })}>
          <Plus />
          {t.clockAddPunch}
        </Button>
      ) : (
        <p className="text-muted-foreground">
          {user.id === context.actor.userId ? t.clockFixOwn : fill(t.clockFixHeadOffice, { name: user.name })}
        </p>
      )}
      {target && <FixDialog row={row} target={target} manager={manager} onClose={() => setTarget(undefined)} />}
    </div>
  );
}

interface PunchLineProps {
  readonly punch: TimePunch;
  /** False for a punch that was replaced, and for one that another till had already recorded. */
  readonly counts: boolean;
  readonly label: string;
  readonly onFix: (() => void) | undefined;
  readonly fixName: string;
}

function PunchLine({ punch, counts, label, onFix, fixName }: PunchLineProps) {
  const t = useStrings();
  return (
    <div className="min-w-0">
      <p className="flex h-control items-center gap-near">
        {counts ? <span className="font-title">{label}</span> : <s className="text-muted-foreground">{label}</s>}
        {counts && onFix && (
          <Button variant="link" size="xs" aria-label={fixName} onClick={onFix}>
            {t.clockFix}
          </Button>
        )}
      </p>
      {punch.reason && (
        <p className="text-xs wrap-anywhere text-muted-foreground">
          {fill(t.clockCorrected, { reason: punch.reason })}
        </p>
      )}
      {hasClockGap(punch) && (
        <p className="text-xs text-warning">{fill(t.clockGapNote, { minutes: clockGapMinutes(punch) })}</p>
      )}
    </div>
  );
}
