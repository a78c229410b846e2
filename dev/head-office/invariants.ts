import type { WireDocument } from "#dev/head-office/wire.ts";
import { goodsLineAmount } from "#shared/business/orders/order-figures.ts";
import { resolveCompensationModel } from "#shared/business/pay/artisan-pay.ts";
import { stockQuantityProblem } from "#shared/business/stock/stock-quantity.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { DayClosing } from "#shared/collections/day-closing/day-closing.schema.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { DesignerPayCorrection } from "#shared/collections/designer-pay-correction/designer-pay-correction.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { cashRoundingIncrementForCurrency } from "#shared/constants/countries.ts";
import type { InvariantCode } from "#shared/rules/invariants.ts";
import { integrityRulesFor } from "#shared/rules/registry.ts";

/**
 * The invariants that need only the document and its brand. The others need documents that may arrive later, so a push
 * is never refused for them. Payouts are the exception (`exceedsEarnings`).
 */
const INVARIANT_CHECKS = {
  CURRENCY_MATCHES_BRAND: (document: unknown, { currencyCode }: Brand) =>
    currenciesIn(document).every((currency) => currency === currencyCode),

  STOCK_QUANTITY_FITS_REASON: (movement: StockMovement) => stockQuantityProblem(movement) === undefined,

  ONE_CLOSING_LINE_PER_METHOD: ({ lines }: DayClosing) =>
    new Set(lines.map(({ method }) => method)).size === lines.length,

  CASH_ROUNDING_WELL_FORMED({ cashRounding, type, method, amount }: Payment) {
    if (!cashRounding) return true;
    const step = cashRoundingIncrementForCurrency(amount.currencyCode);
    const isCashReceipt = type === "payment" && method === "cash";
    return isCashReceipt && cashRounding.amount > 0 && cashRounding.amount < step && amount.amount % step === 0;
  },

  COMMISSION_ONLY_ON_COMPLETION: (spell: DesignerAssignment) =>
    !spell.commissionAmount || (spell.outcome === "completed" && modelOf(spell) !== "salary"),

  SPELL_PAY_TERMS_MATCH_MODEL(spell: DesignerAssignment) {
    const { commissionRate, pieceRate, agreedAmount } = spell;
    const figures = { commission: commissionRate, fixed: pieceRate, agreed: agreedAmount, salary: undefined };
    const given = Object.entries(figures).flatMap(([model, figure]) => (figure === undefined ? [] : [model]));
    if (given.length === 0) return modelOf(spell) === "salary";
    return given.length === 1 && given[0] === modelOf(spell);
  },

  SPELL_REDO_IS_EXPLAINED: ({ redoOfAssignmentId, redoReason, redoNote }: DesignerAssignment) =>
    redoOfAssignmentId === undefined
      ? redoReason === undefined
      : redoReason !== undefined && (redoReason !== "other" || Boolean(redoNote)),

  TRIAL_CHANGE_NOT_FAULT: ({ trialChange, faultFix, redoOfAssignmentId }: DesignerAssignment) =>
    !trialChange || (!faultFix && redoOfAssignmentId === undefined),

  PAY_CORRECTION_AMOUNT_MATCHES_TYPE: ({ type, amount }: DesignerPayCorrection) =>
    (type === "kept") === (amount.amount === 0),

  GOODS_LINE_PRICED_ONCE({ goodsLine, quantity, unitAmount }: OrderDetail) {
    if (!goodsLine) return true;
    const { amount, currencyCode } = goodsLineAmount(goodsLine.unitPrice, goodsLine.quantity);
    return quantity === 1 && unitAmount.amount === amount && unitAmount.currencyCode === currencyCode;
  },

  GOODS_LINE_SALE_MATCHES_TRACKING: ({ goodsLine }: OrderDetail) =>
    !goodsLine || goodsLine.tracked === (goodsLine.saleMovementId !== undefined),

  CLOTH_LINE_WELL_FORMED({ cloth }: OrderDetail) {
    if (!cloth) return true;
    if (cloth.kind === "own") return Object.keys(cloth).every((field) => field === "kind" || field === "note");
    const { variantId, productId, title, sku, unit, quantityPrecision, quantity, unitPrice, tracked, discount } = cloth;
    const sold = [variantId, productId, title, sku, unit, quantityPrecision, tracked];
    if (!unitPrice || quantity === undefined || sold.includes(undefined)) return false;
    return (discount?.amount ?? 0) <= goodsLineAmount(unitPrice, quantity).amount;
  },

  CLOTH_SALE_MATCHES_TRACKING: ({ cloth }: OrderDetail) =>
    cloth?.kind !== "stock" || cloth.tracked === (cloth.saleMovementId !== undefined),

  TRIAL_ENTRY_SHAPE: ({ trials = [] }: OrderDetail) =>
    trials.every(
      ({ outcome, note, nextTrialDate }) =>
        (outcome === "fits" || Boolean(note)) && (outcome === "changes" || nextTrialDate === undefined),
    ),
} satisfies Partial<Record<InvariantCode, (document: never, brand: Brand) => boolean>>;

/** Returns the first invariant that the document breaks. The document must already match its schema. */
export function brokenInvariant(
  collection: CollectionName,
  document: WireDocument,
  brand: Brand,
  isNew: boolean,
): InvariantCode | undefined {
  const checks: Partial<Record<InvariantCode, (document: never, brand: Brand) => boolean>> = INVARIANT_CHECKS;
  return integrityRulesFor(collection)?.invariants?.find((code) => {
    if (code === "BUSINESS_LINE_ENABLED_ON_BRAND") {
      return isNew && !brand.enabledBusinessLines.some((line) => line === document["businessLine"]);
    }
    return checks[code]?.(document as never, brand) === false;
  });
}

const modelOf = ({ compensationModel, designerRole }: DesignerAssignment) =>
  resolveCompensationModel(compensationModel, designerRole);

function currenciesIn(value: unknown): readonly unknown[] {
  if (typeof value !== "object" || value === null) return [];
  const members = Object.values(value).flatMap(currenciesIn);
  return "amount" in value && "currencyCode" in value ? [value.currencyCode, ...members] : members;
}
