/** Products and their options. What is sold of them, and at which price, is a variant: `product-variants.ts`. */
import { checkProductOptions, type ProductOptionProblem } from "#shared/business/stock/product-options.ts";
import {
  MAX_OPTION_VALUE_CODE_LENGTH,
  MAX_PRODUCT_CODE_LENGTH,
  MAX_PRODUCT_COLLECTIONS,
  MAX_PRODUCT_IMAGES,
  MAX_PRODUCT_OPTION_LABEL_LENGTH,
  MAX_PRODUCT_OPTIONS,
  MAX_PRODUCT_TITLE_LENGTH,
  PRODUCT_STATUSES,
  PRODUCT_UNITS,
  type ProductUnit,
} from "#shared/constants/products.ts";
import { enumOf, id, plainObject, versioned } from "#shared/inputs/blocks.ts";
import { duplicates, list } from "#shared/inputs/blocks/lists.ts";
import { quantityPrecisionSchema } from "#shared/inputs/blocks/quantities.ts";
import { z } from "#shared/inputs/zod.ts";
import { foldDigitsToAscii } from "#shared/utils/text-folding.ts";

// ── Values ───────────────────────────────────────────────────────────────────

export const titleSchema = z.string().trim().min(1).max(MAX_PRODUCT_TITLE_LENGTH);

/** The label of an option or of one of its values. */
export const optionLabelSchema = z.string().trim().min(1).max(MAX_PRODUCT_OPTION_LABEL_LENGTH);

/** Codes are typed on any keyboard and kept in capitals and ASCII digits. */
export const canonicalCode = (pattern: RegExp, message: string) =>
  z.string().overwrite(foldDigitsToAscii).trim().toUpperCase().regex(pattern, message);

/**
 * Folding, trimming and capitalising run before the pattern, so the length limit counts what is
 * left: " ab7 " becomes "AB7" and passes, while "A-7" is refused for its hyphen. An empty code
 * fails too, because the pattern asks for at least one character.
 */
export const productCodeSchema = canonicalCode(
  new RegExp(`^[A-Z0-9]{1,${MAX_PRODUCT_CODE_LENGTH}}$`),
  `A product code is 1–${MAX_PRODUCT_CODE_LENGTH} letters A–Z and digits.`,
);
/**
 * Kept apart from the product code so that each has its own length limit. Duplicate codes within
 * an option are looked for later, by checkOptions, which sees the canonical form.
 */
export const optionValueCodeSchema = canonicalCode(
  new RegExp(`^[A-Z0-9]{1,${MAX_OPTION_VALUE_CODE_LENGTH}}$`),
  `A value code is 1–${MAX_OPTION_VALUE_CODE_LENGTH} letters A–Z and digits.`,
);

/**
 * The accepted units come from the same table that holds each unit's maxPrecision, so
 * precisionFitsUnit can look a parsed unit up directly.
 */
export const productUnitSchema = enumOf(PRODUCT_UNITS);

/**
 * Repeats are refused, not merged: ["a", "b", "a"] gives one issue on the whole list, without the
 * position of the repeat. The label serves both the id check and this message, so it has to read
 * well after "The same".
 */
export const uniqueIds = (label: string, max: number) =>
  list(id(label))
    .max(max)
    .refine((ids) => !duplicates(ids), `The same ${label} appears twice.`);

export const collectionIdsSchema = uniqueIds("collection", MAX_PRODUCT_COLLECTIONS);
/** In the order in which they are shown. */
export const imageAssetIdsSchema = uniqueIds("photo", MAX_PRODUCT_IMAGES);

// ── Options ──────────────────────────────────────────────────────────────────

export const createOptionValueSchema = plainObject({
  label: optionLabelSchema,
  /** Becomes part of the variants' SKUs. */
  code: optionValueCodeSchema,
  imageAssetId: id("photo").optional(),
});
/**
 * An option without values passes this shape. The refusal comes from checkOptions, which can
 * attach a readable message to the option's place in the form.
 */
