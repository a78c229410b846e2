import { regroupAnswers } from "#shared/business/pricing/compose-garment.ts";
import { canEditOrderDetail } from "#shared/business/workshop/garment-status.ts";
import type { AppliedField } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { newId } from "#ui/db/ids.ts";
import { mergeFieldwise, sharedFields } from "#ui/db/merge/fields.ts";
import { sameJson } from "#ui/db/store/plain.ts";

/* Merges an order or a garment that two tills amended while offline. */

type Fields = Readonly<Record<string, unknown>>;

/** A garment's answers and their price. They are merged together, or the price might not match the answers. */
type Quote = Pick<OrderDetail, "appliedAttributes" | "unitAmount" | "pricingTier">;

const quoteOf = ({ appliedAttributes, unitAmount, pricingTier }: Fields) =>
  ({ appliedAttributes, unitAmount, ...(pricingTier !== undefined && { pricingTier }) }) as Quote;

/**
 * Merges the answers field by field, so that a chest corrected here and a collar changed there are both kept, and
 * recomputes the price. Prices of different tiers cannot be mixed, so in that case the newer side's whole quote wins.
 */
export function mergeQuotes(master: Fields, fork: Fields, ancestor: Fields, masterIsNewer: boolean): Partial<Quote> {
  const [mine, theirs, common] = [quoteOf(master), quoteOf(fork), quoteOf(ancestor)];
  if (sameJson(mine, common) || sameJson(theirs, common) || sameJson(mine, theirs)) return {};
  const [newer, older] = masterIsNewer ? [mine, theirs] : [theirs, mine];
  if (!sameTier(mine, theirs)) return newer;
  const answers = mergeFieldwise(answersOf(mine), answersOf(theirs), answersOf(common), masterIsNewer);
  const groups = [...newer.appliedAttributes, ...older.appliedAttributes];
  return regroupAnswers(groups, Object.values(answers) as AppliedField[], newer.unitAmount.currencyCode);
}

/** `sharedFields` for a garment's answers. Empty if the answers were not sent, or prices of different tiers would mix. */
export function sharedQuote(master: Fields, sent: Fields, base: Fields): Partial<Quote> {
  const [shown, given, earlier] = [quoteOf(master), quoteOf(sent), quoteOf(base)];
  if (sameAnswers(given, earlier) || sameAnswers(given, shown)) return {};
  if (!sameTier(given, earlier) || !sameTier(given, shown)) return {};
  const answers = sharedFields(answersOf(shown), answersOf(given), answersOf(earlier));
  const groups = [...given.appliedAttributes, ...earlier.appliedAttributes];
  return regroupAnswers(groups, Object.values(answers) as AppliedField[], given.unitAmount.currencyCode);
}

/**
 * Once work on a garment has begun, its cloth and price can no longer be amended. Returns those fields from the side that
 * has begun it, if the other side amended or cancelled it unaware.
 */
export function termsOfWork(master: Fields, fork: Fields, ancestor: Fields | undefined, merged: Fields): Fields {
  const made = ancestor && sideMadeUnaware(master, fork, ancestor);
  if (made) return { cloth: saleOf(made) === saleOf(ancestor) ? soldAnew(made) : made["cloth"] };
  const [begun, other] = isUntouched(master) ? [fork, master] : [master, fork];
  const wasUntouched = isUntouched(other) && isUntouched(ancestor ?? other);
  if (!wasUntouched || isUntouched(begun) || begun["status"] === "cancelled") return {};
  const hasItsPrice = sameJson(merged["unitAmount"], begun["unitAmount"]);
  // The other side has put the common cloth back in stock, so it is sold anew.
  const isPutBack = ancestor && saleOf(begun) === saleOf(ancestor) && saleOf(other) !== saleOf(begun);
  return {
    cloth: isPutBack ? soldAnew(begun) : begun["cloth"],
    quantity: begun["quantity"],
    ...(!hasItsPrice && { ...quoteOf(begun), pricingTier: begun["pricingTier"] }),
  };
}

/**
 * Returns the side that worked on the garment or handed it over while the other cancelled it. Its cloth is used, although
 * the cancellation may have put it back in stock.
 */
function sideMadeUnaware(master: Fields, fork: Fields, ancestor: Fields): Fields | undefined {
  const [made, cancelled] = fork["status"] === "cancelled" ? [master, fork] : [fork, master];
  if (cancelled["status"] !== "cancelled" || made["status"] === "cancelled") return undefined;
  const isHandedOver = made["status"] === "delivered" && ancestor["status"] !== "delivered";
  return isHandedOver || (isUntouched(ancestor) && !isUntouched(made)) ? made : undefined;
}

const soldAnew = ({ cloth }: Partial<OrderDetail>) =>
  cloth?.saleMovementId ? { ...cloth, saleMovementId: newId() } : cloth;

/** What was agreed with the customer or noted about them, apart from a garment's answers. */
const AGREED_FIELDS: Partial<Record<CollectionName, readonly string[]>> = {
  orders: ["discount", "promisedDeliveryDate", "notes"],
  order_details: ["quantity", "notes", "cloth"],
  customers: ["name", "phone", "address", "notes", "email"],
};

/**
 * Whether a person must check the merge: both sides changed one thing that was agreed with a customer or an artisan, or
 * one side's change would have been refused had it known of the other's. Without an ancestor, only a lost earning shows.
 */
