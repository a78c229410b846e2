/*
 * Pins down what the schemas for role configurations, platform settings, workshop addresses and
 * companion phones make of an input. Each row of one table holds a title, a schema, an input and
 * an outcome, and a single test body runs them all through `outcomeOf`. An outcome that is an
 * object is the parsed value; one that is a list holds the refusals, each a path, a colon and a
 * message or issue code. An empty path before the colon means the input as a whole.
 */
import { expect, test } from "vitest";
import {
  companionSettingsRecordSchema,
  setCompanionSettingsSchema,
  unlockCompanionSchema,
} from "#shared/inputs/companions.ts";
import { createPlatformSettingsSchema, updatePlatformSettingsSchema } from "#shared/inputs/platform-settings.ts";
import { createRoleConfigSchema, updateRoleConfigSchema } from "#shared/inputs/role-configs.ts";
import { outcomeOf } from "#shared/inputs/testing.ts";
import { workshopAddressSchema } from "#shared/inputs/workshop-address.ts";
import type { z } from "#shared/inputs/zod.ts";

/**
 * In the refused updates this leaves `capabilities` as the only thing at fault. The accepted
 * update expects both fields back unchanged.
 */
const target = { id: "r1", expectedVersion: 2 };
/**
 * Creation needs the role, but an update drops it: the row that also sends `role` and `storeId`
 * expects only `target` and the capabilities back.
 */
const config = { role: "cashier", capabilities: ["order.view"] };
/**
 * Null asks for removal and must survive parsing, whereas a blank such as "" or " " in an edit
 * disappears, as if the field had not been sent.
 */
const removed = {
  address: null,
  phone: null,
  instagramHandle: null,
  watermark: null,
  reportFooterText: null,
  orderTrackingBaseUrl: null,
};
/**
 * Leaves out `artisanWorkOnPhones` on purpose: saving settings requires it, while a stored record
 * may lack it. The 15 minutes pass and 16 is `too_big`, so the rows sit on both sides of the
 * limit.
 */
const phones = { idleLockMinutes: 15, printMode: "queue" };
/**
 * Matches a pattern because the message ends in an example address. The example may change, but it
 * must stay lowercase words joined by single hyphens.
 */
const NO_SLUG = expect.stringMatching(
  /^slug: Use lowercase English letters, digits and single hyphens — for example [a-z]+(-[a-z]+)+\.$/,
);

// Near misses show what is repaired and what is refused: " yas-2 " is trimmed, but "Yas" is
// refused rather than lowercased. A password of one space is kept as typed, and only an empty one
// is `too_small`.
test.each<[string, z.ZodType, unknown, unknown]>([
  [
    "a role that may do nothing",
    createRoleConfigSchema,
    { ...config, capabilities: [] },
    { ...config, capabilities: [] },
  ],
  ["an administrator's role", createRoleConfigSchema, { ...config, role: "brand_admin" }, ["role: invalid_value"]],
  [
    "a capability of the platform",
    updateRoleConfigSchema,
    { ...target, capabilities: ["platform.manage"] },
    ["capabilities.0: That is not a capability this brand can grant."],
  ],
  [
    "a capability twice",
    updateRoleConfigSchema,
    { ...target, capabilities: ["order.view", "order.view"] },
    ["capabilities: The same capability is listed more than once."],
  ],
  [
    "a role configuration pointed elsewhere",
    updateRoleConfigSchema,
    { ...target, ...config, storeId: "s2" },
    { ...target, capabilities: config.capabilities },
  ],

  [
    "a plain tracking address",
    createPlatformSettingsSchema,
    { name: " ", orderTrackingBaseUrl: "http://track.example/" },
    ["name: too_small", "orderTrackingBaseUrl: invalid_format"],
  ],
  [
    "an edit of blanks",
    updatePlatformSettingsSchema,
    { expectedVersion: 1, name: " ", phone: "", orderTrackingBaseUrl: " " },
    { expectedVersion: 1 },
  ],
  [
    "an edit that removes",
    updatePlatformSettingsSchema,
    { expectedVersion: 1, ...removed },
    { expectedVersion: 1, ...removed },
  ],

  ["a workshop's address", workshopAddressSchema, { slug: " yas-2 " }, { slug: "yas-2" }],
  [
    "an address of a letter",
    workshopAddressSchema,
    { slug: "y" },
    ["slug: A workshop address needs at least two characters."],
  ],
  [
    "an address of 64 letters",
    workshopAddressSchema,
    { slug: "y".repeat(64) },
    ["slug: A workshop address cannot be longer than 63 characters."],
  ],
  ["an address in capitals", workshopAddressSchema, { slug: "Yas" }, [NO_SLUG]],
  ["an address with two hyphens", workshopAddressSchema, { slug: "yas--2" }, [NO_SLUG]],

  ["phones without a switch", setCompanionSettingsSchema, phones, ["artisanWorkOnPhones: invalid_type"]],
  ["phones stored without a switch", companionSettingsRecordSchema, phones, phones],
  [
    "phones stored as off, never locking",
    companionSettingsRecordSchema,
    { ...phones, idleLockMinutes: 16, artisanWorkOnPhones: false },
    ["idleLockMinutes: too_big", "artisanWorkOnPhones: invalid_value"],
  ],
  [
    "a phone unlocked with a blank",
    unlockCompanionSchema,
    { userId: "u1", password: " " },
    { userId: "u1", password: " " },
  ],
  [
    "a phone unlocked with nothing",
    unlockCompanionSchema,
    { userId: "u1", password: "", storeId: "s1" },
    ["password: too_small", ": unrecognized_keys"],
  ],
])("%s", (_, schema, input, outcome) => {
  // Unlike `toEqual`, this also fails on a key that is present but undefined, so a dropped field
  // has to be really absent.
  expect(outcomeOf(schema, input)).toStrictEqual(outcome);
});
