import { ALL_SCHEMAS, type AnyCollectionName, type Documents } from "#shared/registry/schemas.ts";
import { sampleDocument } from "#shared/registry/testing/sample-document.ts";

/** A valid document for tests: its required fields, and what the test is about. */
export const documentFor = <C extends AnyCollectionName>(
  collection: C,
  fields: Partial<Documents[C]> & { readonly id: string },
): Documents[C] => ({ ...sampleDocument(ALL_SCHEMAS[collection], "required"), ...fields }) as unknown as Documents[C];
