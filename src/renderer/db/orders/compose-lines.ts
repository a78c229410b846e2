/*
 * Prices a draft's garments and splits them into lines that can be ordered and refusals that say
 * why a line cannot. The stock verdicts for goods and cloth are composed first for the whole
 * draft. Each garment is then priced as goods, from its verdict, or as work, from its entries and
 * the attribute chain. A refused line does not throw here, so a caller has to look at the refusals
 * before it treats the lines as the complete order.
 */
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import { composeGarment } from "#shared/business/pricing/compose-garment.ts";
import { type GarmentIssue, hasBlockingIssue } from "#shared/business/pricing/garment-issues.ts";
import type {
  ClothIssueCode,
  ClothVerdict,
  GoodsIssueCode,
  GoodsVerdict,
  Refusal,
} from "#shared/business/stock/goods-verdicts.ts";
import { resolvePricingTier } from "#shared/business/workshop/business-line-workflow.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { DraftGarment, DraftGoods } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import type { PlannedGarment } from "#ui/db/orders/create-order-plan.ts";
import { composeClothForCommit, composeGoodsForCommit } from "#ui/db/stock/line-verdicts.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export interface Pricing extends Branch {
  readonly currencyCode: CurrencyCode;
  /** The form of the draft's business line. */
  readonly chain: AttributeChain;
  readonly businessLineWorkflow: Brand["businessLineWorkflow"] | undefined;
}

/** All the reasons why one line cannot go on the order. */
export interface LineRefusal {
  readonly garmentId: string;
  readonly detailNumber: number;
  /**
   * Empty when stock alone refuses the line, as with refused goods, or work whose only trouble is
   * its cloth.
   */
  readonly issues: readonly GarmentIssue[];
  readonly goodsIssues?: Refusal<GoodsIssueCode>["issues"];
  readonly clothIssues?: Refusal<ClothIssueCode>["issues"];
}

export interface PricedLine {
  readonly garment: DraftGarment;
  readonly detailNumber: number;
  readonly priced: LinePricing;
}

type LinePricing = Pick<
  PlannedGarment,
  "quantity" | "pricingTier" | "appliedAttributes" | "unitAmount" | "goods" | "cloth"
>;

/** `priced` is absent if the line was refused. */
type LineResult = Pick<LineRefusal, "issues" | "goodsIssues"> & { readonly priced?: LinePricing };

/** Prices every line of a draft, and lists all the lines that cannot go on the order. */
export async function composeLines(
  database: TillDatabase,
  garments: readonly DraftGarment[],
  businessLine: BusinessLine,
  pricing: Pricing,
): Promise<{ readonly lines: readonly PricedLine[]; readonly refusals: readonly LineRefusal[] }> {
  const ticket = { ...pricing, businessLine, garments };
  const goodsVerdicts = await composeGoodsForCommit(database, ticket);
  const clothVerdicts = await composeClothForCommit(database, ticket);

  const lines: PricedLine[] = [];
  const refusals: LineRefusal[] = [];
  for (const [at, garment] of garments.entries()) {
    const { orderDetailId: garmentId, goods } = garment;
    // Counts refused garments too: if the second of three is refused, the priced lines keep the
    // numbers 1 and 3.
    const detailNumber = at + 1;
    const goodsVerdict = goodsVerdicts.get(garmentId);
    const cloth = clothVerdicts.get(garmentId);
    const { priced, ...issues } =
      goods && goodsVerdict ? composeGoods(goods, goodsVerdict) : composeWork(garment, cloth, businessLine, pricing);
    // Refused cloth has to be tested before the price, because work can be priced without its
    // cloth and would otherwise go on the order with none. Issues of the work itself are reported
    // along with it.
    if (cloth && !cloth.ok) refusals.push({ garmentId, detailNumber, ...issues, clothIssues: cloth.issues });
    else if (priced) lines.push({ garment, detailNumber, priced });
    else refusals.push({ garmentId, detailNumber, ...issues });
  }
  return { lines, refusals };
}

function composeGoods({ saleCancelMovementId }: DraftGoods, verdict: GoodsVerdict): LineResult {
  if (!verdict.ok) return { issues: [], goodsIssues: verdict.issues };
  const { goodsLine, quantity, unitAmount } = verdict.line;
  const goods = { goodsLine, saleCancelMovementId };
  // Quantity and amount come from the verdict, not from the garment's own fields.
  return { issues: [], priced: { quantity, pricingTier: "normal", appliedAttributes: [], unitAmount, goods } };
}

function composeWork(
  { entries, quantity, pricingTier }: DraftGarment,
  clothVerdict: ClothVerdict | undefined,
  businessLine: BusinessLine,
  { chain, storeId, currencyCode, businessLineWorkflow }: Pricing,
): LineResult {
  // The resolved tier is both priced with and recorded, so the line cannot name a tier other than
  // the one behind its amount.
  const tier = resolvePricingTier(businessLineWorkflow, businessLine, pricingTier);
  const composed = composeGarment({ entries, chain, tier, storeId, currencyCode });
  // Each issue is tested alone, so that only blocking ones are kept. The others neither stop the
  // line nor reach the caller.
  const issues = composed.issues.filter((issue) => hasBlockingIssue([issue]));
  if (issues.length > 0) return { issues };
  const { appliedAttributes, unitAmount } = composed;
  // A refused verdict becomes no cloth here; the caller still holds that verdict and refuses the
  // line.
  const cloth = clothVerdict?.ok ? clothVerdict : undefined;
  return { issues, priced: { quantity, pricingTier: tier, appliedAttributes, unitAmount, cloth } };
}
