/*
 * Shows a customer's profiles as cards and runs the dialogs that create, edit, delete and void.
 * ProfilesView holds two independent states, one for the editor and one for the confirmation, and
 * a dialog is mounted only while its state is set. The cards merely report clicks; deleting and
 * voiding are done by the functions of useProfileActions, called from RemovalDialog. That hook is
 * used once for the whole section, so its busy flag and its error are shared by all cards and the
 * open confirmation.
 */
import History from "lucide-react/icons/history";
import Pencil from "lucide-react/icons/pencil";
import Plus from "lucide-react/icons/plus";
import Ruler from "lucide-react/icons/ruler";
import Trash from "lucide-react/icons/trash-2";
import { useState } from "react";
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { Disclosure } from "#ui/components/Disclosure.tsx";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { Field } from "#ui/components/Field.tsx";
import { FormSelect } from "#ui/components/FormSelect.tsx";
import { ProfileContent } from "#ui/features/profiles/ProfileContent.tsx";
import { ProfileEditor } from "#ui/screens/customers/ProfileEditor.tsx";
import { ProfileHistory } from "#ui/screens/customers/ProfileHistory.tsx";
import { type ProfileActions, useProfileActions } from "#ui/screens/customers/useProfileActions.ts";
import { VoidMeasurementDialog } from "#ui/screens/customers/VoidMeasurementDialog.tsx";
import { fill } from "#ui/strings/fill.ts";
import { businessLineLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface ProfilesProps {
  readonly profiles: readonly CustomerProfile[];
  readonly customerId: string;
  /**
   * Limits only what a new profile can be made for. Existing profiles are shown and can be edited
   * even if their line is not among these.
   */
  readonly enabledBusinessLines: readonly BusinessLine[];
  /**
   * Without it the buttons for new, edit, delete and void are not rendered, and the section is for
   * reading only.
   */
  readonly mayEdit: boolean;
  readonly dayText: ((instant: string) => string) | undefined;
}

/** The customer's measurement profiles, one card each. */
export const ProfilesSection = (props: ProfilesProps) => <ProfilesView {...props} {...useProfileActions()} />;

/** What the open confirmation is about: a whole profile, or one of its measurements. */
interface Removal {
  /**
   * The profile as it was at the click. On rendering it is looked up again by id, and this copy
   * serves only if the profile has left the list.
   */
  readonly profile: CustomerProfile;
  /**
   * Chooses the dialog: undefined deletes the whole profile, an id voids that measurement alone.
   */
  readonly measurementId: string | undefined;
}

/** What the editor is open for: a profile, or only a line for a new one. */
interface Editing {
  readonly profile: CustomerProfile | undefined;
  /**
   * Copied from the profile when one is edited, and taken from the line picker for a new one. It
   * also picks which of the customer's profiles the editor gets as existing.
   */
  readonly businessLine: BusinessLine;
}

/**
 * The error has one place at a time: inside the confirmation while one is open, otherwise above
 * the cards. Showing it in both would report one failure twice.
 */
function ProfilesView(props: ProfilesProps & ProfileActions) {
  const { profiles, customerId, enabledBusinessLines, mayEdit, dayText, isBusy, error, forgetError } = props;
  const t = useStrings();
  const [removal, setRemoval] = useState<Removal>();
  const [editing, setEditing] = useState<Editing>();
  // Clears the last error before opening, or a new confirmation would start with the failure of an
  // earlier one. The card's delete button passes no measurement id, which makes it a request about
  // the whole profile.
  const ask = (profile: CustomerProfile, measurementId?: string) => {
    forgetError();
    setRemoval({ profile, measurementId });
  };
  return (
    <>
      <ErrorRegion error={removal ? undefined : error} />
      {profiles.length === 0 && <EmptyNotice icon={Ruler} title={t.profilesEmpty} hint={t.profilesEmptyHint} />}
      {profiles.map((profile) => (
        <ProfileCard
          key={profile.id}
          profile={profile}
          mayEdit={mayEdit}
          dayText={dayText}
          isBusy={isBusy}
          onEdit={() => setEditing({ profile, businessLine: profile.businessLine })}
          onDelete={() => ask(profile)}
          onVoid={(measurementId) => ask(profile, measurementId)}
        />
      ))}
      {mayEdit && (
        <NewProfile
          lines={enabledBusinessLines}
          onOpen={(businessLine) => setEditing({ profile: undefined, businessLine })}
        />
      )}
      {editing && (
        <ProfileEditor
          {...editing}
          customerId={customerId}
          existing={profiles.filter(({ businessLine }) => businessLine === editing.businessLine)}
          onClose={() => setEditing(undefined)}
        />
      )}
      {removal && (
        <RemovalDialog
          {...props}
          {...removal}
          // The latest version, or a change from another till would refuse every further try.
          profile={profiles.find(({ id }) => id === removal.profile.id) ?? removal.profile}
          onClose={() => setRemoval(undefined)}
        />
      )}
    </>
  );
}

/**
 * Offers the start of a new profile. The line picker appears only when there is a choice to make.
 */
function NewProfile({
  lines,
  onOpen,
}: {
  readonly lines: readonly BusinessLine[];
  readonly onOpen: (line: BusinessLine) => void;
}) {
  const t = useStrings();
  // A plain string, as the select reports one. It is checked against the offered lines below
  // before it is used as a line.
  const [chosen, setChosen] = useState("");
  // A single line needs no choice and is taken directly. With two lines nothing matches until one
  // is chosen, so the button stays disabled, as it does with no lines at all. A chosen line that
  // is no longer offered also stops matching.
  const line = lines.length === 1 ? lines[0] : lines.find((one) => one === chosen);
  return (
    <div className="flex flex-wrap items-end gap-near">
      {lines.length > 1 && (
        <div className="w-64">
          <Field label={t.profileLineField}>
            <FormSelect
              placeholder={t.profileChooseLine}
              options={lines.map((value) => ({ value, label: businessLineLabel(value, t) }))}
              value={line ?? ""}
              onValueChange={setChosen}
            />
          </Field>
        </div>
      )}
      <Button variant="outline" size="sm" disabled={!line} onClick={() => line && onOpen(line)}>
        <Plus />
        {t.profileNew}
      </Button>
    </div>
  );
}

/**
 * Picks between two dialogs that share the busy flag, the error and onClose. Both act on the
 * profile passed in, which the parent keeps up to date, so a second try after a failure uses the
 * newest version.
 */
function RemovalDialog(props: ProfileActions & Removal & { readonly onClose: () => void }) {
  const { profile, measurementId, isBusy, error, remove, voidMeasurement, onClose } = props;
  const t = useStrings();
  const dialog = { isBusy, error, onClose };
  // From here on measurementId is known to be a string, which the void branch needs for its call.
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

/**
 * Holds no state of its own. The history is offered only once something was measured, and its
 * count includes voided measurements, since it is the length of the full list.
 */
function ProfileCard({
  profile,
  mayEdit,
  dayText,
  isBusy,
  onEdit,
  onDelete,
  onVoid,
}: Pick<ProfilesProps, "mayEdit" | "dayText"> & {
  readonly profile: CustomerProfile;
  /**
   * Blocks deleting and voiding while a write runs. The edit button stays usable, as it only opens
   * the editor.
   */
  readonly isBusy: boolean;
  readonly onEdit: () => void;
  readonly onDelete: () => void;
  readonly onVoid: (measurementId: string) => void;
}) {
  const t = useStrings();
  return (
    <article className="overflow-hidden rounded-card border bg-card">
      <div className="grid gap-near p-group">
        <header className="flex items-center gap-near">
          <h3 className="min-w-0 font-title">
            <bdi className="name-fit">{profile.label}</bdi>
          </h3>
          <Badge variant="secondary">{businessLineLabel(profile.businessLine, t)}</Badge>
          {mayEdit && (
            <Button variant="ghost" size="sm" className="ms-auto" onClick={onEdit}>
              <Pencil />
              {t.profileEdit}
            </Button>
          )}
          {mayEdit && (
            <Button
              variant="ghost"
              size="sm"
              className="-me-field text-destructive"
              disabled={isBusy}
              onClick={onDelete}
            >
              <Trash />
              {t.profileDelete}
            </Button>
          )}
        </header>
        <ProfileContent profile={profile} showsNote />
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
