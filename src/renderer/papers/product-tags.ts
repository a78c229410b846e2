import type { PrintDocumentOf, PrintJob } from "#bridge/print-job.ts";
import { compareAtPriceIsAbovePrice, resolveVariantPrice, variantLabelFor } from "#shared/business/stock/variants.ts";
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import type { Product } from "#shared/collections/product/product.schema.ts";
import type { TagField } from "#shared/constants/products.ts";
import { type PrintLanguage, printStringsFor } from "#shared/printing/print-strings.ts";
import { isValidEan13 } from "#shared/utils/codes.ts";
import type { Money } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { jobOf } from "#ui/papers/context.ts";
import { formatMoney } from "#ui/utils/amounts.ts";

export type ProductTagDocument = PrintDocumentOf<"product_tag">;

export const MAX_STICKERS_PER_PRINT = 2000;
const MAX_DOCUMENTS_PER_JOB = 500;

type TextField = Exclude<TagField, "price" | "compareAtPrice">;

/** Everything that a variant's sticker can say, as finished text. */
export interface TagFacts extends Readonly<Pick<ProductTagDocument, TextField | "price">> {
  readonly barcode: string;
}

interface TagEntry {
  readonly facts: TagFacts;
  readonly count: number;
}

interface TaggedVariant {
  readonly product: Product;
  readonly variant: ProductVariant;
  readonly branchPrice?: Pick<ProductVariant, "price" | "compareAtPrice"> | null;
  readonly labelName?: string;
}

/** Returns `undefined` when the variant has no valid EAN-13. The shop's own code is preferred to a supplier's. */
export function tagFactsFor(
  { product, variant, branchPrice, labelName }: TaggedVariant,
  brandName: string,
  language: PrintLanguage,
): TagFacts | undefined {
  const printable = variant.barcodes.filter(({ value }) => isValidEan13(value));
  const barcode = printable.find(({ kind }) => kind === "internal") ?? printable[0];
  if (!barcode) return undefined;
  const { price, compareAtPrice } = resolveVariantPrice(variant, branchPrice ?? undefined);
  const perUnit = product.unit === "pcs" ? "" : ` / ${printStringsFor(language).lengthUnits[product.unit]}`;
  const priceText = (amount: Money) => formatMoney(amount) + perUnit;
  const isReduced = compareAtPrice && compareAtPriceIsAbovePrice(price, compareAtPrice);
  return {
    barcode: barcode.value,
    productName: product.title,
    variantLabel: variantLabelFor(product, variant),
    price: { now: priceText(price), was: isReduced ? priceText(compareAtPrice) : undefined },
    skuText: variant.sku,
    label: labelName,
    brandName,
  };
}

export function composeProductTag(
  fields: readonly TagField[],
  { facts, count }: TagEntry,
  taxNote?: string,
): ProductTagDocument {
  if (!Number.isInteger(count) || count < 1) throw new RangeError(`A tag is printed at least once: ${count}.`);
  const ticked = (field: TagField, text: string | undefined) =>
    fields.includes(field) && text?.trim() ? text : undefined;
  const textOf = (field: TextField) => ticked(field, facts[field]);
  const price = fields.includes("price") ? facts.price : undefined;
  return {
    kind: "product_tag",
    paper: "tag50x25",
    count,
    barcode: { value: facts.barcode },
    productName: textOf("productName"),
    variantLabel: textOf("variantLabel"),
    price: price && { now: price.now, was: ticked("compareAtPrice", price.was) },
    skuText: textOf("skuText"),
    label: textOf("label"),
    brandName: textOf("brandName"),
    taxNote,
  };
}

export function composeTagJobs(
  entries: readonly TagEntry[],
  fields: readonly TagField[],
  language: PrintLanguage,
  taxNote?: string,
): PrintJob[] {
  const documents = entries.filter(({ count }) => count > 0).map((entry) => composeProductTag(fields, entry, taxNote));
  return Array.from({ length: Math.ceil(documents.length / MAX_DOCUMENTS_PER_JOB) }, (_, index) =>
    jobOf(language, documents.slice(index * MAX_DOCUMENTS_PER_JOB, (index + 1) * MAX_DOCUMENTS_PER_JOB)),
  );
}

export const stickersIn = ({ documents }: PrintJob): number =>
  sumOf(documents.map((document) => (document.kind === "product_tag" ? document.count : 0)));
