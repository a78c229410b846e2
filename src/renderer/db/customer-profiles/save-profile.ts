import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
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

/** What the save dialog holds, label and note as typed. Without values, nothing was measured. */
type ProfileToSave = Pick<NewProfile, "label" | "notes"> & Partial<Pick<NewProfile, "values">>;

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
 * Saves the values as the profile's next measurement, even if others have changed it meanwhile. A profile deleted
 * meanwhile counts as missing, because nobody could see what is saved in it.
 */
export async function saveOverProfile(
  database: TillDatabase,
  id: string,
  { label, values, notes }: ProfileToSave,
  actor: Actor,
): Promise<SavedProfile> {
  const source = await findProfileById(database, id);
  if (!source || source.deletedAt !== "") throw profileGone(id);
  const edits = { label: label.trim(), ...(values && { values }), notes: notes?.trim() || null };
  const measurementId = await updateCustomerProfile(database, id, source.version, edits, actor);
  return { id, label: edits.label, measurementId };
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
