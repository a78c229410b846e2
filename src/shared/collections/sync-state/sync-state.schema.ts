/*
 * Defines the stored shape of an outbox row and builds the key it is stored under. The key joins
 * the collection name and the document's id with a bar, so document `u1` of `users` has the key
 * `users|u1`, and a second write of it lands on that same key. Both parts are also kept as fields
 * of their own, so rows can be found by collection without splitting the key. The other index puts
 * the rows of one status in order of `updatedAt`.
 */
import { COLLECTION_NAMES, type CollectionName, SYNC_STATUSES } from "#shared/constants/collections.ts";
import { MAX_ID_LENGTH } from "#shared/constants/field-limits.ts";
import { ERROR_CODES } from "#shared/errors.ts";
import { defineSchema, type DocumentOf, fragment } from "#shared/schema/fragment.ts";
import {
  countProperty,
  enumProperty,
  idProperty,
  longTextProperty,
  registryEnumProperty,
  timestampProperty,
} from "#shared/schema/properties.ts";

/** Enumerates the replicated collections and the error codes: a new one of either raises the version. */
export const syncStateSchema = defineSchema({
  title: "sync_state",
  description:
    "The outbox: one row per document that this terminal has written and head office is not known to hold. There is no row for success.",
  version: 15,
  primaryKey: "id",
  type: "object",
  properties: {
    id: {
      type: "string",
      // It contains an ordinary id.
      maxLength: 2 * MAX_ID_LENGTH,
      description: "Collection and document: a later write of a document replaces its row.",
    },
    collectionName: enumProperty(COLLECTION_NAMES),
    documentId: idProperty(),
    status: enumProperty(SYNC_STATUSES, "Waiting to be pushed, or refused or failed the last time.", "pending"),
    updatedAt: timestampProperty("When the document was written, or its push last failed."),
    attempts: fragment({ ...countProperty("Pushes that failed since the document was last written."), default: 0 }),
    failureCode: registryEnumProperty(ERROR_CODES, "Says whether the write was refused for good."),
    failureReason: longTextProperty("In English, for the log and for whoever has to explain it."),
  },
  required: ["id", "collectionName", "documentId", "status", "updatedAt", "attempts"],
  indexes: [
    ["status", "updatedAt"],
    ["collectionName", "status"],
  ],
});

/**
 * The failure fields are not in the schema's `required` list, so code that reads a row must allow
 * for their absence.
 */
export type SyncState = DocumentOf<typeof syncStateSchema>;

/** The id of a document's row. */
export const syncStateId = (collection: CollectionName, documentId: string): string => `${collection}|${documentId}`;
