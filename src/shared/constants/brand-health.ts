import { keysOf } from "#shared/utils/keys-of.ts";

/** The thresholds at which head office flags a brand as unhealthy, each with its limits. */
export const BRAND_HEALTH_THRESHOLD_LIMITS = {
  /** Days without an order. */
  noOrdersDays: { default: 14, min: 1, max: 90 },
  /** The last 28 days brought at most this percentage of the orders of the 28 before. */
  dropPercent: { default: 50, min: 10, max: 90 },
  /** Days for which a paired terminal or telephone was not seen. */
  silentDeviceDays: { default: 7, min: 1, max: 60 },
} as const;

type BrandHealthThreshold = keyof typeof BRAND_HEALTH_THRESHOLD_LIMITS;
export const BRAND_HEALTH_THRESHOLD_KEYS = keysOf(BRAND_HEALTH_THRESHOLD_LIMITS);

export const DEFAULT_BRAND_HEALTH_THRESHOLDS = Object.fromEntries(
  BRAND_HEALTH_THRESHOLD_KEYS.map((key) => [key, BRAND_HEALTH_THRESHOLD_LIMITS[key].default]),
) as Readonly<Record<BrandHealthThreshold, number>>;
