import Clock from "lucide-react/icons/clock";
import { type ReactNode, useRef, useState } from "react";
import { toast } from "sonner";
import { useBoot } from "#ui/boot/boot-value.ts";
import { useReplication } from "#ui/boot/replication.ts";
import { Alert, AlertDescription, AlertTitle } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { branchZone$, type ClockBoard, clockBoard$ } from "#ui/db/attendance/board.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { newClientId } from "#ui/db/ids.ts";
import { clockInFromSession } from "#ui/features/attendance/clock-in.ts";
import { usePairedBranch } from "#ui/features/attendance/contexts.ts";
import { readNotNow, writeNotNow } from "#ui/features/attendance/not-now.ts";
import { type BranchClock, punchDoneText } from "#ui/features/attendance/punch-texts.ts";
import { useBusinessDateIn } from "#ui/hooks/frame.ts";
import type { ReadState } from "#ui/hooks/live-reads.ts";
import { useTolerantStreamState } from "#ui/hooks/streams.ts";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { useActor, useSession } from "#ui/session/session-value.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface ClockNudgeProps {
  /** What stands under the reminder. It appears once the need is known, because a later reminder would push it down. */
  readonly children?: ReactNode;
}

/** Reminds the signed-in person to clock in, when there is a need. */
export function ClockNudge({ children }: ClockNudgeProps) {
  const branch = usePairedBranch();
  const { user } = useSession();
  if (!branch || !user) return children;
  return (
    <Nudge key={`${branch.brandId} ${user.id}`} branch={branch} userId={user.id}>
      {children}
    </Nudge>
  );
}

interface NudgeProps extends ClockNudgeProps {
  readonly branch: Branch;
  readonly userId: string;
}

function Nudge({ branch, userId, children }: NudgeProps) {
  const zone = useTolerantStreamState("clock nudge clock", branchZone$, branch);
  const today = useBusinessDateIn(zone.value ?? undefined);
  const board = useTolerantStreamState("clock nudge board", clockBoard$, today && { ...branch, today });
  if (isFirstRead(zone) || (today && isFirstRead(board))) return null;
  return (
    <>
      {board.value && <Reminder branch={branch} userId={userId} board={board.value} />}
      {children}
    </>
  );
}

const isFirstRead = ({ status, value }: ReadState<unknown>): boolean => status === "loading" && value === undefined;

interface ReminderProps {
  readonly branch: Branch;
  readonly userId: string;
  readonly board: ClockBoard;
}

function Reminder({ branch, userId, board }: ReminderProps) {
  const t = useStrings();
  const [putOffOn, setPutOffOn] = useState(() => readNotNow(branch.brandId, userId));
  const { isBusy, clockIn } = useClockIn(branch);

  const row = board.rows.find(({ user }) => user.id === userId);
  const isDue = row !== undefined && !row.state.clockedIn && putOffOn !== board.today;
  // An answered reminder leaves its room until the screen is left, or the next press would meet another tile.
  const [keepsRoom] = useState(isDue);
  if (!isDue && !keepsRoom) return null;
  const putOff = () => {
    writeNotNow(branch.brandId, userId, board.today);
    setPutOffOn(board.today);
  };
  return (
    <Alert role="status" className={cn("flex flex-wrap items-center gap-field [&>svg]:mt-0", !isDue && "invisible")}>
      <Clock />
      <div className="min-w-0 flex-1">
        <AlertTitle>{t.clockNudgeTitle}</AlertTitle>
        <AlertDescription>{t.clockNudgeBody}</AlertDescription>
      </div>
      <Button variant="ghost" disabled={isBusy} onClick={putOff}>
        {t.clockNudgeNotNow}
      </Button>
      <Button variant="secondary" disabled={isBusy} onClick={() => void clockIn(board)}>
        {isBusy ? t.clockSaving : t.clockButtonIn}
      </Button>
    </Alert>
  );
}

function useClockIn(branch: Branch) {
  const t = useStrings();
  const { database } = useBoot();
  const actor = useActor();
  const isOffline = useReplication().connection.state !== "online";
  const { isBusy, run } = useWrite("attendance");
  const clientPunchId = useRef<string>(undefined);

  const clockIn = (clock: BranchClock) =>
    run("could not clock in from the nudge", async () => {
      try {
        clientPunchId.current ??= newClientId();
        const punch = await clockInFromSession(database, clientPunchId.current, { ...branch, actor: actor() });
        clientPunchId.current = undefined;
        toast.success(punchDoneText(punch, clock, t), { description: isOffline && t.clockOfflineNote });
      } catch (error) {
        toast.error(errorText(renderError(error, t)));
        throw error;
      }
    });
  return { isBusy, clockIn };
}
