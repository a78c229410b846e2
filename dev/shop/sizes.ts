/** How much history a sample shop has, and how busy it was. */
export interface ShopScale {
  readonly days: number;
  readonly ordersPerDay: number;
  /** Added to the most garments or goods that one order of a line can have. */
  readonly extraPieces: number;
  /** The most receipts in which a deposit or a balance is paid. */
  readonly instalments: number;
  /** The share of orders from known customers, once the shop is established. */
  readonly returning: number;
  /** The share of sales of goods that are entered for one customer who stands for all strangers. */
  readonly walkIns: number;
  /** The described goods are repeated under other codes until there are this many variants. */
  readonly variants: number;
  /** How many sales one delivery lasts for. */
  readonly salesPerDelivery: readonly [least: number, most: number];
  /** Absent: stock is never counted. */
  readonly daysBetweenCounts?: number;
  /** Tiles traced from scans, beside the drawn ones. */
  readonly tracedTiles: number;
}

const QUIET = {
  extraPieces: 0,
  instalments: 1,
  returning: 0.65,
  walkIns: 0,
  variants: 0,
  salesPerDelivery: [7, 16],
  tracedTiles: 0,
} as const;

/**
 * `new` is what head office enters before a shop opens, `empty` a shop that is ready for its first customer, `small` the
 * last weeks of a quiet one, `large` a busy one after three years.
 */
export const SHOP_SIZES = {
  new: { ...QUIET, days: 1, ordersPerDay: 0 },
  empty: { ...QUIET, days: 1, ordersPerDay: 0 },
  small: { ...QUIET, days: 45, ordersPerDay: 5 },
  large: {
    days: 3 * 365,
    ordersPerDay: 58,
    extraPieces: 1,
    instalments: 4,
    returning: 0.4,
    walkIns: 0.5,
    variants: 2000,
    salesPerDelivery: [1, 1],
    daysBetweenCounts: 84,
    tracedTiles: 2000,
  },
} as const satisfies Readonly<Record<string, ShopScale>>;
export type ShopSize = keyof typeof SHOP_SIZES;
