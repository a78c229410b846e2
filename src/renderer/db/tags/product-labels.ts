import { map, type Observable } from "rxjs";
import { type GoodsCatalogue, saleSourceOf } from "#ui/db/catalogue/goods-catalogue.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** By the label's id. */
export type LabelNames = ReadonlyMap<string, string>;

/** Retired labels are included: products still carry them. */
export const productLabels$ = (database: TillDatabase, brandId: string): Observable<LabelNames> =>
  database.product_labels
    .find({ selector: { deletedAt: "", brandId }, index: ["deletedAt", "brandId"] })
    .$.pipe(map((labels) => new Map(labels.map(({ id, name }) => [id, name]))));

/** What a variant's sticker is made from; `undefined` when the variant or its product is not on this till. */
export function taggedVariantOf(catalogue: GoodsCatalogue, labels: LabelNames, variantId: string) {
  const source = saleSourceOf(catalogue, variantId);
  return source && { ...source, labelName: labels.get(source.product.labelId ?? "") };
}
