/*
 * Renders the part of a profile that its cards share: the note, if it is asked for and not empty,
 * above a collapsible list of the values derived from the profile's measurements.
 */
import { currentProfileValues } from "#shared/business/customers/profile-measurements.ts";
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import { Disclosure } from "#ui/components/Disclosure.tsx";
import { ProfileValueList } from "#ui/features/profiles/ProfileValueList.tsx";
import { useStrings } from "#ui/strings/language.tsx";

interface ProfileContentProps {
  readonly profile: CustomerProfile;
  readonly showsNote: boolean;
}

/** The body of a profile's card: its note, and its current values in a collapsed section. */
export function ProfileContent({ profile, showsNote }: ProfileContentProps) {
  const t = useStrings();
  // Derived once, so that the count in the summary and the list below it agree.
  const values = currentProfileValues(profile.measurements);
  return (
    <>
      {showsNote && profile.notes && (
        <p className="wrap-anywhere">
          {t.profileNote}: <bdi>{profile.notes}</bdi>
        </p>
      )}
      <Disclosure summary={t.profileValues} count={values.length}>
        <ProfileValueList values={values} />
      </Disclosure>
    </>
  );
}
