/**
 * What keeps a collection's documents consistent with the rest of the system, declared as data.
 *
 * Head office enforces these tables on every write that it receives. The terminal reads them when it checks its schemas
 * at the start and when it merges a conflict with a frozen document (`frozen-merge.ts`).
 */
import { COLLECTION_TENANCY, type CollectionName } from "#shared/constants/collections.ts";
import type { Documents } from "#shared/registry/schemas.ts";
import type { InvariantCode } from "#shared/rules/invariants.ts";
import type { FieldPath } from "#shared/schema/fragment.ts";

export interface IntegrityRules<C extends CollectionName = CollectionName> {
  readonly collection: C;
  /** Every field that holds the id of another replicated document, by its path. */
  readonly references: Readonly<Partial<Record<string, Reference>>>;
  readonly unique?: readonly UniqueKey[];
  readonly invariants?: readonly InvariantCode[];
  /** What happens to the documents that refer to this one when it is removed. */
  readonly cascades?: readonly Cascade[];
  readonly immutable?: Immutability;
  /** A hard-deleted document would just be missing from the next pull, and every terminal would keep it for ever. */
  readonly allowHardDelete: false;
}

export interface Reference<
  Target extends string = CollectionName,
  Path extends string = string,
  TargetPath extends string = string,
> {
  readonly target: Target;
  readonly required: boolean;
  /** Whether a write may point at a retired document. A stored reference outlives its target's retirement either way. */
  readonly allowInactiveTarget?: boolean;
  /** What this document and its target must have in common. Two absent brands are the same brand. */
  readonly invariants?: readonly ("SAME_BRAND" | "SAME_STORE" | "SAME_ORDER")[];
  /** Fields copied from the target when the reference is written, and not rewritten when the target changes. */
  readonly denormalize?: readonly { readonly field: Path; readonly fromField: TargetPath }[];
}

/** Unique among live documents. An absent field counts as a value, so two documents without it collide. */
export interface UniqueKey<Path extends string = string, Where = Readonly<Record<string, unknown>>> {
  readonly fields: readonly Path[];
  readonly scope: "brand" | "store" | "global";
  readonly caseInsensitive?: boolean;
  /** The key holds only among documents with these values. The server's index cannot express a negation. */
  readonly where?: Where;
  /** What the user reads when the key refuses a write. */
  readonly message: string;
}

/** Written with `restrict`, `cascadeDelete` or `removeFromArray`, which check the path. */
export interface Cascade {
  readonly child: CollectionName;
  readonly foreignKey: string;
  readonly strategy: "RESTRICT" | "CASCADE_DELETE" | "REMOVE_FROM_ARRAY";
  readonly reason: string;
}

export interface Immutability<Field extends string = string> {
  /** Fixed when the document is created, beside `ALWAYS_IMMUTABLE_FIELDS`. */
  readonly fields: readonly Field[];
  /** Once the stored document holds this field, only `editableWhenFrozen` and `ALWAYS_WRITABLE_FIELDS` may change. */
  readonly frozenOnceSet?: Field;
  readonly editableWhenFrozen?: readonly Field[];
  /** The only allowed change that unfreezes the document. */
  readonly revertible?: {
    readonly field: Field;
    readonly from: readonly string[];
    readonly to: string;
    readonly clears: readonly Field[];
    readonly mayClear: readonly Field[];
  };
  /** Fields that only the server sets, and may clear again. */
  readonly serverAssigned?: readonly Field[];
}

/**
 * Moving a document to another store would move it into another owner's books, and its author is a matter of record.
 */
export const ALWAYS_IMMUTABLE_FIELDS = [
  "id",
  "brandId",
  "storeId",
  "createdAt",
  "createdById",
  "createdByName",
] as const;

/** The fields that every edit stamps. They stay writable on a frozen document, for the few edits that it allows. */
export const ALWAYS_WRITABLE_FIELDS = ["updatedAt", "version", "lastModifiedById", "lastModifiedByName"] as const;

/**
 * A reference to a person, whose name is kept beside it. Accounts are deactivated and never removed, so that past work
 * stays attributed to whoever did it.
 */
export const person = <const NameField extends string>(
  nameField: NameField,
  rule: Partial<Pick<Reference, "required" | "invariants">> = {},
): Reference<"users", NameField, "name"> => ({
  target: "users",
  required: false,
  allowInactiveTarget: true,
  denormalize: [{ field: nameField, fromField: "name" }],
  ...rule,
});

export const AUDIT_REFERENCES = {
  createdById: person("createdByName"),
  lastModifiedById: person("lastModifiedByName"),
};

/** The rule of `cancelledById`. Not `SAME_BRAND`: the platform's support staff may cancel a brand's row. */
export const CANCELLED_BY = person("cancelledByName");

const cascade =
  (strategy: Cascade["strategy"]) =>
  <C extends CollectionName>(child: C, foreignKey: PathOf<C>, reason: string): Cascade => ({
    child,
    foreignKey,
    strategy,
    reason,
  });

/** The document cannot be removed while a child refers to it. */
export const restrict = cascade("RESTRICT");
/** The children are removed with the document. */
export const cascadeDelete = cascade("CASCADE_DELETE");
/** The document's id is removed from each child's list, and the child is kept. */
export const removeFromArray = cascade("REMOVE_FROM_ARRAY");

/**
 * Declares a collection's rules. The audit references and the reference to the owning brand are added automatically;
 * list one only to override it. Every path is checked against the collections' schemas.
 */
export function defineRules<C extends CollectionName>(collection: C, rules: Declarations<C>): IntegrityRules<C> {
  return {
    ...rules,
    collection,
    references: { ...tenantReference(collection), ...AUDIT_REFERENCES, ...rules.references },
    allowHardDelete: false,
  };
}

function tenantReference(collection: CollectionName): IntegrityRules["references"] {
  const tenancy = COLLECTION_TENANCY[collection];
  if (tenancy !== "brand" && tenancy !== "brand_optional") return {};
  return { brandId: { target: "brands", required: tenancy === "brand" } };
}

type FieldOf<C extends CollectionName> = keyof Documents[C] & string;
type PathOf<C extends CollectionName> = FieldPath<Documents[C]>;

interface Declarations<C extends CollectionName> {
  readonly references?: { readonly [P in PathOf<C>]?: ReferenceFrom<C> };
  readonly unique?: readonly UniqueKey<
    PathOf<C>,
    { readonly [F in FieldOf<C>]?: Extract<Documents[C][F], string | boolean> }
  >[];
  readonly invariants?: readonly InvariantCode[];
  readonly cascades?: readonly Cascade[];
  readonly immutable?: Immutability<FieldOf<C>>;
}

type ReferenceFrom<C extends CollectionName> = {
  [T in CollectionName]: Reference<T, PathOf<C>, PathOf<T>>;
}[CollectionName];