export const createOptionSchema = plainObject({ name: optionLabelSchema, values: list(createOptionValueSchema) });

/** An edit sends every option whole. Those without an id are new. */
export const updateOptionValueSchema = plainObject({
  id: id("value").optional(),
  label: optionLabelSchema,
  code: optionValueCodeSchema,
  /** A retired value stays, for the variants that name it. */
  active: z.boolean(),
  imageAssetId: id("photo").optional(),
});
/**
 * Ids are optional on both levels, so a known option can gain a new value. Only values have an
 * active flag; an option has none.
 */
export const updateOptionSchema = plainObject({
  id: id("option").optional(),
  name: optionLabelSchema,
  values: list(updateOptionValueSchema),
});

// ── Products ─────────────────────────────────────────────────────────────────

export const createProductFields = {
  title: titleSchema,
  code: productCodeSchema,
  categoryId: id("category").optional(),
  collectionIds: collectionIdsSchema.optional(),
  labelId: id("label").optional(),
  /** Absent: sold by the piece. */
  unit: productUnitSchema.optional(),
  quantityPrecision: quantityPrecisionSchema.optional(),
  options: list(createOptionSchema).optional(),
  sellWhenOutOfStock: z.boolean().optional(),
  imageAssetIds: imageAssetIdsSchema.optional(),
};

/**
 * Category and label accept null as well as absence, and the two stay distinct in the parsed
 * result. The other fields may be left out but not sent as null.
 */
export const updateProductFields = {
  title: titleSchema.optional(),
  code: productCodeSchema.optional(),
  categoryId: id("category").nullish(),
  collectionIds: collectionIdsSchema.optional(),
  labelId: id("label").nullish(),
  unit: productUnitSchema.optional(),
  quantityPrecision: quantityPrecisionSchema.optional(),
  options: list(updateOptionSchema).optional(),
  sellWhenOutOfStock: z.boolean().optional(),
  imageAssetIds: imageAssetIdsSchema.optional(),
};

/**
 * The refinement is a function declared further down. It must stay a function declaration: this
 * line runs while the module loads, and a const defined below would not be initialised yet.
 */
export const createProductSchema = plainObject({
  brandId: id("brand").optional(),
  ...createProductFields,
}).superRefine(refineCreateProduct);

/**
 * The rules look only at what was sent. An edit of the title alone passes them untouched, since
 * unit and precision are undefined and the options fall back to an empty list.
 */
export const updateProductSchema = plainObject({
  ...versioned("product"),
  ...updateProductFields,
}).superRefine(refineUpdateProduct);

export const setProductStatusSchema = plainObject({ ...versioned("product"), status: z.enum(PRODUCT_STATUSES) });

/**
 * Title and code are required anew, under the same rules as at creation. The choice about photos
 * has no default, so the caller must state it.
 */
export const duplicateProductSchema = plainObject({
  title: titleSchema,
  code: productCodeSchema,
  copyPhotos: z.boolean(),
});

// ── Rules ────────────────────────────────────────────────────────────────────

type CreatedFields = z.output<z.ZodObject<typeof createProductFields>>;
/**
 * Both types are the output side of the schemas, because refinements run after the fields have
 * been normalised. Value codes sent as "ab" and "AB" therefore both reach checkOptions as "AB".
 */
type UpdatedFields = z.output<z.ZodObject<typeof updateProductFields>>;

export function refineCreateProduct(product: CreatedFields, context: z.core.$RefinementCtx): void {
  // The default serves the check alone and is not written into the product, whose unit stays
  // undefined. A precision of 2 without a unit is thus refused with the message for pieces.
  checkPrecision(product.unit ?? "pcs", product.quantityPrecision, context);
  checkOptions(product.options, context);
}

