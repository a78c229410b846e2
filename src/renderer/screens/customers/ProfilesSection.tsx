import ChevronRight from "lucide-react/icons/chevron-right";
import History from "lucide-react/icons/history";
import Ruler from "lucide-react/icons/ruler";
import Trash from "lucide-react/icons/trash-2";
import { type ReactNode, useState } from "react";
import { currentProfileValues } from "#shared/business/customers/profile-measurements.ts";
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { Empty, EmptyDescription, EmptyHeader, EmptyTitle } from "#ui/components/Empty.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { ProfileHistory } from "#ui/screens/customers/ProfileHistory.tsx";
import { ProfileValueList } from "#ui/screens/customers/ProfileValueList.tsx";
import { type ProfileActions, useProfileActions } from "#ui/screens/customers/useProfileActions.ts";
import { VoidMeasurementDialog } from "#ui/screens/customers/VoidMeasurementDialog.tsx";
import { fill } from "#ui/strings/fill.ts";
import { businessLineLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface ProfilesProps {
  readonly profiles: readonly CustomerProfile[];
  readonly mayEdit: boolean;
  readonly dayText: ((instant: string) => string) | undefined;
}

/** The customer's measurement profiles, one card each. */
export const ProfilesSection = (props: ProfilesProps) => <ProfilesView {...props} {...useProfileActions()} />;

/** What the open confirmation is about: a whole profile, or one of its measurements. */
interface Removal {
  readonly profile: CustomerProfile;
  readonly measurementId: string | undefined;
}

export function ProfilesView(props: ProfilesProps & ProfileActions) {
  const { profiles, mayEdit, dayText, isBusy, error, forgetError } = props;
  const t = useStrings();
  const [removal, setRemoval] = useState<Removal>();
  const ask = (profile: CustomerProfile, measurementId?: string) => {
    forgetError();
    setRemoval({ profile, measurementId });
  };
  return (
    <>
      <ErrorRegion error={removal ? undefined : error} />
      {profiles.length === 0 && (
        <Empty>
          <EmptyHeader>
            <Ruler />
            <EmptyTitle>{t.profilesEmpty}</EmptyTitle>
            <EmptyDescription>{t.profilesEmptyHint}</EmptyDescription>
          </EmptyHeader>
        </Empty>
      )}
      {profiles.map((profile) => (
        <ProfileCard
          key={profile.id}
          profile={profile}
          mayEdit={mayEdit}
          dayText={dayText}
          isBusy={isBusy}
          onDelete={() => ask(profile)}
          onVoid={(measurementId) => ask(profile, measurementId)}
        />
      ))}
      {removal && <RemovalDialog {...props} {...removal} onClose={() => setRemoval(undefined)} />}
    </>
  );
}

function RemovalDialog(props: ProfileActions & Removal & { readonly onClose: () => void }) {
  const { profile, measurementId, isBusy, error, remove, voidMeasurement, onClose } = props;
  const t = useStrings();
  const dialog = { isBusy, error, onClose };
  return measurementId === undefined ? (
    <ConfirmDialog
      {...dialog}
      title={fill(t.profileDeleteTitle, { name: profile.label })}
      body={t.profileDeleteConfirm}
      action={t.profileDelete}
      variant="destructive"
      onConfirm={() => remove(profile)}
    />
  ) : (
    <VoidMeasurementDialog {...dialog} onVoid={(reason) => voidMeasurement(profile, measurementId, reason)} />
  );
}

function ProfileCard({
  profile,
  mayEdit,
  dayText,
  isBusy,
  onDelete,
  onVoid,
}: Omit<ProfilesProps, "profiles"> & {
  readonly profile: CustomerProfile;
  readonly isBusy: boolean;
  readonly onDelete: () => void;
  readonly onVoid: (measurementId: string) => void;
}) {
  const t = useStrings();
  const values = currentProfileValues(profile.measurements);
  return (
    <article className="overflow-hidden rounded-card border bg-card">
      <div className="grid gap-near p-group">
        <header className="flex items-center gap-near">
          <h3 className="min-w-0 truncate font-title">
            <bdi>{profile.label}</bdi>
          </h3>
          <Badge variant="secondary">{businessLineLabel(profile.businessLine, t)}</Badge>
          {mayEdit && (
            <Button
              variant="ghost"
              size="sm"
              className="ms-auto -me-field text-destructive"
              disabled={isBusy}
              onClick={onDelete}
            >
              <Trash />
              {t.profileDelete}
            </Button>
          )}
        </header>
        {profile.notes && (
          <p className="wrap-anywhere">
            {t.profileNote}: <bdi>{profile.notes}</bdi>
          </p>
        )}
        <Disclosure summary={t.profileValues} count={values.length}>
          <ProfileValueList values={values} />
        </Disclosure>
      </div>
      <footer className="border-t bg-muted px-group py-field">
        {profile.measurements.length === 0 ? (
          <p className="text-xs text-muted-foreground">{t.profileNothingMeasured}</p>
        ) : (
          <Disclosure
            icon={<History className="size-4" />}
            summary={t.profileHistory}
            count={profile.measurements.length}
          >
            <ProfileHistory profile={profile} mayEdit={mayEdit} dayText={dayText} isBusy={isBusy} onVoid={onVoid} />
          </Disclosure>
        )}
      </footer>
    </article>
  );
}

const Disclosure = ({
  icon,
  summary,
  count,
  children,
}: {
  readonly icon?: ReactNode;
  readonly summary: string;
  readonly count: number;
  readonly children: ReactNode;
}) => (
  <details className="group/disclosure">
    <summary className="flex w-fit list-none items-center gap-tight rounded-chip font-label">
      <span className="mirrored">
        <ChevronRight className="size-4 transition-[rotate] duration-(--motion-float) group-open/disclosure:rotate-90" />
      </span>
      {icon}
      {summary} <Latin className="text-muted-foreground">{formatNumber(count)}</Latin>
    </summary>
    <div className="pt-near">{children}</div>
  </details>
);
