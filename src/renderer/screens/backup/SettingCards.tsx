import FolderOpen from "lucide-react/icons/folder-open";
import KeyRound from "lucide-react/icons/key-round";
import X from "lucide-react/icons/x";
import { type SubmitEvent, useState } from "react";
import { TIME_OF_DAY_PATTERN } from "#shared/constants/calendars.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { NumberEntryInput } from "#ui/components/NumberEntryInput.tsx";
import { Section } from "#ui/components/Section.tsx";
import { Switch } from "#ui/components/Switch.tsx";
import { TimeInput } from "#ui/components/TimeInput.tsx";
import { PassphraseDialog } from "#ui/screens/backup/PassphraseDialog.tsx";
import type { BackupScreenModel } from "#ui/screens/backup/useBackupScreen.ts";
import { useLanguage, useStrings } from "#ui/strings/language.tsx";
import { typedTimeOfDay } from "#ui/utils/typed-time.ts";

const RETENTION_RANGE = { min: 1, max: 365 };

export function PassphraseCard({ state, busy, setPassphrase }: BackupScreenModel) {
  const t = useStrings();
  const [isOpen, setOpen] = useState(false);
  const action = state?.passphraseSet ? t.passphraseChange : t.passphraseSet;
  return (
    <Section title={t.passphraseTitle} intro={t.passphraseIntro}>
      <Button variant="outline" size="sm" className="justify-self-start" disabled={busy} onClick={() => setOpen(true)}>
        <KeyRound />
        {action}
      </Button>
      {isOpen && <PassphraseDialog title={action} onSave={setPassphrase} onClose={() => setOpen(false)} />}
    </Section>
  );
}

export function ScheduleCard({ state, busy, setSchedule }: BackupScreenModel) {
  const { language, t } = useLanguage();
  const [typed, setTyped] = useState("");
  const added = typedTimeOfDay(typed);
  const isTime = new RegExp(TIME_OF_DAY_PATTERN).test(added);
  const { enabled = false, times = [] } = state?.schedule ?? {};
  // Before the state has loaded, a change would replace the stored times with none.
  const isLocked = busy || !state;
  const setTimes = (wanted: readonly string[]) => void setSchedule(enabled, wanted);

  function add(event: SubmitEvent): void {
    event.preventDefault();
    setTimes([...times, added].sort());
    setTyped("");
  }

  return (
    <Section title={t.backupScheduleTitle} intro={t.backupScheduleIntro}>
      <label className="flex items-center justify-between gap-group">
        <span className="grid">
          <span className="font-label">{t.backupScheduleEnable}</span>
          <span className="text-xs text-muted-foreground">{t.backupScheduleEnableHint}</span>
        </span>
        <Switch checked={enabled} disabled={isLocked} onCheckedChange={(isOn) => void setSchedule(isOn, times)} />
      </label>
      <div className="grid gap-tight">
        <p className="text-xs font-label text-muted-foreground">{t.backupScheduleTimes}</p>
        <div className="flex min-h-7 flex-wrap items-center gap-near">
          {times.length === 0 && <p className="text-muted-foreground">{t.backupScheduleNoTimes}</p>}
          {[...new Set(times)].map((time) => (
            <Badge key={time} variant="secondary" className="h-7 pe-0.5 text-sm">
              <Latin>{time}</Latin>
              <Button
                variant="ghost"
                size="xs"
                className="px-1"
                aria-label={`${t.backupScheduleRemove} ${time}`}
                disabled={isLocked}
                onClick={() => setTimes(times.filter((other) => other !== time))}
              >
                <X />
              </Button>
            </Badge>
          ))}
        </div>
      </div>
      <form className="flex gap-near" onSubmit={add}>
        <TimeInput
          clock={language === "en" ? "12h" : "24h"}
          aria-label={t.backupScheduleAdd}
          value={typed}
          onValueChange={setTyped}
        />
        <Button type="submit" variant="outline" size="sm" disabled={isLocked || !isTime || times.includes(added)}>
          {t.backupScheduleAdd}
        </Button>
      </form>
    </Section>
  );
}

export function FolderCard({ state, busy, chooseFolder }: BackupScreenModel) {
  const t = useStrings();
  const folder = state?.folder;
  return (
    <Section title={t.backupFolderTitle} intro={t.backupFolderIntro}>
      <div className="flex items-center justify-between gap-group">
        {folder ? (
          <Latin className="truncate" title={folder}>
            {folder}
          </Latin>
        ) : (
          <p className="text-muted-foreground">{t.backupFolderNotSet}</p>
        )}
        <Button variant="outline" size="sm" disabled={busy} onClick={() => void chooseFolder()}>
          <FolderOpen />
          {folder ? t.backupFolderChange : t.backupFolderChoose}
        </Button>
      </div>
    </Section>
  );
}

export function RetentionCard({ state, busy, setRetention, applyRetention }: BackupScreenModel) {
  const t = useStrings();
  const { keepCount = 30, deleteAfterDays = 90 } = state?.retention ?? {};
  const stored = { keep: keepCount, days: deleteAfterDays };
  const [typed, setTyped] = useState<Partial<Record<keyof typeof stored, number | undefined>>>({});
  const { keep, days } = { ...stored, ...typed };
  const isChanged = keep !== stored.keep || days !== stored.days;

  async function save(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    if (keep === undefined || days === undefined) return;
    await setRetention(keep, days);
    setTyped({});
  }

  return (
    <Section title={t.backupRetentionTitle} intro={t.backupRetentionIntro}>
      <form className="grid grid-cols-2 gap-field" noValidate onSubmit={(event) => void save(event)}>
        <NumberField
          label={t.backupRetentionKeep}
          hint={t.backupRetentionKeepHint}
          value={keep}
          onChange={(count) => setTyped({ ...typed, keep: count })}
        />
        <NumberField
          label={t.backupRetentionDays}
          hint={t.backupRetentionDaysHint}
          value={days}
          onChange={(count) => setTyped({ ...typed, days: count })}
        />
        <div className="col-span-2 flex gap-near">
          <Button
            type="submit"
            variant="outline"
            size="sm"
            disabled={busy || !isChanged || keep === undefined || days === undefined}
          >
            {t.backupRetentionSave}
          </Button>
          <Button variant="ghost" size="sm" disabled={busy} onClick={() => void applyRetention()}>
            {t.backupRetentionRun}
          </Button>
        </div>
      </form>
    </Section>
  );
}

interface NumberFieldProps {
  readonly label: string;
  readonly hint: string;
  readonly value: number | undefined;
  readonly onChange: (count: number | undefined) => void;
}

const COUNT = { decimals: 0, ...RETENTION_RANGE };

const NumberField = ({ label, hint, value, onChange }: NumberFieldProps) => (
  <Field label={label}>
    <NumberEntryInput limits={COUNT} invalid={value === undefined} value={value} onChange={onChange} />
    <span className="text-xs text-muted-foreground">{hint}</span>
  </Field>
);
