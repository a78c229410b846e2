import type { CollectionSchema } from "#shared/schema/fragment.ts";
import type { StoredRecord } from "#ui/db/store/port.ts";

/**
 * A document is stored as it is, with two additions under `$`, which is never a field of a document.
 *
 * `values`: a boolean is not a valid key, and an instant in an unusual format sorts wrongly. In an indexed field such a
 * value is replaced by its key form, and the original is kept here.
 *
 * `notes`: the store's own data about the document.
 */
interface Beside {
  readonly values?: Readonly<Record<string, unknown>>;
  readonly notes?: object;
}

export type PlainDocument = { readonly id: string } & Readonly<Record<string, unknown>>;

export type KeyKind = "boolean" | "instant";
/** The indexed fields of a schema whose values may need converting to a key form. */
export type KeyedFields = readonly (readonly [field: string, kind: KeyKind])[];

export function keyedFieldsOf(schema: CollectionSchema): KeyedFields {
  const known = keyedFields.get(schema);
  if (known) return known;
  const { properties, indexes = [] } = schema;
  const found = [...new Set(indexes.flat())].flatMap((field) => {
    const kind = keyKindOf(properties[field]);
    return kind ? [[field, kind] as const] : [];
  });
  keyedFields.set(schema, found);
  return found;
}
const keyedFields = new WeakMap<CollectionSchema, KeyedFields>();

export function keyKindOf(property: CollectionSchema["properties"][string] | undefined): KeyKind | undefined {
  if (property?.type === "boolean") return "boolean";
  return property?.format === "date-time" ? "instant" : undefined;
}

const USUAL_INSTANT = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/;

/** The form in which a value is indexed and compared. */
export function keyFormOf(kind: KeyKind | undefined, value: unknown): unknown {
  if (kind === "boolean" && typeof value === "boolean") return value ? 1 : 0;
  if (kind !== "instant" || typeof value !== "string" || USUAL_INSTANT.test(value)) return value;
  const time = Date.parse(value);
  return Number.isNaN(time) ? value : new Date(time).toISOString();
}

export function toRecord(document: PlainDocument, keyed: KeyedFields, notes?: object): StoredRecord {
  const changed = keyed.flatMap(([field, kind]) => {
    const value = document[field];
    const key = keyFormOf(kind, value);
    return key === value ? [] : [{ field, value, key }];
  });
  if (changed.length === 0 && !notes) return document;
  const values = Object.fromEntries(changed.map(({ field, value }) => [field, value]));
  const keys = Object.fromEntries(changed.map(({ field, key }) => [field, key]));
  return { ...document, ...keys, $: { ...(changed.length > 0 && { values }), ...(notes && { notes }) } };
}

export function documentOf(record: StoredRecord): PlainDocument {
  if (record["$"] === undefined) return record;
  const { $: beside, ...document } = record;
  return Object.assign(document, (beside as Beside).values) as PlainDocument;
}

/** Untyped: each table has its own kind of notes. */
export const notesOf = (record: StoredRecord | undefined): object | undefined =>
  (record?.["$"] as Beside | undefined)?.notes;
