import type { AnyCollectionName } from "#shared/registry/schemas.ts";

/**
 * The indexed fields that a document may lack. An index leaves out every document that lacks one of its fields, so each
 * entry names the query that always filters on that field. No other query may use that index.
 */
export const SPARSE_INDEX_FIELDS: Readonly<Partial<Record<AnyCollectionName, readonly string[]>>> = {
  fiscal_invoices: [
    "paymentId", // The record of one receipt, by brand and payment. A final invoice carries no payment.
    "orderId", // One order's advances for its final invoice, by brand and order. A goods sale may have no order.
  ],
  brands: [
    "purgeEligibleAt", // The retention sweep: due at or before now. Absent means no purge is scheduled.
    "logo.assetId", // Finds the brand that uses an asset as its logo, before the asset is removed.
  ],
  design_layers: [
    "fieldId", // The layers fed by one input. Static layers have none; a line's whole stack has an index of its own.
  ],
  product_categories: [
    "parentId", // The children of one category. The index starts with it, so that a brand-wide read cannot choose it.
  ],
  orders: [
    "promisedDeliveryDate", // What is due, a range of dates. An order without a date is never due.
  ],
  order_details: [
    "designerId", // One artisan's queue and unfinished work. Unclaimed work is found by store and status instead.
    "shelfId", // The garments in one bin.
    "promisedDeliveryDate", // As on orders.
  ],
  payments: [
    "refundsPaymentId", // The refunds of one payment.
  ],
  designer_assignments: [
    "endedAt", // Finished work between two trading days. A read that must see open spells names another index.
  ],
  // Every query supplies a brand. The platform's own records have none and are found without an index.
  users: ["brandId"],
  assets: ["brandId"],
  user_credentials: ["brandId"],
};
