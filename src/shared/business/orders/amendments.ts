import { appliedAttributesToEntries } from "#shared/business/pricing/applied-attributes.ts";
import { agreedTermsFrom, composeGarment, sameEntry } from "#shared/business/pricing/compose-garment.ts";
import type { CopyContext } from "#shared/business/pricing/copy-garment.ts";
import { resolvePricingTier } from "#shared/business/workshop/business-line-workflow.ts";
import { expectedTrialDay } from "#shared/business/workshop/trials.ts";
import type { AppliedAttribute } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { PricingTier } from "#shared/constants/catalogue.ts";
import { trialDateProblem } from "#shared/utils/business-date.ts";

/** What an amendment of a garment can change, apart from its cloth. */
export interface GarmentRecord {
  readonly entries: readonly GarmentEntry[];
  readonly quantity: number;
  /** The requested tier. A line without rush pricing resolves it to `normal`, except on a garment sold as `rush`. */
  readonly pricingTier: PricingTier;
  readonly notes?: string;
}

export const recordOfGarment = ({ appliedAttributes, quantity, pricingTier, notes }: OrderDetail): GarmentRecord => ({
  entries: appliedAttributesToEntries(appliedAttributes),
  quantity,
  pricingTier: pricingTier ?? "normal",
  ...(notes && { notes }),
});

export const sameRecord = (a: GarmentRecord, b: GarmentRecord): boolean =>
  a.quantity === b.quantity &&
  a.pricingTier === b.pricingTier &&
  (a.notes ?? "") === (b.notes ?? "") &&
  sameAnswers(a.entries, b.entries);

/** Whether the entries differ from what is stored in measurements only, which are never priced. */
export const isSizingOnlyChange = (stored: readonly AppliedAttribute[], entries: readonly GarmentEntry[]): boolean =>
  sameAnswers(appliedAttributesToEntries(stored).map(withoutNumber), entries.map(withoutNumber));

/**
 * Prices a garment of a committed order. The agreed prices are kept unless the tier changes, and the tier is kept until
 * somebody changes it, also after its line has stopped pricing rush work.
 * A garment that is being added has no `stored`, and so no agreed prices.
 */
export function composeAmendment(
  { entries, pricingTier }: Pick<GarmentRecord, "entries" | "pricingTier">,
  stored: OrderDetail | undefined,
  { businessLineWorkflow, businessLine, chain, storeId, currencyCode }: CopyContext,
) {
  const agreedTier = stored && (stored.pricingTier ?? "normal");
  const tier =
    pricingTier === agreedTier ? pricingTier : resolvePricingTier(businessLineWorkflow, businessLine, pricingTier);
  const tierChanged = stored !== undefined && tier !== agreedTier;
  const agreed = stored && agreedTermsFrom(stored.appliedAttributes);
  const composed = composeGarment({ entries, chain, tier, storeId, currencyCode, agreed, isRequoted: tierChanged });
  return { ...composed, tier, tierChanged };
}

/** An order's terms as their form holds them. An absent term is not set. */
export interface OrderTerms {
  /** In minor units. */
  readonly discount?: number | undefined;
  readonly promisedDeliveryDate?: string | undefined;
  readonly notes?: string | undefined;
}

export const TERM_NAMES = ["discount", "promisedDeliveryDate", "notes"] as const;

/** An absent term stays as it is; `null` removes it. */
export type HeaderEdits = { readonly [Name in keyof OrderTerms]?: OrderTerms[Name] | null };

export const termsOf = (order: Pick<Order, (typeof TERM_NAMES)[number]>): OrderTerms => ({
  discount: order.discount?.amount,
  promisedDeliveryDate: order.promisedDeliveryDate,
  notes: order.notes,
});

/** A discount of 0 and empty notes are the same as none. */
export const sameTerm = (a: string | number | null | undefined, b: string | number | null | undefined): boolean =>
  (a || undefined) === (b || undefined);

/** What was typed over the terms that the user saw, so that a term another till has changed since is not written back. */
export function headerEditsOf(seen: OrderTerms, typed: OrderTerms): HeaderEdits {
  const changed = TERM_NAMES.filter((name) => !sameTerm(seen[name], typed[name]));
  return Object.fromEntries(changed.map((name) => [name, typed[name] || null]));
}

/** Returns the first garment that uses the order's promised day and still has a trial after `day`. */
export const garmentWithTrialAfter = (garments: readonly OrderDetail[], day: string): OrderDetail | undefined =>
  garments.find(
    (garment) => !garment.promisedDeliveryDate && trialDateProblem(expectedTrialDay(garment), day) !== undefined,
  );

/** Compares by field, not by position. An empty entry equals a missing one. */
function sameAnswers(a: readonly GarmentEntry[], b: readonly GarmentEntry[]): boolean {
  const [left, right] = [a.filter(isAnswered), b.filter(isAnswered)];
  return left.length === right.length && left.every((entry) => right.some((other) => sameEntry(entry, other)));
}

const isAnswered = ({ textValue, numberValue, selectedOptions = [] }: GarmentEntry): boolean =>
  Boolean(textValue?.trim()) || numberValue !== undefined || selectedOptions.length > 0;

const withoutNumber = ({ numberValue: _number, unit: _unit, ...entry }: GarmentEntry): GarmentEntry => entry;
