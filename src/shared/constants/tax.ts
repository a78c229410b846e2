/**
 * How a Pakistani brand or branch stands with the Federal Board of Revenue (FBR). 1: not registered, no sales tax.
 * 2: registered, sales tax applies. 3: integrated, each counter declares its payments and invoices to the FBR.
 */
export const FBR_TIERS = [1, 2, 3] as const;
export type FbrTier = (typeof FBR_TIERS)[number];

/** Whom a line's sales tax is owed to: the FBR, or the authority of a province or of the capital. */
export const TAX_AUTHORITIES = ["fbr", "pra", "srb", "ict", "kpra", "bra"] as const;
export type TaxAuthority = (typeof TAX_AUTHORITIES)[number];

/** Whether a price holds its tax already. */
export const TAX_PRICINGS = ["included", "on_top"] as const;
export type TaxPricing = (typeof TAX_PRICINGS)[number];

/** One rate for everything, or one per business line. */
export const TAX_RATE_MODES = ["single", "per_line"] as const;

/**
 * How a garment made from the shop's own cloth is taxed: as goods, owed to the FBR, or under its own line's rate, code
 * and authority. The first one applies when nothing is set.
 */
export const SHOP_CLOTH_MODES = ["whole_fbr", "split"] as const;
export type ShopClothMode = (typeof SHOP_CLOTH_MODES)[number];

/** Where a counter's point-of-sale id is registered. */
export const FBR_ENVIRONMENTS = ["sandbox", "production"] as const;
/** In digits. */
export const FBR_POS_ID_MAX_LENGTH = 12;

/** In an Emirati brand `strn` holds the TRN. */
export const TAX_REGISTRATION_MAX_LENGTH = { strn: 32, ntn: 16, taxOffice: 80, pctCode: 16 } as const;
/** A tax registration number (TRN) of the Emirates has exactly this many. */
export const TRN_DIGIT_COUNT = 15;
export const BUSINESS_BUYER_NAME_MAX_LENGTH = 120;

export const MAX_TAX_RATE_PERCENT = 100;
/** For a store in the United States. The rate is a multiple of `SALES_TAX_RATE_STEP`. */
export const MAX_SALES_TAX_RATE_PERCENT = 20;
export const SALES_TAX_RATE_STEP = 0.001;

/** Where the FBR's fiscal program listens, on the till's own computer. */
export const FBR_IMS_PORT = 8524;
export const FBR_IMS_PATH = "/api/IMSFiscal";
