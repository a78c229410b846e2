import CalendarOff from "lucide-react/icons/calendar-off";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { LeaveCount } from "#shared/business/attendance/leave.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { DatePicker } from "#ui/components/DatePicker.tsx";
import { Field, FieldGroup } from "#ui/components/Field.tsx";
import { FormSelect } from "#ui/components/FormSelect.tsx";
import { Input } from "#ui/components/Input.tsx";
import { Segmented } from "#ui/components/Segmented.tsx";
import { WriteDialog } from "#ui/components/WriteDialog.tsx";
import type { LeaveContext } from "#ui/db/attendance/leave.ts";
import { type LeaveForm, useLeaveForm } from "#ui/features/attendance/useLeaveForm.ts";
import { useStoreZone } from "#ui/hooks/frame.ts";
import { fill } from "#ui/strings/fill.ts";
import { roleLabel } from "#ui/strings/labels.ts";
import { useLanguage, useStrings } from "#ui/strings/language.tsx";
import { type BrandDateSettings, dayWithWeekdayText } from "#ui/utils/brand-dates.ts";

const MAX_NOTE_LENGTH = 200;

interface MarkLeaveDialogProps extends BrandDateSettings {
  readonly person: Pick<User, "id" | "name" | "role">;
  readonly context: LeaveContext;
  readonly today: BusinessDate;
  readonly onCancel: () => void;
  /** The mark is stored. */
  readonly onDone: () => void;
}

/** Render it to open it. */
export function MarkLeaveDialog({ person, context, today, onCancel, onDone, ...brand }: MarkLeaveDialogProps) {
  const t = useStrings();
  const form = useLeaveForm(person.id, context, today, onDone);
  return (
    <WriteDialog
      title={
        <>
          <CalendarOff />
          {t.leaveMark}
        </>
      }
      description={t.leaveDescription}
      action={form.isBusy ? t.paymentWorking : t.leaveMark}
      canSubmit={form.canSubmit}
      isBusy={form.isBusy}
      error={form.error}
      onSubmit={form.submit}
      onClose={onCancel}
      className="mt-4 max-h-[calc(100dvh-2rem)] sm:max-w-xl"
    >
      <FieldGroup label={t.leavePerson}>
        <p>
          <bdi className="font-title">{person.name}</bdi> · <bdi>{roleLabel(person.role, t)}</bdi>
        </p>
      </FieldGroup>
      {form.types?.length === 0 ? (
        <Alert variant="warning" role="status">
          <TriangleAlert />
          {t.leaveNoTypes}
        </Alert>
      ) : (
        <>
          <Dates form={form} brand={brand} today={today} />
          <div className="grid grid-cols-2 items-start gap-field">
            <Length form={form} />
            <Type form={form} />
          </div>
          <Pay form={form} />
          <Field label={t.leaveNote}>
            <Input value={form.note} onValueChange={form.setNote} maxLength={MAX_NOTE_LENGTH} />
          </Field>
          {form.count && <CountLines count={form.count} brand={brand} />}
        </>
      )}
      <p className="text-xs text-muted-foreground">{t.leaveOfflineNote}</p>
    </WriteDialog>
  );
}

interface DatesProps {
  readonly form: LeaveForm;
  readonly brand: BrandDateSettings;
  readonly today: BusinessDate;
}

function Dates({ form, brand, today }: DatesProps) {
  const t = useStrings();
  const calendar = { ...brand, zone: useStoreZone(), disabled: form.isBusy };
  return (
    <div className="grid grid-cols-2 gap-x-field gap-y-tight">
      <Field label={t.leaveFrom} required>
        <DatePicker {...calendar} label={t.leaveFrom} value={form.from} onChange={form.setFrom} bound="past" />
      </Field>
      <Field label={t.leaveTo} error={form.endsBeforeStart ? t.leaveErrRange : undefined}>
        <DatePicker
          {...calendar}
          label={t.leaveTo}
          value={form.to}
          onChange={form.setTo}
          bound={form.from === today ? "future" : "past"}
        />
      </Field>
      <p className="col-start-2 text-xs text-muted-foreground">{t.leaveToHint}</p>
    </div>
  );
}

function Length({ form }: { readonly form: LeaveForm }) {
  const t = useStrings();
  return (
    <FieldGroup label={t.leaveLength} hint={t.leaveHalfRule}>
      {form.isSingleDay ? (
        <Segmented
          label={t.leaveLength}
          value={form.portion}
          onChange={form.setPortion}
          options={[
            { value: "whole", label: t.leaveWhole },
            { value: "half", label: t.leaveHalf },
          ]}
          disabled={form.isBusy}
        />
      ) : (
        <p className="flex h-segmented items-center">{t.leaveWhole}</p>
      )}
    </FieldGroup>
  );
}

function Type({ form }: { readonly form: LeaveForm }) {
  const t = useStrings();
  return (
    <Field label={t.leaveType} required>
      <FormSelect
        value={form.type?.id ?? ""}
        onValueChange={form.setTypeId}
        options={(form.types ?? []).map(({ id, name }) => ({ value: id, label: name }))}
        placeholder={t.orderChoosePlaceholder}
        disabled={form.isBusy || !form.types}
      />
    </Field>
  );
}

const PAY_HINTS = { ask: "leavePayAsk", paid: "leavePayDefaultPaid", unpaid: "leavePayDefaultUnpaid" } as const;

function Pay({ form }: { readonly form: LeaveForm }) {
  const t = useStrings();
  const { type, paid } = form;
  if (!type) return null;
  return (
    <FieldGroup label={t.leavePay} required hint={fill(t[PAY_HINTS[type.pay]], { type: type.name })}>
      <Segmented
        label={t.leavePay}
        value={paid === undefined ? "" : paid ? "paid" : "unpaid"}
        onChange={(pay) => form.setPaid(pay === "paid")}
        options={[
          { value: "paid", label: t.leavePaid },
          { value: "unpaid", label: t.leaveUnpaid },
        ]}
        disabled={form.isBusy}
      />
    </FieldGroup>
  );
}

function CountLines({ count, brand }: { readonly count: LeaveCount; readonly brand: BrandDateSettings }) {
  const { language, t } = useLanguage();
  if (count.uncounted.length === 0) return null;
  return (
    <Alert role="status">
      {count.uncounted.map((uncounted) => {
        const day = dayWithWeekdayText(uncounted.date, brand, language);
        return (
          <p key={uncounted.date}>
            {uncounted.reason === "holiday"
              ? fill(t.leaveUncountedHoliday, { day, name: uncounted.name })
              : fill(t.leaveUncountedDayOff, { day })}
          </p>
        );
      })}
      <p className="font-title">
        {count.days === 1 ? t.leaveCountDaysOne : fill(t.leaveCountDays, { count: count.days })}
      </p>
    </Alert>
  );
}
