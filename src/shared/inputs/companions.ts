/** The telephones of a branch's staff. */
import {
  COMPANION_IDLE_LOCK_MAX_MINUTES,
  COMPANION_IDLE_LOCK_MIN_MINUTES,
  COMPANION_PRINT_MODES,
} from "#shared/constants/companion.ts";
import { id, strictObject } from "#shared/inputs/blocks.ts";
import { list } from "#shared/inputs/blocks/lists.ts";
import { presentedPasswordSchema } from "#shared/inputs/sign-in.ts";
import { z } from "#shared/inputs/zod.ts";

const MAX_USERS = 200;

const settings = {
  idleLockMinutes: z.int().min(COMPANION_IDLE_LOCK_MIN_MINUTES).max(COMPANION_IDLE_LOCK_MAX_MINUTES),
  printMode: z.enum(COMPANION_PRINT_MODES),
};

/** The switch is required, so that a form that omits it cannot switch a branch off. */
export const setCompanionSettingsSchema = strictObject({ ...settings, artisanWorkOnPhones: z.boolean() });

/** The stored form, in which a switch that is off is absent. */
export const companionSettingsRecordSchema = strictObject({
  ...settings,
  artisanWorkOnPhones: z.literal(true).optional(),
});

export const unlockCompanionSchema = strictObject({ userId: id("user"), password: presentedPasswordSchema });

/** An id may occur twice. */
export const userIdListSchema = strictObject({ userIds: list(id("user")).min(1).max(MAX_USERS) });
