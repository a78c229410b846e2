import { expect, onTestFinished, test, vi } from "vitest";
import type { PrintJob } from "#bridge/print-job.ts";
import type { PullPage } from "#bridge/sync.ts";
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import { startReplication, stopReplication } from "#ui/db/replication/replication.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID, openTestTill } from "#ui/db/testing/till.ts";
import { printTagsRequest } from "#ui/features/print-requests/tags-request.ts";
import { standInForHost } from "#ui/testing/host.ts";

test("tags of a product that head office has just created are printed after a pull", async () => {
  const { database, context } = await openTestTill();
  const common = { brandId: BRAND_ID, deletedAt: "" };
  const barcodes: ProductVariant["barcodes"] = [{ kind: "internal", value: "2000000000008" }];
  const created = {
    products: documentFor("products", { id: "shawl", ...common }),
    product_variants: documentFor("product_variants", { id: "red", productId: "shawl", barcodes, ...common }),
  };
  let isCreated = false;
  const pageOf = (collection: string): PullPage => {
    const document = isCreated && created[collection as keyof typeof created];
    // Only two collections have a document here. Any other name, and every name while `isCreated`
    // is false, gets an empty page.
    return { documents: document ? [{ ...document, _deleted: false }] : [], checkpoint: { updatedAt: "1", id: "x" } };
  };
  const print = vi.fn<(request: { readonly job: PrintJob }) => void>();
  standInForHost({
    "sync:start": () => ({ state: "online", since: "2026-01-01T00:00:00.000Z" }),
    "sync:stop": () => {},
    "sync:pull": ({ collection }) => pageOf(collection),
    "sync:push": () => ({ conflicts: [], rejected: [] }),
    "print:document": print,
  });
  await startReplication(database, BRAND_ID, context.storeId);
  onTestFinished(() => stopReplication());

  // With inventory switched off, the request would be refused before a row is looked up.
  const brand = { ...(await database.brands.get(BRAND_ID))!, inventoryEnabled: true };
  const store = documentFor("stores", { id: context.storeId, brandId: BRAND_ID });
  // Turned on only after `startReplication` has resolved, so the pulls answered until then brought
  // no product.
  isCreated = true;
  const tags = [{ variantId: "red", count: 2 }];
  const till = { database, brand, store, language: "en" } as const;
  expect(await printTagsRequest(till, { id: "request", kind: "product_tags", tags })).toEqual({ ok: true });
  // Two stickers of one variant are one document with a count of 2, not two documents.
  expect(print.mock.calls[0]?.[0].job.documents).toMatchObject([{ count: 2, barcode: { value: "2000000000008" } }]);
});
