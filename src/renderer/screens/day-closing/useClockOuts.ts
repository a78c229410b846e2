import { useState } from "react";
import { toast } from "sonner";
import { log } from "#bridge/page/client.ts";
import type { TimePunch } from "#shared/collections/time-punch/time-punch.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { toAppError } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { serverContactAt } from "#ui/boot/server-contact.ts";
import type { ActingUser } from "#ui/db/acting.ts";
import { clockOutFor } from "#ui/db/attendance/punch.ts";
import { newClientId } from "#ui/db/ids.ts";
import { type BranchClock, clockTime, punchDoneText } from "#ui/features/attendance/punch-texts.ts";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

type Person = Pick<User, "id" | "name">;

const FAILURE_LOG = "could not clock somebody out";

/** Clocks people out, one at a time, and reports in toasts. */
export function useClockOuts(context: ActingUser) {
  const t = useStrings();
  const { database } = useBoot();
  const { isBusy, run } = useWrite("attendance");
  const [busyId, setBusyId] = useState<string>();
  // A person's key is kept until their clock-out succeeds, so that a retry is the same punch.
  const [keys] = useState(() => new Map<string, string>());

  async function clockOut({ id: userId, name }: Person): Promise<TimePunch | undefined> {
    const clientPunchId = keys.get(userId) ?? newClientId();
    keys.set(userId, clientPunchId);
    setBusyId(userId);
    try {
      const scope = { ...context, serverContactAt: serverContactAt() };
      const punch = await clockOutFor(database, { clientPunchId, userId }, scope);
      keys.delete(userId);
      return punch;
    } catch (error) {
      log.warn("attendance", FAILURE_LOG, { code: toAppError(error).code });
      toast.error(`${name}: ${errorText(renderError(error, t))}`);
      return undefined;
    } finally {
      setBusyId(undefined);
    }
  }

  return {
    isBusy,
    busyId,
    clockOutOne: (person: Person, clock: BranchClock) =>
      run(FAILURE_LOG, async () => {
        const punch = await clockOut(person);
        if (punch) toast.success(punchDoneText(punch, clock, t));
      }),
    clockOutAll: (people: readonly Person[], clock: BranchClock) =>
      run(FAILURE_LOG, async () => {
        const punches: TimePunch[] = [];
        for (const person of people) {
          const punch = await clockOut(person);
          if (punch) punches.push(punch);
        }
        const last = punches.at(-1);
        if (last) toast.success(fill(t.clockOutAllDone, { count: punches.length, time: clockTime(last.at, clock) }));
      }),
  };
}
