import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import type { Actor } from "#ui/db/audit.ts";
import { newClientId } from "#ui/db/ids.ts";
import { instantOfNewest } from "#ui/db/newest-entry.ts";

/** One occasion at the tape measure, with everything that was taken then. */
export type ProfileMeasurement = CustomerProfile["measurements"][number];
/** What was taken for one field of the order form. */
export type ProfileValue = ProfileMeasurement["values"][number];

type Measurements = readonly ProfileMeasurement[] | undefined;

/** Those that hold, the oldest first: the last one is the current one. */
export const liveMeasurements = (measurements: Measurements = []): readonly ProfileMeasurement[] =>
  measurements.filter(({ voidedAt }) => voidedAt === undefined).sort(byAge);

export const currentProfileValues = (measurements: Measurements): readonly ProfileValue[] =>
  liveMeasurements(measurements).at(-1)?.values ?? [];

/** All that were ever taken, the newest first. */
export const measurementHistory = (measurements: Measurements = []): readonly ProfileMeasurement[] =>
  measurements.toSorted((a, b) => byAge(b, a));

const byAge = (a: ProfileMeasurement, b: ProfileMeasurement): number =>
  compareInstants(a.recordedAt, b.recordedAt) || (a.id < b.id ? -1 : 1);

/** A measurement taken now, newer than all of the `earlier` ones that hold. */
export const measurementOf = (
  values: readonly ProfileValue[],
  { userId, name }: Actor,
  earlier?: Measurements,
): ProfileMeasurement => ({
  id: newClientId(),
  values,
  recordedAt: instantOfNewest(liveMeasurements(earlier).map(({ recordedAt }) => recordedAt)),
  recordedById: userId,
  recordedByName: name,
});

export const profileValueLabel = ({ fieldLabel, groupLabel }: ProfileValue): string => fieldLabel ?? groupLabel;

/** Whether the incoming values are worth a measurement of their own. */
export function measurementsDiffer(saved: readonly ProfileValue[], incoming: readonly ProfileValue[]): boolean {
  if (saved.length !== incoming.length) return true;
  const savedOf = new Map(saved.map((value) => [value.fieldId, value]));
  return incoming.some((value) => {
    const known = savedOf.get(value.fieldId);
    return !known || !sameProfileValue(known, value);
  });
}

/** The words around a value don't count: a field that was renamed since is no new measurement. */
export const sameProfileValue = (a: ProfileValue, b: ProfileValue): boolean =>
  a.inputType === b.inputType &&
  (a.unit ?? "") === (b.unit ?? "") &&
  a.numberValue === b.numberValue &&
  (a.textValue ?? "") === (b.textValue ?? "") &&
  chosenOptions(a) === chosenOptions(b);

const chosenOptions = ({ selectedOptions = [] }: ProfileValue): string =>
  JSON.stringify(selectedOptions.map(({ optionId, quantity }) => `${quantity} ${optionId}`).sort());
