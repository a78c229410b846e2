/*
 * Runs the two save functions of the profile form against a test till and reads the stored profile
 * back. `withProfile` saves one profile with a chest of 40 and returns the document as it was
 * opened. The tests keep passing that same document while the stored one moves on, which plays a
 * form left open while another till saves. The last test checks the label comparison alone, on a
 * plain list.
 */
import { expect, test } from "vitest";
import { currentProfileValues, type ProfileValue } from "#shared/business/customers/profile-measurements.ts";
import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import { deleteCustomerProfile, findProfileById, voidProfileMeasurement } from "#ui/db/customer-profiles/profiles.ts";
import { anotherProfileHasLabel, saveAsNewProfile, saveOverProfile } from "#ui/db/customer-profiles/save-profile.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MARYAM, openTestTill } from "#ui/db/testing/till.ts";

const size = (fieldId: string, numberValue: number) =>
  ({ fieldId, groupId: "sizes", groupLabel: "Sizes", inputType: "NUMBER", numberValue }) as const;
const chest = (numberValue: number) => [size("chest", numberValue)];

async function withProfile() {
  const { database, context } = await openTestTill();
  // The spaces around the label are deliberate: it must be stored as "Omid".
  const profile = { customerId: "omid", businessLine: "mens", label: " Omid ", notes: "loose" } as const;
  const saved = await saveAsNewProfile(database, context, { ...profile, values: chest(40) });
  const opened = (await findProfileById(database, saved.id)) as CustomerProfile;
  return { database, saved, opened };
}

test("saving over a profile takes its new label and note, and a new measurement only for new values", async () => {
  const { database, saved, opened } = await withProfile();
  // The blank note differs from the stored "loose" once trimmed, so it is an edit that removes the
  // note.
  const save = (size: number) =>
    saveOverProfile(database, opened, { label: "Son ", notes: " ", values: chest(size) }, MARYAM);
  // Chest 40 is what is stored already, so the measurement id must still be that of the first
  // save.
  expect(await save(40)).toEqual({ ...saved, label: "Son" });
  // `opened` still says "Omid" although "Son" is stored by now. That is no conflict, because the
  // stored label equals the typed one.
  const { measurementId } = await save(41);
  const profile = await findProfileById(database, saved.id);
  expect(profile?.measurements.map(({ id }) => id)).toEqual([saved.measurementId, measurementId]);
  expect(profile).not.toHaveProperty("notes");
});

test("a save changes only what the person changed, whatever another till has saved meanwhile", async () => {
  const { database, saved, opened } = await withProfile();
  const { id: openedId, label, notes } = opened;
  const measure = (chestSize: number, sleeve: number) => [...chest(chestSize), size("sleeve", sleeve)];
  const latest = async () => {
    const profile = await findProfileById(database, openedId);
    const values = currentProfileValues(profile?.measurements).map(({ fieldId, numberValue }) => [
      fieldId,
      numberValue,
    ]);
    return { label: profile?.label, notes: profile?.notes, ...Object.fromEntries(values) };
  };
  // The other till changes the label, raises the chest from 40 to 42 and adds a sleeve and a neck.
  const elsewhere = { label: "Omid Jr.", notes: "loose", values: [...measure(42, 60), size("neck", 38)] };
  await saveOverProfile(database, opened, { ...elsewhere, measuredFrom: saved.measurementId }, MARYAM);

  const form = { label, notes: "tight", measuredFrom: saved.measurementId };
  // The form still holds chest 40, the value it started from, so the stored 42 stays. Sleeve 61
  // was typed here and replaces 60, and neck 38, unknown to the form, is kept.
  const here = await saveOverProfile(database, opened, { ...form, values: measure(40, 61) }, MARYAM);
  expect(await latest()).toEqual({ label: "Omid Jr.", notes: "tight", chest: 42, sleeve: 61, neck: 38 });

  // The form still shows the old chest, which must not come back with its next save.
  const next = { label, notes, measuredFrom: here.measurementId, values: measure(40, 62) };
  // The previous save returned the id of the original measurement, because its form differed from
  // what was stored. Measured from there, chest 40 is unchanged. Measured from the newest one, it
  // would look like an edit of 42 back to 40.
  await saveOverProfile(database, opened, next, MARYAM);
  expect(await latest()).toMatchObject({ chest: 42, sleeve: 62, neck: 38 });
  // The stored "Omid Jr." is neither the label that was seen, "Omid", nor the one typed, "Son", so
  // neither may win silently.
  await expect(saveOverProfile(database, opened, { ...next, label: "Son" }, MARYAM)).rejects.toMatchObject({
    code: "WRITE_CONFLICT",
  });
});

test("sizes from a measurement that was withdrawn meanwhile are saved as they are shown, without older ones", async () => {
  const { database, saved, opened } = await withProfile();
  const measure = (chestSize: number, sleeve: number) => [...chest(chestSize), size("sleeve", sleeve)];
  const save = (values: ProfileValue[], measuredFrom?: string) =>
    saveOverProfile(database, opened, { label: "Omid", notes: "loose", values, measuredFrom }, MARYAM);
  const { measurementId } = await save(measure(42, 60), saved.measurementId);
  // The version is read after the save above, since voiding requires the current one.
  const { version = 0 } = (await findProfileById(database, opened.id)) ?? {};
  const withdrawn = { id: opened.id, expectedVersion: version, measurementId, voidReason: "wrong tape" };
  await voidProfileMeasurement(database, withdrawn, MARYAM);

  // The form started from the voided measurement with chest 42. That 42 must be saved as shown,
  // not replaced by the 40 of the first measurement, which is live again as the newest.
  await save(measure(42, 61), measurementId);
  const profile = await findProfileById(database, opened.id);
  expect(currentProfileValues(profile?.measurements)).toEqual(measure(42, 61));
});

test("nothing is saved into a profile that another till has deleted", async () => {
  const { database, opened } = await withProfile();
  await deleteCustomerProfile(database, opened.id, MARYAM);
  // The record can still be found by its id, so the refusal comes from the check of `deletedAt` in
  // `saveOverProfile`.
  await expect(saveOverProfile(database, opened, { label: "Omid", values: chest(41) }, MARYAM)).rejects.toMatchObject({
    code: "RECORD_NOT_FOUND",
  });
});

// In order: spaces around a label are ignored, capital letters count, and the profile being saved
// over does not compete with itself.
test.each([
  ["Omid ", undefined, true],
  ["omid", undefined, false],
  ["Omid", "first", false],
])("the label %j, saved over the profile %s, belongs to another profile: %s", (label, sourceId, expected) => {
  const existing = [documentFor("customer_profiles", { id: "first", label: " Omid" })];
  expect(anotherProfileHasLabel(existing, label, sourceId)).toBe(expected);
});
