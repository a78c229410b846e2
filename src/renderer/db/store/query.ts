import type { AnyCollectionName, Documents, LOCAL_SCHEMA_REGISTRY, SCHEMA_REGISTRY } from "#shared/registry/schemas.ts";
import type { LOCAL_INDEXES } from "#ui/db/store/local-indexes.ts";

type Schemas = typeof SCHEMA_REGISTRY & typeof LOCAL_SCHEMA_REGISTRY;
type Scalar = string | number | boolean;

/** An index of a collection: one that its schema declares, or a local one. */
export type IndexOf<C extends AnyCollectionName> = DeclaredIndexOf<C> | LocalIndexOf<C>;

type LocalIndexOf<C> = C extends keyof typeof LOCAL_INDEXES ? (typeof LOCAL_INDEXES)[C][number] : never;
type DeclaredIndexOf<C extends AnyCollectionName> = Schemas[C] extends {
  readonly indexes: readonly (infer I extends readonly string[])[];
}
  ? I
  : never;

type Properties<C extends AnyCollectionName> = Schemas[C]["properties"];
type Defaulted<C extends AnyCollectionName> = {
  [F in keyof Properties<C>]: Properties<C>[F] extends { readonly default: unknown } ? F : never;
}[keyof Properties<C>] &
  keyof Documents[C];

/** A document to insert. Fields with a default in the schema may be left out. */
export type NewDocument<C extends AnyCollectionName> = Omit<Documents[C], Defaulted<C>> &
  Partial<Pick<Documents[C], Defaulted<C>>>;

export type Condition<V> =
  | V
  | {
      readonly $eq?: V;
      /** Any of these values, however many. On an indexed field each one is an index look-up. */
      readonly $in?: readonly V[];
      /** None of these values. Always a filter. */
      readonly $nin?: readonly V[];
      readonly $gt?: V;
      readonly $gte?: V;
      readonly $lt?: V;
      readonly $lte?: V;
      /** Whether the document has the field at all. */
      readonly $exists?: boolean;
    };

export type Selector<C extends AnyCollectionName> = {
  readonly [F in keyof Documents[C] as NonNullable<Documents[C][F]> extends Scalar ? F : never]?: Condition<
    NonNullable<Documents[C][F]>
  >;
};

interface Lookup<C extends AnyCollectionName> {
  /** A document must meet all of these conditions. */
  readonly selector?: Selector<C>;
  /** The index to read. Required in a collection with sparse indexes. */
  readonly index?: IndexOf<C>;
}

export interface Query<C extends AnyCollectionName> extends Lookup<C> {
  /** Instead of one selector: the union of several, each read through its own index. */
  readonly anyOf?: readonly Lookup<C>[];
  /** Ties are sorted by id. Without `sort` the order is by id, or that of the index if there is a `limit`. */
  readonly sort?: { readonly [F in keyof Selector<C>]?: "asc" | "desc" };
  /** The read stops at this many matches. That needs an index in the order of `sort`, or the query is refused. */
  readonly limit?: number;
  /** Allows a `limit` without such an index: all matches are read, then sorted. Only for matches that stay few. */
  readonly scans?: true;
}

export interface KeyQuery<C extends AnyCollectionName, I extends IndexOf<C>> {
  readonly selector?: Selector<C>;
  readonly index: I;
}
export type KeysOf<C extends AnyCollectionName, I extends readonly string[]> = Pick<
  Documents[C],
  (I[number] | "id") & keyof Documents[C]
>;

/** The untyped form that the store works with. */
export interface PlainLookup {
  readonly selector?: Readonly<Record<string, unknown>>;
  readonly index?: readonly string[];
}
export interface PlainQuery extends PlainLookup {
  readonly anyOf?: readonly PlainLookup[];
  readonly sort?: Readonly<Record<string, "asc" | "desc">>;
  readonly limit?: number;
  readonly scans?: true;
}
