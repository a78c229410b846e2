import { appError } from "#shared/errors.ts";
import type { MigrationStep } from "#shared/migrations/steps.ts";
import type { AnyCollectionName } from "#shared/registry/schemas.ts";
import { type Model, TILL_MODEL } from "#ui/db/store/model.ts";

/** The newer build knows an e-mail address of each customer, and derives it for those it finds stored. */
export const withEmail: MigrationStep = (customer) =>
  customer["email"] === undefined ? { ...customer, email: `${String(customer["id"])}@example.com` } : customer;

const { customers } = TILL_MODEL.schemas;

export const NEW_BUILD: Model = {
  ...TILL_MODEL,
  stepsOf: (collection) =>
    collection === "customers"
      ? { ...TILL_MODEL.stepsOf(collection), [customers.version]: withEmail }
      : TILL_MODEL.stepsOf(collection),
};

/** The build before it refuses such customers, as any build refuses what it doesn't know. */
export const OLD_BUILD: Model = {
  ...TILL_MODEL,
  schemas: { ...TILL_MODEL.schemas, customers: { ...customers, version: customers.version - 1 } },
  digests: { ...TILL_MODEL.digests, customers: "older" },
  validate: (collection: AnyCollectionName, document) =>
    collection === "customers" && (document as { email?: string }).email !== undefined
      ? appError("VALIDATION_FAILED", "customers.email is not a field of the schema.")
      : TILL_MODEL.validate(collection, document),
};
