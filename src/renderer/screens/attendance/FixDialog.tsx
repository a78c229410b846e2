import { useState } from "react";
import { toast } from "sonner";
import type { TimePunch } from "#shared/collections/time-punch/time-punch.schema.ts";
import { PUNCH_KINDS, type PunchKind } from "#shared/constants/attendance.ts";
import { clockFor } from "#shared/constants/countries.ts";
import { MAX_REASON_LENGTH } from "#shared/constants/field-limits.ts";
import { type BusinessDate, instantAtTimeOfDayInZone } from "#shared/utils/business-date.ts";
import { hasVisibleText } from "#shared/utils/text-folding.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { DatePicker } from "#ui/components/DatePicker.tsx";
import { Field, FieldGroup } from "#ui/components/Field.tsx";
import { Textarea } from "#ui/components/Input.tsx";
import { Segmented } from "#ui/components/Segmented.tsx";
import { TimeInput } from "#ui/components/TimeInput.tsx";
import { WriteDialog } from "#ui/components/WriteDialog.tsx";
import type { ClockRow } from "#ui/db/attendance/board.ts";
import { correctPunch } from "#ui/db/attendance/punch.ts";
import { newClientId } from "#ui/db/ids.ts";
import { clockTime } from "#ui/features/attendance/punch-texts.ts";
import { useWrite } from "#ui/hooks/useWrite.ts";
import type { ClockManager } from "#ui/screens/attendance/useClock.ts";
import { fill } from "#ui/strings/fill.ts";
import { useLanguage, useStrings } from "#ui/strings/language.tsx";
import { dayWithWeekdayText } from "#ui/utils/brand-dates.ts";
import { formatTimeOfDayInZone } from "#ui/utils/day-text.ts";
import { typedTimeOfDay } from "#ui/utils/typed-time.ts";

export interface FixTarget {
  readonly kind: PunchKind;
  /** Absent: the manager chooses the day and the kind. */
  readonly date?: BusinessDate;
  readonly replaces?: TimePunch;
}

interface FixDialogProps {
  readonly row: ClockRow;
  readonly target: FixTarget;
  readonly manager: ClockManager;
  readonly onClose: () => void;
}

const KIND_LABELS = { in: "clockKindIn", out: "clockKindOut" } as const;

export function FixDialog({ row, target, manager: { context, clock }, onClose }: FixDialogProps) {
  const t = useStrings();
  const { database } = useBoot();
  const { isBusy, error, run } = useWrite("attendance");
  const { replaces } = target;
  const [clientPunchId] = useState(newClientId);
  const [date, setDate] = useState(target.date);
  const [kind, setKind] = useState(target.kind);
  const [time, setTime] = useState(replaces ? formatTimeOfDayInZone(replaces.at, clock.zone) : "");
  const [reason, setReason] = useState("");
  const [isTimeBad, setTimeBad] = useState(false);
  const { id: userId, name } = row.user;

  async function save() {
    const at = date && instantAtTimeOfDayInZone(date, typedTimeOfDay(time), clock.zone);
    setTimeBad(!at);
    if (!at) return;
    const correction = { clientPunchId, userId, kind, at, reason, replacesPunchId: replaces?.id };
    if (!(await run("could not save the punch correction", () => correctPunch(database, correction, context)))) return;
    toast.success(fill(t.clockFixDone, { name }));
    onClose();
  }

  return (
    <WriteDialog
      title={fill(replaces ? t.clockFixTitle : t.clockAddTitle, { name })}
      description={fill(t.clockFixDescription, { name })}
      action={isBusy ? t.clockSaving : t.clockFixSave}
      canSubmit={date !== undefined && time !== "" && hasVisibleText(reason)}
      isBusy={isBusy}
      error={isTimeBad ? t.clockFixBadTime : error}
      onSubmit={save}
      onClose={onClose}
    >
      {target.date ? (
        <KnownDay target={target} date={target.date} clock={clock} />
      ) : (
        <div className="grid grid-cols-[1fr_auto] items-start gap-field">
          <Field label={t.clockFixDay} required>
            <DatePicker {...clock} label={t.clockFixDay} value={date} onChange={setDate} bound="past" />
          </Field>
          <FieldGroup label={t.clockFixKind}>
            <Segmented
              label={t.clockFixKind}
              value={kind}
              onChange={setKind}
              options={PUNCH_KINDS.map((value) => ({ value, label: t[KIND_LABELS[value]] }))}
              disabled={isBusy}
            />
          </FieldGroup>
        </div>
      )}
      <Field label={t.clockFixTime} required>
        <TimeInput
          clock={clockFor(clock.countryCode)}
          autoFocus
          value={time}
          onValueChange={setTime}
          aria-invalid={isTimeBad}
        />
      </Field>
      <Field label={t.clockFixReason} required>
        <Textarea
          rows={2}
          maxLength={MAX_REASON_LENGTH}
          value={reason}
          onChange={(event) => setReason(event.target.value)}
        />
      </Field>
    </WriteDialog>
  );
}

interface KnownDayProps {
  readonly target: FixTarget;
  readonly date: BusinessDate;
  readonly clock: ClockManager["clock"];
}

function KnownDay({ target: { kind, replaces }, date, clock }: KnownDayProps) {
  const { language, t } = useLanguage();
  const day = dayWithWeekdayText(date, clock, language);
  const kindLabel = t[KIND_LABELS[kind]];
  return (
    <p className="rounded-control bg-muted px-field py-near">
      {replaces
        ? `${fill(t.clockFixOriginal, { kind: kindLabel, time: clockTime(replaces.at, clock) })} · ${day}`
        : `${t.clockFixDay}: ${day} · ${kindLabel}`}
    </p>
  );
}
