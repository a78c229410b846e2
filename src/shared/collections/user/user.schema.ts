/*
 * Defines the stored shape of a person's account together with the terms of their pay. A salary is
 * kept as a history and not as one current figure: an opening amount, a first and last day, and a
 * list of later changes from which the amount for a given month is worked out. The pay fields are
 * optional, because which of them matter depends on the compensation model, or on the role where
 * no model is stored.
 */
import { cancellationProperties } from "#shared/collections/cancellation.blocks.ts";
import { CALENDAR_SYSTEMS } from "#shared/constants/calendars.ts";
import { MAX_HAND_RATE_EXCEPTIONS, MAX_SALARY_CHANGES, MAX_STORES_PER_USER } from "#shared/constants/field-limits.ts";
import { SUPPORTED_LANGUAGES } from "#shared/constants/languages.ts";
import { COMPENSATION_MODELS, USER_ROLES, WORK_SCOPES } from "#shared/constants/roles.ts";
import { defineSchema, type DocumentOf, fragment } from "#shared/schema/fragment.ts";
import {
  auditableProperties,
  BASE_ENTITY_INDEXES,
  BASE_ENTITY_REQUIRED,
  baseEntityProperties,
  businessDateProperty,
  calendarMonthProperty,
  calendarYearProperty,
  commissionRateProperty,
  enumProperty,
  idProperty,
  liveIndex,
  moneyProperty,
  optionalBrandScopedProperties,
  reasonProperty,
  registryEnumProperty,
  shortTextProperty,
  SOFT_DELETE_REQUIRED,
  softDeleteProperties,
  timestampProperty,
} from "#shared/schema/properties.ts";

/**
 * A change counts from a month, not from the day it was recorded. With an opening salary of 30000
 * and a change to 35000 for month 3, months 1 and 2 stay at 30000 and month 3 onward pays 35000.
 * The calendar is stored because the same year and month numbers name different periods in
 * different calendars, so compare two changes by number only when their calendars agree. A
 * withdrawn change stays in the list and must be skipped when the salary is worked out.
 */
const salaryRateChangeProperty = () =>
  fragment({
    type: "object",
    properties: {
      id: idProperty("What a withdrawal and the merge of two copies know the change by, never its position."),
      salaryAmount: moneyProperty("The monthly salary from the named month on."),
      year: calendarYearProperty("The year of the first month that the figure applies to."),
      month: calendarMonthProperty("That month."),
      calendarSystem: registryEnumProperty(CALENDAR_SYSTEMS, "[SNAPSHOT] The calendar of `year` and `month`."),
      recordedAt: timestampProperty(),
      recordedById: idProperty(),
      recordedByName: shortTextProperty("[SNAPSHOT] That person's name as it was then."),
      reason: reasonProperty("Shown to the person on their pay statement."),
      // A change can be cancelled only before its month begins.
      ...cancellationProperties(),
    },
    required: [
      "id",
      "salaryAmount",
      "year",
      "month",
      "calendarSystem",
      "recordedAt",
      "recordedById",
      "recordedByName",
      "reason",
    ],
  });

/**
 * An option without an entry takes its figure from the hand rate card. Test whether an entry
 * exists, not whether its rate is truthy: a rate of 0 must not fall back to the card.
 */
const handRateExceptionProperty = () =>
  fragment({
    type: "object",
    properties: {
      optionId: idProperty("The attribute option whose figure is overridden."),
      handPieceRate: moneyProperty("Zero is a figure: the option then earns the artisan nothing."),
    },
    required: ["optionId", "handPieceRate"],
  });

/**
 * The two pay lists are written in different ways. `salaryChanges` only grows, and its entries are
 * matched by id when copies are merged. `handRateExceptions` is replaced as a whole, so a writer
 * who sends only the altered entry loses the others. Neither list is required, nor is the brand,
 * so readers must allow for their absence. `storeIds` is required but may be empty, which does not
 * mean that an administrator has no branches.
 */
export const userSchema = defineSchema({
  title: "users",
  description: "One person whom the system can name: who they are, what they may do and how they are paid.",
  version: 8,
  primaryKey: "id",
  type: "object",
  properties: {
    ...baseEntityProperties(),
    ...softDeleteProperties(),
    ...auditableProperties(),
    ...optionalBrandScopedProperties(),
    storeIds: {
      type: "array",
      items: idProperty(),
      maxItems: MAX_STORES_PER_USER,
      uniqueItems: true,
      description: "The branches the person may work in; administrators reach theirs through their role.",
    },
    role: registryEnumProperty(USER_ROLES),
    name: shortTextProperty(),
    username: shortTextProperty("Names a person only together with a brand. Digits are stored as ASCII."),
    phone: shortTextProperty(),
    languageCode: registryEnumProperty(SUPPORTED_LANGUAGES, "The person's own choice; absent means the brand's."),
    active: {
      type: "boolean",
      default: true,
      description: "False once the account is retired; it stays, so that past work can be traced to the person.",
    },
    lastLoginAt: timestampProperty("The last successful sign-in on any terminal."),
    compensationModel: enumProperty(COMPENSATION_MODELS, "Artisans only; absent means what the role implies."),
    workScope: enumProperty(
      WORK_SCOPES,
      "Artisans only: which branches' garments they can be given; absent means what the role implies.",
    ),
    commissionRate: commissionRateProperty(
      "The artisan's own share of a garment's total, used instead of the brand's.",
    ),
    fixedRateAmount: moneyProperty("What the artisan earns per piece on the fixed model."),
    salaryAmount: moneyProperty("The opening monthly salary. Never changes: later figures are salary changes."),
    salaryStartDate: businessDateProperty(
      "The first day of salaried employment; without it there are no salary terms.",
    ),
    salaryEndDate: businessDateProperty("The last day of salaried employment, written once."),
    salaryChanges: {
      type: "array",
      items: salaryRateChangeProperty(),
      maxItems: MAX_SALARY_CHANGES,
      description: "Every change ever recorded, withdrawn ones included; only ever appended to.",
    },
    handRateExceptions: {
      type: "array",
      items: handRateExceptionProperty(),
      maxItems: MAX_HAND_RATE_EXCEPTIONS,
      description: "The artisan's own figures where they differ from the hand rate card; written whole.",
    },
  },
  required: [...BASE_ENTITY_REQUIRED, ...SOFT_DELETE_REQUIRED, "storeIds", "role", "name", "username", "active"],
  indexes: [...BASE_ENTITY_INDEXES, liveIndex("brandId", "username"), liveIndex("brandId", "role")],
});

export type User = DocumentOf<typeof userSchema>;
