import { useId, useState } from "react";
import { type BusinessDate, businessDateRangeInZone } from "#shared/utils/business-date.ts";
import { isAfter, isAtOrAfter } from "#shared/utils/instants.ts";
import { Button } from "#ui/components/Button.tsx";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import type { ActingUser } from "#ui/db/acting.ts";
import { clockBoard$ } from "#ui/db/attendance/board.ts";
import { mayManageClockHere } from "#ui/db/attendance/permissions.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { inSinceText, punchText } from "#ui/features/attendance/punch-texts.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { useClockOuts } from "#ui/screens/day-closing/useClockOuts.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface StillClockedInProps {
  readonly context: ActingUser;
  readonly today: BusinessDate;
  /** The day on the screen. Whoever came later does not matter to its close. */
  readonly businessDate: BusinessDate;
}

/** Renders nothing when nobody was in since it was opened, or for a user who may not clock people out. */
export function StillClockedIn({ context, today, businessDate }: StillClockedInProps) {
  const t = useStrings();
  const headingId = useId();
  const { brandId, storeId } = context;
  const input = mayManageClockHere(context) && { brandId, storeId, today };
  const board = useTolerantStream("still clocked in", clockBoard$, input);
  const { isBusy, busyId, clockOutOne, clockOutAll } = useClockOuts(context);
  const [isAsking, setAsking] = useState(false);

  // Whoever leaves meanwhile keeps the row: the next person's button would come under the finger.
  const [openedAt] = useState(nowAsDateString);
  const rows = board?.rows.filter(({ state, today: punches }) => {
    const [clockIn, clockOut] = punches.slice(-2);
    const leftSince = clockOut && isAtOrAfter(clockOut.at, openedAt) ? clockIn?.at : undefined;
    const since = state.clockedIn ? state.since : leftSince;
    // A clock-out after midnight splits the shift there, so a clock-in at midnight still belongs to the day before.
    return since !== undefined && !isAfter(since, businessDateRangeInZone(businessDate, board.zone).to);
  });
  const people = rows?.filter(({ state }) => state.clockedIn).map(({ user }) => user);
  // The last person can leave while the question is open; it must not come back with the next clock-in.
  if (!people?.length && isAsking) setAsking(false);
  if (!board || !rows?.length || !people) return null;
  return (
    <section aria-labelledby={headingId} className="divide-y rounded-card border bg-card text-card-foreground">
      <div className="flex min-h-row items-center justify-between gap-near px-group py-tight">
        <h2 id={headingId} className="text-sm font-title">
          {t.clockStillIn} <Latin>({people.length})</Latin>
        </h2>
        {people.length > 1 && (
          <Button variant="outline" size="sm" disabled={isBusy} onClick={() => setAsking(true)}>
            {t.clockOutAll}
          </Button>
        )}
      </div>
      <ul className="divide-y">
        {rows.map(({ user, state, today: punches }) => (
          <li key={user.id} className="flex min-h-row items-center gap-field px-group py-tight">
            <bdi className="truncate font-label">{user.name}</bdi>
            <span className="flex-1 whitespace-nowrap text-muted-foreground">
              {state.clockedIn
                ? inSinceText(state.since, board, t)
                : punches.slice(-1).map((punch) => punchText(punch, board, t))}
            </span>
            {state.clockedIn && (
              <Button
                variant="outline"
                size="sm"
                aria-label={fill(t.clockButtonOutName, { name: user.name })}
                disabled={isBusy}
                onClick={() => void clockOutOne(user, board)}
              >
                {busyId === user.id ? t.clockSaving : t.clockButtonOut}
              </Button>
            )}
          </li>
        ))}
      </ul>
      <p className="px-group py-field text-xs text-muted-foreground">{t.clockStillInHint}</p>
      {isAsking && (
        <ConfirmDialog
          title={t.clockOutAllTitle}
          body={fill(t.clockOutAllBody, { count: people.length })}
          action={t.clockOutAll}
          onConfirm={() => void clockOutAll(people, board)}
          onClose={() => setAsking(false)}
        />
      )}
    </section>
  );
}
