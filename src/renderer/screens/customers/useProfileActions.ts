import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { deleteCustomerProfile, voidProfileMeasurement } from "#ui/db/customer-profiles/profiles.ts";
import { useWrite, type Write } from "#ui/hooks/useWrite.ts";
import { useActor } from "#ui/session/session-value.ts";

/** One at a time for all profiles of a customer. Both answer whether it was done. */
export interface ProfileActions extends Pick<Write, "isBusy" | "error"> {
  readonly remove: (profile: CustomerProfile) => Promise<boolean>;
  /** Takes a wrong measurement back. */
  readonly withdraw: (profile: CustomerProfile, measurementId: string, reason: string) => Promise<boolean>;
}

export function useProfileActions(): ProfileActions {
  const { database } = useBoot();
  const actor = useActor();
  const { isBusy, error, run } = useWrite("profiles");
  return {
    isBusy,
    error,
    remove: ({ id }) => run("a profile could not be deleted", () => deleteCustomerProfile(database, id, actor())),
    withdraw: ({ id, version }, measurementId, reason) =>
      run("a measurement could not be withdrawn", () =>
        voidProfileMeasurement(database, id, version, measurementId, reason, actor()),
      ),
  };
}
