/**
 * Conditions that a document must meet beyond its schema; some also involve its brand or related documents. Head office
 * checks every write against them and names the broken one when it refuses. A screen that checks one in advance uses
 * the same name.
 */
export type InvariantCode =
  /** Every money value, at any depth, is in the brand's currency. */
  | "CURRENCY_MATCHES_BRAND"
  /** Checked only on creation, so that existing documents stay editable after their line is switched off. */
  | "BUSINESS_LINE_ENABLED_ON_BRAND"
  /** Each place takes one kind of asset: a logo a `brand_logo`, a product's photo a `product_image`, and so on. */
  | "ASSET_REF_KIND_MATCHES_USE"
  /** A count carries `countedQuantity` alone, every other movement a positive `quantity` alone. */
  | "STOCK_QUANTITY_FITS_REASON"
  /** A day is closed once for the whole store or once for each terminal, never both ways. */
  | "ONE_CLOSING_GRANULARITY_PER_DAY"
  | "ONE_CLOSING_LINE_PER_METHOD"
  /** Refunds exceed neither the receipt that they cite nor what the order still holds. */
  | "REFUND_WITHIN_RECEIPTS"
  /** A receipt plus its cash rounding cannot exceed what is owed: customers have no credit balance. */
  | "RECEIPT_WITHIN_BALANCE_DUE"
  | "NO_RECEIPT_AGAINST_CANCELLED_ORDER"
  /** Checked from the payment alone: a cash receipt, rounded by less than one step to a whole multiple of it. */
  | "CASH_ROUNDING_WELL_FORMED"
  /**
   * Only the cash that settles the order is rounded. Not checked on a push, because that cash is already in the drawer.
   */
  | "CASH_ROUNDING_SETTLES_BALANCE"
  /** Only a completed spell that earns by the garment has a `commissionAmount`. */
  | "COMMISSION_ONLY_ON_COMPLETION"
  /** A spell carries the one figure that its pay model uses, a salaried spell none. */
  | "SPELL_PAY_TERMS_MATCH_MODEL"
  /** A redo names the faulty spell and says why; the reason `other` needs a note. */
  | "SPELL_REDO_IS_EXPLAINED"
  /** Changes asked for at a trial are neither the fix of a fault nor a redo. */
  | "TRIAL_CHANGE_NOT_FAULT"
  | "PAYOUT_WITHIN_EARNED_BALANCE"
  /** `kept` has an amount of 0. A bonus or deduction has a positive amount. */
  | "PAY_CORRECTION_AMOUNT_MATCHES_TYPE"
  /** A row that sells goods has quantity 1, and its `unitAmount` is the goods line's amount. */
  | "GOODS_LINE_PRICED_ONCE"
  /** A goods line names its sale movement exactly when the variant's stock is tracked. */
  | "GOODS_LINE_SALE_MATCHES_TRACKING"
  /** The customer's own cloth carries at most a note; stock cloth carries what was sold, discounted by at most its price. */
  | "CLOTH_LINE_WELL_FORMED"
  | "CLOTH_SALE_MATCHES_TRACKING"
  /** `done_here` and `changes` need a note, and only `changes` may set the next trial's day. */
  | "TRIAL_ENTRY_SHAPE"
  /** No brand grants a capability that belongs to the platform. */
  | "ROLE_CONFIG_CAPABILITIES_GRANTABLE";
