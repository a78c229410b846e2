/** Suppliers, what they supply and what is owed to them. All of it stays at head office. */
import { PAYMENT_METHODS } from "#shared/constants/payments.ts";
import { MAX_SUPPLIER_BALANCE_IDS, SUPPLIER_LEDGER_KINDS, SUPPLIER_PAYMENT_TERMS } from "#shared/constants/stock.ts";
import {
  businessDateSchema,
  changesSomething,
  enumOf,
  expectedVersionSchema,
  id,
  optionalLongTextSchema,
  optionalPhoneSchema,
  optionalShortTextSchema,
  plainObject,
  reasonSchema,
  shortTextSchema,
} from "#shared/inputs/blocks.ts";
import { list } from "#shared/inputs/blocks/lists.ts";
import { positiveMoneySchema } from "#shared/inputs/blocks/money.ts";
import { commaList, onlyTrueSchema, queryPage } from "#shared/inputs/blocks/queries.ts";
import { z } from "#shared/inputs/zod.ts";

/**
 * Optional throughout, so a request that leaves the brand out still parses.
 */
const brandId = id("brand").optional();
/**
 * Words instead of a boolean, because a query has a third choice, `all`. A filter left out stays
 * `undefined`, which is none of the three.
 */
const activeFilter = z.enum(["true", "false", "all"]).optional();

// ── Suppliers ────────────────────────────────────────────────────────────────

export const createSupplierSchema = plainObject({
  brandId,
  name: shortTextSchema,
  phone: optionalPhoneSchema,
  contactPerson: optionalShortTextSchema,
  city: optionalShortTextSchema,
  address: optionalLongTextSchema,
  notes: optionalLongTextSchema,
  paymentTerms: enumOf(SUPPLIER_PAYMENT_TERMS).optional(),
});

/**
 * The contact fields and notes accept `null`, which stays apart from a field left out. A blank
 * phone parses as left out, so blanking it is not the same as sending `null`. The name and the
 * payment terms take no `null`. The refusal carries no path, as it concerns the whole request.
 */
export const updateSupplierSchema = plainObject({
  brandId,
  expectedRevision: expectedVersionSchema,
  name: shortTextSchema.optional(),
  phone: optionalPhoneSchema.nullish(),
  contactPerson: optionalShortTextSchema.nullish(),
  city: optionalShortTextSchema.nullish(),
  address: optionalLongTextSchema.nullish(),
  notes: optionalLongTextSchema.nullish(),
  paymentTerms: enumOf(SUPPLIER_PAYMENT_TERMS).optional(),
}).refine(changesSomething, "nothing_to_change");

/**
 * A blank search parses as no search, so an emptied search box is not an error.
 */
export const listSuppliersSchema = plainObject({
  brandId,
  q: optionalShortTextSchema,
  active: activeFilter,
  ...queryPage(),
});

// ── What they supply ─────────────────────────────────────────────────────────

export const linkSupplierVariantSchema = plainObject({
  brandId,
  supplierId: id("supplier"),
  variantId: id("variant"),
  /** The supplier's own code for the variant. */
  supplierCode: optionalShortTextSchema,
  /** Whether the variant is ordered from this supplier first. */
  preferred: z.boolean().optional(),
});

/**
 * Neither supplier nor variant is among the fields, so a link can't be moved to another pair. It
 * takes no expected revision, unlike an update of the supplier. `preferred` may be sent as
 * `false`, which differs from leaving it out.
 */
export const updateSupplierLinkSchema = plainObject({
  brandId,
  supplierCode: optionalShortTextSchema.nullish(),
  preferred: z.boolean().optional(),
}).refine(changesSomething, "nothing_to_change");

/** Lists the links of one supplier or one variant, whose id is in the URL. */
export const listSupplierLinksSchema = plainObject({ brandId, active: activeFilter, ...queryPage() });

// ── The ledger ───────────────────────────────────────────────────────────────

export const createSupplierBillSchema = plainObject({
  brandId,
  storeId: id("store"),
  supplierId: id("supplier"),
  amount: positiveMoneySchema,
  invoiceDate: businessDateSchema,
  invoiceNumber: optionalShortTextSchema,
  description: shortTextSchema,
});

/**
 * The amount is positive, as it is on a bill, so a payment is told from a bill by its schema and
 * not by a minus sign. The branch is required here, while the queries below take it as an optional
 * filter.
 */
export const createSupplierPaymentSchema = plainObject({
  brandId,
  storeId: id("store"),
  supplierId: id("supplier"),
  amount: positiveMoneySchema,
  method: enumOf(PAYMENT_METHODS),
  paidOn: businessDateSchema,
  reference: optionalShortTextSchema,
  note: optionalLongTextSchema,
});

/** Voids a bill or a payment. */
export const voidSupplierEntrySchema = plainObject({ brandId, reason: reasonSchema });

/**
 * Covers one supplier at a time, whose id is required. Branch and kind narrow the list further.
 */
export const listSupplierLedgerSchema = plainObject({
  brandId,
  supplierId: id("supplier"),
  storeId: id("store").optional(),
  kind: z.enum(SUPPLIER_LEDGER_KINDS).optional(),
  includeVoided: onlyTrueSchema,
  ...queryPage(),
});

/**
 * At least one supplier has to be named, so leaving the ids out doesn't ask for everybody's
 * balance. There is no paging; the cap on ids limits the answer instead.
 */
export const listSupplierBalancesSchema = plainObject({
  brandId,
  supplierIds: commaList(list(id("supplier")).min(1).max(MAX_SUPPLIER_BALANCE_IDS)),
  storeId: id("store").optional(),
});
