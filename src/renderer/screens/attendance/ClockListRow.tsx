import { type ReactNode, useState } from "react";
import { nextPunchKind } from "#shared/business/attendance/punches.ts";
import type { PunchKind } from "#shared/constants/attendance.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import type { ClockRow } from "#ui/db/attendance/board.ts";
import { type BranchClock, inSinceText, punchText } from "#ui/features/attendance/punch-texts.ts";
import { fill } from "#ui/strings/fill.ts";
import { roleLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface ClockListRowProps {
  readonly row: ClockRow;
  readonly clock: BranchClock;
  readonly onPunch: (kind: PunchKind) => void;
  /** Rendered only while it is open. Without it the row has no toggle. */
  readonly history: ReactNode;
}

export function ClockListRow({ row, clock, onPunch, history }: ClockListRowProps) {
  const t = useStrings();
  const [isOpen, setOpen] = useState(false);
  const { user, state, today, missing } = row;
  const kind = nextPunchKind(state);
  return (
    <li>
      {/* As in a table, a solid button is an outline until its row is hovered or focused. */}
      <div data-slot="table-row" className="flex items-center gap-field px-group py-field">
        <div className="grid min-w-0 flex-1 gap-tight">
          <p className="flex min-w-0 items-center gap-near">
            <bdi className="truncate text-lg font-title">{user.name}</bdi>
            <Badge variant="secondary">{roleLabel(user.role, t)}</Badge>
          </p>
          <p className="flex min-h-5.5 flex-wrap items-center gap-x-near gap-y-tight">
            {state.clockedIn ? (
              <strong className="font-title text-success">{inSinceText(state.since, clock, t)}</strong>
            ) : (
              <span className="text-muted-foreground">{t.clockIsOut}</span>
            )}
            {today.map((punch) => (
              <Badge key={punch.id} variant="secondary" className="font-text">
                {punchText(punch, clock, t)}
              </Badge>
            ))}
          </p>
        </div>
        {history && (
          <Button variant="ghost" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
            {isOpen ? t.clockRecentHide : t.clockRecent}
            {!isOpen && missing.length > 0 && <Badge variant="warning">{missing.length}</Badge>}
            <span className="sr-only">{user.name}</span>
          </Button>
        )}
        <Button
          variant={kind === "in" ? "default" : "outline"}
          className="h-row min-w-32"
          aria-label={fill(kind === "in" ? t.clockButtonInName : t.clockButtonOutName, { name: user.name })}
          onClick={() => onPunch(kind)}
        >
          {kind === "in" ? t.clockButtonIn : t.clockButtonOut}
        </Button>
      </div>
      {isOpen && history}
    </li>
  );
}
