import { measurementsDiffer, valuesSavedOver } from "#shared/business/customers/profile-measurements.ts";
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import { changedElsewhere } from "#ui/db/acting.ts";
import type { Actor } from "#ui/db/audit.ts";
import {
  createCustomerProfile,
  findProfileById,
  type NewProfile,
  profileGone,
  updateCustomerProfile,
} from "#ui/db/customer-profiles/profiles.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export interface SavedProfile {
  readonly id: string;
  readonly label: string;
  readonly measurementId: string;
}

/** What the save dialog holds, label and note as typed. */
interface ProfileToSave extends Pick<NewProfile, "label" | "notes"> {
  /** Absent if nothing was measured. */
  readonly values?: NewProfile["values"] | undefined;
  /** The measurement that the values were before they were edited. */
  readonly measuredFrom?: string | undefined;
}

export async function saveAsNewProfile(
  database: TillDatabase,
  context: { readonly brandId: string; readonly actor: Actor },
  profile: NewProfile,
): Promise<SavedProfile> {
  const tidy = { ...profile, label: profile.label.trim(), notes: profile.notes?.trim() || undefined };
  const { id, label, measurements } = await createCustomerProfile(database, context, tidy);
  return { id, label, measurementId: measurements[0]?.id ?? "" };
}

/**
 * Saves what the person changed in the profile that they saw, even if others have changed the rest meanwhile. A
 * profile deleted meanwhile counts as missing, because nobody could see what is saved in it.
 */
export async function saveOverProfile(
  database: TillDatabase,
  seen: CustomerProfile,
  { values, measuredFrom, ...typed }: ProfileToSave,
  actor: Actor,
): Promise<SavedProfile> {
  const { id } = seen;
  const stored = await findProfileById(database, id);
  if (!stored || stored.deletedAt !== "") throw profileGone(id);
  const label = changedText(id, typed.label, seen.label, stored.label);
  const notes = changedText(id, typed.notes, seen.notes, stored.notes);
  const next = values && valuesSavedOver(stored.measurements, measuredFrom, values);
  const edits = {
    id,
    expectedVersion: stored.version,
    ...(label !== undefined && { label }),
    ...(notes !== undefined && { notes: notes || null }),
    ...(next && { values: next }),
  };
  const saved = await updateCustomerProfile(database, edits, actor);
  // Values that another till has changed are still the old ones in the form. Its next save must know that.
  const isFormOld = values && next && measurementsDiffer(next, values);
  return { id, label: label ?? stored.label, measurementId: (isFormOld && measuredFrom) || saved };
}

/** Returns `undefined` if the person did not change the text, and throws if another till did too. */
function changedText(profileId: string, typed = "", seen = "", stored = ""): string | undefined {
  const text = typed.trim();
  if (text === seen.trim()) return undefined;
  if (![seen, text].includes(stored)) throw changedElsewhere("customer_profiles", profileId);
  return text;
}

/** Used for a warning, never a refusal. Ignores the profile that is being saved over. */
export function anotherProfileHasLabel(
  existing: readonly CustomerProfile[],
  label: string,
  sourceId: string | undefined,
): boolean {
  const wanted = label.trim();
  return wanted !== "" && existing.some((profile) => profile.id !== sourceId && profile.label.trim() === wanted);
}
