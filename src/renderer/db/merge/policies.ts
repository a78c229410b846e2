import type { CollectionName } from "#shared/constants/collections.ts";
import { DEVICE_COUNTER_NAMES } from "#shared/device-counters.ts";

type Policy = Readonly<Partial<Record<CollectionName, readonly string[]>>>;

/** Lists of events that somebody answers for. Copies are joined, so that no entry of either side is lost. */
export const APPEND_ONLY_ARRAY_FIELDS: Policy = {
  order_details: ["deliverables", "returns", "trials"],
  day_closings: ["amendments"],
  users: ["salaryChanges"],
  // Whole measuring visits: two sets of figures are never mixed into one that nobody took.
  customer_profiles: ["measurements"],
  customers: ["marketingConsent"],
  brands: ["fbrTierHistory"],
  fiscal_invoices: ["attempts"],
};

/** Objects whose members are edited one by one. Every other object is one value. */
export const DEEP_MERGE_FIELDS: Policy = {
  stores: ["address"],
  customers: ["address"],
  platform_settings: ["address"],
};

/** Numbers that were given out: the higher one holds. */
export const MONOTONIC_FIELDS: Policy = { devices: DEVICE_COUNTER_NAMES };
