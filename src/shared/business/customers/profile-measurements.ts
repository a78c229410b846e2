import type { CustomerProfile } from "#shared/collections/customer-profile/customer-profile.schema.ts";
import { compareInstants } from "#shared/utils/instants.ts";

/** All the values taken at one measuring. */
export type ProfileMeasurement = CustomerProfile["measurements"][number];
/** The value of one field of the order form. */
export type ProfileValue = ProfileMeasurement["values"][number];

type Measurements = readonly ProfileMeasurement[] | undefined;

/** Returns the measurements that are not voided, oldest first. The last one is the current one. */
export const liveMeasurements = (measurements: Measurements = []): readonly ProfileMeasurement[] =>
  measurements.filter(({ voidedAt }) => voidedAt === undefined).sort(byAge);

export const currentProfileValues = (measurements: Measurements): readonly ProfileValue[] =>
  liveMeasurements(measurements).at(-1)?.values ?? [];

/** Returns all measurements, voided ones included, newest first. */
export const measurementHistory = (measurements: Measurements = []): readonly ProfileMeasurement[] =>
  measurements.toSorted((a, b) => byAge(b, a));

const byAge = (a: ProfileMeasurement, b: ProfileMeasurement): number =>
  compareInstants(a.recordedAt, b.recordedAt) || (a.id < b.id ? -1 : 1);

export const profileValueLabel = ({ fieldLabel, groupLabel }: ProfileValue): string => fieldLabel ?? groupLabel;

/** Whether the incoming values differ enough to be saved as a new measurement. */
export function measurementsDiffer(saved: readonly ProfileValue[], incoming: readonly ProfileValue[]): boolean {
  if (saved.length !== incoming.length) return true;
  const savedOf = new Map(saved.map((value) => [value.fieldId, value]));
  return incoming.some((value) => {
    const known = savedOf.get(value.fieldId);
    return !known || !sameProfileValue(known, value);
  });
}

/**
 * Returns the values that a profile has once a form's `values` are saved over it. The form was filled from the measurement
 * `startId`.
 */
export const valuesSavedOver = (
  measurements: readonly ProfileMeasurement[],
  startId: string | undefined,
  values: readonly ProfileValue[],
): readonly ProfileValue[] =>
  valuesMeasuredOver(
    liveMeasurements(measurements).at(-1),
    measurements.find(({ id }) => id === startId),
    values,
  );

/**
 * If the profile has been measured since `start`, only what was changed from there on changes in it. An older measurement
 * is current only once `start` has been withdrawn, and gives the new one nothing.
 */
export const valuesMeasuredOver = (
  current: ProfileMeasurement | undefined,
  start: ProfileMeasurement | undefined,
  values: readonly ProfileValue[],
): readonly ProfileValue[] =>
  !current || !start || byAge(current, start) < 0 ? values : withChangedValues(current.values, start.values, values);

/** Makes in `current` the changes that lead from `before` to `after`. Every other value stays as it is in `current`. */
function withChangedValues(
  current: readonly ProfileValue[],
  before: readonly ProfileValue[],
  after: readonly ProfileValue[],
): readonly ProfileValue[] {
  const valueOf = (values: readonly ProfileValue[], id: string) => values.find(({ fieldId }) => fieldId === id);
  return [
    ...after.flatMap((value) => {
      const [earlier, latest] = [valueOf(before, value.fieldId), valueOf(current, value.fieldId)];
      if (!earlier || !sameProfileValue(earlier, value)) return value;
      // An equal value may have newer labels.
      return latest && sameProfileValue(latest, value) ? value : (latest ?? []);
    }),
    ...current.filter(({ fieldId }) => !valueOf(before, fieldId) && !valueOf(after, fieldId)),
  ];
}

/** Ignores labels: renaming a field does not make a new measurement. */
export const sameProfileValue = (a: ProfileValue, b: ProfileValue): boolean =>
  a.inputType === b.inputType &&
  (a.unit ?? "") === (b.unit ?? "") &&
  a.numberValue === b.numberValue &&
  (a.textValue ?? "") === (b.textValue ?? "") &&
  chosenOptions(a) === chosenOptions(b);

const chosenOptions = ({ selectedOptions = [] }: ProfileValue): string =>
  JSON.stringify(selectedOptions.map(({ optionId, quantity }) => `${quantity} ${optionId}`).sort());
