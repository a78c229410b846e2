import type { AnyCollectionName } from "#shared/registry/schemas.ts";

/** A write has to wait for the page that is being read, so a page should take about ten milliseconds. */
const PAGE_SIZE = 128;

/** A document of these collections can be a megabyte long. */
const LARGE_DOCUMENTS: readonly string[] = ["tappe_tiles", "garment_designs"] satisfies AnyCollectionName[];
const LARGE_DOCUMENTS_PAGE_SIZE = 8;

/** For reads that return ids only. */
export const ID_PAGE_SIZE = 1000;

export const pageSizeOf = (table: string): number =>
  LARGE_DOCUMENTS.includes(table) ? LARGE_DOCUMENTS_PAGE_SIZE : PAGE_SIZE;
