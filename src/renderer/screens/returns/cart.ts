import { composeExchangePiece, type ExchangePiece } from "#shared/business/returns/exchange-piece.ts";
import { canComeBack, type ReturnableLine } from "#shared/business/returns/returnable-lines.ts";
import type { SaleSource } from "#shared/business/stock/goods-verdicts.ts";
import { variantLabelFor } from "#shared/business/stock/variants.ts";
import type { StockOverride } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { ReturnDisposition, ReturnReason } from "#shared/constants/stock.ts";
import type { Money } from "#shared/utils/money.ts";
import { smallestQuantityStep, sumStockQuantities } from "#shared/utils/quantities.ts";
import type { BarcodeVerdict } from "#ui/db/catalogue/barcodes.ts";
import { saleSourceOf } from "#ui/db/catalogue/goods-catalogue.ts";
import type { ReturnsShop } from "#ui/screens/returns/shop.ts";
import { pieceLabel } from "#ui/strings/labels.ts";

export interface SwapChoice {
  readonly variantId: string;
  readonly override?: StockOverride | undefined;
}

/** What the cashier has entered for one line of the order. It stays when the quantity goes back to 0. */
export interface ReturnPick {
  readonly entryId: string;
  readonly quantity: number;
  readonly reason?: ReturnReason;
  readonly note: string;
  /** `undefined` until the cashier chooses. */
  readonly disposition?: ReturnDisposition | undefined;
  readonly swap?: (SwapChoice & { readonly clientOrderDetailId: string }) | undefined;
}

/** By the id of the order line. */
export type Picks = Readonly<Record<string, ReturnPick>>;

/** A line with goods being returned. */
export interface CartLine extends ReturnPick {
  readonly orderDetailId: string;
  readonly disposition: ReturnDisposition;
}

interface SwapState {
  readonly label: string;
  /** `undefined` when it cannot be given. */
  readonly piece: ExchangePiece | undefined;
}

export const cartLines = (returnable: readonly ReturnableLine[], picks: Picks): CartLine[] =>
  returnable.flatMap(({ orderDetailId }) => {
    const pick = picks[orderDetailId];
    return pick && pick.quantity > 0 ? { ...pick, orderDetailId, disposition: dispositionOf(pick) } : [];
  });

/** What a manager sees and approves when goods come back late. */
export interface LateTerms {
  readonly goods: readonly { readonly line: ReturnableLine; readonly quantity: number }[];
  /** The money that the whole visit gives back. */
  readonly refund: Money;
}

/** The approval ends once more of the goods come back or more money goes out. */
export const isWithin = (now: LateTerms, approved: LateTerms): boolean =>
  now.refund.amount <= approved.refund.amount &&
  now.goods.every(({ line, quantity }) =>
    approved.goods.some((one) => one.line.orderDetailId === line.orderDetailId && quantity <= one.quantity),
  );

/** Damaged goods are written off, also after an earlier "back in stock". */
export const reasonChange = (
  reason: ReturnReason,
  { disposition }: Pick<ReturnPick, "disposition">,
): Partial<Pick<ReturnPick, "reason" | "disposition">> =>
  reason === "damaged_defective" && disposition === "restock" ? { reason, disposition: undefined } : { reason };

/** Damaged goods are written off, until the cashier says otherwise. */
export const dispositionOf = ({ reason, disposition }: Pick<ReturnPick, "reason" | "disposition">): ReturnDisposition =>
  disposition ?? (reason === "damaged_defective" ? "damaged" : "restock");

export const needsNote = ({ reason, note }: Pick<ReturnPick, "reason" | "note">): boolean =>
  reason === "other" && note.trim() === "";

export const swappedQuantityExcept = (lines: readonly CartLine[], variantId: string, orderDetailId: string): number =>
  sumStockQuantities(
    lines
      .filter((line) => line.orderDetailId !== orderDetailId && line.swap?.variantId === variantId)
      .map(({ quantity }) => quantity),
  );

export const sourceLabel = ({ product, variant }: SaleSource): string =>
  pieceLabel({ title: product.title, variantLabel: variantLabelFor(product, variant) });

/** By the id of the order line. An exchange gives as much of the other piece as comes back. */
export function composeSwaps(
  lines: readonly CartLine[],
  { catalogue, onHand, brand }: Pick<ReturnsShop, "catalogue" | "onHand" | "brand">,
): ReadonlyMap<string, SwapState> {
  const states = new Map<string, SwapState>();
  for (const { orderDetailId, entryId, quantity, swap } of lines) {
    if (!swap) continue;
    const { variantId, override, clientOrderDetailId } = swap;
    const source = catalogue && saleSourceOf(catalogue, variantId);
    const verdict =
      source &&
      composeExchangePiece({
        source,
        quantity,
        override,
        onHand: onHand?.get(variantId) ?? 0,
        alreadyOnTicket: swappedQuantityExcept(lines, variantId, orderDetailId),
        currencyCode: brand.currencyCode,
      });
    states.set(orderDetailId, {
      label: source ? sourceLabel(source) : variantId,
      piece: verdict?.ok ? { ...verdict.exchange, clientOrderDetailId, forEntryId: entryId } : undefined,
    });
  }
  return states;
}

type ScanMeaning =
  | { readonly kind: "unknown" | "not_on_sale" | "not_on_ticket" }
  | { readonly kind: "all_back"; readonly line: ReturnableLine }
  | { readonly kind: "add"; readonly line: ReturnableLine; readonly before: number; readonly quantity: number }
  | { readonly kind: "swap"; readonly line: ReturnableLine; readonly source: SaleSource };

/**
 * Scanning a piece of the sale returns it. Any other piece becomes the exchange, if exactly one line is waiting for
 * one.
 */
export function scanMeaning(scanned: BarcodeVerdict, returnable: readonly ReturnableLine[], picks: Picks): ScanMeaning {
  if (scanned.kind === "unknown") return { kind: "unknown" };
  const picked = (line: ReturnableLine) => picks[line.orderDetailId]?.quantity ?? 0;

  const own = returnable.filter((line) => line.variantId === scanned.variant.id && canComeBack(line));
  if (own[0]) {
    const line = own.find((one) => picked(one) < one.keptQuantity);
    if (!line) return { kind: "all_back", line: own[0] };
    const before = picked(line);
    const oneMore = Math.min(before + smallestQuantityStep(line.precision), line.keptQuantity);
    return { kind: "add", line, before, quantity: line.unit === "pcs" ? oneMore : line.keptQuantity };
  }

  const [line, ...more] = returnable.filter((one) => picked(one) > 0 && !picks[one.orderDetailId]?.swap);
  if (!line || more.length > 0) return { kind: "not_on_ticket" };
  if (scanned.kind === "not_on_sale") return { kind: "not_on_sale" };
  return scanned.product.unit === line.unit ? { kind: "swap", line, source: scanned } : { kind: "not_on_ticket" };
}
