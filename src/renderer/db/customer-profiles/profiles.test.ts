/*
 * Tests the life of a customer profile's measurements: when an edit adds one, which one is
 * current, how one is withdrawn, and when a change is refused. Every test gets its own new
 * profile, through a small handle that reads the document again when asked. Each write names the
 * version it is based on; the handle supplies the latest unless a test passes an old one on
 * purpose.
 */
import { beforeEach, expect, it, vi } from "vitest";
import {
  currentProfileValues,
  measurementHistory,
  type ProfileValue,
} from "#shared/business/customers/profile-measurements.ts";
import type { AppError } from "#shared/errors.ts";
import {
  createCustomerProfile,
  type ProfileEdits,
  updateCustomerProfile,
  voidProfileMeasurement,
} from "#ui/db/customer-profiles/profiles.ts";
import { BRAND_ID, MARYAM, openTestTill } from "#ui/db/testing/till.ts";

const chest = (numberValue: number, unit = "cm"): ProfileValue => ({
  fieldId: "chest",
  groupId: "body",
  groupLabel: "Body",
  inputType: "NUMBER",
  numberValue,
  unit,
});
/**
 * The label defaults to the option's id, so a test can rename an option without changing which one
 * is chosen.
 */
const collar = (...selectedOptions: [optionId: string, quantity: number, label?: string][]): ProfileValue => ({
  fieldId: "collar",
  groupId: "style",
  groupLabel: "Style",
  inputType: "SELECT",
  selectedOptions: selectedOptions.map(([optionId, quantity, label = optionId]) => ({ optionId, quantity, label })),
});

let profile: Awaited<ReturnType<typeof openProfile>>;
beforeEach(async () => {
  profile = await openProfile();
});

async function openProfile() {
  const { database } = await openTestTill();
  const values = [chest(96), collar(["band", 1], ["piping", 2])];
  const input = { customerId: "sara", businessLine: "mens", label: "Wedding", values, notes: "loose" } as const;
  const { id } = await createCustomerProfile(database, { brandId: BRAND_ID, actor: MARYAM }, input);
  const read = async () => {
    const found = await database.customer_profiles.get(id);
    if (!found) throw new Error("The profile is gone.");
    return found;
  };
  return {
    read,
    update: async (edits: ProfileEdits, version?: number) =>
      updateCustomerProfile(database, { id, expectedVersion: version ?? (await read()).version, ...edits }, MARYAM),
    withdraw: async (measurementId: string, version?: number) =>
      voidProfileMeasurement(
        database,
        { id, expectedVersion: version ?? (await read()).version, measurementId, voidReason: " wrong tape " },
        MARYAM,
      ),
  };
}

it("adds a measurement when values change, but not when only labels or their order do", async () => {
  // The order and one option's label differ from the saved values; field ids, option ids,
  // quantities and the number do not.
  const same = [collar(["piping", 2, "renamed"], ["band", 1]), chest(96)];
  await profile.update({ values: same, label: "Eid", notes: " " });
  const { measurements, label, notes, version } = await profile.read();
  expect([measurements.length, label, notes, version]).toEqual([1, "Eid", undefined, 2]);

  // Each pass builds on the one before. The first changes the unit and drops the collar, the
  // second changes only the number, the third swaps the field, and the last changes only the
  // quantity.
  for (const values of [[chest(96, "in")], [chest(97, "in")], [collar(["band", 1])], [collar(["band", 2])]]) {
    const before = (await profile.read()).measurements.length;
    await profile.update({ values });
    expect((await profile.read()).measurements).toHaveLength(before + 1);
  }
});

it("goes back to the measurement before when the current one is withdrawn, and keeps both in the history", async () => {
  const newest = await profile.update({ values: [chest(120)] });
  await profile.withdraw(newest);
  const { measurements, version } = await profile.read();
  expect(currentProfileValues(measurements)[0]?.numberValue).toBe(96);
  expect(measurementHistory(measurements).map(({ voidReason }) => voidReason)).toEqual(["wrong tape", undefined]);

  // Withdrawing it a second time succeeds without a write, so the version stays.
  await profile.withdraw(newest);
  expect((await profile.read()).version).toBe(version);
  await profile.withdraw(measurements[0]?.id ?? "");
  expect(currentProfileValues((await profile.read()).measurements)).toEqual([]);
  expect(await profile.update({ label: "Nothing" })).toBe("");
});

it("the measurement taken last is current, even after one from a clock that was ahead", async () => {
  // The clock runs one day ahead (86,400,000 ms). Only `Date` is faked, so timers that
  // asynchronous work may wait for keep running.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 86_400_000 });
  await profile.update({ values: [chest(100)] });
  vi.useRealTimers();
  // The real clock is now behind the measurement of 100. By plain clock time 101 would sort as the
  // older one, so its instant has to be placed after the newest.
  const last = await profile.update({ values: [chest(101)] });
  const { measurements } = await profile.read();
  expect(currentProfileValues(measurements)[0]?.numberValue).toBe(101);
  expect(measurementHistory(measurements)[0]?.id).toBe(last);
});

it("refuses a change based on an older state, and writes nothing", async () => {
  await profile.update({ label: "Eid" });
  // If the work succeeds, its own result comes back instead of an error code, and the comparison
  // fails.
  const stale = (work: Promise<unknown>) => work.catch(({ code }: AppError) => code);
  expect(await stale(profile.update({ label: "Old" }, 1))).toBe("STATE_CONFLICT");
  const { measurements, label, version } = await profile.read();
  expect(await stale(profile.withdraw(measurements[0]?.id ?? "", 1))).toBe("STATE_CONFLICT");
  // The version is current here, so it is the unknown id that gets refused.
  expect(await stale(profile.withdraw("no such measurement"))).toBe("RECORD_NOT_FOUND");
  expect([label, version]).toEqual(["Eid", 2]);
});
