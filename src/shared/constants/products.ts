import { MAX_QUANTITY_PRECISION } from "#shared/constants/field-limits.ts";

// ── Units, statuses and kinds ────────────────────────────────────────────────

/** What one unit of a product is, and the most decimal places that a quantity in it may have. */
export const PRODUCT_UNITS = {
  pcs: { code: "pcs", maxPrecision: 0 },
  m: { code: "m", maxPrecision: MAX_QUANTITY_PRECISION },
  /** The traditional cloth length. */
  gaz: { code: "gaz", maxPrecision: MAX_QUANTITY_PRECISION },
  cm: { code: "cm", maxPrecision: 0 },
} as const;
export type ProductUnit = keyof typeof PRODUCT_UNITS;

/** Each has a list of quick lengths of its own. */
export const LENGTH_UNITS = ["m", "gaz", "cm"] as const satisfies readonly ProductUnit[];
export type LengthUnit = (typeof LENGTH_UNITS)[number];
export const MAX_QUICK_LENGTHS = 8;

export const PRODUCT_STATUSES = ["draft", "active", "archived"] as const;

/** `stock` is drawn from the branch's goods and sold; `own` is brought by the customer. */
export const CLOTH_KINDS = ["stock", "own"] as const;
export type ClothKind = (typeof CLOTH_KINDS)[number];

/** A variant has exactly one `internal` barcode and any number of a supplier's. */
export const BARCODE_KINDS = ["internal", "supplier"] as const;

/** Whether people who count stock see the quantity that the books expect. */
export const COUNT_MODES = ["blind", "show_expected"] as const;

/** What a price tag may print beside its barcode. `compareAtPrice` prints only beside `price`. */
export const TAG_FIELDS = [
  "productName",
  "variantLabel",
  "price",
  "compareAtPrice",
  "skuText",
  "label",
  "brandName",
] as const;
export type TagField = (typeof TAG_FIELDS)[number];

/** The statuses of a head-office job that fetches a product's photo from an outside catalogue. */
export const PHOTO_FETCH_STATUSES = ["pending", "fetching", "fetched", "attached", "failed"] as const;

// ── Limits of the goods catalogue ────────────────────────────────────────────

export const MAX_PRODUCT_OPTIONS = 3;
export const MAX_PRODUCT_OPTION_VALUES = 50;
/** Also the most variants that one product composition creates at once. */
export const MAX_ACTIVE_VARIANTS_PER_PRODUCT = 100;
/** Rows of one bulk product, variant or stock request. */
export const MAX_BULK_ROWS = 500;
export const MAX_PRODUCT_IMAGES = 20;
export const MAX_PRODUCT_COLLECTIONS = 20;
/** The internal barcode included. */
export const MAX_BARCODES_PER_VARIANT = 20;
export const MAX_PRODUCT_TITLE_LENGTH = 120;
/** Applies to an option's name and to a value's label. */
export const MAX_PRODUCT_OPTION_LABEL_LENGTH = 40;
export const MAX_TAX_CATEGORY_LENGTH = 40;
export const MAX_PRODUCT_CODE_LENGTH = 12;
export const MAX_OPTION_VALUE_CODE_LENGTH = 6;
export const MAX_SKU_LENGTH = 40;
/** Applies to categories, collections and labels. */
export const MAX_PRODUCT_LIST_NAME_LENGTH = 60;
/** An outside catalogue's reference to a product or variant. */
export const MAX_EXTERNAL_REF_LENGTH = 200;
export const PRODUCT_IMPORT_LIMITS = { maxProducts: 1000 } as const;
/** Also the largest page of a branch's stock list. */
export const MAX_PRODUCT_EXPORT_IDS = 100;
/** Rows that one run of the photo-fetching job claims. */
export const PHOTO_FETCH_LIMITS = { minRunLimit: 1, maxRunLimit: 10 } as const;
