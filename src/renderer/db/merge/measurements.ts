import {
  liveMeasurements,
  type ProfileMeasurement,
  valuesMeasuredOver,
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
  let [start, current] = [liveMeasurements(ancestor).at(-1), liveMeasurements(master).at(-1)];
  const known = new Set([...master, ...ancestor].map(({ id }) => id));
  const repeated = new Map<string, ProfileMeasurement>();
  for (const own of liveMeasurements(merged).filter(({ id }) => !known.has(id))) {
    const recordedAt = Math.max(current ? Date.parse(current.recordedAt) + 1 : 0, Date.parse(own.recordedAt));
    const values = valuesMeasuredOver(current, start, own.values);
    const next = { ...own, values, recordedAt: new Date(recordedAt).toISOString() };
    repeated.set(own.id, next);
    [start, current] = [own, next];
  }
  return merged.map((measurement) => repeated.get(measurement.id) ?? measurement);
}
