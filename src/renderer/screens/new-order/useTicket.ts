import { useMemo, useState } from "react";
import { orderDiscountExceedsSubtotal } from "#shared/business/orders/order-figures.ts";
import { composeGarment } from "#shared/business/pricing/compose-garment.ts";
import { hasClothDiscount } from "#shared/business/stock/draft-stock.ts";
import {
  isProductionLine,
  offersTrial,
  supportsRushPricing,
} from "#shared/business/workshop/business-line-workflow.ts";
import { lateTrialOf } from "#shared/business/workshop/trials.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import type { Store } from "#shared/collections/store/store.schema.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { draftClothItems } from "#ui/features/cloth/cloth-lines.ts";
import { useClothLines } from "#ui/features/cloth/useClothLines.ts";
import { useGoodsTicket } from "#ui/features/goods/useGoodsTicket.ts";
import { useDraftCustomer } from "#ui/hooks/drafts.ts";
import { useBusinessDateIn } from "#ui/hooks/frame.ts";
import { useAttributeChain } from "#ui/hooks/order-form.ts";
import { draftTotalsOptionsFor } from "#ui/papers/pre-bill.ts";
import { billFigures, draftBill, type WorkGarment } from "#ui/screens/new-order/draft-bill.ts";
import { useSession } from "#ui/session/session-value.ts";

export interface Counter {
  readonly brand: Brand;
  readonly store: Store;
  readonly zone: TradingZone;
}

export type Ticket = ReturnType<typeof useTicket>;

/** The draft, priced and checked live. */
export function useTicket(draft: OrderDraft, { brand, store, zone }: Counter, isSaving: boolean) {
  const { garments, businessLine, discountAmount: orderDiscount = 0 } = draft;
  const { currencyCode, businessLineWorkflow } = brand;
  const storeId = store.id;
  const chain = useAttributeChain(businessLine);
  const customer = useDraftCustomer(draft.customerId);
  const canDiscount = useSession().can("order.discount");
  const supportsRush = businessLine !== undefined && supportsRushPricing(businessLineWorkflow, businessLine);

  const composed = useMemo(
    (): readonly WorkGarment[] =>
      garments.flatMap((garment) => {
        if (garment.goods || !chain) return [];
        const tier = supportsRush ? garment.pricingTier : "normal";
        return {
          garment,
          tier,
          result: composeGarment({ entries: garment.entries, chain, tier, storeId, currencyCode }),
        };
      }),
    [garments, chain, supportsRush, storeId, currencyCode],
  );
  const items = useMemo(() => draftClothItems(garments), [garments]);
  // The commit takes the lines off the stock, after which they would look oversold until the next order opens.
  const goods = useFrozenWhile(isSaving, useGoodsTicket({ draft, brand, storeId }));
  const cloth = useFrozenWhile(
    isSaving,
    useClothLines({ brand, storeId, businessLine, items, offered: composed.length > 0 }),
  );

  const bill = draftBill(garments, { composed, goods: goods.lines, cloth: cloth.lines });
  const figures = billFigures(bill, currencyCode, draftTotalsOptionsFor({ brand, store, businessLine, orderDiscount }));
  const isPriced = !goods.loading && !cloth.loading && (garments.length === 0 || chain !== undefined);
  const lateTrial = lateTrialOf(draft, businessLineWorkflow);
  // An order can be parked beyond the days that were chosen for it.
  const today = useBusinessDateIn(zone) ?? "";
  const hasPassed = (day: BusinessDate | undefined) => day !== undefined && day < today;
  return {
    draft,
    chain,
    customer,
    supportsRush,
    composed,
    goods,
    cloth,
    bill,
    figures,
    isPriced,
    isLineSwitchedOff: businessLine !== undefined && !brand.enabledBusinessLines.includes(businessLine),
    /** The first garment whose trial is after the day it is promised. */
    lateTrialId: lateTrial && garments[lateTrial - 1]?.orderDetailId,
    hasPassed,
    isPromisePassed:
      businessLine !== undefined && isProductionLine(businessLine) && hasPassed(draft.promisedDeliveryDate),
    /** The first garment whose trial day has passed. */
    passedTrialId:
      businessLine && offersTrial(businessLineWorkflow, businessLine)
        ? garments.find(({ trialDate }) => hasPassed(trialDate))?.orderDetailId
        : undefined,
    canDiscount,
    discountTooBig: isPriced && orderDiscountExceedsSubtotal(figures.subtotal, orderDiscount),
    discountNotAllowed: orderDiscount > 0 && !canDiscount,
    /** The garment with it. */
    clothDiscountNotAllowed: canDiscount ? undefined : garments.find(hasClothDiscount)?.orderDetailId,
  };
}

/** `value` must be a stable reference. */
function useFrozenWhile<Value>(isFrozen: boolean, value: Value): Value {
  const [held, hold] = useState(value);
  if (!isFrozen && held !== value) hold(value);
  return isFrozen ? held : value;
}
