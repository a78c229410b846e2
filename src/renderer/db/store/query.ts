import type { AnyCollectionName, Documents, LOCAL_SCHEMA_REGISTRY, SCHEMA_REGISTRY } from "#shared/registry/schemas.ts";

type Schemas = typeof SCHEMA_REGISTRY & typeof LOCAL_SCHEMA_REGISTRY;
type Scalar = string | number | boolean;

/** One of the indexes that a collection's schema declares. */
export type IndexOf<C extends AnyCollectionName> = Schemas[C] extends {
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
      /** Any of these: up to `MAX_LOOK_UPS` of them are looked up one by one. */
      readonly $in?: readonly V[];
      readonly $gt?: V;
      readonly $gte?: V;
      readonly $lt?: V;
      readonly $lte?: V;
    };

export type Selector<C extends AnyCollectionName> = {
  readonly [F in keyof Documents[C] as NonNullable<Documents[C][F]> extends Scalar ? F : never]?: Condition<
    NonNullable<Documents[C][F]>
  >;
};

interface Look<C extends AnyCollectionName> {
  /** What a document must fulfil, all of it. */
  readonly selector?: Selector<C>;
  /** Which index to read. Must be named where documents may lack an indexed field. */
  readonly index?: IndexOf<C>;
}

export interface Query<C extends AnyCollectionName> extends Look<C> {
  /** Instead of one selector: the documents that fulfil any of several, each by an index of its own. */
  readonly anyOf?: readonly Look<C>[];
  /** The first field decides, the next one between equals, and the id at last. Without it the id alone. */
  readonly sort?: { readonly [F in keyof Selector<C>]?: "asc" | "desc" };
  readonly limit?: number;
}

export interface KeyQuery<C extends AnyCollectionName, I extends IndexOf<C>> {
  readonly selector?: Selector<C>;
  readonly index: I;
}
export type KeysOf<C extends AnyCollectionName, I extends readonly string[]> = Pick<
  Documents[C],
  (I[number] | "id") & keyof Documents[C]
>;

/** The same without the types of one collection: what the store itself works on. */
export interface PlainLook {
  readonly selector?: Readonly<Record<string, unknown>>;
  readonly index?: readonly string[];
}
export interface PlainQuery extends PlainLook {
  readonly anyOf?: readonly PlainLook[];
  readonly sort?: Readonly<Record<string, "asc" | "desc">>;
  readonly limit?: number;
}
