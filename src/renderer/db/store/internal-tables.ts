import { ALL_COLLECTIONS, type Model } from "#ui/db/store/model.ts";
import type { Table } from "#ui/db/store/port.ts";

/** The store's internal tables. This one records the schema of each collection. */
export const SCHEMAS_TABLE = "$schemas";
/** Documents that failed validation in an upgrade. */
export const SET_ASIDE_TABLE = "$set_aside";
/** How far each collection has been pulled. */
export const REPLICATION_TABLE = "$replication";
/** The ids that head office has delivered during a pull from the beginning. */
export const DELIVERED_TABLE = "$delivered";
/** Returns and refunds that were sent to head office and are not known to be recorded or refused. */
export const UNANSWERED_TABLE = "$unanswered";
/** Attached files, as text. They are kept apart so that reading a document stays fast. */
export const FILES_TABLE = "$files";

export const tablesOf = ({ schemas }: Model): readonly Table[] => [
  ...ALL_COLLECTIONS.map((name) => ({ name, indexes: schemas[name].indexes ?? [] })),
  ...[SCHEMAS_TABLE, SET_ASIDE_TABLE, REPLICATION_TABLE, DELIVERED_TABLE, UNANSWERED_TABLE, FILES_TABLE].map(
    (name) => ({
      name,
      indexes: [],
    }),
  ),
];
