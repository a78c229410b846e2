import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import { COLLECTION_NAMES } from "#shared/constants/collections.ts";
import { fragment, type ValueOf } from "#shared/schema/fragment.ts";
import { enumProperty, idProperty, longTextProperty, shortTextProperty } from "#shared/schema/properties.ts";

/**
 * How one step of a saga is undone. It is stored as JSON, in which a member without a value is lost: what an undo has to
 * remove is named in `clearFields`, never left empty in `fields`. An undo clears only what its own step wrote.
 */
export type SagaCompensation =
  /** Nothing is undone. */
  | { readonly kind: "none"; readonly because: string }
  /** A ledger is put right by a counter-row, never by an edit. Applied twice, it inserts once. */
  | {
      readonly kind: "append";
      readonly collection: "stock_movements";
      readonly document: StockMovement;
      readonly because: string;
    }
  /** `cancel` closes what the step inserted, `restore` puts back what it changed; both are applied alike. */
  | {
      readonly kind: "cancel" | "restore";
      readonly fields: Readonly<Record<string, unknown>>;
      readonly clearFields?: readonly string[];
    };

/**
 * Checks the kind, without which the undo could not be carried out, and what an `append` needs. `fields`, `clearFields`
 * and `because` are stored undeclared: nothing in a schema can tie members to a kind.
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

/** The undo of one step of a saga's plan, as the run keeps it. */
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

/** The undo with the members that the schema leaves undeclared. */
export const compensationOf = (entry: PersistedCompensation) => entry.compensation as SagaCompensation;
