import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { deleteCustomerProfile, voidProfileMeasurement } from "#ui/db/customer-profiles/profiles.ts";
import { orLog } from "#ui/screens/log-failure.ts";
import { useTask } from "#ui/screens/useTask.ts";
import { useActor } from "#ui/session/session-value.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** One at a time for all profiles of a customer. Both answer whether it was done. */
export interface ProfileActions {
  readonly isBusy: boolean;
  readonly error: string | undefined;
  readonly remove: (profile: CustomerProfile) => Promise<boolean>;
  /** Takes a wrong measurement back. */
  readonly withdraw: (profile: CustomerProfile, measurementId: string, reason: string) => Promise<boolean>;
}

export function useProfileActions(): ProfileActions {
  const t = useStrings();
  const { database } = useBoot();
  const actor = useActor();
  const { isBusy, error, run } = useTask((failure) => errorText(renderError(failure, t)));
  return {
    isBusy,
    error,
    remove: ({ id }) =>
      run(() => orLog("profiles", "a profile could not be deleted", deleteCustomerProfile(database, id, actor()))),
    withdraw: ({ id, version }, measurementId, reason) =>
      run(() => {
        const work = voidProfileMeasurement(database, id, version, measurementId, reason, actor());
        return orLog("profiles", "a measurement could not be withdrawn", work);
      }),
  };
}
