import { MIN_PASSWORD_LENGTH } from "#shared/constants/field-limits.ts";
import { id, plainObject, usernameSchema } from "#shared/inputs/blocks.ts";
import { z } from "#shared/inputs/zod.ts";

const MAX_PASSWORD_LENGTH = 256;

/** For a password that is being set, by whichever operation. */
export const settablePasswordSchema = z
  .string()
  .min(MIN_PASSWORD_LENGTH, `A password must be at least ${MIN_PASSWORD_LENGTH} characters.`)
  .max(MAX_PASSWORD_LENGTH);

/** For a password that is being checked. It may have been set before the current minimum length. */
export const presentedPasswordSchema = z.string().min(1).max(MAX_PASSWORD_LENGTH);

/** Also used for a second person who approves an action. */
export const authenticateSchema = plainObject({
  username: usernameSchema,
  password: z.string().min(1, "Enter your password.").max(MAX_PASSWORD_LENGTH),
});

export const setPasswordSchema = plainObject({
  userId: id("user"),
  password: settablePasswordSchema,
  currentPassword: presentedPasswordSchema.optional(),
  mustChangePassword: z.boolean().optional(),
});
