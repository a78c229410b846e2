import type { CollectionName } from "#shared/constants/collections.ts";
import { DEVICE_COUNTER_NAMES } from "#shared/device-counters.ts";

type Policy = Readonly<Partial<Record<CollectionName, readonly string[]>>>;

/** Event histories. They are merged as a union, so that neither side loses an entry. */
export const APPEND_ONLY_ARRAY_FIELDS: Policy = {
  order_details: ["deliverables", "returns", "trials"],
  day_closings: ["amendments"],
  users: ["salaryChanges"],
  // See `repeatMeasurements` for what two tills changed in one profile.
  customer_profiles: ["measurements"],
  customers: ["marketingConsent"],
  brands: ["fbrTierHistory"],
  fiscal_invoices: ["attempts"],
};

const AMENDED_BY = { amendedById: "amendedAt", amendedByName: "amendedAt" };

/** Fields that fit only one value of another field, such as those computed from it. Both are taken from the same side. */
export const COMPUTED_FIELDS: Readonly<Partial<Record<CollectionName, Readonly<Record<string, string>>>>> = {
  customers: { nameTokens: "name", phoneNormalized: "phone" },
  orders: AMENDED_BY,
  order_details: AMENDED_BY,
  // A strip in the box of another drawing would be cut off or leave gaps.
  tappe_tiles: { widthUnits: "paths", heightUnits: "paths", meta: "paths" },
};

/** Objects that are merged member by member. Any other object is merged as one value. */
export const DEEP_MERGE_FIELDS: Policy = {
  stores: ["address"],
  customers: ["address"],
  platform_settings: ["address"],
};

/** Counters of issued numbers: the higher value wins. */
export const MONOTONIC_FIELDS: Policy = { devices: DEVICE_COUNTER_NAMES };
