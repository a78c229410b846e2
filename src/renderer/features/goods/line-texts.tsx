import type { ReactNode } from "react";
import type { StockIssue } from "#shared/business/stock/goods-verdicts.ts";
import { GOODS_LOW_LEFT, type StockLine } from "#shared/business/stock/stock-line.ts";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { approvalReasonLabel } from "#ui/features/stock-approval/approval-reasons.ts";
import { fillNodes } from "#ui/strings/fill.ts";
import type { Strings } from "#ui/strings/string-table.ts";

export const NOTE_TONES = {
  muted: "text-muted-foreground",
  warning: "text-warning",
  success: "text-success",
  destructive: "text-destructive",
} as const;

export interface StockNote {
  readonly tone: keyof typeof NOTE_TONES;
  readonly text: ReactNode;
}

type NamedPiece = Partial<Pick<StockLine, "title" | "sku" | "variantId" | "variantLabel">>;

export const goodsLineName = ({ title, sku, variantId, variantLabel }: NamedPiece): string =>
  [title || sku || variantId, variantLabel].filter(Boolean).join(" ");

export const goodsLineAnchorId = (orderDetailId: string): string => `goods-line-${orderDetailId}`;

/** What a sentence says is left. Two tills that sold the same pieces have sold more than there were. */
export const leftOf = (onHand: number | null | undefined): number => Math.max(0, onHand ?? 0);

export function stateNote(line: StockLine, t: Strings): StockNote | undefined {
  const { after, approval, onHand } = line;
  const qty = (quantity = 0) => ({ qty: <QuantityText quantity={quantity} unit={line.unit} /> });
  switch (line.state) {
    case "checking":
      return { tone: "muted", text: t.loading };
    case "untracked":
      return { tone: "muted", text: t.goodsNotTracked };
    case "ok":
      if (after === undefined) return undefined;
      return { tone: after <= GOODS_LOW_LEFT ? "warning" : "muted", text: fillNodes(t.goodsLeftAfter, qty(after)) };
    case "warn":
      return { tone: "warning", text: fillNodes(t.goodsWarnOver, qty(leftOf(onHand))) };
    case "approved": {
      if (!approval) return undefined;
      const reason = approvalReasonLabel(approval.reason, t);
      return { tone: "success", text: fillNodes(t.goodsApprovedBy, { name: approval.approvedByName, reason }) };
    }
    case "blocked":
      return { tone: "destructive", text: fillNodes(t.goodsBlocked, qty(leftOf(onHand))) };
    case "reblocked":
      return { tone: "destructive", text: fillNodes(t.goodsReBlocked, qty(approval?.quantity)) };
    case "unavailable":
      break;
  }
  return undefined;
}

const ISSUE_TEXTS = {
  not_on_sale: "goodsIssueNotOnSale",
  quantity_shape: "goodsIssueQuantity",
  amount_rounds_to_zero: "goodsIssueTooSmall",
  currency_mismatch: "goodsIssueCurrency",
  inventory_off: "goodsIssueInventoryOff",
  not_retail: "goodsIssueNotRetail",
  needs_connection: "goodsIssueNeedsConnection",
  cloth_off: "clothIssueOff",
  not_production: "clothIssueNotProduction",
  discount_shape: "clothIssueDiscountShape",
  discount_exceeds_amount: "clothIssueDiscountTooBig",
} as const;

export function goodsIssueText({ code }: StockIssue, line: Pick<StockLine, "onHand" | "unit">, t: Strings): ReactNode {
  if (code !== "out_of_stock_blocked") return t[ISSUE_TEXTS[code]];
  return fillNodes(t.goodsIssueOutOfStock, { qty: <QuantityText quantity={leftOf(line.onHand)} unit={line.unit} /> });
}
