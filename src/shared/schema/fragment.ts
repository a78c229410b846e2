/**
 * The subset of JSON Schema in which every stored document is declared, and the types derived from it.
 *
 * A schema is plain data. Writing it through `fragment` or `defineSchema` keeps its literal types, so that a document's
 * type is derived from its schema (`DocumentOf<typeof orderSchema>`) and a field is declared in one place only.
 */

export interface Fragment {
  readonly type: "string" | "number" | "integer" | "boolean" | "array" | "object";
  readonly description?: string;
  readonly format?: "date-time" | "date";
  readonly minLength?: number;
  readonly maxLength?: number;
  readonly pattern?: string;
  readonly minimum?: number;
  readonly maximum?: number;
  readonly multipleOf?: number;
  readonly enum?: readonly (string | number)[];
  readonly default?: string | number | boolean;
  /** Written when the document is inserted, refused in every later write that changes it. */
  readonly final?: boolean;
  readonly items?: Fragment;
  readonly minItems?: number;
  readonly maxItems?: number;
  readonly uniqueItems?: boolean;
  readonly properties?: Readonly<Record<string, Fragment>>;
  readonly required?: readonly string[];
  readonly additionalProperties?: boolean | Fragment;
}

export interface CollectionSchema {
  readonly title: string;
  readonly description: string;
  readonly version: number;
  readonly primaryKey: "id";
  readonly type: "object";
  readonly properties: Readonly<Record<string, Fragment>>;
  readonly required: readonly string[];
  readonly indexes?: readonly (readonly string[])[];
  /** Files kept beside the documents of the collection. */
  readonly attachments?: { readonly encrypted: boolean };
}

/** Returns the fragment unchanged. It exists so that the compiler keeps its literal types. */
export function fragment<const F extends Fragment>(value: F): F {
  return value;
}

/** The same fragment, never rewritten once its document is stored. Such a field must also be required. */
export const frozen = <const F extends Fragment>(value: F) => ({ ...value, final: true }) as const;

/** Returns the schema unchanged, with every literal kept, and `required` checked against `properties`. */
export function defineSchema<const S extends CollectionSchema>(
  schema: S & { readonly required: readonly (keyof S["properties"] & string)[] },
): S {
  return schema;
}

type Simplify<T> = { [K in keyof T]: T[K] };

type ObjectOf<P, R> = Simplify<
  { readonly [K in keyof P as K extends R ? K : never]: ValueOf<P[K]> } & {
    readonly [K in keyof P as K extends R ? never : K]?: ValueOf<P[K]>;
  }
>;

/** The type of the values that a fragment admits. Values are read-only: stored documents are shared and frozen. */
export type ValueOf<F> = F extends { readonly enum: readonly (infer V)[] }
  ? V
  : F extends { readonly type: "string" }
    ? string
    : F extends { readonly type: "number" | "integer" }
      ? number
      : F extends { readonly type: "boolean" }
        ? boolean
        : F extends { readonly type: "array"; readonly items: infer I }
          ? readonly ValueOf<I>[]
          : F extends { readonly properties: infer P; readonly required: readonly (infer R)[] }
            ? ObjectOf<P, R>
            : F extends { readonly properties: infer P }
              ? ObjectOf<P, never>
              : F extends { readonly additionalProperties: infer A extends Fragment }
                ? Readonly<Record<string, ValueOf<A>>>
                : F extends { readonly type: "object" }
                  ? Readonly<Record<string, unknown>>
                  : unknown;

/** The type of a collection's documents. */
export type DocumentOf<S extends CollectionSchema> = ObjectOf<S["properties"], S["required"][number]>;

/** Limits the recursion depth of a path: `Depth[3]` is 2, and `Depth[0]` ends it. */
type Depth = readonly [never, 0, 1, 2, 3];

/**
 * Every dotted path to a field of a document. A path through a list means each of its elements: `logo.assetId`,
 * `options.values.imageAssetId`.
 */
export type FieldPath<T, D extends number = 3> = [D] extends [never]
  ? never
  : T extends readonly (infer E)[]
    ? FieldPath<E, D>
    : T extends object
      ? {
          [K in keyof T & string]: K | `${K}.${FieldPath<NonNullable<T[K]>, Depth[D]>}`;
        }[keyof T & string]
      : never;
