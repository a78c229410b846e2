import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import { COLLECTION_NAMES } from "#shared/constants/collections.ts";
import { fragment, type ValueOf } from "#shared/schema/fragment.ts";
import { enumProperty, idProperty, longTextProperty, shortTextProperty } from "#shared/schema/properties.ts";

/**
 * How to undo one step of a saga. It is stored as JSON, which drops `undefined`, so list the fields to remove in
 * `clearFields` rather than leaving them empty in `fields`. An undo clears only what its own step wrote.
 */
export type SagaCompensation =
  /** Nothing is undone. */
  | { readonly kind: "none"; readonly because: string }
  /** A ledger is corrected by adding a reversing row, never by an edit. Applying it twice inserts only once. */
  | {
      readonly kind: "append";
      readonly collection: "stock_movements";
      readonly document: StockMovement;
      readonly because: string;
    }
  /**
   * `cancel` cancels what the step inserted, and `restore` puts back what it changed. Both are applied in the same way.
   */
  | {
      readonly kind: "cancel" | "restore";
      readonly fields: Readonly<Record<string, unknown>>;
      readonly clearFields?: readonly string[];
    };

/**
 * Validates only the kind and the members of an `append`. `fields`, `clearFields` and `because` are stored undeclared,
 * because a schema cannot tie members to a kind.
 */
export const compensationProperty = () =>
  fragment({
    type: "object",
    properties: {
      kind: enumProperty(["cancel", "restore", "none", "append"]),
      collection: enumProperty(["stock_movements"], "The ledger that an `append` writes to."),
      document: { type: "object", description: "The complete row that an `append` inserts." },
    },
    required: ["kind"],
  });

/** The undo of one step of a saga's plan, as stored in the run. */
export type PersistedCompensation = ValueOf<ReturnType<typeof persistedCompensationProperty>>;

export const persistedCompensationProperty = () =>
  fragment({
    type: "object",
    properties: {
      stepId: shortTextProperty("The step of the plan; the run's progress is recorded by it."),
      description: longTextProperty("What the step does, for whoever examines a run that is stuck."),
      collection: enumProperty(COLLECTION_NAMES, "The collection that the step wrote to."),
      targetId: idProperty("The document that a `cancel` or `restore` rewrites."),
      compensation: compensationProperty(),
    },
    required: ["stepId", "description", "collection", "compensation"],
  });

/** Returns the undo, typed with the members that the schema does not declare. */
export const compensationOf = (entry: PersistedCompensation) => entry.compensation as SagaCompensation;
