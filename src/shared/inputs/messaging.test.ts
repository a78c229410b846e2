/*
 * Checks the requests around customer messaging: wording and reply address, the WhatsApp account,
 * customer groups and their thresholds, tags, and campaigns. One table holds accepted and refused
 * input, and small builders wrap the value under test in an otherwise valid request. The expected
 * outcome is the parsed value, or the list of issues in the order in which they are reported.
 */
import { expect, test } from "vitest";
import { createCampaignSchema, sendCampaignSchema, updateCampaignSchema } from "#shared/inputs/campaigns.ts";
import {
  createCustomerGroupSchema,
  tagCustomersSchema,
  updateCrmThresholdsSchema,
} from "#shared/inputs/customer-groups.ts";
import { updateEmailMessagingSchema, updateMessagingSettingsSchema } from "#shared/inputs/messaging.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";
import { connectWhatsAppManuallySchema } from "#shared/inputs/whatsapp.ts";
import type { z } from "#shared/inputs/zod.ts";

/**
 * Passes as it stands, so the mistyped case can override three fields and get exactly three
 * issues. An `appId` of five digits is accepted here, and one of four is refused there.
 */
const account = {
  appId: "12345",
  appSecret: "0123456789abcdefABCDEF0123456789",
  accessToken: "x".repeat(20),
  wabaId: "123456",
  phoneNumberId: "1234567",
};
/**
 * Has no group, and the button cases that build on it are accepted, which shows that a campaign
 * can be created before its group is chosen. The placeholder stands inside the text, clear of the
 * rule about its beginning and end.
 */
const campaign = { name: "Eid", body: "Dear {name}, come by." };
const SAVED = "01J9ZK3V5QW8R2T4Y6X7ABCDEF";
const ONE_GROUP = "groupRef: Choose exactly one group.";
/**
 * One message serves both kinds of button, so it is expected for a website without a domain and
 * also for a phone number without its country code.
 */
const NO_TARGET = "button.value: A website starts with https://; a phone number with + and the country code.";
/**
 * The rule applies to the trimmed text: " {name}, come by." is refused although a space comes
 * first.
 */
const EDGE = "body: The message cannot begin or end with {name}.";
/**
 * Uses one kind of message for all cases; its nesting gives the issue path
 * `messageTemplates.welcome`.
 */
const wording = (text: string | null) => ({ messageTemplates: { welcome: text } });
const button = (kind: string, value: string) => ({ ...campaign, button: { kind, label: "Go", value } });
const filter = (conditions: object) => ({ name: "Regulars", filter: conditions });

