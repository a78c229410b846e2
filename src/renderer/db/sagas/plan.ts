import type {
  PersistedCompensation,
  SagaCompensation,
} from "#shared/collections/saga-execution/compensation.blocks.ts";
import type { SagaExecution, SagaName } from "#shared/collections/saga-execution/saga-execution.schema.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { AppError, appError, errorItem } from "#shared/errors.ts";
import type { Documents } from "#shared/registry/schemas.ts";
import type { NewDocument } from "#ui/db/store/query.ts";

/**
 * An operation that writes several documents: its steps, each with the way to undo it. Plans are built by pure
 * functions; only the runner writes.
 */
export interface SagaPlan {
  readonly saga: SagaName;
  /** Created before anything is written, so that a retry finds the earlier run. */
  readonly executionId: string;
  readonly steps: readonly SagaStep[];
}

export interface SagaStep {
  /** Unique within the plan: a run records its progress by it. */
  readonly id: string;
  /** Shown to whoever investigates a stuck run. */
  readonly description: string;
  readonly collection: CollectionName;
  readonly write: SagaWrite;
  readonly compensation: SagaCompensation;
}

export interface FieldValue {
  readonly field: string;
  readonly value: string | number | boolean;
}

export type SagaWrite =
  | {
      readonly kind: "insert";
      readonly document: { readonly id: string };
      /** If a document with all these values exists, the insert has already happened and is skipped. */
      readonly idempotency: readonly FieldValue[];
    }
  | {
      readonly kind: "patch";
      readonly id: string;
      /** A field that is `undefined` is removed. */
      readonly fields: Readonly<Record<string, unknown>>;
      readonly expectedVersion?: number;
    }
  | { readonly kind: "delete_where"; readonly match: readonly FieldValue[] };

interface StepOf<C extends CollectionName> {
  readonly id: string;
  readonly description: string;
  readonly collection: C;
  readonly compensation: SagaCompensation;
}

export function insertStep<C extends CollectionName>({
  document,
  idempotency,
  ...step
}: StepOf<C> & { readonly document: NewDocument<C>; readonly idempotency: readonly FieldValue[] }): SagaStep {
  if (idempotency.length === 0) {
    throw appError(
      "INVALID_SAGA_PLAN",
      `Step '${step.id}' inserts into ${step.collection} with no idempotency key. A resumed saga would insert a duplicate.`,
      { reason: `step '${step.id}' has no idempotency key` },
    );
  }
  return { ...step, write: { kind: "insert", document: document as unknown as { readonly id: string }, idempotency } };
}

export const patchStep = <C extends CollectionName>({
  documentId,
  fields,
  expectedVersion,
  ...step
}: StepOf<C> & {
  readonly documentId: string;
  readonly fields: Partial<Documents[C]>;
  readonly expectedVersion?: number;
}): SagaStep => ({
  ...step,
  write: { kind: "patch", id: documentId, fields, ...(expectedVersion !== undefined && { expectedVersion }) },
});

/** Thrown when a plan is built for an order without any garments. */
export class InvalidSagaInputError extends AppError {
  override readonly name = "InvalidSagaInputError" as "AppError";

  constructor(message: string) {
    super([errorItem("EMPTY_ORDER", message)]);
  }
}

export const beginExecution = (plan: SagaPlan, startedById: string, now: string): SagaExecution => ({
  id: plan.executionId,
  saga: plan.saga,
  state: "pending",
  compensations: compensationsFor(plan),
  completedStepIds: [],
  compensatedStepIds: [],
  compensationAttempts: {},
  startedAt: now,
  startedById,
});

const compensationsFor = ({ steps }: SagaPlan): readonly PersistedCompensation[] =>
  steps.map(({ id, description, collection, write, compensation }) => ({
    stepId: id,
    description,
    collection,
    ...(write.kind !== "delete_where" && { targetId: write.kind === "insert" ? write.document.id : write.id }),
    compensation,
  }));

export const nextStepToExecute = ({ steps }: SagaPlan, run: SagaExecution): SagaStep | undefined =>
  steps.find(({ id }) => !run.completedStepIds.includes(id));
