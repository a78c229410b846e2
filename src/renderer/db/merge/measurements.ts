import {
  currentProfileValues,
  liveMeasurements,
  type ProfileMeasurement,
  withChangedValues,
} from "#shared/business/customers/profile-measurements.ts";

/**
 * Repeats this till's unsent measurements on top of head office's, as if they had been saved after them. A length that
 * another till corrected and a shoulder corrected here are then both in the profile's current values.
 */
export function repeatMeasurements(
  merged: readonly ProfileMeasurement[],
  master: readonly ProfileMeasurement[],
  ancestor: readonly ProfileMeasurement[],
): readonly ProfileMeasurement[] {
  let [before, current] = [currentProfileValues(ancestor), currentProfileValues(master)];
  let newest = Math.max(0, ...liveMeasurements(master).map(({ recordedAt }) => Date.parse(recordedAt)));
  const known = new Set([...master, ...ancestor].map(({ id }) => id));
  const repeated = new Map<string, ProfileMeasurement>();
  for (const own of liveMeasurements(merged).filter(({ id }) => !known.has(id))) {
    newest = Math.max(newest + 1, Date.parse(own.recordedAt));
    const values = withChangedValues(current, before, own.values);
    repeated.set(own.id, { ...own, values, recordedAt: new Date(newest).toISOString() });
    [before, current] = [own.values, values];
  }
  return merged.map((measurement) => repeated.get(measurement.id) ?? measurement);
}
