import type { TappeTile } from "#shared/collections/tappe-tile/tappe-tile.schema.ts";

const collator = new Intl.Collator();

/** Sorts tiles as orders name them: by code, as a text. "10" comes before "9". */
export const byCode = (a: Pick<TappeTile, "code">, b: Pick<TappeTile, "code">): number =>
  collator.compare(a.code, b.code);
