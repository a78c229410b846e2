/*
 * Turns the garments of a draft into rows as an order stores them, and collects the reasons why a
 * garment cannot be ordered. Each garment's goods and cloth are first checked against stock and
 * against the rest of the ticket. The price then comes from the goods, or from the order form if
 * there are none. A refused garment still gets its line and its price, and `refusalOf` reads the
 * finished line to report what stops it.
 */
import { sizesMissing } from "#shared/business/customers/other-customer.ts";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import { type ComposedGarment, composeGarment } from "#shared/business/pricing/compose-garment.ts";
import { type GarmentIssue, hasBlockingIssue } from "#shared/business/pricing/garment-issues.ts";
import {
  type ClothPending,
  clothPendingOf,
  quantityOnTicketExcept,
  ticketOverrideFor,
} from "#shared/business/stock/draft-stock.ts";
import type { StockIssue, StockIssueCode } from "#shared/business/stock/goods-verdicts.ts";
import { clothGate, isInventoryEnabled } from "#shared/business/stock/inventory-settings.ts";
import { checkStock, lineStopsOrder, type StockLine, type StockSources } from "#shared/business/stock/stock-line.ts";
import type { TicketTaxSnapshot } from "#shared/business/tax/standing.ts";
import { type BusinessLineWorkflow, resolvePricingTier } from "#shared/business/workshop/business-line-workflow.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { DraftCloth, DraftGarment } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { money } from "#shared/utils/money.ts";

interface DraftSources extends StockSources {
  readonly storeId: string;
  /** The form of the draft's business line. */
  readonly chain: AttributeChain;
  readonly businessLineWorkflow: BusinessLineWorkflow | undefined;
  /** Decides whether goods and cloth are sold at all. */
  readonly brand: Pick<Brand, "inventoryEnabled" | "inventorySettings"> | undefined;
  /**
   * Spread into every row, so all lines of a draft carry the same tax. Without it the rows have no
   * tax fields.
   */
  readonly tax: TicketTaxSnapshot | undefined;
}

/** A line as its order stores it. Totals and papers are made from it, whether the order is taken yet or not. */
export type DraftRow = Pick<
  OrderDetail,
  | "id"
  | "detailNumber"
  | "status"
  | "quantity"
  | "pricingTier"
  | "appliedAttributes"
  | "unitAmount"
  | "notes"
  | "goodsLine"
  | "cloth"
  | "taxRatePercent"
  | "taxPricing"
>;

export interface DraftLine {
  readonly garment: DraftGarment;
  readonly row: DraftRow;
  /** What the answers of the order form come to. */
  readonly result: ComposedGarment;
  readonly goods?: StockLine | undefined;
  readonly cloth?: StockLine | undefined;
}

/** All the reasons why one line cannot go on the order. */
export interface LineRefusal {
  readonly garmentId: string;
  readonly detailNumber: number;
  readonly issues: readonly GarmentIssue[];
  readonly goodsIssues?: readonly StockIssue[];
  readonly clothIssues?: readonly StockIssue[];
  readonly clothPending?: ClothPending;
  /**
   * Present only when it applies, never `false`.
   */
  readonly isQuantityUnread?: true;
}

export interface PricedDraft {
  readonly lines: readonly DraftLine[];
  readonly refusals: readonly LineRefusal[];
}

/** The only pricing of a draft: the screen shows these lines and refusals, and the commit writes or returns them. */
export function priceDraft(
  garments: readonly DraftGarment[],
  businessLine: BusinessLine,
  sources: DraftSources,
): PricedDraft {
  const { brand, chain, storeId, currencyCode } = sources;
  const retailGate = businessLine === "retail" ? undefined : "not_retail";
  // Inventory that is off wins over the wrong business line: a `mens` draft then gets
  // `inventory_off`, not `not_retail`.
  const goodsGate = isInventoryEnabled(brand) ? retailGate : "inventory_off";

  function stockLineOf({ orderDetailId }: DraftGarment, drawn: Partial<DraftCloth>, gate: StockIssueCode | undefined) {
    // The customer's own cloth has no variant. `others` is then `undefined`, and spreading it adds
    // nothing.
    const { variantId } = drawn;
    // Counts over the whole draft, not just the garments before this one. With 4 in stock and
    // garments of 2 and 3, the first is judged by 5 as well.
    const others = variantId && {
      alreadyOnTicket: quantityOnTicketExcept(garments, variantId, orderDetailId),
      override: ticketOverrideFor(garments, variantId),
    };
    return checkStock({ orderDetailId, drawn, ...others }, gate, sources);
  }

  const lines = garments.map((garment, at): DraftLine => {
    const goods = garment.goods && stockLineOf(garment, garment.goods, goodsGate);
    // A garment that sells goods cannot carry cloth too, but a refusal from `clothGate` is named
    // first.
    const clothRefusal = clothGate(brand, businessLine) ?? (goods && "not_production");
    // Checked even when refused, so that the line can still show its cloth and amount.
    const cloth = garment.cloth && stockLineOf(garment, garment.cloth, clothRefusal);
    const tier = goods ? "normal" : resolvePricingTier(sources.businessLineWorkflow, businessLine, garment.pricingTier);
    // The unit amount is the price of the whole quantity of goods: 1.5 at 200 gives 300. Stock
    // problems are not put in `issues`; `refusalOf` takes them from `goods`. The price of cloth is
    // not added here, but stays in the row's `cloth`.
    const result = goods
      ? { appliedAttributes: [], unitAmount: money(goods.amount, currencyCode), issues: [] }
      : composeGarment({
          chain,
          storeId,
          currencyCode,
          tier,
          entries: garment.entries,
          // Without them it would be cut to whatever its design has.
          measured: sizesMissing(garment),
        });
    // The number is the place in the draft, from 1, so removing a garment renumbers those after
    // it. `orderDetailId` is what stays the same.
    const row: DraftRow = {
      id: garment.orderDetailId,
      detailNumber: at + 1,
      status: "pending",
      quantity: garment.quantity,
      pricingTier: tier,
      appliedAttributes: result.appliedAttributes,
      unitAmount: result.unitAmount,
      notes: garment.notes,
      goodsLine: goods?.goodsLine,
      cloth: cloth?.cloth,
      ...sources.tax,
    };
    return { garment, row, result, goods, cloth };
  });
  // Lines without a refusal give an empty list, which `flatMap` drops.
  return { lines, refusals: lines.flatMap((line) => refusalOf(line) ?? []) };
}

function refusalOf({ garment, row, result, goods, cloth }: DraftLine): LineRefusal | undefined {
  // Asked one issue at a time, to keep just those that block. The others remain in the line's
  // `result`.
  const issues = result.issues.filter((issue) => hasBlockingIssue([issue]));
  const isGoodsStopped = goods && lineStopsOrder(goods);
  const isClothStopped = cloth && lineStopsOrder(cloth);
  const clothPending = clothPendingOf(garment.typedCloth);
  // Compared with `undefined`, so that an empty text counts as unread too.
  const isQuantityUnread = garment.unreadQuantity !== undefined;
  if (issues.length === 0 && !isGoodsStopped && !isClothStopped && !clothPending && !isQuantityUnread) return undefined;
  // Reports all reasons at once. A condition that is not met spreads nothing, so its key is
  // missing.
  return {
    garmentId: row.id,
    detailNumber: row.detailNumber,
    issues,
    ...(isGoodsStopped && { goodsIssues: goods.issues }),
    ...(isClothStopped && { clothIssues: cloth.issues }),
    ...(clothPending && { clothPending }),
    ...(isQuantityUnread && { isQuantityUnread }),
  };
}
