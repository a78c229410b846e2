/**
 * Accounts. Head office checks which pay terms suit a person's role, model, brand and stores. An edit omits the fields
 * that never change: brand, pay model, work scope, opening salary and its start.
 */
import { MAX_HAND_RATE_EXCEPTIONS, MAX_STORES_PER_USER } from "#shared/constants/field-limits.ts";
import { SUPPORTED_LANGUAGES } from "#shared/constants/languages.ts";
import { COMPENSATION_MODELS, USER_ROLES, WORK_SCOPES } from "#shared/constants/roles.ts";
import { BRAND_WAGE_PLACE_CHOICES } from "#shared/constants/staff-pay.ts";
import {
  businessDateSchema,
  commissionRateSchema,
  enumOf,
  id,
  optionalPhoneSchema,
  plainObject,
  shortTextSchema,
  usernameSchema,
  versioned,
} from "#shared/inputs/blocks.ts";
import { duplicates, eachOnce, list } from "#shared/inputs/blocks/lists.ts";
import { nonNegativeMoneySchema, positiveMoneySchema } from "#shared/inputs/blocks/money.ts";
import { z } from "#shared/inputs/zod.ts";

const storeIdsSchema = list(id("store")).max(MAX_STORES_PER_USER).superRefine(eachOnce);

export const createUserSchema = plainObject({
  /** Absent: a platform administrator, who belongs to none. */
  brandId: id("brand").optional(),
  storeIds: storeIdsSchema.optional(),
  role: enumOf(USER_ROLES),
  name: shortTextSchema,
  username: usernameSchema,
  phone: optionalPhoneSchema,
  languageCode: enumOf(SUPPORTED_LANGUAGES).optional(),
  /** Defaults to what the role implies, as does the work scope. */
  compensationModel: z.enum(COMPENSATION_MODELS).optional(),
  workScope: z.enum(WORK_SCOPES).optional(),
  commissionRate: commissionRateSchema.optional(),
  /** For a whole month. */
  salaryAmount: positiveMoneySchema.optional(),
  salaryStartDate: businessDateSchema.optional(),
  /** For one piece. */
  fixedRateAmount: positiveMoneySchema.optional(),
  wagePlace: z.enum(BRAND_WAGE_PLACE_CHOICES).optional(),
});

export const updateUserSchema = plainObject({
  ...versioned("user"),
  storeIds: storeIdsSchema.optional(),
  role: enumOf(USER_ROLES).optional(),
  name: shortTextSchema.optional(),
  username: usernameSchema.optional(),
  phone: optionalPhoneSchema,
  languageCode: enumOf(SUPPORTED_LANGUAGES).optional(),
  commissionRate: commissionRateSchema.optional(),
  /** Counts for work that begins after the change. */
  fixedRateAmount: positiveMoneySchema.nullish(),
  /** Replaces the stored list. */
  handRateExceptions: list(plainObject({ optionId: id("option"), handPieceRate: nonNegativeMoneySchema }))
    .max(MAX_HAND_RATE_EXCEPTIONS)
    .refine(
      (exceptions) => !duplicates(exceptions.map(({ optionId }) => optionId)),
      "An option may appear only once in a karigar’s exceptions.",
    )
    .optional(),
  /** Once stored, it cannot be changed or removed. */
  salaryEndDate: businessDateSchema.optional(),
});
