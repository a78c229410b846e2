/**
 * Stock counts: a branch's shelves are divided into sections, each counted by one person, and every difference from the
 * books is decided in review.
 */
import { countSectionNameKey } from "#shared/business/stock/stock-count.ts";
import {
  MAX_COUNT_LINES_PER_REQUEST,
  MAX_COUNT_NOTE_LENGTH,
  MAX_COUNT_PAGE,
  MAX_COUNT_PICKED_PRODUCTS,
  MAX_COUNT_SECTION_NAME_LENGTH,
  MAX_COUNT_SECTIONS,
  MAX_DECISIONS_PER_REQUEST,
  MAX_REVIEW_PAGE,
  STOCK_COUNT_KINDS,
  STOCK_COUNT_PARTIAL_SCOPE_KINDS,
  STOCK_COUNT_REVIEW_VIEWS,
  STOCK_COUNT_STATUSES,
} from "#shared/constants/stock.ts";
import {
  changesSomething,
  countSchema,
  expectedVersionSchema,
  id,
  optionalText,
  plainObject,
  strictObject,
} from "#shared/inputs/blocks.ts";
import { eachOnce, eachOnceBy, list, refuseRepeats } from "#shared/inputs/blocks/lists.ts";
import { nonNegativeQuantitySchema, signedQuantitySchema } from "#shared/inputs/blocks/quantities.ts";
import { commaList, queryPage } from "#shared/inputs/blocks/queries.ts";
import { z } from "#shared/inputs/zod.ts";

const brandId = id("brand").optional();
/**
 * The length is measured after trimming, and a blank note is treated as absent.
 */
const countNoteSchema = optionalText(z.string().trim().max(MAX_COUNT_NOTE_LENGTH));
/**
 * Trimming comes before the minimum, so a name of spaces alone is refused as too short.
 */
const sectionNameSchema = z.string().trim().min(1).max(MAX_COUNT_SECTION_NAME_LENGTH);

export const countedQuantitySchema = nonNegativeQuantitySchema;

/** The figure that the reviewer saw, so that a decision can be refused if it has changed since. */
export const seenFigureSchema = signedQuantitySchema;

/** A line that nobody has counted yet is at 0. */
const lineRevisionSchema = countSchema;

// ── What is counted ──────────────────────────────────────────────────────────

export const scopeInputSchema = strictObject({
  kind: z.enum(STOCK_COUNT_PARTIAL_SCOPE_KINDS),
  ids: list(id("scope id")).min(1).max(MAX_COUNT_PICKED_PRODUCTS),
}).superRefine(({ kind, ids }, context) => {
  // Only a scope of products may list several ids. Any other kind takes exactly one, so two
  // categories give a single issue on ids, and a search for repeats would add nothing.
  if (kind !== "products") {
    if (ids.length !== 1) context.addIssue({ code: "custom", path: ["ids"], message: "one_id_expected" });
    return;
  }
  // Every place of a repeated id is reported, not just the later one: p1, p2, p1 gives issues at 0
  // and 2. The callback turns an index into a path within the scope.
  refuseRepeats(ids, (index) => ["ids", index], context);
});

/**
 * Kept as plain fields rather than a schema, so that creating a count and describing its scope
 * beforehand can share them and each add the check of kind against scope.
 */
const scopeFields = {
  brandId,
  storeId: id("branch"),
  kind: z.enum(STOCK_COUNT_KINDS),
  scope: scopeInputSchema.optional(),
};

/**
 * Typed on the shared fields alone, so it fits both schemas that use it, including the one with a
 * note and sections. Zod cannot tell from the separate fields that the scope depends on the kind.
 */
function scopeMatchesKind(
  { kind, scope }: z.output<z.ZodObject<typeof scopeFields>>,
  context: z.core.$RefinementCtx,
): void {
  // A scope with a full count is refused rather than ignored, so a caller who meant a part does
  // not start a count of everything.
  if (kind === "full" && scope !== undefined) {
    context.addIssue({ code: "custom", path: ["scope"], message: "full_takes_no_scope" });
  }
  // The scope is optional among the fields, so this is what makes it compulsory for a partial
  // count.
  if (kind === "partial" && scope === undefined) {
    context.addIssue({ code: "custom", path: ["scope"], message: "partial_needs_scope" });
  }
}

export const sectionInputSchema = strictObject({ name: sectionNameSchema, counterId: id("counter") });

/**
 * The limit is a refinement with its own message, and exceeding it does not stop the next check: a
 * list can be reported as too long and as having repeated names at once. Names are compared by
 * countSectionNameKey, under which "Front  shelf" and "front shelf" are the same. The issues are
 * on the name of each section concerned.
 */
export const createSectionsSchema = list(sectionInputSchema)
  .min(1)
  .refine((sections) => sections.length <= MAX_COUNT_SECTIONS, "too_many_sections")
  .superRefine((sections, context) =>
    refuseRepeats(
      sections.map(({ name }) => countSectionNameKey(name)),
      (index) => [index, "name"],
      context,
    ),
  );

// ── A count and its steps ────────────────────────────────────────────────────

export const createStockCountSchema = plainObject({
  ...scopeFields,
  note: countNoteSchema,
  sections: createSectionsSchema,
}).superRefine(scopeMatchesKind);

/** The scope of a count that has not been created yet. */
export const stockCountScopeSchema = plainObject(scopeFields).superRefine(scopeMatchesKind);

/**
 * The revision here is that of the count and follows the rules of a record's version. A line's
 * revision has its own schema, since it can be 0.
 */
