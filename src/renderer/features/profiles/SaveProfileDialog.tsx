import Info from "lucide-react/icons/info";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import { type KeyboardEvent, type ReactNode, useState } from "react";
import {
  measurementsDiffer,
  type ProfileValue,
  valuesSavedOver,
} from "#shared/business/customers/profile-measurements.ts";
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { MAX_LONG_TEXT_LENGTH, MAX_SHORT_TEXT_LENGTH } from "#shared/constants/field-limits.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import {
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogNotices,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Input, Textarea } from "#ui/components/Input.tsx";
import {
  anotherProfileHasLabel,
  saveAsNewProfile,
  type SavedProfile,
  saveOverProfile,
} from "#ui/db/customer-profiles/save-profile.ts";
import { ProfileValueList } from "#ui/features/profiles/ProfileValueList.tsx";
import { useFocusOnFailure } from "#ui/hooks/useTask.ts";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { useActor } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface SaveProfileDialogProps {
  readonly values: readonly ProfileValue[];
  readonly customerId: string;
  readonly businessLine: BusinessLine;
  /** The profile that the values came from. */
  readonly source?: CustomerProfile | undefined;
  /** The values may be another person's by now, so somebody has to say whose they are. */
  readonly mayBeAnothers?: boolean;
  /** Which of its measurements they were before they were edited. */
  readonly measuredFrom?: string | undefined;
  /** The customer's profiles of this line. */
  readonly existing: readonly CustomerProfile[];
  readonly losesVariableAmounts: boolean;
  /**
   * The source itself is being edited, so a new name renames it. "name": nothing was measured, and updating it records no
   * measurement.
   */
  readonly editing?: "values" | "name" | undefined;
  /** The host closes the dialog. */
  readonly onSaved: (saved: SavedProfile) => void;
  readonly onClose: () => void;
}

/** Saves values as a new profile, or as the next measurement of the profile they came from. */
export function SaveProfileDialog(props: SaveProfileDialogProps) {
  const { values, measuredFrom, customerId, businessLine, existing, editing, onSaved, onClose } = props;
  const t = useStrings();
  const { database, terminal } = useBoot();
  const actor = useActor();
  // Kept from the opening: if another till deletes it, "Update" must fail and not quietly turn into "Save".
  const [source] = useState(props.source);
  const [label, setLabel] = useState((!props.mayBeAnothers && source?.label) || "");
  const [notes, setNotes] = useState(source?.notes ?? "");
  const [isSaved, setSaved] = useState(false);
  const { run, isBusy, error } = useWrite("profiles");
  const labelInput = useFocusOnFailure(error);
  const isSaving = isBusy || isSaved;
  // The father's measurements, changed for his son and given the son's name, are not the father's any more.
  const isOther = !editing && source !== undefined && label.trim() !== source.label.trim();
  const canSave = !isSaving && label.trim() !== "";
  // The profile may have been measured again since the garment was, as after an earlier order is repeated.
  const savedOver =
    source && editing !== "name"
      ? valuesSavedOver((props.source ?? source).measurements, measuredFrom, values)
      : values;
  const isOneList = !measurementsDiffer(savedOver, values);

  function save(over: CustomerProfile | undefined) {
    if (!canSave) return;
    void run("a profile could not be saved", async () => {
      const context = { brandId: terminal.brandId ?? "", actor: actor() };
      const saved = over
        ? await saveOverProfile(
            database,
            over,
            { label, notes, measuredFrom, values: editing === "name" ? undefined : values },
            context.actor,
          )
        : await saveAsNewProfile(database, context, { label, notes, values, customerId, businessLine });
      setSaved(true);
      onSaved(saved);
    });
  }

  function saveOnEnter(event: KeyboardEvent) {
    if (event.key !== "Enter" || event.nativeEvent.isComposing) return;
    event.preventDefault();
    // A held Enter has just opened this dialog.
    if (!event.repeat) save(isOther ? undefined : source);
  }

  const action = source ? (
    <span className="truncate">
      {t.profileSaveUpdate} · <bdi>{source.label}</bdi>
    </span>
  ) : (
    t.profileSaveNew
  );

  return (
    <Dialog open isBusy={isSaving} onOpenChange={() => onClose()}>
      <DialogContent className="sm:max-w-xl">
        <DialogHeader>
          <DialogTitle>{t.profileSaveTitle}</DialogTitle>
          <DialogDescription>{t.profileEditorDescription}</DialogDescription>
        </DialogHeader>
        <DialogScrollBody className="grid auto-rows-max gap-field">
          <Field label={t.profileLabelField} hint={t.profileLabelHint} required>
            <Input
              ref={labelInput}
              autoComplete="off"
              maxLength={MAX_SHORT_TEXT_LENGTH}
              value={label}
              onChange={(event) => setLabel(event.currentTarget.value)}
              onKeyDown={saveOnEnter}
              disabled={isSaving}
            />
          </Field>
          {anotherProfileHasLabel(existing, label, source?.id) && !isSaving && (
            <Alert variant="warning" role="status">
              <TriangleAlert />
              {t.profileSaveSameLabel}
            </Alert>
          )}
          <Field label={t.profileNotesField}>
            <Textarea
              rows={2}
              maxLength={MAX_LONG_TEXT_LENGTH}
              value={notes}
              onChange={(event) => setNotes(event.currentTarget.value)}
              disabled={isSaving}
            />
          </Field>
          {!isOneList && <ValuesOf action={action} values={savedOver} />}
          <ValuesOf action={isOneList ? undefined : t.profileSaveAsNew} values={values} />
          {props.losesVariableAmounts && (
            <Alert role="status">
              <Info />
              {t.profileSaveNoAmounts}
            </Alert>
          )}
        </DialogScrollBody>
        <DialogNotices error={error} />
        <DialogFooter>
          <Button variant="outline" disabled={isSaving} onClick={onClose}>
            {t.cancel}
          </Button>
          {source && (
            <Button variant={isOther ? "default" : "outline"} disabled={!canSave} onClick={() => save(undefined)}>
              {t.profileSaveAsNew}
            </Button>
          )}
          <Button
            variant={isOther ? "outline" : "default"}
            className="max-w-64"
            disabled={!canSave}
            onClick={() => save(source)}
          >
            {isSaving ? t.profileSaving : action}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

/** What is saved, by which button if the two save different values. */
const ValuesOf = ({ action, values }: { readonly action: ReactNode; readonly values: readonly ProfileValue[] }) => (
  <section className="grid gap-near rounded-card border p-near">
    {action && <h3 className="font-label">{action}</h3>}
    <ProfileValueList values={values} />
  </section>
);
