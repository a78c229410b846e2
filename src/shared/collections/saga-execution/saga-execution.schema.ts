/*
 * Defines the record of one saga run, along with the names and states that a run may have, and
 * derives its type. The undo of each step is stored with the plan, while progress is kept apart as
 * lists of step ids. Matching those ids to `stepId` in `compensations` tells which steps were
 * applied and which are already undone. In a plan of steps a, b and c where c fails,
 * `compensations` holds three entries, `completedStepIds` holds a and b, and `failedStepId` is c.
 */
import { persistedCompensationProperty } from "#shared/collections/saga-execution/compensation.blocks.ts";
import { ERROR_CODES } from "#shared/errors.ts";
import { defineSchema, type DocumentOf, fragment } from "#shared/schema/fragment.ts";
import {
  countProperty,
  enumProperty,
  idProperty,
  longTextProperty,
  registryEnumProperty,
  shortTextProperty,
  timestampProperty,
} from "#shared/schema/properties.ts";

/** The writes of several documents that succeed or are undone together. */
export const SAGA_NAMES = {
  create_order: "create_order",
  cancel_order: "cancel_order",
  deactivate_store: "deactivate_store",
  deactivate_user: "deactivate_user",
  generate_shelf_grid: "generate_shelf_grid",
  reassign_designer: "reassign_designer",
  complete_designer_work: "complete_designer_work",
  garment_cloth: "garment_cloth",
  cancel_garment: "cancel_garment",
  purge_brand: "purge_brand",
} as const;
/**
 * Each key above equals its value, so this union of keys is also the set of stored strings; a new
 * entry must keep them equal.
 */
export type SagaName = keyof typeof SAGA_NAMES;

/**
 * `as const` keeps the literal strings; without it `SagaState` below would widen to `string`.
 */
const SAGA_STATES = ["pending", "executing", "completed", "compensating", "compensated", "needs_attention"] as const;
export type SagaState = (typeof SAGA_STATES)[number];

/**
 * Bounds the undo list and both lists of step ids alike, since each has at most one entry for a
 * step. A plan of 2001 steps would not fit.
 */
const MAX_SAGA_STEPS = 2000;

/**
 * The lists carry order as well as membership, so a writer must append to them and not sort them.
 */
const stepIdsProperty = (description: string) =>
  fragment({ type: "array", items: shortTextProperty(), maxItems: MAX_SAGA_STEPS, description });

/** Enumerates the sagas, the replicated collections and the error codes: a new one of any of them raises the version. */
export const sagaExecutionSchema = defineSchema({
  title: "saga_executions",
  description: "One run of a saga: what is needed to undo it, and how far it got. Kept on this terminal alone.",
  version: 17,
  primaryKey: "id",
  type: "object",
  properties: {
    id: idProperty("Minted with the plan: the same plan built again finds its run."),
    saga: registryEnumProperty(SAGA_NAMES),
    state: enumProperty(SAGA_STATES),
    compensations: {
      type: "array",
      items: persistedCompensationProperty(),
      maxItems: MAX_SAGA_STEPS,
      description: "The undo of every step, in the order of the plan. The writes themselves are not kept.",
    },
    completedStepIds: stepIdsProperty("The steps applied, in that order."),
    compensatedStepIds: stepIdsProperty("The steps undone, in that order."),
    compensationAttempts: {
      type: "object",
      additionalProperties: countProperty(),
      description: "How often undoing each step has failed. Kept here so that a restart does not begin to count anew.",
    },
    failedStepId: shortTextProperty("The step whose write failed."),
    failureReason: longTextProperty(
      "Why the run failed, in English, for the log. Staff read the text of `failureCode`.",
    ),
    failureCode: registryEnumProperty(ERROR_CODES),
    startedAt: timestampProperty(),
    finishedAt: timestampProperty("When the run reached a state that it never leaves."),
    startedById: idProperty("Who was signed in."),
    resolvedAt: timestampProperty("When a person took charge of a run that needs attention."),
    resolvedById: idProperty(),
  },
  required: [
    "id",
    "saga",
    "state",
    "compensations",
    "completedStepIds",
    "compensatedStepIds",
    "compensationAttempts",
    "startedAt",
    "startedById",
  ],
  indexes: [
    ["state", "startedAt"],
    ["saga", "startedAt"],
  ],
});

/**
 * The compensations typed here lack the members that the schema leaves undeclared, such as
 * `fields`; read them through `compensationOf`. The failure and finish fields are optional, since
 * a run starts without them.
 */
export type SagaExecution = DocumentOf<typeof sagaExecutionSchema>;
