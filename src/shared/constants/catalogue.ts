// ── Prices and the attribute form ────────────────────────────────────────────

/** Chosen per garment, never per order. Without a `rush` amount the normal one applies. */
export const PRICING_TIERS = ["normal", "rush"] as const;
export type PricingTier = (typeof PRICING_TIERS)[number];

/** Only a `SELECT` field can carry prices. */
export const ATTRIBUTE_INPUT_TYPES = ["SELECT", "TEXT", "NUMBER"] as const;

/** How a `SELECT` field is rendered. The number of choices is set separately, by its minimum and maximum selections. */
export const ATTRIBUTE_DISPLAY_CONTROLS = ["RADIO", "CHECKBOX", "DROPDOWN"] as const;

/** How a group prints on the work ticket. The default is a row. */
export const ATTRIBUTE_GROUP_TICKET_LAYOUTS = ["row", "grid"] as const;

/** `VARIABLE`: the amount is typed on the order for that one job. */
export const ATTRIBUTE_OPTION_PRICING_TYPES = ["NONE", "FLAT", "PER_UNIT", "VARIABLE"] as const;
export type AttributeOptionPricingType = (typeof ATTRIBUTE_OPTION_PRICING_TYPES)[number];

/** Options of these types must carry a stored price, and options of the others none. */
export const PRICED_OPTION_PRICING_TYPES = [
  "FLAT",
  "PER_UNIT",
] as const satisfies readonly AttributeOptionPricingType[];

/** A layer of a garment's preview: its image follows an input of the form, or is always the same. */
export const DESIGN_LAYER_KINDS = ["dynamic", "static"] as const;
export type DesignLayerKind = (typeof DESIGN_LAYER_KINDS)[number];

// ── Saved measurements on the order form ─────────────────────────────────────

/** `auto_open` opens the picker, `announce` shows how many profiles the customer has, and `off` does neither. */
export const PROFILE_PROMPT_MODES = ["auto_open", "announce", "off"] as const;
export type ProfilePromptMode = (typeof PROFILE_PROMPT_MODES)[number];

/** Why a saved value could not be applied exactly as it was saved. */
export const PROFILE_APPLY_NOTICE_CODES = [
  "field_gone",
  /** The field or its group is retired, or the group is gone. */
  "field_retired",
  "field_type_changed",
  "option_gone",
  /** Applied under its current label. */
  "option_renamed",
  /** A priced choice of the garment, which the profile's answer replaced. */
  "option_replaced",
  /** Applied; its amount must be entered. */
  "needs_amount",
  /** Applied with another quantity than the saved one. */
  "quantity_clamped",
  /** Applied and flagged. */
  "number_out_of_range",
  /** Dropped: the number was saved in another unit. */
  "unit_changed",
  /** Applied and flagged. */
  "text_too_long",
] as const;

// ── Branches, terminals and shelves ──────────────────────────────────────────

export const STORE_STATUSES = ["active", "inactive"] as const;

/** Revoking cuts off a lost or retired machine and keeps its record. */
export const DEVICE_STATUSES = ["active", "revoked"] as const;

export const SHELF_AXIS_KINDS = ["alpha", "numeric"] as const;
export type ShelfAxisKind = (typeof SHELF_AXIS_KINDS)[number];
/** A to Z. */
export const MAX_ALPHA_AXIS_COUNT = 26;
/** The most bins in one grid. */
export const MAX_SHELF_GRID_POSITIONS = 676;

/** Which axis comes first in a bin's label. */
export const SHELF_LABEL_ORDERS = ["row_first", "column_first"] as const;

// ── Orders and artisans' work ────────────────────────────────────────────────

/** Stored for filtering only: what the order's payments add up to is authoritative. */
export const ORDER_PAYMENT_STATUSES = ["unpaid", "partially_paid", "paid"] as const;
export type OrderPaymentStatus = (typeof ORDER_PAYMENT_STATUSES)[number];

/** The outcomes that end an artisan's work on a garment. Only `completed` earns. */
export const CLOSING_ASSIGNMENT_OUTCOMES = ["completed", "reassigned", "released", "cancelled"] as const;

export const DESIGNER_ASSIGNMENT_OUTCOMES = ["in_progress", ...CLOSING_ASSIGNMENT_OUTCOMES] as const;
export type DesignerAssignmentOutcome = (typeof DESIGNER_ASSIGNMENT_OUTCOMES)[number];

/** Why somebody else fixes a fault in an artisan's finished step. `other` needs a note. */
export const REDO_REASONS = ["left", "cannot_do_it", "other"] as const;
export type RedoReason = (typeof REDO_REASONS)[number];
