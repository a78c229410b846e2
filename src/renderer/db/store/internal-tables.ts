import { ALL_COLLECTIONS, type Model } from "#ui/db/store/model.ts";
import type { Table } from "#ui/db/store/port.ts";

/** The store's own tables, beside one for each collection. */
export const SCHEMAS_TABLE = "$schemas";
/** Documents that an upgrade found unfit for their new schema. */
export const SET_ASIDE_TABLE = "$set_aside";
/** How far each collection has been pulled. */
export const REPLICATION_TABLE = "$replication";
/** Which documents head office has shown since a pull began anew. */
export const DELIVERED_TABLE = "$delivered";
/** The files of documents, as text: they would make every read of the document itself slow. */
export const FILES_TABLE = "$files";

export const tablesOf = ({ schemas }: Model): readonly Table[] => [
  ...ALL_COLLECTIONS.map((name) => ({ name, indexes: schemas[name].indexes ?? [] })),
  ...[SCHEMAS_TABLE, SET_ASIDE_TABLE, REPLICATION_TABLE, DELIVERED_TABLE, FILES_TABLE].map((name) => ({
    name,
    indexes: [],
  })),
];
