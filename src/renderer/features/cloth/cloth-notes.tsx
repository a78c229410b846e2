/*
 * Words the remarks shown with a garment's cloth: how it stands against the stock, what a changed
 * price adds, what is still to be filled in and why it was refused. The functions decide nothing
 * about the cloth; they read a line that has already been judged and pick a text by its state or
 * code. stockNote and newPriceNote return undefined when there is nothing to say.
 */
import type { ReactNode } from "react";
import { calculateClothGross } from "#shared/business/orders/order-figures.ts";
import type { ClothPending } from "#shared/business/stock/draft-stock.ts";
import type { StockIssue } from "#shared/business/stock/goods-verdicts.ts";
import { GOODS_LOW_LEFT, type StockLine } from "#shared/business/stock/stock-line.ts";
import type { OrderCloth } from "#shared/collections/order-detail/order-detail.blocks.ts";
import { unitPriceText } from "#ui/features/cloth/cloth-text.tsx";
import { goodsIssueText, leftOf, type StockNote } from "#ui/features/goods/line-texts.tsx";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { approvalReasonLabel } from "#ui/features/stock-approval/approval-reasons.ts";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import type { Strings } from "#ui/strings/string-table.ts";
import { formatAmount, formatMoney } from "#ui/utils/amounts.ts";

/** Describes the cloth against the branch's stock. An unavailable cloth has issues instead. */
export function stockNote(view: StockLine, t: Strings): StockNote | undefined {
  const { state, after, approval } = view;
  const length = (quantity: number) => <QuantityText quantity={quantity} unit={view.unit} />;
  if (state === "checking") return { tone: "muted", text: t.loading };
  // Own cloth is untracked too, but it gets no note, hence the check of the kind.
  if (state === "untracked" && view.kind === "stock") return { tone: "muted", text: t.goodsNotTracked };
  if (state === "ok" && after !== undefined) {
    // `bdi` keeps a title written in the other direction from reordering the sentence around it.
    const text = fillNodes(t.clothLeftAfter, { qty: length(after), name: <bdi>{view.title}</bdi> });
    // The limit itself already counts as low.
    return { tone: after <= GOODS_LOW_LEFT ? "warning" : "muted", text };
  }
  if (state === "warn") {
    // Stock that falls short gives a negative `after`; -1 is worded as 1 below stock.
    return { tone: "warning", text: fillNodes(t.clothBelowStock, { qty: length(Math.abs(after ?? 0)) }) };
  }
  if (state === "approved" && approval) {
    const reason = approvalReasonLabel(approval.reason, t);
    return { tone: "success", text: fill(t.goodsApprovedBy, { name: approval.approvedByName, reason }) };
  }
  if (state === "blocked") {
    // Names the whole ticket's quantity, since other garments may be what takes it past the stock.
    const amounts = { qty: length(leftOf(view.onHand)), len: length(view.onTicket) };
    return { tone: "destructive", text: fillNodes(t.clothBlocked, amounts) };
  }
  if (state === "reblocked") {
    // Shows how much was approved, not how much is now wanted: 5 when the ticket has grown to 5.5.
    return { tone: "destructive", text: fillNodes(t.goodsReBlocked, { qty: length(approval?.quantity ?? 0) }) };
  }
  return undefined;
}

/** Longer cloth gets a new price for its whole length: the clerk may want to give the difference back as a discount. */
export function newPriceNote(
  { variantId, unitPrice, unit, gross }: StockLine,
  stored: OrderCloth | undefined,
  t: Strings,
): string | undefined {
  const before = stored?.unitPrice;
  // Without both prices, or with another variant, there is nothing to compare; an equal price
  // needs no note.
  if (!unitPrice || !before || stored.variantId !== variantId || unitPrice.amount === before.amount) return undefined;
  // Both sides are before discount: 5 m at 1300 is 6500, less 2.5 m at 1200, which is 3000, adds
  // 3500.
  const added = gross - calculateClothGross({ cloth: stored, isCancelled: false });
  return fill(t.clothNewPrice, {
    price: unitPriceText(unitPrice, unit, t),
    before: formatMoney(before),
    amount: formatAmount(added, unitPrice.currencyCode),
  });
}

/**
 * `as const` keeps the values as exact keys, so that they can index the string table.
 */
const PENDING_TEXTS = {
  fabric: "clothPendingFabric",
  length: "clothPendingLength",
  discount: "moneyRefusedBeforeSave",
} as const;

export const clothPendingText = (need: ClothPending, t: Strings): string => t[PENDING_TEXTS[need]];

export function clothIssueText({ code }: StockIssue, view: StockLine | undefined, t: Strings): ReactNode {
  // This code has wording of its own for cloth; the rest share the texts of other goods.
  if (code === "inventory_off") return t.clothIssueInventoryOff;
  // Without a view, the text is made for 0 pieces on hand.
  return goodsIssueText({ code }, { onHand: view?.onHand ?? 0, unit: view?.unit ?? "pcs" }, t);
}
