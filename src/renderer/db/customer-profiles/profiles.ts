/*
 * Offers live queries over customer profiles and the writes that create, edit, void and delete.
 * Input is checked against a schema before a create, an edit or a void touches the database. Edits
 * and voids share one path: the caller names the version it saw, the profile must exist, and the
 * versions are compared inside the modify callback before the change is merged and stamped with
 * the actor. Measurements form a history in which new values append an entry and a void marks one,
 * so neither shortens the list. Deletion only sets `deletedAt`.
 */
import type { Observable } from "rxjs";
import {
  currentProfileValues,
  liveMeasurements,
  measurementsDiffer,
  type ProfileMeasurement,
  type ProfileValue,
} from "#shared/business/customers/profile-measurements.ts";
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { appError } from "#shared/errors.ts";
import {
  createCustomerProfileSchema,
  updateCustomerProfileSchema,
  voidProfileMeasurementSchema,
} from "#shared/inputs/customer-profiles.ts";
import { type Actor, createdBy, patchWithAudit, touchedBy } from "#ui/db/audit.ts";
import { checkedInput } from "#ui/db/checked-input.ts";
import { newClientId, nowAsDateString } from "#ui/db/ids.ts";
import { instantOfNewest } from "#ui/db/newest-entry.ts";
import type { IndexOf } from "#ui/db/store/query.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/**
 * The same four fields that the selector of `profilesForLine$` fixes to one value each, so change
 * both together. `as const` keeps the exact tuple, and `satisfies` has the compiler check it
 * against `IndexOf`.
 */
const PROFILES_BY_LINE_INDEX = [
  "deletedAt",
  "brandId",
  "customerId",
  "businessLine",
] as const satisfies IndexOf<"customer_profiles">;

interface ProfileOwner {
  readonly brandId: string;
  readonly customerId: string;
}

/** The customer's profiles for one business line, most recently changed first. */
export const profilesForLine$ = (
  database: TillDatabase,
  { brandId, customerId, businessLine }: ProfileOwner & { readonly businessLine: BusinessLine },
): Observable<readonly CustomerProfile[]> =>
  database.customer_profiles.find({
    selector: { deletedAt: "", brandId, customerId, businessLine },
    index: PROFILES_BY_LINE_INDEX,
    sort: { updatedAt: "desc" },
  }).$;

/**
 * Profiles of all business lines come mixed in one list, because the selector names no line.
 */
export const profilesForCustomer$ = (
  database: TillDatabase,
  { brandId, customerId }: ProfileOwner,
): Observable<readonly CustomerProfile[]> =>
  database.customer_profiles.find({ selector: { deletedAt: "", brandId, customerId }, sort: { updatedAt: "desc" } }).$;

/** Finds deleted profiles too. */
export const findProfileById = async (database: TillDatabase, id: string): Promise<CustomerProfile | null> =>
  (await database.customer_profiles.get(id)) ?? null;

export interface NewProfile {
  readonly customerId: string;
  readonly businessLine: BusinessLine;
  readonly label: string;
  readonly values: readonly ProfileValue[];
  readonly notes?: string | undefined;
}

export function createCustomerProfile(
  database: TillDatabase,
  { brandId, actor }: { readonly brandId: string; readonly actor: Actor },
  input: NewProfile,
): Promise<CustomerProfile> {
  // The new id and the brand come after the spread, so they win over properties of the same name
  // in `input`.
  const checked = checkedInput(createCustomerProfileSchema, {
    ...input,
    clientCustomerProfileId: newClientId(),
    brandId,
  });
  // The first measurement has no earlier ones to follow. Its time is also handed to `createdBy`,
  // so the profile and the measurement share one instant.
  const measurement = measurementOf(checked.values, actor);
  return database.customer_profiles.insert({
    ...createdBy(actor, measurement.recordedAt),
    deletedAt: "",
    brandId: checked.brandId,
    clientCustomerProfileId: checked.clientCustomerProfileId,
    customerId: checked.customerId,
    businessLine: checked.businessLine,
    label: checked.label,
    measurements: [measurement],
    notes: checked.notes,
  });
}

/** The profile as the user saw it. The writers refuse a newer one. */
interface ProfileVersion {
  readonly id: string;
  readonly expectedVersion: number;
}

export interface ProfileEdits {
  readonly label?: string;
  /**
   * Absent values leave the measurements alone, and so do values equal to the current ones.
   */
  readonly values?: readonly ProfileValue[];
  /** `null` removes the note. */
  readonly notes?: string | null;
}

