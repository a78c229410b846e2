/*
 * Lists the measurements of a profile as measurementHistory returns them, each with its day, its
 * recorder and its values. A voided one keeps its place but gets a dashed border, a badge and, if
 * one was given, the reason, and it loses its void button. Nothing is written here: a click only
 * hands the measurement's id to onVoid, and the parent asks for confirmation.
 */
import Trash from "lucide-react/icons/trash-2";
import { measurementHistory, type ProfileMeasurement } from "#shared/business/customers/profile-measurements.ts";
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { ProfileValueList } from "#ui/features/profiles/ProfileValueList.tsx";
import { useStrings } from "#ui/strings/language.tsx";

/** All measurements of a profile, voided ones included. */
export function ProfileHistory({
  profile,
  mayEdit,
  dayText,
  isBusy,
  onVoid,
}: {
  readonly profile: CustomerProfile;
  readonly mayEdit: boolean;
  /**
   * While this is undefined the day is left out of each entry, and the rest is still shown.
   */
  readonly dayText: ((instant: string) => string) | undefined;
  /**
   * Disables the void buttons of all entries together, not just that of the entry being voided.
   */
  readonly isBusy: boolean;
  readonly onVoid: (measurementId: string) => void;
}) {
  const t = useStrings();
  return (
    <ol className="grid gap-near">
      {measurementHistory(profile.measurements).map((measurement) => {
        const { id, values, voidedAt, voidReason } = measurement;
        // The presence of voidedAt decides, not the reason, so a measurement voided without a
        // reason is still shown as voided.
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
            {mayEdit && !isVoided && (
              <Button
                variant="ghost"
                size="xs"
                className="-ms-near justify-self-start text-destructive"
                disabled={isBusy}
                onClick={() => onVoid(id)}
              >
                <Trash />
                {t.profileVoid}
              </Button>
            )}
          </li>
        );
      })}
    </ol>
  );
}

/**
 * Each part appears on its own condition, so a missing day or name leaves no label without its
 * value.
 */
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
