import type { z } from "zod";
import { composeExchangePiece, exchangeLineOf, type ExchangePiece } from "#shared/business/returns/exchange-piece.ts";
import type { StockOverride } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { createReturnSchema } from "#shared/inputs/returns.ts";
import { sumStockQuantities } from "#shared/utils/quantities.ts";
import type { Actor } from "#ui/db/audit.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { reserveDeviceNumber } from "#ui/db/device-numbers.ts";
import { newClientId } from "#ui/db/ids.ts";
import { readStockSources } from "#ui/db/stock/stock-sources.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export type ReturnBody = z.output<typeof createReturnSchema>;

/** A payment or a refund before it has its receipt number. */
export type MoneyRow = Omit<ReturnBody["payments"][number], "clientPaymentId" | "paymentNumber">;

/** The visit as the cashier entered it. */
export interface Visit {
  readonly orderId: string;
  readonly lines: readonly (ReturnBody["lines"][number] & { readonly note: string })[];
  readonly exchanges: readonly ExchangePiece[];
  readonly money: readonly MoneyRow[];
  readonly windowOverride?: { readonly reason: string; readonly approverId: string | undefined } | undefined;
}

/** Each call creates a new key and uses up receipt numbers, so retry a visit by sending the same body. */
export async function buildReturnDto(
  database: TillDatabase,
  { deviceId, actor }: { readonly deviceId: string | undefined; readonly actor: Actor },
  { orderId, lines, exchanges, money, windowOverride }: Visit,
): Promise<ReturnBody> {
  const payments: ReturnBody["payments"] = [];
  for (const row of money) {
    const { number } = await reserveDeviceNumber(database, deviceId, "lastIssuedPaymentNumber", actor);
    payments.push({ clientPaymentId: newClientId(), paymentNumber: number, ...row });
  }
  const windowOverrideReason = windowOverride?.reason.trim();
  const windowOverrideApproverId = windowOverride?.approverId;
  return {
    clientReturnId: newClientId(),
    orderId,
    recordedById: actor.userId,
    lines: lines.map(({ note, ...line }) => ({ ...line, ...(note.trim() && { note: note.trim() }) })),
    exchangeLines: exchanges.map(exchangeLineOf),
    ...(windowOverrideReason && windowOverrideApproverId && { windowOverrideReason, windowOverrideApproverId }),
    payments,
  };
}

/**
 * Recomputes the pieces from the current catalogue and stock. Returns `undefined` if one is no longer available as
 * shown.
 */
export async function recomposeExchanges(
  database: TillDatabase,
  branch: Branch & { readonly currencyCode: CurrencyCode },
  exchanges: readonly ExchangePiece[],
  approvalOf: (piece: ExchangePiece) => StockOverride | undefined,
): Promise<ExchangePiece[] | undefined> {
  if (exchanges.length === 0) return [];
  const { sourceOf, onHandOf } = await readStockSources(database, branch);
  const fresh: ExchangePiece[] = [];
  for (const piece of exchanges) {
    const source = sourceOf(piece.variantId);
    if (!source) return undefined;
    const others = exchanges.filter((other) => other !== piece && other.variantId === piece.variantId);
    const verdict = composeExchangePiece({
      source,
      quantity: piece.goodsLine.quantity,
      onHand: onHandOf(piece.variantId) ?? 0,
      alreadyOnTicket: sumStockQuantities(others.map(({ goodsLine }) => goodsLine.quantity)),
      override: approvalOf(piece),
      currencyCode: branch.currencyCode,
    });
    if (!verdict.ok || verdict.exchange.unitAmount.amount !== piece.unitAmount.amount) return undefined;
    fresh.push({ ...piece, ...verdict.exchange });
  }
  return fresh;
}