/** If an edit has no unit, the operation checks the precision against the stored one. */
export function refineUpdateProduct(product: UpdatedFields, context: z.core.$RefinementCtx): void {
  const { unit, quantityPrecision, options = [] } = product;
  checkPrecision(unit, quantityPrecision, context);
  checkOptions(options, context);
  // Option and value ids go into one pool, so a value id repeated under another option is found
  // too. Entries without an id must be dropped first, or two new ones would count as a repeat:
  // ["o1", "a", undefined, undefined, "a"] becomes ["o1", "a", "a"] and is refused.
  const ids = options.flatMap((option) => [option.id, ...option.values.map((value) => value.id)]);
  if (duplicates(ids.filter((known) => known !== undefined))) {
    context.addIssue({ code: "custom", path: ["options"], message: "The same option or value id appears twice." });
  }
}

function checkPrecision(
  unit: ProductUnit | undefined,
  precision: number | undefined,
  context: z.core.$RefinementCtx,
): void {
  // With either side absent there is nothing to compare. On creation the unit is filled in
  // beforehand, so only a missing precision ends the check here.
  if (unit === undefined || precision === undefined || precisionFitsUnit(precision, unit)) return;
  context.addIssue({ code: "custom", path: ["quantityPrecision"], message: precisionRefusal(unit) });
}

/**
 * Both ends are included, so 0 fits a unit whose maximum is 0 or more. Only the range is tested
 * here, not whether the number is whole.
 */
export const precisionFitsUnit = (precision: number, unit: ProductUnit): boolean =>
  precision >= 0 && precision <= PRODUCT_UNITS[unit].maxPrecision;

/**
 * The first two texts state a precision of 0 outright, so they hold only while the table gives
 * those units a maxPrecision of 0. For the rest the limit is read from the table: a maximum of 2
 * gives "At most 2 decimal places."
 */
export function precisionRefusal(unit: ProductUnit): string {
  if (unit === "pcs") return "Pieces are whole: the precision must be 0.";
  if (unit === "cm") return "Centimetres are whole: the precision must be 0.";
  return `At most ${PRODUCT_UNITS[unit].maxPrecision} decimal places.`;
}

/**
 * The satisfies clause ties the keys to the problem kinds: a kind added to checkProductOptions
 * without a message here fails to compile.
 */
const OPTION_PROBLEM_MESSAGES = {
  too_many_options: `A product has at most ${MAX_PRODUCT_OPTIONS} options.`,
  duplicate_option_name: "Two options have this name.",
  no_values: "An option needs at least one value.",
  too_many_values: "This option has too many values.",
  duplicate_value_label: "This option already has a value with this name.",
  duplicate_value_code: "This option already has a value with this code.",
} as const satisfies Record<ProductOptionProblem["kind"], string>;

function checkOptions(options: Parameters<typeof checkProductOptions>[0] = [], context: z.core.$RefinementCtx): void {
  // Each problem becomes an issue of its own, so a form can show them together instead of one per
  // attempt.
  for (const problem of checkProductOptions(options)) {
    const message = OPTION_PROBLEM_MESSAGES[problem.kind];
    context.addIssue({ code: "custom", path: ["options", ...optionProblemPath(problem)], message });
  }
}

function optionProblemPath(problem: ProductOptionProblem): (string | number)[] {
  // Value problems carry both indexes, so this test must come before the one for optionIndex;
  // otherwise they would point at the whole list of values. A repeated code on the third value of
  // the first option gives [0, "values", 2, "code"].
  if ("valueIndex" in problem) {
    // Any kind with a value index other than the repeated label lands on the code field, so a new
    // kind of that sort needs its own case.
    const field = problem.kind === "duplicate_value_label" ? "label" : "code";
    return [problem.optionIndex, "values", problem.valueIndex, field];
  }
  if ("optionIndex" in problem) {
    return [problem.optionIndex, problem.kind === "duplicate_option_name" ? "name" : "values"];
  }
  // Too many options is nobody's fault in particular, so the issue stays on "options" itself.
  return [];
}