export const stockCountStepSchema = plainObject({ brandId, expectedRevision: expectedVersionSchema });

export const stockCountNoteStepSchema = plainObject({
  brandId,
  expectedRevision: expectedVersionSchema,
  note: countNoteSchema,
});

/** For requests that need only the count's id, which is in the URL. */
export const stockCountBrandOnlySchema = plainObject({ brandId });

/**
 * Adds a single section, so unlike the list used at creation there are no other names here to
 * compare it with.
 */
export const createCountSectionSchema = plainObject({
  brandId,
  name: sectionNameSchema,
  counterId: id("counter"),
});

/**
 * The brand does not count as a change: a request with brandId alone is refused with
 * nothing_to_change, on the object as a whole.
 */
export const updateCountSectionSchema = plainObject({
  brandId,
  name: sectionNameSchema.optional(),
  counterId: id("counter").optional(),
}).refine(changesSomething, "nothing_to_change");

// ── Counting ─────────────────────────────────────────────────────────────────

export const recordCountLinesSchema = plainObject({
  brandId,
  lines: list(
    strictObject({
      variantId: id("variant"),
      quantity: countedQuantitySchema,
      expectedLineRevision: expectedVersionSchema.optional(),
    }),
  )
    .min(1)
    .max(MAX_COUNT_LINES_PER_REQUEST)
    .superRefine(eachOnceBy("variantId")),
});

/** Either a quantity or its withdrawal. */
export const enterCountLineSchema = plainObject({
  brandId,
  variantId: id("variant"),
  quantity: countedQuantitySchema.optional(),
  undo: z.literal(true).optional(),
  expectedRevision: lineRevisionSchema,
})
  .refine(({ quantity, undo }) => quantity !== undefined || undo !== undefined, {
    error: "quantity_or_undo",
    path: ["quantity"],
  })
  .refine(({ quantity, undo }) => quantity === undefined || undo === undefined, {
    error: "quantity_or_undo",
    path: ["undo"],
  });

// ── Review ───────────────────────────────────────────────────────────────────

const decisionRows = <Row extends z.ZodType<{ readonly variantId: string }>>(row: Row) =>
  list(row).min(1).max(MAX_DECISIONS_PER_REQUEST).superRefine(eachOnceBy("variantId"));

/**
 * The action selects one member, and only that member's rules are applied. Each decision carries
 * the figure it was based on: the variance to accept, the stock on hand to zero, or the line's
 * revision to undo; a recount needs just the ids. Because the members are strict, rows meant for
 * "accept" but sent with "zero" fail twice: expectedOnHand is missing and expectedVariance is not
 * recognised. An unknown action gives one issue, on the action.
 */
export const decideStockCountSchema = z.discriminatedUnion("action", [
  strictObject({
    action: z.literal("accept"),
    brandId,
    rows: decisionRows(strictObject({ variantId: id("variant"), expectedVariance: seenFigureSchema })),
  }),
  strictObject({
    action: z.literal("zero"),
    brandId,
    rows: decisionRows(strictObject({ variantId: id("variant"), expectedOnHand: seenFigureSchema })),
  }),
  strictObject({
    action: z.literal("recount"),
    brandId,
    variantIds: list(id("variant")).min(1).max(MAX_DECISIONS_PER_REQUEST).superRefine(eachOnce),
    /** The section that recounts them. */
    sectionId: id("section").optional(),
  }),
  strictObject({
    action: z.literal("undo"),
    brandId,
    rows: decisionRows(strictObject({ variantId: id("variant"), expectedRevision: lineRevisionSchema })),
  }),
]);

// ── Queries ──────────────────────────────────────────────────────────────────

const page = queryPage(MAX_COUNT_PAGE);
/**
 * Refuses blank text. The two searches wrap it in optionalText, so that a blank term means no
 * search, while the lookup of a code uses it bare and needs a code.
 */
const search = (maxLength: number) => z.string().trim().min(1).max(maxLength);
const MAX_LIST_SEARCH_LENGTH = 40;
/** The longest search term or code within one count. */
const MAX_COUNT_SEARCH_LENGTH = 64;

/**
 * Without a branch or a status the list is not narrowed by it. If status is given, it must name at
 * least one known status, so an empty one is refused rather than read as "all".
 */
export const listStockCountsSchema = plainObject({
  brandId,
  storeId: id("branch").optional(),
  status: commaList(list(z.enum(STOCK_COUNT_STATUSES)).min(1).max(STOCK_COUNT_STATUSES.length)).optional(),
  q: optionalText(search(MAX_LIST_SEARCH_LENGTH)),
  ...page,
});

/**
 * Searches within one count, so its term may have 64 characters where the list of counts allows
 * 40.
 */
export const searchStockCountSchema = plainObject({
  brandId,
  q: optionalText(search(MAX_COUNT_SEARCH_LENGTH)),
  ...page,
});

export const stockCountPageSchema = plainObject({ brandId, ...page });

/** Typed or scanned. */
export const lookUpStockCountCodeSchema = plainObject({ brandId, code: search(MAX_COUNT_SEARCH_LENGTH) });

/**
 * The branch is required here, though it is only an optional filter in the list of counts.
 */
export const branchStockCountSchema = plainObject({ brandId, storeId: id("branch") });

/**
 * Pages of the review have their own maximum size. Query values arrive as text, and a limit of
 * "200" comes out as the number 200.
 */
export const reviewStockCountSchema = plainObject({
  brandId,
  view: z.enum(STOCK_COUNT_REVIEW_VIEWS),
  ...queryPage(MAX_REVIEW_PAGE),
});
