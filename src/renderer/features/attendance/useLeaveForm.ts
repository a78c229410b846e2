import { useState } from "react";
import { from as fromPromise } from "rxjs";
import { leaveMarkPaid, type LeaveRange } from "#shared/business/attendance/leave.ts";
import type { LeavePortion } from "#shared/constants/attendance.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { activeLeaveTypes, countLeave, type LeaveContext, recordLeaveMark } from "#ui/db/attendance/leave.ts";
import { newClientId } from "#ui/db/ids.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { useTolerantStreamState } from "#ui/hooks/streams.ts";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";

export type LeaveForm = ReturnType<typeof useLeaveForm>;

export function useLeaveForm(userId: string, context: LeaveContext, today: BusinessDate, onDone: () => void) {
  const t = useStrings();
  const { database } = useBoot();
  const { brandId, storeId, countryCode } = context;
  const { isBusy, error, run } = useWrite("leave");
  const [clientLeaveMarkId] = useState(newClientId);
  const [from, setFrom] = useState<BusinessDate | undefined>(today);
  const [to, setTo] = useState<BusinessDate>();
  const [chosenPortion, setPortion] = useState<LeavePortion>("whole");
  const [typeId, setTypeId] = useState("");
  const [chosenPaid, setPaid] = useState<boolean>();
  const [note, setNote] = useState("");

  const types = useTolerantStreamState("leave types", leaveTypesOnce$, brandId);
  const type = types.value?.find(({ id }) => id === typeId);
  const paid = type && leaveMarkPaid(type.pay, chosenPaid);
  const isSingleDay = to === undefined || to === from;
  const endsBeforeStart = from !== undefined && to !== undefined && to < from;
  const portion = isSingleDay ? chosenPortion : "whole";
  const range = from && !endsBeforeStart ? { from, to: to ?? from, portion } : undefined;
  const counted = range && { ...range, userId, brandId, storeId, countryCode };
  const count = useTolerantStreamState("leave day count", leaveCountOnce$, counted);
  const mark = range && type && paid !== undefined ? { ...range, leaveTypeId: type.id, paid } : undefined;

  async function submit() {
    if (!mark) return;
    const record = () => recordLeaveMark(database, { ...mark, clientLeaveMarkId, userId, note }, context);
    if (await run("could not record the leave mark", record)) onDone();
  }

  return {
    /** `undefined` while they load. */
    types: types.value,
    from,
    to,
    isSingleDay,
    endsBeforeStart,
    portion,
    type,
    paid,
    note,
    count: count.status === "ready" ? count.value : undefined,
    canSubmit: mark !== undefined,
    isBusy,
    error: types.status === "failed" ? errorText(renderError(types.error, t)) : error,
    setFrom: (day: BusinessDate | undefined) => {
      setFrom(day);
      if (day && to && day > to) setTo(undefined);
    },
    setTo,
    setPortion,
    setTypeId: (id: string) => {
      setTypeId(id);
      if (id !== typeId) setPaid(undefined);
    },
    setPaid,
    setNote,
    submit,
  };
}

const leaveTypesOnce$ = (database: TillDatabase, brandId: string) => fromPromise(activeLeaveTypes(database, brandId));

type Counted = LeaveRange & Pick<LeaveContext, "brandId" | "storeId" | "countryCode"> & { readonly userId: string };

const leaveCountOnce$ = (database: TillDatabase, input: Counted) => fromPromise(countLeave(database, input, input));
