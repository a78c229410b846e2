/*
 * Turns a request for product tags into print jobs, or into a failure that says why nothing or
 * only a part was sent. The checks run from cheap to costly: the brand's inventory switch, the
 * number of stickers, then the rows in the local database, with one pull if some are missing. Jobs
 * are composed only when each row was found and has facts to print, and they are sent in order
 * until one fails.
 */
import { firstValueFrom } from "rxjs";
import { log } from "#bridge/page/client.ts";
import { isInventoryEnabled, resolveInventorySettings } from "#shared/business/stock/inventory-settings.ts";
import type { Store } from "#shared/collections/store/store.schema.ts";
import { resolvePrintLanguage } from "#shared/printing/print-strings.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import { goodsCatalogue$ } from "#ui/db/catalogue/goods-catalogue.ts";
import { pullCollections } from "#ui/db/replication/pull-collections.ts";
import { productLabels$, taggedVariantOf } from "#ui/db/tags/product-labels.ts";
import { LOG_SCOPE, type TagPrintRequest } from "#ui/features/print-requests/requests.ts";
import type { PrintingTill } from "#ui/features/printing/paper-contexts.ts";
import { notPrinted, type PrintOutcome } from "#ui/features/printing/print-outcome.ts";
import { sendTagJobs } from "#ui/features/printing/send-job.ts";
import { composeTagJobs, MAX_STICKERS_PER_PRINT, tagFactsFor } from "#ui/papers/product-tags.ts";
import { tagTaxNoteFor } from "#ui/papers/tax-blocks.ts";

const CATALOGUE_COLLECTIONS = [
  "products",
  "product_variants",
  "product_variant_store_prices",
  "product_labels",
] as const;
const SKUS_NAMED = 3;

type Till = PrintingTill & { readonly store: Store };

/** No sticker is printed unless every row can be. Never rejects. */
export async function printTagsRequest(till: Till, request: TagPrintRequest): Promise<PrintOutcome> {
  try {
    return await checkAndPrint(till, request);
  } catch (error) {
    // Only the name of the error goes to the log, and the caller gets a fixed text in place of its
    // message.
    const reason = error instanceof Error ? error.name : "unknown";
    log.error(LOG_SCOPE, "a tags request failed unexpectedly", { id: request.id, reason });
    return notPrinted("INTERNAL_ERROR", "The tags could not be composed.");
  }
}

async function checkAndPrint(till: Till, { id, tags }: TagPrintRequest): Promise<PrintOutcome> {
  const { brand, store } = till;
  if (!isInventoryEnabled(brand)) {
    return notPrinted("INVARIANT_VIOLATED", "Clothing inventory is switched off for this brand.");
  }
  // The limit is on stickers, not rows: two rows with counts of 30 and 20 make 50.
  const total = sumOf(tags.map(({ count }) => count));
  if (total > MAX_STICKERS_PER_PRINT) {
    const reason = `This request is for ${total} tags; a till prints at most ${MAX_STICKERS_PER_PRINT} at a time.`;
    return notPrinted("VALIDATION_FAILED", reason);
  }

  let rows = await rowsOnThisTill(till, tags);
  // `rowsOnThisTill` leaves out the variants it cannot find, so a shorter list means that some are
  // missing. A request whose rows are all here makes no pull.
  if (rows.length < tags.length) {
    await pullCollections(till.database, CATALOGUE_COLLECTIONS);
    // The first rows are a snapshot from before the pull, so they must be read again.
    rows = await rowsOnThisTill(till, tags);
  }
  if (rows.length < tags.length) {
    const reason = `${tags.length - rows.length} of the ${tags.length} products asked for are not on this till.`;
    return notPrinted("RECORD_NOT_FOUND", reason);
  }
  // These rows were found but have no facts for a tag, which a pull was not tried for.
  const unprintable = rows.filter(({ facts }) => !facts).map(({ sku }) => sku);
  if (unprintable.length > 0) {
    return notPrinted("INVARIANT_VIOLATED", `No barcode that can be printed for ${skuList(unprintable)}.`);
  }

  const language = resolvePrintLanguage(till.language);
  // Each row has facts by now, so this drops none; the test is there to narrow the type.
  const entries = rows.flatMap(({ facts, count }) => (facts ? [{ facts, count }] : []));
  const { tagFields } = resolveInventorySettings(brand);
  const jobs = composeTagJobs(entries, tagFields, language, tagTaxNoteFor({ brand, store, language }));
  if (jobs.length === 0) return notPrinted("INTERNAL_ERROR", "There was nothing to print.");

  const { sent, failure } = await sendTagJobs(jobs, false);
  // A failure before the first sticker is returned whole, with its fault and papers. A later one
  // keeps only its code and reason, with the count added, such as "(20 of 50 tags had already been
  // sent.)".
  if (failure && sent === 0) return failure;
  if (failure) return notPrinted(failure.code, `${failure.reason} (${sent} of ${total} tags had already been sent.)`);
  log.info(LOG_SCOPE, "tags sent to the printer", { id, rows: tags.length, jobs: jobs.length });
  return { ok: true };
}

async function rowsOnThisTill({ database, brand, store, language }: Till, tags: TagPrintRequest["tags"]) {
  // Takes the first value of each stream and then unsubscribes, so the rows do not follow later
  // changes.
  const [catalogue, labels] = await Promise.all([
    firstValueFrom(goodsCatalogue$(database, { brandId: brand.id, storeId: store.id })),
    firstValueFrom(productLabels$(database, brand.id)),
  ]);
  return tags.flatMap(({ variantId, count }) => {
    const tagged = taggedVariantOf(catalogue, labels, variantId);
    if (!tagged) return [];
    return { count, sku: tagged.variant.sku, facts: tagFactsFor(tagged, brand.name, resolvePrintLanguage(language)) };
  });
}

function skuList(skus: readonly string[]): string {
  const named = skus.slice(0, SKUS_NAMED).join(", ");
  // Five SKUs give the first three "and 2 more"; three or fewer are all named.
  return skus.length > SKUS_NAMED ? `${named} and ${skus.length - SKUS_NAMED} more` : named;
}
