import { firstValueFrom } from "rxjs";
import type { ProductVariant } from "#shared/collections/product-variant/product-variant.schema.ts";
import type { Product } from "#shared/collections/product/product.schema.ts";
import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { money } from "#shared/utils/money.ts";
import { attributeChain$ } from "#ui/db/catalogue/attribute-chain.ts";
import { newId } from "#ui/db/ids.ts";
import { type CommitContext, commitDraft, prepareStoredDraft } from "#ui/db/orders/commit-draft.ts";
import { createDraft, updateDraftHeader } from "#ui/db/orders/drafts.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { issueNumbers, openTestTill } from "#ui/db/testing/till.ts";
import { type HostAnswers, standInForHost } from "#ui/testing/host.ts";

export type TestCounter = Awaited<ReturnType<typeof openTestCounter>>;

/** A garment of the men's line with its one required answer: it costs 1000, or 1500 in a rush. */
export const SHIRT = [{ fieldId: "cut", selectedOptions: [{ optionId: "shirt", quantity: 1 }] }];

/** A test till that can take orders: it keeps stock, puts cloth on orders and has a form for the men's line. */
export async function openTestCounter(answers: HostAnswers = {}) {
  const host = standInForHost({ ...issueNumbers(), ...answers });
  const { database, context } = await openTestTill();
  const { brandId, storeId } = context;
  const live = { brandId, deletedAt: "", active: true };
  await database.brands.modify(brandId, (brand) => ({
    ...brand,
    enabledBusinessLines: ["mens", "retail"],
    inventoryEnabled: true,
    inventorySettings: { countMode: "blind", crossBranchReturns: false, tagFields: [], clothOnTickets: true },
  }));
  await database.customers.insert(documentFor("customers", { id: "customer", brandId, deletedAt: "" }));
  await database.attribute_groups.insert(
    documentFor("attribute_groups", { ...live, id: "style", label: "Style", businessLine: "mens" }),
  );
  await database.attribute_fields.insert(
    documentFor("attribute_fields", { ...live, id: "cut", groupId: "style", inputType: "SELECT", minSelections: 1 }),
  );
  await database.attribute_options.insert(
    documentFor("attribute_options", {
      ...live,
      id: "shirt",
      fieldId: "cut",
      label: "Shirt",
      ordinal: 0,
      pricingType: "FLAT",
      price: { normal: money(1000, "IRT"), rush: money(1500, "IRT") },
    }),
  );

  const move = (variantId: string, movement: Partial<StockMovement>) =>
    database.stock_movements.insert(
      documentFor("stock_movements", {
        id: newId(),
        brandId,
        storeId,
        productId: variantId,
        variantId,
        occurredAt: "2026-01-01T00:00:00.000Z",
        ...movement,
      }),
    );

  /** A product with one tracked variant at 200 a unit, both under `id`. */
  async function stock(
    id: string,
    onHand: number,
    product: Partial<Product> = {},
    variant: Partial<ProductVariant> = {},
  ) {
    await database.products.insert(
      documentFor("products", {
        id,
        brandId,
        deletedAt: "",
        title: id,
        status: "active",
        unit: "m",
        quantityPrecision: 2,
        options: [],
        sellWhenOutOfStock: false,
        ...product,
      }),
    );
    await database.product_variants.insert(
      documentFor("product_variants", {
        ...live,
        id,
        productId: id,
        optionValueIds: [],
        price: money(200, "IRT"),
        tracked: true,
        ...variant,
      }),
    );
    if (onHand > 0) await move(id, { reason: "received", quantity: onHand });
  }

  /** Returns the id of a draft that has its customer. */
  async function draftFor(businessLine: BusinessLine): Promise<string> {
    const { id } = await createDraft(database, context);
    await updateDraftHeader(database, id, { businessLine, customerId: "customer" });
    return id;
  }

  const commitContext = async (): Promise<CommitContext> => ({
    ...context,
    user: { role: "store_manager", active: true, storeIds: [storeId] },
    roleConfigs: [],
    currencyCode: "IRT",
    chain: await firstValueFrom(attributeChain$(database, { brandId, storeId, businessLine: "mens" })),
    businessLineWorkflow: undefined,
    customerName: "Omid",
    customerPhone: "09121234567",
  });

  /** Prepares and commits, as the screen does. */
  async function take(draftId: string, changes: Partial<CommitContext> = {}) {
    const prepared = await prepareStoredDraft(database, draftId, { commitsNow: true });
    if (prepared.kind === "already_taken") return prepared;
    return commitDraft(database, prepared.draft, { ...(await commitContext()), ...changes });
  }

  return { database, context, host, stock, move, draftFor, commitContext, take };
}