/** Adds a measurement if the values differ from the current ones. Returns the id of the current measurement. */
export async function updateCustomerProfile(
  database: TillDatabase,
  input: ProfileVersion & ProfileEdits,
  actor: Actor,
): Promise<string> {
  const { label, values, notes } = checkedInput(updateCustomerProfileSchema, input);
  const { measurements } = await changeProfile(database, input, actor, ({ measurements: earlier }) => {
    // Compared with the measurements stored at the moment of writing. With chest 40 stored, saving
    // 40 appends nothing, while 41 appends a second measurement.
    const isMeasuredAnew = values !== undefined && measurementsDiffer(currentProfileValues(earlier), values);
    // A key that is left out keeps its stored value when the result is merged. The note is tested
    // on the raw `input`: an explicit `null` therefore still counts as an edit and overwrites the
    // note with `undefined`. Even an empty result is an object, so the profile is stamped as
    // touched.
    return {
      ...(label !== undefined && { label }),
      ...(isMeasuredAnew && { measurements: [...earlier, measurementOf(values, actor, earlier)] }),
      ...(input.notes !== undefined && { notes: notes ?? undefined }),
    };
  });
  // Voided measurements are skipped. The fallback applies when no live one is left, for example
  // when the only one was voided and just the label is edited.
  return liveMeasurements(measurements).at(-1)?.id ?? "";
}

/** Voids a wrong measurement. It stays in the history, with the reason. */
export async function voidProfileMeasurement(
  database: TillDatabase,
  input: ProfileVersion & { readonly measurementId: string; readonly voidReason: string },
  actor: Actor,
): Promise<void> {
  const { measurementId, voidReason } = checkedInput(voidProfileMeasurementSchema, input);
  await changeProfile(database, input, actor, ({ measurements }) => {
    // Looked up in the stored profile inside the callback. Throwing here ends the change before a
    // new profile is returned.
    const wrong = measurements.find((measurement) => measurement.id === measurementId);
    if (!wrong) {
      throw appError("RECORD_NOT_FOUND", "That measurement is not on this profile.", {
        collection: "customer_profiles",
        id: measurementId,
      });
    }
    // Voiding a second time keeps the first reason, time and person, and leaves the audit fields
    // as they are.
    if (wrong.voidedAt !== undefined) return undefined;
    const voided = {
      ...wrong,
      voidedAt: nowAsDateString(),
      voidedById: actor.userId,
      voidedByName: actor.name,
      voidReason,
    };
    // Replaces the entry in place, so the order of the history stays the same.
    return { measurements: measurements.map((measurement) => (measurement === wrong ? voided : measurement)) };
  });
}

/**
 * Takes no expected version, so it goes ahead even if the profile has changed since the user
 * opened it.
 */
export async function deleteCustomerProfile(database: TillDatabase, id: string, actor: Actor): Promise<void> {
  await requireProfile(database, id);
  await patchWithAudit(database.customer_profiles, id, { deletedAt: nowAsDateString() }, actor);
}

/** Throws if the profile is no longer at `expectedVersion`. Writes nothing when `change` returns `undefined`. */
async function changeProfile(
  database: TillDatabase,
  { id, expectedVersion }: ProfileVersion,
  actor: Actor,
  change: (profile: CustomerProfile) => Partial<CustomerProfile> | undefined,
): Promise<CustomerProfile> {
  await requireProfile(database, id);
  return database.customer_profiles.modify(id, (profile) => {
    // Must come before `change`, so that no change is computed from a profile that the user has
    // not seen.
    assertExpectedVersion(profile, expectedVersion);
    const changes = change(profile);
    // The audit fields are spread last, so a change cannot override them.
    return changes ? { ...profile, ...changes, ...touchedBy(actor, profile.version) } : profile;
  });
}

/**
 * Only a missing record throws. A deleted profile passes, because `findProfileById` returns it
 * too.
 */
async function requireProfile(database: TillDatabase, id: string): Promise<void> {
  if (!(await findProfileById(database, id))) throw profileGone(id);
}

export const profileGone = (id: string) =>
  appError("RECORD_NOT_FOUND", "That profile no longer exists on this terminal.", {
    collection: "customer_profiles",
    id,
  });

function assertExpectedVersion({ id, version }: CustomerProfile, expected: number): void {
  // Equality is required in both directions: expecting 3 fails at 4 and at 2 alike.
  if (version === expected) return;
  throw appError(
    "STATE_CONFLICT",
    "Somebody else changed this profile while it was open. Close it and open it again.",
    {
      collection: "customer_profiles",
      invariant: `expectedVersion ${expected} but the profile is at ${version} (${id})`,
    },
  );
}

/** Creates a measurement dated now, and always later than the live ones in `earlier`. */
const measurementOf = (
  values: readonly ProfileValue[],
  { userId, name }: Actor,
  earlier?: readonly ProfileMeasurement[],
): ProfileMeasurement => ({
  id: newClientId(),
  values,
  recordedAt: instantOfNewest(liveMeasurements(earlier).map(({ recordedAt }) => recordedAt)),
  recordedById: userId,
  recordedByName: name,
});
