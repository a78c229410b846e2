import {
  composeGoodsLine,
  type GoodsVerdict,
  type Sale,
  type SaleSource,
  type StockWarning,
} from "#shared/business/stock/goods-verdicts.ts";
import type { GoodsLine } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { StockOverrideReason } from "#shared/constants/stock.ts";
import type { Money } from "#shared/utils/money.ts";

interface ComposedExchange {
  readonly variantId: string;
  readonly goodsLine: Omit<GoodsLine, "saleMovementId"> & { readonly overrideReason?: StockOverrideReason };
  /** The amount for the whole quantity. */
  readonly unitAmount: Money;
  readonly notes: readonly StockWarning[];
}

/** Goods given in exchange for a returned line. */
export interface ExchangePiece extends ComposedExchange {
  /** The id of the order line that head office will add. */
  readonly clientOrderDetailId: string;
  readonly forEntryId: string;
}

type ExchangeVerdict =
  | Extract<GoodsVerdict, { ok: false }>
  | { readonly ok: true; readonly exchange: ComposedExchange };

interface Exchange extends Pick<Sale, "quantity" | "alreadyOnTicket" | "override" | "currencyCode"> {
  readonly source: SaleSource;
  /** Ignored for a variant that is not tracked. */
  readonly onHand: number;
}

/** Priced and checked against stock like a sale, but without a stock movement: head office writes that. */
export function composeExchangePiece({ source, onHand, ...sale }: Exchange): ExchangeVerdict {
  const { variant } = source;
  const verdict = composeGoodsLine({ ...source, ...sale, onHand: variant.tracked ? onHand : null, saleMovementId: "" });
  if (!verdict.ok) return verdict;
  const { saleMovementId: _unused, overrideReason, ...snapshot } = verdict.line.goodsLine;
  // A snapshot stores the reason as free text, but head office accepts only the approval's codes.
  const goodsLine = { ...snapshot, ...(overrideReason && sale.override && { overrideReason: sale.override.reason }) };
  const { unitAmount } = verdict.line;
  return { ok: true, exchange: { variantId: variant.id, goodsLine, unitAmount, notes: verdict.notes } };
}

export const exchangeLineOf = ({ clientOrderDetailId, forEntryId, goodsLine }: ExchangePiece) => ({
  clientOrderDetailId,
  returnEntryIds: [forEntryId],
  goodsLine,
});
