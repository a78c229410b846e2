import { expect, test } from "vitest";
import { deleteCustomerProfile, findProfileById } from "#ui/db/customer-profiles/profiles.ts";
import { anotherProfileHasLabel, saveAsNewProfile, saveOverProfile } from "#ui/db/customer-profiles/save-profile.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MARYAM, openTestTill } from "#ui/db/testing/till.ts";

const chest = (numberValue: number) => [
  { fieldId: "chest", groupId: "sizes", groupLabel: "Sizes", inputType: "NUMBER" as const, numberValue },
];

async function withProfile() {
  const { database, context } = await openTestTill();
  const profile = { customerId: "omid", businessLine: "mens", label: " Omid ", notes: "loose" } as const;
  return { database, saved: await saveAsNewProfile(database, context, { ...profile, values: chest(40) }) };
}

test("saving over a profile takes its new label and note, and a new measurement only for new values", async () => {
  const { database, saved } = await withProfile();
  const save = (size: number) =>
    saveOverProfile(database, saved.id, { label: "Son ", notes: " ", values: chest(size) }, MARYAM);
  expect(await save(40)).toEqual({ ...saved, label: "Son" });
  const { measurementId } = await save(41);
  const profile = await findProfileById(database, saved.id);
  expect(profile?.measurements.map(({ id }) => id)).toEqual([saved.measurementId, measurementId]);
  expect(profile).not.toHaveProperty("notes");
});

test("nothing is saved into a profile that another till has deleted", async () => {
  const { database, saved } = await withProfile();
  await deleteCustomerProfile(database, saved.id, MARYAM);
  await expect(saveOverProfile(database, saved.id, { label: "Omid", values: chest(41) }, MARYAM)).rejects.toMatchObject(
    {
      code: "RECORD_NOT_FOUND",
    },
  );
});

test.each([
  ["Omid ", undefined, true],
  ["omid", undefined, false],
  ["Omid", "first", false],
])("the label %j, saved over the profile %s, belongs to another profile: %s", (label, sourceId, expected) => {
  const existing = [documentFor("customer_profiles", { id: "first", label: " Omid" })];
  expect(anotherProfileHasLabel(existing, label, sourceId)).toBe(expected);
});