// Several cases pin down how rules combine. "{}" padded to 301 characters is too long and has an
// unknown placeholder, and both are reported, so a failed length check does not stop the
// placeholder check. "Dear {name} {name}" breaks the rule on repetition and the one on the ending.
// A branch listed twice gets an issue at both positions. Limits are tested from both sides: 365
// days pass and 366 do not. An `expectedVersion` of 0 is valid, and so is a campaign with 0
// recipients.
test.each<[string, z.ZodType, unknown, unknown]>([
  [
    "wording that names the customer twice",
    updateMessagingSettingsSchema,
    wording(" {customer-name}, {customer-name}! "),
    wording("{customer-name}, {customer-name}!"),
  ],
  ["wording that is taken back", updateMessagingSettingsSchema, wording(null), wording(null)],
  [
    "blank wording",
    updateMessagingSettingsSchema,
    wording(" "),
    ["messageTemplates.welcome: Message wording cannot be empty."],
  ],
  [
    "an unknown placeholder",
    updateMessagingSettingsSchema,
    wording("Dear {customer}"),
    ["messageTemplates.welcome: That wording names a placeholder that does not exist."],
  ],
  [
    "an empty placeholder in wording that is too long",
    updateMessagingSettingsSchema,
    wording("{}".padEnd(301, "x")),
    [
      "messageTemplates.welcome: too_big",
      "messageTemplates.welcome: That wording names a placeholder that does not exist.",
    ],
  ],
  [
    "wording of no kind",
    updateMessagingSettingsSchema,
    { messageTemplates: { goodbye: "Bye" } },
    ["messageTemplates: unrecognized_keys"],
  ],
  ["a blank address for replies", updateEmailMessagingSchema, { replyToEmail: " " }, {}],
  ["no address for replies any more", updateEmailMessagingSchema, { replyToEmail: null }, { replyToEmail: null }],

  ["a WhatsApp account", connectWhatsAppManuallySchema, account, account],
  [
    "a WhatsApp account mistyped",
    connectWhatsAppManuallySchema,
    { ...account, appId: "1234", appSecret: "f".repeat(31), accessToken: "x" },
    [
      "appId: Must be the numeric id Meta shows.",
      "appSecret: An app secret is 32 hexadecimal characters.",
      "accessToken: That does not look like an access token.",
    ],
  ],

  [
    "first thresholds",
    updateCrmThresholdsSchema,
    { uncollectedAfterDays: 365, expectedVersion: 0 },
    { uncollectedAfterDays: 365, expectedVersion: 0 },
  ],
  [
    "thresholds out of bounds",
    updateCrmThresholdsSchema,
    { uncollectedAfterDays: 366, atRiskAfterMonths: 0, expectedVersion: 0 },
    ["uncollectedAfterDays: too_big", "atRiskAfterMonths: too_small"],
  ],
  [
    "a group from before lists",
    createCustomerGroupSchema,
    filter({ line: "mens", lines: [] }),
    filter({ line: "mens", lines: [] }),
  ],
  [
    "a group of a branch listed twice, without debts",
    createCustomerGroupSchema,
    filter({ storeIds: ["s1", "s1"], hasStillToPay: false }),
    ["filter.storeIds.0: duplicate", "filter.storeIds.1: duplicate", "filter.hasStillToPay: invalid_value"],
  ],
  [
    "tags neither added nor removed",
    tagCustomersSchema,
    { customerIds: ["c1"] },
    ["add: Send tags to add, to remove, or both."],
  ],
  ["no tags to add", tagCustomersSchema, { customerIds: ["c1"], add: [] }, ["add: too_small"]],

  [
    "a campaign to a saved group",
    createCampaignSchema,
    { ...campaign, groupRef: { savedId: SAVED } },
    { ...campaign, groupRef: { savedId: SAVED } },
  ],
  [
    "a campaign to two groups",
    createCampaignSchema,
    { ...campaign, groupRef: { savedId: SAVED, builtIn: "lapsed" } },
    [ONE_GROUP],
  ],
  ["a campaign to no group", createCampaignSchema, { ...campaign, groupRef: {} }, [ONE_GROUP]],
  ["a text that begins with the name", createCampaignSchema, { ...campaign, body: " {name}, come by." }, [EDGE]],
  [
    "a text with the name twice, once at its end",
    createCampaignSchema,
    { ...campaign, body: "Dear {name} {name}" },
    ["body: Use {name} at most once.", EDGE],
  ],
  [
    "a button to a website",
    createCampaignSchema,
    button("url", "https://shop.example/eid"),
    button("url", "https://shop.example/eid"),
  ],
  ["a button to a website without a domain", createCampaignSchema, button("url", "https://shop/eid.html"), [NO_TARGET]],
  ["a button to a number without its country", createCampaignSchema, button("call", "03001234567"), [NO_TARGET]],
  [
    "a campaign that loses its button",
    updateCampaignSchema,
    { button: null, expectedVersion: 1 },
    { button: null, expectedVersion: 1 },
  ],
  [
    "a campaign to nobody",
    sendCampaignSchema,
    { recipients: 0, expectedVersion: 1 },
    { recipients: 0, expectedVersion: 1 },
  ],
])("%s", (_, schema, input, outcome) => {
  // Strict equality matters for the blank reply address: the key must be gone from the result, not
  // present as `undefined`.
  expect(outcomeOf(schema, input)).toStrictEqual(outcome);
});
