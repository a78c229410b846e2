/*
 * Checks the inputs for alert settings, thresholds, days off, personal preferences, e-mail
 * addresses, push subscriptions and lists. The table feeds each input to its schema through
 * `outcomeOf` and expects either the parsed value or the list of refusals, written as path and
 * reason.
 */
import { expect, test } from "vitest";
import {
  alertUserSchema,
  brandDaysOffSchema,
  listAlertsSchema,
  setAlertEmailSchema,
  subscribePushSchema,
  updateAlertPreferencesSchema,
  updateAlertSettingsSchema,
  updateAlertThresholdsSchema,
} from "#shared/inputs/alerts.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";
import type { z } from "#shared/inputs/zod.ts";

/**
 * Valid as it stands: every threshold is optional, and `extras` need not name every alert type.
 * The second row replaces `paidTypes` and `extras`, so its refusals come from those two alone.
 */
const settings = {
  channels: { email: true, whatsapp: false },
  paidTypes: { email: ["low_stock"], whatsapp: [] },
  extras: { low_stock: ["u1"] },
  thresholds: {},
};
/**
 * The first key uses both special characters of base64url and its padding; the second shows that
 * one character is enough. A browser also sends `expirationTime`, which is dropped, so this object
 * is the expected result too.
 */
const subscription = {
  endpoint: "https://fcm.googleapis.com/fcm/send/abc",
  keys: { p256dh: "BNc_-9==", auth: "x" },
};

// Many inputs sit just past a limit: 101 percent, hour 24 and 721 silent hours are refused, while
// a refund of 0 passes. Seven days off with 6 repeated break two rules, and both are reported.
// Quiet hours from 22:00 to 07:00 pass because only equal times are refused. The limit "101" is
// read as a number before it is compared with the maximum of 100.
test.each<[string, z.ZodType, unknown, unknown]>([
  ["settings", updateAlertSettingsSchema, settings, settings],
  [
    "settings with unknown and repeated types",
    updateAlertSettingsSchema,
    {
      ...settings,
      paidTypes: { email: ["low_stock", "low_stock"], whatsapp: ["hot_tea"] },
      extras: { low_stock: ["u1", "u1"], hot_tea: [] },
    },
    [
      "paidTypes.email: An alert type is listed twice.",
      "paidTypes.whatsapp.0: invalid_value",
      "extras.low_stock.0: duplicate",
      "extras.low_stock.1: duplicate",
      "extras: unrecognized_keys",
    ],
  ],
  [
    "thresholds out of bounds",
    updateAlertThresholdsSchema,
    { thresholds: { refund: 0, discountPercent: 101, dayCloseByHour: 24, tillSilentHours: 721, coffee: 1 } },
    [
      "thresholds.discountPercent: too_big",
      "thresholds.dayCloseByHour: too_big",
      "thresholds.tillSilentHours: too_big",
      "thresholds: unrecognized_keys",
    ],
  ],
  ["no day off", brandDaysOffSchema, { daysOff: [] }, { daysOff: [] }],
  [
    "nothing but days off",
    brandDaysOffSchema,
    { daysOff: [1, 2, 3, 4, 5, 6, 6] },
    ["daysOff: too_big", "daysOff: A weekday is listed twice."],
  ],
  ["day off as text", brandDaysOffSchema, { daysOff: ["1"] }, ["daysOff.0: invalid_value"]],

  [
    "quiet night",
    updateAlertPreferencesSchema,
    { muted: [], quietHours: { from: "22:00", to: "07:00" }, summaryAt: null },
    { muted: [], quietHours: { from: "22:00", to: "07:00" }, summaryAt: null },
  ],
  [
    "quiet for no time",
    updateAlertPreferencesSchema,
    { muted: [], quietHours: { from: "09:00", to: "09:00" } },
    ["quietHours.to: quiet_hours_empty"],
  ],
  [
    "preferences that are none",
    updateAlertPreferencesSchema,
    { muted: [], emailModes: { low_stock: "loud" }, summaryAt: "9:00" },
    ["emailModes.low_stock: invalid_value", "summaryAt: A time is HH:MM, 24-hour."],
  ],
  ["address in capitals", setAlertEmailSchema, { address: " Sara@Shop.com " }, { address: "sara@shop.com" }],
  ["no address", setAlertEmailSchema, { address: "sara@" }, ["address: invalid_format"]],
  ["subscription of a browser", subscribePushSchema, { ...subscription, expirationTime: null }, subscription],
  [
    "subscription to elsewhere",
    subscribePushSchema,
    { endpoint: "https://push.example.com/", keys: { p256dh: "a+b", auth: "" } },
    [
      "endpoint: push_endpoint_not_allowed",
      "keys.p256dh: A push key is base64url.",
      "keys.auth: A push key is base64url.",
    ],
  ],

  ["list of alerts", listAlertsSchema, {}, { limit: 50 }],
  ["long list of alerts", listAlertsSchema, { cursor: "", limit: "101" }, ["limit: too_big"]],
  ["alerts of somebody's branch", alertUserSchema, { userId: "u1", storeId: "s1" }, [": unrecognized_keys"]],
])("%s", (_, schema, input, outcome) => {
  // Refusals are compared in order as well as in content. Those of the fields come first and
  // `unrecognized_keys` of the same object last, so reordering a schema's fields can break a row.
  expect(outcomeOf(schema, input)).toStrictEqual(outcome);
});
