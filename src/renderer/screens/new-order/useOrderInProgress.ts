import { useMemo, useState } from "react";
import { billOf } from "#shared/business/orders/order-bill.ts";
import { garmentContributionOf } from "#shared/business/orders/order-figures.ts";
import { obstaclesOf } from "#shared/business/orders/order-obstacles.ts";
import { deriveOrderTotals } from "#shared/business/orders/order-totals.ts";
import { type PricedDraft, priceDraft } from "#shared/business/orders/price-draft.ts";
import { clothGate, isInventoryEnabled } from "#shared/business/stock/inventory-settings.ts";
import { resolveFbrStanding, ticketTaxSnapshot } from "#shared/business/tax/standing.ts";
import { isProductionLine, supportsRushPricing } from "#shared/business/workshop/business-line-workflow.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import type { Store } from "#shared/collections/store/store.schema.ts";
import { money } from "#shared/utils/money.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { customerStanding$ } from "#ui/db/customers/standing.ts";
import { useStock } from "#ui/features/goods/useStock.ts";
import { useDraftCustomer } from "#ui/hooks/drafts.ts";
import { useBusinessDateIn } from "#ui/hooks/frame.ts";
import { useAttributeChain } from "#ui/hooks/order-form.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { obstacleText } from "#ui/screens/new-order/obstacle-text.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface Counter {
  readonly brand: Brand;
  readonly store: Store;
  readonly zone: TradingZone;
}

export type OrderInProgress = ReturnType<typeof useOrderInProgress>;

const NOTHING_PRICED: PricedDraft = { lines: [], refusals: [] };

/** The draft, priced and checked live. */
export function useOrderInProgress(draft: OrderDraft, { brand, store, zone }: Counter, isSaving: boolean) {
  const { garments, businessLine, discountAmount = 0 } = draft;
  const { currencyCode } = brand;
  const chain = useAttributeChain(businessLine);
  const stock = useStock(brand, store.id);
  const customer = useDraftCustomer(draft.customerId);
  const standings = useTolerantStream(
    "the attached customer's tier and outstanding balance on the order rail",
    customerStanding$,
    customer && { brandId: brand.id, storeId: draft.storeId, customerIds: [customer.id], currencyCode },
  );
  const t = useStrings();
  const canDiscount = useSession().can("order.discount");

  const current = useMemo(() => {
    const needsStock = garments.some(({ goods, cloth }) => goods ?? cloth);
    if (!businessLine || !chain || (needsStock && !stock.catalogue)) return undefined;
    const tax = ticketTaxSnapshot({ standing: resolveFbrStanding(brand, store), brand, store, businessLine });
    const prices = { chain, storeId: store.id, businessLineWorkflow: brand.businessLineWorkflow, brand, tax };
    return priceDraft(garments, businessLine, { ...stock.sources, ...prices });
  }, [garments, businessLine, chain, stock, brand, store]);
  // The commit takes the lines off the stock, after which they would look oversold until the next order opens.
  const priced = useFrozenWhile(isSaving, current);
  const { lines, refusals } = priced ?? NOTHING_PRICED;

  // A product that the till does not know has no price to show.
  const rows = lines.flatMap(({ goods, row }) => (goods && !goods.goodsLine ? [] : row));
  const discount = discountAmount > 0 ? money(discountAmount, currencyCode) : undefined;
  const contributions = rows.map(garmentContributionOf);
  const totals = deriveOrderTotals({
    currencyCode,
    garments: contributions,
    payments: [],
    orderDiscount: discountAmount,
  });
  const header = {
    customerName: customer?.name,
    customerPhone: customer?.phone,
    promisedDeliveryDate: draft.promisedDeliveryDate,
    discount,
  };
  const promisesDate = !businessLine || isProductionLine(businessLine);
  const isPriced = garments.length === 0 || priced !== undefined;
  const today = useBusinessDateIn(zone) ?? "";
  const checked = isPriced ? { refusals, totals } : undefined;
  const obstacles = [...obstaclesOf({ draft, priced: checked, brand, customer, canDiscount, today })];
  return {
    draft,
    chain,
    customer,
    standing: standings?.get(customer?.id ?? ""),
    stock,
    supportsRush: businessLine !== undefined && supportsRushPricing(brand.businessLineWorkflow, businessLine),
    sellsGoods: businessLine === "retail" && isInventoryEnabled(brand),
    offersCloth: businessLine !== undefined && !clothGate(brand, businessLine),
    isPriced,
    goods: lines.flatMap((line) => line.goods ?? []),
    /** The lines that are no goods. */
    work: lines.filter((line) => !line.goods),
    /** For the papers of an order that is not taken yet. `undefined` while there is nothing to print. */
    bill: businessLine && rows.length > 0 ? { order: { ...header, businessLine }, garments: rows, totals } : undefined,
    figures: billOf(contributions, totals, discount),
    today,
    promisesDate,
    canDiscount,
    /** All that stops the order, in the order in which it is told. */
    obstacles: obstacles.map((obstacle) => ({ ...obstacle, text: obstacleText(obstacle, lines, t) })),
  };
}

/** `value` must be a stable reference. */
function useFrozenWhile<Value>(isFrozen: boolean, value: Value): Value {
  const [held, hold] = useState(value);
  if (!isFrozen && held !== value) hold(value);
  return isFrozen ? held : value;
}
