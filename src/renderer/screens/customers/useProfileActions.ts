import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { deleteCustomerProfile, voidProfileMeasurement } from "#ui/db/customer-profiles/profiles.ts";
import { useWrite, type Write } from "#ui/hooks/useWrite.ts";
import { useActor } from "#ui/session/session-value.ts";

/** One write at a time across a customer's profiles. Both resolve to whether the write succeeded. */
export interface ProfileActions extends Omit<Write, "run"> {
  readonly remove: (profile: CustomerProfile) => Promise<boolean>;
  /** Voids a wrong measurement. */
  readonly voidMeasurement: (profile: CustomerProfile, measurementId: string, reason: string) => Promise<boolean>;
}

export function useProfileActions(): ProfileActions {
  const { database } = useBoot();
  const actor = useActor();
  const { run, ...write } = useWrite("profiles");
  return {
    ...write,
    remove: ({ id }) => run("a profile could not be deleted", () => deleteCustomerProfile(database, id, actor())),
    voidMeasurement: ({ id, version: expectedVersion }, measurementId, voidReason) =>
      run("a measurement could not be withdrawn", () =>
        voidProfileMeasurement(database, { id, expectedVersion, measurementId, voidReason }, actor()),
      ),
  };
}
