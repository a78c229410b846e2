import Trash from "lucide-react/icons/trash-2";
import { useState } from "react";
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import { MAX_REASON_LENGTH } from "#shared/constants/field-limits.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { Input } from "#ui/components/Input.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { measurementHistory, type ProfileMeasurement } from "#ui/db/customer-profiles/measurements.ts";
import { ProfileValueList } from "#ui/screens/customers/ProfileValueList.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/** Every occasion at the tape measure, the withdrawn ones included. */
export function ProfileHistory({
  profile,
  mayEdit,
  dayText,
  isBusy,
  onVoid,
}: {
  readonly profile: CustomerProfile;
  readonly mayEdit: boolean;
  readonly dayText: ((instant: string) => string) | undefined;
  readonly isBusy: boolean;
  readonly onVoid: (measurementId: string, reason: string) => void;
}) {
  const t = useStrings();
  const [voidingId, setVoidingId] = useState<string>();
  return (
    <ol className="grid gap-near">
      {measurementHistory(profile.measurements).map((measurement) => {
        const { id, values, voidedAt, voidReason } = measurement;
        const isVoided = voidedAt !== undefined;
        return (
          <li
            key={id}
            className={cn(
              "grid gap-near rounded-control border bg-card p-field",
              isVoided && "border-dashed text-muted-foreground",
            )}
          >
            <MeasuredBy {...measurement} dayText={dayText} />
            <ProfileValueList values={values} />
            {isVoided && voidReason && (
              <p className="wrap-anywhere">
                {t.profileVoidReason}: <bdi>{voidReason}</bdi>
              </p>
            )}
            {mayEdit && !isVoided && id !== voidingId && (
              <Button
                variant="ghost"
                size="xs"
                className="-ms-near justify-self-start text-destructive"
                disabled={isBusy}
                onClick={() => setVoidingId(id)}
              >
                <Trash />
                {t.profileVoid}
              </Button>
            )}
            {mayEdit && !isVoided && id === voidingId && (
              <VoidForm
                isBusy={isBusy}
                onCancel={() => setVoidingId(undefined)}
                onVoid={(reason) => {
                  onVoid(id, reason);
                  setVoidingId(undefined);
                }}
              />
            )}
          </li>
        );
      })}
    </ol>
  );
}

function MeasuredBy({
  recordedAt,
  recordedByName,
  voidedAt,
  dayText,
}: ProfileMeasurement & { readonly dayText: ((instant: string) => string) | undefined }) {
  const t = useStrings();
  return (
    <p className="flex flex-wrap items-center gap-tight">
      {dayText && (
        <span>
          {t.profileMeasuredOn} <Latin>{dayText(recordedAt)}</Latin>
        </span>
      )}
      {recordedByName && (
        <span className="text-muted-foreground">
          {t.profileMeasuredBy} <bdi>{recordedByName}</bdi>
        </span>
      )}
      {voidedAt !== undefined && <Badge variant="outline">{t.profileVoided}</Badge>}
    </p>
  );
}

function VoidForm({
  isBusy,
  onCancel,
  onVoid,
}: {
  readonly isBusy: boolean;
  readonly onCancel: () => void;
  readonly onVoid: (reason: string) => void;
}) {
  const t = useStrings();
  const [reason, setReason] = useState("");
  return (
    <form
      className="grid gap-tight"
      onSubmit={(event) => {
        event.preventDefault();
        if (reason.trim() !== "") onVoid(reason.trim());
      }}
    >
      <div className="flex flex-wrap gap-near">
        <Input
          value={reason}
          onValueChange={setReason}
          placeholder={t.profileVoidReason}
          aria-label={t.profileVoidReason}
          maxLength={MAX_REASON_LENGTH}
          disabled={isBusy}
          autoFocus
          className="w-72"
        />
        <Button variant="outline" size="sm" disabled={isBusy} onClick={onCancel}>
          {t.cancel}
        </Button>
        <Button type="submit" variant="destructive" size="sm" disabled={isBusy || reason.trim() === ""}>
          {t.profileVoid}
        </Button>
      </div>
      <p className="text-xs text-muted-foreground">{t.profileVoidConfirm}</p>
    </form>
  );
}
