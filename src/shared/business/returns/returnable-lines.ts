import { keptQuantityOf, returnedQuantityOf } from "#shared/business/orders/order-figures.ts";
import {
  returnWindowFor,
  type ReturnWindowKind,
  returnWindowKindFor,
  type WindowVerdict,
} from "#shared/business/returns/return-window.ts";
import { type InventorySettings, precisionOf } from "#shared/business/stock/inventory-settings.ts";
import type { GoodsLine } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";

export interface ReturnableLine extends Pick<
  GoodsLine,
  "title" | "variantLabel" | "sku" | "variantId" | "unit" | "unitPrice"
> {
  readonly orderDetailId: string;
  readonly precision: number;
  readonly soldQuantity: number;
  readonly returnedQuantity: number;
  readonly keptQuantity: number;
  readonly cancelled: boolean;
  readonly windows: Readonly<Record<ReturnWindowKind, WindowVerdict>>;
}

export interface WindowBreach {
  readonly entryId: string;
  readonly orderDetailId: string;
  readonly kind: ReturnWindowKind;
  readonly daysSince: number;
  readonly windowDays: number;
}

/** Returns all goods lines of an order, including those that were fully returned. */
export const returnableLines = (
  garments: readonly OrderDetail[],
  calendar: { readonly settings: InventorySettings; readonly now: string; readonly zone: TradingZone },
): ReturnableLine[] =>
  garments.flatMap((line) => {
    const { id, goodsLine, returns, status } = line;
    if (!goodsLine) return [];
    const { title, variantLabel, sku, variantId, unit, unitPrice } = goodsLine;
    return {
      orderDetailId: id,
      title,
      ...(variantLabel && { variantLabel }),
      sku,
      variantId,
      unit,
      unitPrice,
      precision: precisionOf(unit, goodsLine.quantityPrecision),
      soldQuantity: goodsLine.quantity,
      returnedQuantity: returnedQuantityOf(returns),
      keptQuantity: keptQuantityOf(goodsLine, returns),
      cancelled: status === "cancelled",
      windows: {
        return: returnWindowFor({ ...calendar, kind: "return", line }),
        exchange: returnWindowFor({ ...calendar, kind: "exchange", line }),
      },
    };
  });

export const canComeBack = ({ cancelled, keptQuantity }: ReturnableLine): boolean => !cancelled && keptQuantity > 0;

/** Returns the lines of a visit that are past their window. An exchanged line uses the exchange window. */
export function windowBreaches(
  lines: readonly { readonly entryId: string; readonly orderDetailId: string }[],
  exchanges: readonly { readonly forEntryId: string }[],
  returnable: readonly ReturnableLine[],
): WindowBreach[] {
  const exchangeLines = exchanges.map(({ forEntryId }) => ({ returnEntryIds: [forEntryId] }));
  return lines.flatMap(({ entryId, orderDetailId }) => {
    const kind = returnWindowKindFor(entryId, exchangeLines);
    const verdict = returnable.find((line) => line.orderDetailId === orderDetailId)?.windows[kind];
    if (!verdict || verdict.within || verdict.windowDays === undefined) return [];
    return { entryId, orderDetailId, kind, daysSince: verdict.daysSince, windowDays: verdict.windowDays };
  });
}
