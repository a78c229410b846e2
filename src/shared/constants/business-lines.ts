/**
 * What an order can be for. An order's line never changes, and decides its form, workflow and prices.
 *
 * `production`: workshop labour is sold, not goods. `artisanStep`: an artisan does the work.
 */
export const BUSINESS_LINES = {
  tappe: { code: "tappe", name: "Tappe (Embroidery/Print)", nativeName: "تپه", production: true, artisanStep: true },
  sareeg: {
    code: "sareeg",
    name: "Sareeg (Saree Embellishment)",
    nativeName: "سریگ",
    production: true,
    artisanStep: true,
  },
  zehdoozi: {
    code: "zehdoozi",
    name: "Zehdoozi (Hand Embroidery)",
    nativeName: "زہدوزی",
    production: true,
    artisanStep: true,
  },
  mens: { code: "mens", name: "Men's tailoring", nativeName: "مردانہ", production: true, artisanStep: true },
  womens: { code: "womens", name: "Women's tailoring", nativeName: "زنانہ", production: true, artisanStep: true },
  retail: {
    code: "retail",
    name: "Retail (Goods Sold)",
    nativeName: "فروش کالا",
    production: false,
    artisanStep: false,
  },
  // Neither of these two has a Persian or Urdu term.
  alterations: {
    code: "alterations",
    name: "Alterations",
    nativeName: "Alterations",
    production: true,
    artisanStep: true,
  },
  cleaning: {
    code: "cleaning",
    name: "Dry cleaning",
    nativeName: "Dry cleaning",
    production: true,
    artisanStep: false,
  },
} as const;

export type BusinessLine = keyof typeof BUSINESS_LINES;
