/*
 * Lets somebody choose a saved profile for a garment, in one step or two. A profile that would
 * overwrite nothing is applied at once; otherwise it becomes `pending`, and the same dialog turns
 * into a question that lists the rows at stake. Both ways end in `apply`, which lets one
 * application run at a time and leaves closing to the host. `ProfileCard` draws a profile in both
 * steps, with more detail in the list than in the question.
 */
import { type ReactNode, useState } from "react";
import { liveMeasurements } from "#shared/business/customers/profile-measurements.ts";
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import {
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { ProfileContent } from "#ui/features/profiles/ProfileContent.tsx";
import { useStrings } from "#ui/strings/language.tsx";
import { type BrandDateSettings, dayIn } from "#ui/utils/brand-dates.ts";

interface ProfilePickerDialogProps {
  /**
   * Shown in the order given; the first one's button takes the focus.
   */
  readonly profiles: readonly CustomerProfile[];
  /** They could not be read, so an empty list does not mean that there are none. */
  readonly isUnavailable?: boolean | undefined;
  /** The rows in which the profile would overwrite something. With any, the dialog asks before it applies. */
  readonly replacing: (profile: CustomerProfile) => readonly string[];
  /**
   * Chooses the message for an empty list: no profile for this line, or no customer to have one.
   * It has no effect while `isUnavailable` is set.
   */
  readonly hasCustomer: boolean;
  /** What trials have changed about garments made by a measurement, by its id. */
  readonly trialChanges?: ReadonlyMap<string, readonly string[]> | undefined;
  /**
   * The date of a measurement is shown only when both this and `zone` are known.
   */
  readonly calendar: BrandDateSettings | undefined;
  readonly zone: TradingZone | undefined;
  /** The host applies the profile and then closes the dialog. */
  readonly onApply: (profile: CustomerProfile) => void | Promise<unknown>;
  readonly onClose: () => void;
  /** False when the host focuses something itself once the dialog has closed. */
  readonly returnsFocus?: () => boolean;
}

export function ProfilePickerDialog(props: ProfilePickerDialogProps) {
  const {
    profiles,
    isUnavailable = false,
    replacing,
    hasCustomer,
    trialChanges,
    calendar,
    zone,
    onApply,
    onClose,
    returnsFocus,
  } = props;
  const t = useStrings();
  // The profile waiting for confirmation. `undefined` means that the list is showing, so Back only
  // has to clear it.
  const [pending, setPending] = useState<CustomerProfile>();
  const [isApplying, setApplying] = useState(false);

  // Applied twice, a profile would replace the values that its undo is meant to bring back.
  function apply(profile: CustomerProfile) {
    // The dialog stays open while the host writes, so its buttons can still be pressed; those
    // presses end here.
    if (isApplying) return;
    setApplying(true);
    // `onApply` may return nothing or a promise, and `Promise.resolve` makes both end in
    // `finally`. The lock is lifted after a failure too, so that the profile can be tried again.
    void Promise.resolve(onApply(profile)).finally(() => setApplying(false));
  }

  // Takes the last live measurement as the newest, and so relies on `liveMeasurements` keeping
  // them oldest first. A profile without any gives `undefined` for both fields, and its card
  // leaves out both lines. The changes do not depend on the calendar or zone, so they can appear
  // without a date.
  function newestOf({ measurements }: CustomerProfile) {
    const newest = liveMeasurements(measurements).at(-1);
    return {
      measuredOn: newest && calendar && zone && dayIn(calendar, zone, newest.recordedAt),
      changes: newest && trialChanges?.get(newest.id),
    };
  }

  // `replacing` decides the step when a profile is pressed: an empty list applies it directly,
  // while "Sizes" and "Collar" lead to a question with those two rows. It is called again to draw
  // the question, so the rows are those of the current render. The `key` values make React mount a
  // new body and footer for the question instead of reusing those of the list.
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent className="sm:max-w-xl" finalFocus={returnsFocus}>
        <DialogHeader>
          <DialogTitle>{pending ? t.profileReplaceTitle : t.profileUseTitle}</DialogTitle>
          <DialogDescription>{pending ? t.profileReplaceBody : t.profileUseBody}</DialogDescription>
        </DialogHeader>
        {pending ? (
          <>
            <DialogScrollBody key="confirm" className="grid gap-field">
              <ul className="list-disc ps-screen">
                {replacing(pending).map((label) => (
                  <li key={label}>
                    <bdi>{label}</bdi>
                  </li>
                ))}
              </ul>
              <ProfileCard profile={pending} />
            </DialogScrollBody>
            <DialogFooter key="confirm-buttons">
              <Button variant="outline" onClick={() => setPending(undefined)}>
                {t.back}
              </Button>
              <Button autoFocus onClick={() => apply(pending)}>
                {t.profileReplaceConfirm}
              </Button>
            </DialogFooter>
          </>
        ) : (
          <>
            <DialogScrollBody className="grid gap-near">
              {isUnavailable ? (
                <Alert variant="warning" role="status">
                  {t.profileReadFailed}
                </Alert>
              ) : (
                profiles.length === 0 && (
                  <Alert role="status">{hasCustomer ? t.profileNoneForLine : t.profileNoCustomer}</Alert>
                )
              )}
              {profiles.map((profile, index) => (
                <ProfileCard key={profile.id} profile={profile} {...newestOf(profile)} showsNote>
                  <Button
                    variant="outline"
                    size="sm"
                    autoFocus={index === 0}
                    aria-label={`${t.profileUse} — ${profile.label}`}
                    onClick={() => (replacing(profile).length === 0 ? apply(profile) : setPending(profile))}
                  >
                    {t.profileUse}
                  </Button>
                </ProfileCard>
              ))}
            </DialogScrollBody>
            <DialogFooter>
              <Button variant="outline" onClick={onClose}>
                {t.cancel}
              </Button>
            </DialogFooter>
          </>
        )}
      </DialogContent>
    </Dialog>
  );
}

interface ProfileCardProps {
  readonly profile: CustomerProfile;
  readonly measuredOn?: string | undefined;
  /**
   * `undefined` hides the line. The check is for presence and not for length, so leave it out when
   * there is nothing to tell.
   */
  readonly changes?: readonly string[] | undefined;
  readonly showsNote?: boolean;
  /**
   * Placed at the end of the card's header; the list puts its button to use the profile here.
   */
  readonly children?: ReactNode;
}

/**
 * Everything but the profile is optional because the question passes nothing else: its card has no
 * date, trial changes, note or button.
 */
function ProfileCard({ profile, measuredOn, changes, showsNote = false, children }: ProfileCardProps) {
  const t = useStrings();
  return (
    <article className="grid grid-cols-1 gap-near rounded-card border bg-card p-field">
      <header className="flex items-center gap-near">
        <div className="min-w-0 flex-1">
          <h3 className="font-title">
            <bdi className="name-fit">{profile.label}</bdi>
          </h3>
          {measuredOn && (
            <p className="text-xs text-muted-foreground">
              {t.profileMeasuredOn} <Latin>{measuredOn}</Latin>
            </p>
          )}
        </div>
        {children}
      </header>
      {changes && (
        <p className="text-sm text-warning">
          {t.profileTrialChanges} <bdi>{changes.join(" · ")}</bdi>
        </p>
      )}
      <ProfileContent profile={profile} showsNote={showsNote} />
    </article>
  );
}