export function isContestedAmendment(
  collection: CollectionName,
  master: Fields,
  fork: Fields,
  ancestor: Fields | undefined,
): boolean {
  if (collection === "designer_assignments") return losesEarning(master, fork);
  const agreed = AGREED_FIELDS[collection];
  if (!agreed || !ancestor) return false;
  if (agreed.some((field) => isContested(master[field], fork[field], ancestor[field]))) return true;
  if (collection === "orders") return discountsWhatChanged(master, fork, ancestor);
  if (collection !== "order_details") return false;

  if (advancedDespiteChange(master, fork, ancestor) || advancedDespiteChange(fork, master, ancestor)) return true;
  const [mine, theirs, common] = [quoteOf(master), quoteOf(fork), quoteOf(ancestor)];
  if (!isContested(mine, theirs, common)) return false;
  if (!sameTier(mine, theirs)) return true;
  const [here, there, before] = [answersOf(mine), answersOf(theirs), answersOf(common)];
  return Object.keys({ ...here, ...there }).some((id) => isContested(here[id], there[id], before[id]));
}

/**
 * One side gave a discount on all of an order of which the other, unaware, cancelled or amended a part. What is left may
 * then cost far less than anybody agreed to.
 */
const discountsWhatChanged = (master: Fields, fork: Fields, ancestor: Fields): boolean =>
  [master, fork].every(({ amendedAt }) => amendedAt !== ancestor["amendedAt"]) &&
  // Cancelling a garment lowers it, which gives nothing away.
  discountOf(master) !== discountOf(fork) &&
  Math.max(discountOf(master), discountOf(fork)) > discountOf(ancestor);

const discountOf = ({ discount }: Partial<Order>): number => discount?.amount ?? 0;

/** Whether one side advanced the garment's status while the other, unaware, cancelled or amended it. */
function advancedDespiteChange(mover: Fields, other: Fields, ancestor: Fields): boolean {
  const status = mover["status"];
  // What was cut and taken back is pending again.
  const hasBegunAlone = isUntouched(ancestor) && isUntouched(other) && !isUntouched(mover);
  if (!hasBegunAlone && (status === ancestor["status"] || status === other["status"])) return false;
  if (other["status"] === "cancelled") return ancestor["status"] === "pending" || HANDED_OUT_STATUSES.includes(status);
  const isTooLate = ancestor["status"] === "pending" || status === "delivered" || status === "cancelled";
  return isTooLate && AMENDED_FIELDS.some((field) => !sameJson(other[field], ancestor[field]));
}

const HANDED_OUT_STATUSES: readonly unknown[] = ["with_designer", "delivered"];
const AMENDED_FIELDS = ["appliedAttributes", "quantity", "notes", "cloth"];

/** The cloth that a merge leaves unused, and the cloth that it takes from stock anew. */
export interface ClothChanges {
  /** The states of the garment that took it. */
  readonly putBack: readonly OrderDetail[];
  /** The merged garment. */
  readonly soldAnew?: OrderDetail | undefined;
}

/**
 * Returns what a merge changes in stock. Cloth of a cancelled garment on which work had begun is not put back: it may be
 * cut.
 */
export function clothChanges(master: Fields, fork: Fields, ancestor: Fields, merged: Fields): ClothChanges {
  const sides = [master, fork];
  const isMade = sideMadeUnaware(master, fork, ancestor) !== undefined;
  const isUnused = merged["status"] === "cancelled" && !isMade;
  const inUse = isUnused ? undefined : saleOf(merged);
  const isPutBack = (side: Fields) =>
    saleOf(side) !== saleOf(ancestor) && (isUnused ? isUntouched(side) : side["status"] !== "cancelled");
  // Nobody knows here what a cancelling till has put back itself. That is then refused as a duplicate.
  const sold = isMade ? [ancestor, ...sides] : sides.filter(isPutBack);
  const putBack = new Map(sold.map((state) => [saleOf(state), state as OrderDetail]));
  for (const sale of [undefined, inUse]) putBack.delete(sale);
  const isSoldAnew = inUse !== undefined && !sides.some((side) => saleOf(side) === inUse);
  return { putBack: [...putBack.values()], ...(isSoldAnew && { soldAnew: merged as OrderDetail }) };
}

const isUntouched = (garment: Fields): boolean => canEditOrderDetail(garment as OrderDetail);

const saleOf = (garment: Fields): string | undefined => (garment as Partial<OrderDetail>).cloth?.saleMovementId;

/** This till finished and paid a spell that another till closed unpaid first. A closed spell never changes. */
const losesEarning = (master: Fields, fork: Fields): boolean =>
  fork["commissionAmount"] !== undefined && master["endedAt"] !== undefined && master["outcome"] !== "completed";

const isContested = (mine: unknown, theirs: unknown, common: unknown): boolean =>
  !sameJson(mine, common) && !sameJson(theirs, common) && !sameJson(mine, theirs);

const sameTier = (a: Quote, b: Quote): boolean => (a.pricingTier ?? "normal") === (b.pricingTier ?? "normal");

const sameAnswers = (a: Quote, b: Quote): boolean => sameJson(a.appliedAttributes, b.appliedAttributes);

const answersOf = ({ appliedAttributes }: Quote): Fields =>
  Object.fromEntries(appliedAttributes.flatMap(({ fields }) => fields.map((field) => [field.fieldId, field])));
