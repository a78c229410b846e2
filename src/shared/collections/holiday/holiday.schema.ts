import { HOLIDAY_CHANGES, HOLIDAY_KINDS } from "#shared/constants/attendance.ts";
import { SUPPORTED_COUNTRIES } from "#shared/constants/countries.ts";
import { defineSchema, type DocumentOf, frozen } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  businessDateProperty,
  enumProperty,
  idProperty,
  liveIndex,
  optionalBrandScopedProperties,
  registryEnumProperty,
  shortTextProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
  timestampProperty,
} from "#shared/schema/properties.ts";

export const holidaySchema = defineSchema({
  title: "holidays",
  description: "A public holiday of a country, a brand's change to one, or a day on which a brand or branch is closed.",
  version: 2,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...optionalBrandScopedProperties(),
    ...auditableProperties(),
    kind: frozen(registryEnumProperty(HOLIDAY_KINDS, "Decides which of the other fields are used.")),
    countryCode: registryEnumProperty(SUPPORTED_COUNTRIES, "Country rows: whose list the day is on."),
    from: businessDateProperty("The first day; absent where a brand removes a country day."),
    to: businessDateProperty("The last day, inclusive; absent where a brand removes a country day."),
    name: shortTextProperty("Absent where a brand removes a country day."),
    lunar: { type: "boolean", description: "Country rows: the date moves with the sighting of the moon." },
    confirmedAt: timestampProperty("Country rows: when a lunar day's date was confirmed."),
    countryHolidayId: idProperty("Brand changes: the country day that is changed."),
    change: enumProperty(HOLIDAY_CHANGES, "Brand changes: the day is removed, or given the brand's own dates or name."),
    storeId: idProperty("Closed days: the one branch that is closed; absent means the whole brand."),
  },
  required: [...BASE_ENTITY_REQUIRED, ...SOFT_DELETE_REQUIRED, "kind"],
  indexes: [...BASE_ENTITY_INDEXES, liveIndex("kind")],
});

export type Holiday = DocumentOf<typeof holidaySchema>;
