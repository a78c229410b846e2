import { firstValueFrom } from "rxjs";
import {
  composeDraftCloth,
  composeDraftGoods,
  type GoodsGarment,
  isGoodsGarment,
  isStockCloth,
  lineOverrideOf,
  quantityOnTicketExcept,
  stockClothVerdict,
  ticketOverrideFor,
} from "#shared/business/stock/draft-stock.ts";
import {
  type ClothVerdict,
  type GoodsVerdict,
  isShopifyLinked,
  ownClothVerdict,
  refusal,
  type SaleSource,
} from "#shared/business/stock/goods-verdicts.ts";
import { clothGate, isInventoryEnabled } from "#shared/business/stock/inventory-settings.ts";
import type { DraftCloth, DraftGarment, StockOverride } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { sumStockQuantities } from "#shared/utils/quantities.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import { goodsCatalogue$, saleSourceOf } from "#ui/db/catalogue/goods-catalogue.ts";
import { isSyncOnline } from "#ui/db/replication/replication.ts";
import { onHandByVariant$ } from "#ui/db/stock/on-hand.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/* The final check of goods and cloth before they are written. A refusal is returned as a verdict, never thrown. */

interface Ticket extends Branch {
  readonly currencyCode: CurrencyCode;
  readonly businessLine: BusinessLine;
}

type DraftTicket = Ticket & { readonly garments: readonly DraftGarment[] };

interface SaleSources {
  /** Returns `undefined` if the variant or its product is deleted. Does not check whether it is on sale. */
  readonly sourceOf: (variantId: string) => SaleSource | undefined;
  readonly onHandOf: (variantId: string) => number;
}

/** The branch's catalogue and stock as they stand now: the same that the screen shows. */
export async function readSaleSources(database: TillDatabase, branch: Branch): Promise<SaleSources> {
  const [catalogue, onHand] = await Promise.all([
    firstValueFrom(goodsCatalogue$(database, branch)),
    firstValueFrom(onHandByVariant$(database, branch)),
  ]);
  return {
    sourceOf: (variantId) => saleSourceOf(catalogue, variantId),
    onHandOf: (variantId) => onHand.get(variantId) ?? 0,
  };
}

/** A verdict for each goods line, by line id. */
export async function composeGoodsForCommit(
  database: TillDatabase,
  ticket: DraftTicket,
): Promise<ReadonlyMap<string, GoodsVerdict>> {
  const { garments, currencyCode } = ticket;
  const lines = garments.filter(isGoodsGarment);
  if (lines.length === 0) return new Map();
  const [brand, sources] = await Promise.all([database.brands.get(ticket.brandId), readSaleSources(database, ticket)]);

  function verdictOf(garment: GoodsGarment): GoodsVerdict {
    if (!isInventoryEnabled(brand)) return refusal("inventory_off");
    if (ticket.businessLine !== "retail") return refusal("not_retail");
    const { variantId } = garment.goods;
    const source = sources.sourceOf(variantId);
    if (needsConnection(source)) return refusal("needs_connection");
    return composeDraftGoods({ garment, garments, source, onHand: sources.onHandOf(variantId), currencyCode });
  }
  return new Map(lines.map((garment) => [garment.orderDetailId, verdictOf(garment)]));
}

/** A verdict for each line with cloth, by line id. */
export async function composeClothForCommit(
  database: TillDatabase,
  ticket: DraftTicket,
): Promise<ReadonlyMap<string, ClothVerdict>> {
  const { garments } = ticket;
  const verdicts = new Map<string, ClothVerdict>();
  if (!garments.some(({ cloth }) => cloth)) return verdicts;
  const gate = await readClothGate(database, ticket);

  for (const { orderDetailId, cloth, goods } of garments) {
    if (!cloth) continue;
    const others = (variantId: string) => ({
      alreadyOnTicket: quantityOnTicketExcept(garments, variantId, orderDetailId),
      override: ticketOverrideFor(garments, variantId),
    });
    const refused = gate ?? (goods && "not_production");
    verdicts.set(
      orderDetailId,
      refused ? refusal(refused) : await verdictForTicketCloth(database, ticket, cloth, others),
    );
  }
  return verdicts;
}

/** For a garment that is on an order already. `puttingBack`: its own sales, which the change is about to reverse. */
export async function composeAmendCloth(
  database: TillDatabase,
  amendment: Ticket & {
    readonly cloth: DraftCloth;
    readonly puttingBack?: readonly { readonly variantId: string; readonly quantity: number }[];
  },
): Promise<ClothVerdict> {
  const { cloth, puttingBack = [] } = amendment;
  const gate = await readClothGate(database, amendment);
  if (gate) return refusal(gate);
  return verdictForTicketCloth(database, amendment, cloth, (variantId) => ({
    alreadyOnTicket: 0,
    override: lineOverrideOf(cloth.override),
    comingBack: puttingBack.filter((sale) => sale.variantId === variantId).map(({ quantity }) => quantity),
  }));
}

/** The other facts that affect the stock available for a cloth's variant. */
interface ClothStockContext {
  readonly alreadyOnTicket: number;
  readonly override: StockOverride | undefined;
  readonly comingBack?: readonly number[];
}

async function verdictForTicketCloth(
  database: TillDatabase,
  ticket: Ticket,
  cloth: DraftCloth,
  clothStockContextOf: (variantId: string) => ClothStockContext,
): Promise<ClothVerdict> {
  if (cloth.kind === "own") return ownClothVerdict(cloth);
  if (!isStockCloth(cloth)) return refusal("not_on_sale");
  const sources = await readSaleSources(database, ticket);
  const source = sources.sourceOf(cloth.variantId);
  if (needsConnection(source)) return refusal("needs_connection");
  const { comingBack = [], ...others } = clothStockContextOf(cloth.variantId);
  const onHand = sumStockQuantities([sources.onHandOf(cloth.variantId), ...comingBack]);
  const { currencyCode } = ticket;
  return stockClothVerdict(cloth, composeDraftCloth({ cloth, source, onHand, currencyCode, ...others }));
}

const readClothGate = async (database: TillDatabase, { brandId, businessLine }: Ticket) =>
  clothGate(await database.brands.get(brandId), businessLine);

const needsConnection = (source: SaleSource | undefined): boolean =>
  source !== undefined && isShopifyLinked(source) && !isSyncOnline();
