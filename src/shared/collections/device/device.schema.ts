/*
 * Describes the stored form of a terminal: its place in a branch, the code that prefixes its
 * numbers and the counters behind them. Because the counters live with the terminal, it can number
 * what it issues without asking for the next number elsewhere, and its code keeps those numbers
 * apart from those of other active terminals in the brand.
 */
import { deviceCodeProperty, fbrPosIdProperty } from "#shared/collections/device/device.blocks.ts";
import { DEVICE_STATUSES } from "#shared/constants/catalogue.ts";
import { FBR_ENVIRONMENTS } from "#shared/constants/tax.ts";
import { defineSchema, type DocumentOf, fragment } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  brandScopedProperties,
  countProperty,
  enumProperty,
  liveIndex,
  shortTextProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
  storeScopedProperties,
  timestampProperty,
} from "#shared/schema/properties.ts";

/** The last number of one kind that the terminal issued. It never decreases. */
const counterProperty = () => fragment({ ...countProperty(), default: 0 });

/**
 * The four counters are independent and hold the last number issued, not the next one: a new
 * terminal starts at 0, so its first payout is number 1, and a counter at 41 means that 42 comes
 * next. Setting one back would issue numbers a second time. The fingerprint has to be eight hex
 * digits in upper case: `00FF12AB` is accepted and `00ff12ab` is refused. `fbrPosId` and
 * `fbrEnvironment` are optional, so a terminal can exist without a tax registration.
 */
export const deviceSchema = defineSchema({
  title: "devices",
  description: "One paired terminal, with the counters from which it numbers what it issues.",
  version: 2,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...brandScopedProperties(),
    ...storeScopedProperties(),
    ...auditableProperties(),
    hardwareFingerprint: {
      type: "string",
      minLength: 8,
      maxLength: 8,
      pattern: "^[0-9A-F]{8}$",
      description: "Editable, since machines imaged from one another yield the same value.",
    },
    deviceCode: deviceCodeProperty("Prefix of every number that the terminal hands out."),
    label: shortTextProperty("What people call the terminal, such as the counter it stands at."),
    lastIssuedOrderNumber: counterProperty(),
    lastIssuedPaymentNumber: counterProperty(),
    lastIssuedCustomerNumber: counterProperty(),
    lastIssuedDesignerPayoutNumber: counterProperty(),
    status: enumProperty(DEVICE_STATUSES, "A revoked terminal can no longer issue numbers.", "active"),
    lastSeenAt: timestampProperty("When the terminal last reached head office."),
    appVersion: shortTextProperty("As last reported by the terminal; absent means never reported, not old."),
    fbrPosId: fbrPosIdProperty("The counter's registration number with the FBR."),
    fbrEnvironment: enumProperty(FBR_ENVIRONMENTS, "The FBR system under which `fbrPosId` is registered."),
  },
  required: [
    ...BASE_ENTITY_REQUIRED,
    ...SOFT_DELETE_REQUIRED,
    "brandId",
    "storeId",
    "hardwareFingerprint",
    "deviceCode",
    "lastIssuedOrderNumber",
    "lastIssuedPaymentNumber",
    "lastIssuedCustomerNumber",
    "lastIssuedDesignerPayoutNumber",
    "status",
  ],
  indexes: [
    ...BASE_ENTITY_INDEXES,
    liveIndex("brandId", "storeId"),
    liveIndex("brandId", "deviceCode"),
    liveIndex("brandId", "hardwareFingerprint"),
  ],
});

export type Device = DocumentOf<typeof deviceSchema>;
