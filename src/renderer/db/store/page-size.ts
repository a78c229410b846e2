import type { AnyCollectionName } from "#shared/registry/schemas.ts";

/** A write has to wait for the page that is being read, so a page should take about ten milliseconds. */
export const PAGE_SIZE = 128;

/** Smaller pages for longer documents. A tile or a design can be a megabyte long. */
const PAGE_SIZES: Readonly<Partial<Record<string, number>>> = {
  order_details: 64,
  customer_profiles: 64,
  garment_designs: 8,
  // Most are a few kilobytes, and a library of thousands is read whole whenever a design is shown.
  tappe_tiles: 32,
} satisfies Partial<Record<AnyCollectionName, number>>;

/** For reads that return ids only. */
export const ID_PAGE_SIZE = 1000;

export const pageSizeOf = (table: string): number => PAGE_SIZES[table] ?? PAGE_SIZE;
