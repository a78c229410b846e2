/*
 * Opens the till's database inside a page and hangs a `counter` of actions on the global object
 * for a test or benchmark to call. The actions share that one database, and `load` has to come
 * first, because the others look up a brand, a customer and a store manager in it. Taking an order
 * runs in three stages: a draft is filled, what the commit needs is gathered, and a returned
 * function commits. Keeping these apart lets the benchmark time the commit alone and lets the
 * selling loop prepare every order before it takes the first.
 */
import { firstValueFrom } from "rxjs";
import { priceDraft } from "#shared/business/orders/price-draft.ts";
import { activeGroupsOf, type AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import { clothGate } from "#shared/business/stock/inventory-settings.ts";
import { numberEntry } from "#shared/collections/order-draft/draft-edits.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { attributeChain$ } from "#ui/db/catalogue/attribute-chain.ts";
import { resolveBarcode } from "#ui/db/catalogue/barcodes.ts";
import { goodsCatalogue$ } from "#ui/db/catalogue/goods-catalogue.ts";
import { searchGoods } from "#ui/db/catalogue/goods-search.ts";
import { asUserId } from "#ui/db/ids.ts";
import { initDatabase } from "#ui/db/open/database.ts";
import { commitDraft, type CommitOutcome, prepareStoredDraft } from "#ui/db/orders/commit-draft.ts";
import { setDraftCloth } from "#ui/db/orders/draft-cloth.ts";
import { addDraftGarment } from "#ui/db/orders/draft-garments.ts";
import { addGoods, setGoodsOverride } from "#ui/db/orders/draft-goods.ts";
import { readDraft, reuseOrCreateDraft, setDraftTrialDate, updateDraftHeader } from "#ui/db/orders/drafts.ts";
import { pendingWrites$ } from "#ui/db/outbox/outbox.ts";
import { readLedger } from "#ui/db/payments/ledger.ts";
import { recordPayments } from "#ui/db/payments/record-payments.ts";
import { recordRefunds } from "#ui/db/payments/refunds.ts";
import { voidPayment } from "#ui/db/payments/void-payment.ts";
import { handOverWithPayment } from "#ui/db/shelves/hand-over.ts";
import { onHandByVariant$ } from "#ui/db/stock/on-hand.ts";
import { readStockSources } from "#ui/db/stock/stock-sources.ts";
import { draftDesignCapturer } from "#ui/db/tappe/design-capture.ts";
import { tender } from "#ui/db/testing/cash-desk.ts";
import { finishFirstPull } from "#ui/db/testing/first-pull.ts";
import { issueNumbers } from "#ui/db/testing/till.ts";
import { standInForHost } from "#ui/testing/host.ts";
import { timed } from "./timed.ts";

/* Order taking over real IndexedDB, without screens, for `tests/orders.test.ts` and `tests/bench/orders.bench.ts`. */

type Till = Branch & { readonly deviceId: string };
/**
 * With `never` as element type the arrays fit the `restore` of whichever collection is named, so
 * document shapes are not checked here.
 */
type Documents = Partial<Record<CollectionName, readonly never[]>>;

// Set up before the database opens. The `counter` at the end is assigned only after both, so once
// it exists the database is ready.
standInForHost(issueNumbers());
const database = await initDatabase();

/** Stores documents as head office's: none of them is queued to be sent. */
async function load(documents: Documents): Promise<void> {
  // Collections are stored one after another in the order given. The first refusal is thrown, and
  // what was stored before it stays.
  for (const [name, all] of Object.entries(documents)) {
    const { refused } = await database[name as CollectionName].restore(all);
    if (refused[0]) throw refused[0].error;
  }
}

async function shopOf(till: Till) {
  const brand = await database.brands.get(till.brandId);
  // Whichever customer comes first will do, as the orders only need one.
  const [customer] = await database.customers.find({ limit: 1 }).exec();
  const users = await database.users
    .find({ selector: { deletedAt: "", brandId: till.brandId }, index: ["deletedAt", "brandId", "username"] })
    .exec();
  // The manager acts for every step here and approves the stock overrides, so a shop without one
  // cannot be used.
  const manager = users.find(({ role }) => role === "store_manager");
  if (!brand || !customer || !manager) throw new Error("The shop is not loaded.");
  const catalogue = await firstValueFrom(goodsCatalogue$(database, till));
  return { brand, customer, manager, catalogue };
}

/** An answer to every question of the form. */
const answersTo = (chain: AttributeChain): GarmentEntry[] =>
  activeGroupsOf(chain)
    .flatMap(({ fields }) => fields)
    .map((field) => {
      // Defaults build on each other from left to right: without a maximum the minimum serves as
      // one, and without either both are 1.
      const { id: fieldId, inputType, minValue = 1, maxValue = minValue, minSelections = 0 } = field;
      // Takes the middle, rounded up to a whole number: 10 to 15 gives 13.
      if (inputType === "NUMBER") return numberEntry(field, Math.ceil((minValue + maxValue) / 2));
      if (inputType === "TEXT") return { fieldId, textValue: "101" };
      // Inactive options are left out, as is anything offered for another field.
      const offered = chain.options.filter((option) => option.active && option.fieldId === fieldId);
      // Picks one option even where none is required, so that optional questions are answered too.
      // A field that offers nothing gets an empty list. An option with variable pricing has no
      // fixed price to go by, so an amount is sent along.
      const selectedOptions = offered.slice(0, minSelections || 1).map(({ id, pricingType, quantityMin = 1 }) => ({
        optionId: id,
        quantity: quantityMin,
        ...(pricingType === "VARIABLE" && { amount: 500 }),
      }));
      return { fieldId, selectedOptions };
    });

/** Fills a draft with three lines and all that its business line can carry. Returns its id. */
async function fillDraft(till: Till, businessLine: BusinessLine): Promise<string> {
  const { brand, customer, manager, catalogue } = await shopOf(till);
  const { id } = await reuseOrCreateDraft(database, { ...till, businessLine, promisedDeliveryDate: "2099-01-20" });
  await updateDraftHeader(database, id, { customerId: customer.id, discountAmount: 100, notes: "For the wedding" });
  const variants = [...catalogue.variants.values()];
  // One override serves each goods line and the stock cloth. Its quantity equals that of the first
  // goods line, the largest one asked for.
  const override = {
    approvedById: manager.id,
    approvedByName: manager.name,
    reason: "count_wrong",
    quantity: 9000,
  } as const;

  if (businessLine === "retail") {
    // Takes the last three variants of the catalogue: the first of them in the large quantity, the
    // others once each.
    for (const [at, { id: variantId }] of variants.slice(-3).entries()) {
      const { orderDetailId } = await addGoods(database, id, { variantId, quantity: at === 0 ? override.quantity : 1 });
      // Follows `addGoods` because the override is attached to the line id which that call
      // returns.
      await setGoodsOverride(database, id, orderDetailId, override);
    }
    return id;
  }
  const entries = answersTo(await firstValueFrom(attributeChain$(database, { ...till, businessLine })));
  // The ids of the first two garments are kept for their cloth below; the third stays without any.
  const ofOwnCloth = await addDraftGarment(database, id, "rush", entries);
  const ofOurCloth = await addDraftGarment(database, id, "normal", entries);
  await addDraftGarment(database, id, "normal", entries);
  // Ten days before the promised delivery, and both dates lie far enough ahead not to pass while
  // the tests are in use.
  await setDraftTrialDate(database, id, "2099-01-10");
  // Looks for cloth as the first variant whose product is not counted in pieces, since 2.5 of it
  // is asked for below. A variant with an unknown product qualifies as well.
  const variantId = variants.find(({ productId }) => catalogue.products.get(productId)?.unit !== "pcs")?.id;
  // Without such a variant, or where the gate holds cloth back for this business line, the
  // garments stay without cloth and the draft is still complete enough to return.
  if (variantId && !clothGate(brand, businessLine)) {
    await setDraftCloth(database, id, ofOwnCloth, { kind: "own", note: "On the bias" });
    await setDraftCloth(database, id, ofOurCloth, {
      kind: "stock",
      variantId,
      quantity: 2.5,
      discountAmount: 10,
      override,
    });
  }
  return id;
}

/** Gathers what the screen holds already, and returns what confirming the payment runs. */
async function readyToTake(till: Till, draftId: string): Promise<() => Promise<CommitOutcome>> {
  const { brand, customer, manager } = await shopOf(till);
  // A draft that names no business line is treated as retail.
  const { businessLine = "retail" } = await readDraft(database, draftId);
  const chain = await firstValueFrom(attributeChain$(database, { ...till, businessLine }));
  // Preparing the draft belongs to the confirmed step, so it runs when the function is called and
  // is part of the measured commit.
  return async () => {
    const prepared = await prepareStoredDraft(database, draftId);
    // Each draft is taken once here, so meeting one whose order already exists is an error and not
    // an outcome to return.
    if (prepared.kind === "already_taken") throw new Error("A draft outlived its order.");
    return commitDraft(database, prepared.draft, {
      ...till,
      actor: { userId: asUserId(manager.id), name: manager.name },
      user: manager,
      roleConfigs: [],
      currencyCode: brand.currencyCode,
      chain,
      businessLineWorkflow: brand.businessLineWorkflow,
      customerName: customer.name,
      customerPhone: customer.phone,
      captureDesigns: draftDesignCapturer(database, till.brandId, chain),
    });
  };
}

/**
 * Hands back the commit's outcome as it is, so the caller has to check its kind.
 */
const takeOrder = async (till: Till, businessLine: BusinessLine) =>
  (await readyToTake(till, await fillDraft(till, businessLine)))();

/** An advance in two tenders, of which one is partly refunded and one voided; the rest is paid at hand-over. */
async function settleOrder(till: Till, orderId: string): Promise<void> {
  const { brand, manager } = await shopOf(till);
  // No final invoice is written before that.
  await finishFirstPull(database, till);
  const { currencyCode } = brand;
  const actor = { userId: asUserId(manager.id), name: manager.name };
  // The manager is limited to this till's store, whatever stores the stored user has.
  const context = { ...till, actor, user: { ...manager, storeIds: [till.storeId] }, roleConfigs: [], currencyCode };
  const advance = await recordPayments(database, orderId, [tender("card", 300), tender("cash", 200)], context);
  // Ids are picked by position, so card must stay first and cash second in the tenders above.
  const [card = "", cash = ""] = advance.written.map(({ id }) => id);
  // Gives 100 in cash against the card payment of 300, so a refund by another method than the
  // payment's is covered too.
  await recordRefunds(database, orderId, [{ ...tender("cash", 100), refundsPaymentId: card }], context);
  // Voids the whole cash tender of 200, which leaves 200 of the advance: 300 by card less the 100
  // refunded.
  await voidPayment(database, cash, "Mis-keyed", context);

  // Read after the refund and the void, so that the balance paid at hand-over takes both in.
  const { balanceDue, garments } = await readLedger(database, orderId, currencyCode);
  const ids = garments.map(({ id }) => id);
  // Sets each garment's status directly, without the workshop steps that would lead to it.
  for (const id of ids) await database.order_details.modify(id, (one) => ({ ...one, status: "ready_for_delivery" }));
  await handOverWithPayment(database, orderId, ids, [tender("card", balanceDue)], context);
}

/** Takes orders until it is killed, naming each draft by its token before the commit begins. */
async function keepSelling(till: Till): Promise<void> {
  const drafts = [];
  // Eight drafts are filled one at a time, before any of them is taken.
  for (let count = 0; count < 8; count++) drafts.push(await readDraft(database, await fillDraft(till, "retail")));
  const takes = await Promise.all(drafts.map(({ id }) => readyToTake(till, id)));
  // Printed before the first commit, so that whoever ends the page knows every token and can later
  // look for each among the drafts or the orders.
  console.log(drafts.map(({ trackingToken }) => trackingToken).join(" "));
  // One commit at a time, so an interruption finds at most one order under way: those before it
  // are done and those after it are still drafts.
  for (const take of takes) await take();
}

/** Takes every draft that is still there, as the cashier would after a restart. */
async function takeParked(till: Till): Promise<void> {
  // The list is read once, and each order is finished before the next is gathered.
  for (const { id } of await database.order_drafts.find().exec()) await (await readyToTake(till, id))();
}

const draftTokens = async () => (await database.order_drafts.find().exec()).map(({ trackingToken }) => trackingToken);

/** Every document that waits for head office. */
async function unsent() {
  // A pending row only names its document, so the document is read separately and shows its
  // present state, not the one it had when queued.
  const rows = await firstValueFrom(pendingWrites$(database));
  return Promise.all(
    rows.map(async ({ collectionName, documentId }) => ({
      collection: collectionName,
      document: await database[collectionName].get(documentId),
    })),
  );
}

/** Milliseconds, each step as often as it is listed. */
async function measure(till: Till) {
  const figures = { start: [] as number[], scan: [] as number[], search: [] as number[], commit: [] as number[] };
  // Measured once and first, before this function has read anything else. The two reads run side
  // by side, so the figure is that of the slower one and not their sum.
  figures.start.push(await timed(() => Promise.all([shopOf(till), firstValueFrom(onHandByVariant$(database, till))])));
  const { brand, catalogue } = await shopOf(till);
  const chain = await firstValueFrom(attributeChain$(database, { ...till, businessLine: "retail" }));
  const barcodes = [...catalogue.barcodes.keys()];
  const stock = () => firstValueFrom(onHandByVariant$(database, till));

  // Covers the whole path from barcode to priced ticket: the catalogue is read again, the goods
  // are added, then draft and stock sources are read and priced. The price is thrown away, as only
  // the time counts.
  async function scan(draftId: string, barcode: string): Promise<void> {
    const verdict = resolveBarcode((await firstValueFrom(goodsCatalogue$(database, till))).barcodes, barcode);
    // A miss would end early and look fast, so it stops the measurement instead.
    if (verdict.kind !== "found") throw new Error(`${barcode} did not scan.`);
    await addGoods(database, draftId, { variantId: verdict.variant.id, quantity: 1 });
    const { garments } = await readDraft(database, draftId);
    const sources = await readStockSources(database, { ...till, currencyCode: brand.currencyCode });
    const { businessLineWorkflow } = brand;
    priceDraft(garments, "retail", { ...till, ...sources, chain, brand, businessLineWorkflow, tax: undefined });
  }

  for (let round = 0; round < 15; round++) {
    const draftId = await fillDraft(till, "retail");
    figures.scan.push(await timed(() => scan(draftId, barcodes.at(-1) ?? "")));
    // Searches for "0" up to "14", a different text each round. The catalogue is already in hand,
    // but reading the stock is part of the time.
    figures.search.push(await timed(async () => searchGoods(catalogue, await stock(), { text: String(round) })));
    // Gathered outside the timer, as the screen would hold this before the cashier confirms.
    const take = await readyToTake(till, draftId);
    figures.commit.push(await timed(take));
  }
  // Counts every order still waiting to be sent, including those taken before this call.
  return { ...figures, orders: (await unsent()).filter(({ collection }) => collection === "orders").length };
}

Object.assign(globalThis, {
  counter: { load, takeOrder, settleOrder, keepSelling, takeParked, draftTokens, unsent, measure },
});
