import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import { DAY_MS } from "#shared/constants/durations.ts";
import { businessDateInZone } from "#shared/utils/business-date.ts";
import { groupBy } from "#shared/utils/group-by.ts";
import { sumStockQuantities } from "#shared/utils/quantities.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import type { Branch } from "#ui/db/branch-reads.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** One arrival of goods at the branch. */
export interface Delivery {
  readonly key: string;
  readonly reference?: string;
  readonly counterparty?: string;
  readonly kind: "arrival" | "opening";
  /** The time of its latest movement. */
  readonly at: string;
  readonly rows: readonly { readonly productId: string; readonly variantId: string; readonly quantity: number }[];
}

const DELIVERY_REASONS: StockMovement["reason"][] = ["received", "transfer_in", "opening"];

export const MAX_DELIVERIES_SHOWN = 30;
const FIRST_PAGE = 1000;
/** How long before its last movement a delivery may have begun. */
const LONGEST_DELIVERY_MS = 31 * DAY_MS;

/** Returns the newest deliveries: as many as are shown, plus one if there are more. */
export async function readDeliveries(
  database: TillDatabase,
  { brandId, storeId }: Branch,
  zone: TradingZone,
): Promise<Delivery[]> {
  const selector = { brandId, storeId, reason: { $in: DELIVERY_REASONS } };
  const index = ["brandId", "storeId", "reason", "occurredAt"] as const;
  for (let limit = FIRST_PAGE; ; limit *= 4) {
    const newest = await database.stock_movements.find({ selector, index, sort: { occurredAt: "desc" }, limit }).exec();
    const deliveries = groupDeliveries(newest, zone).slice(0, MAX_DELIVERIES_SHOWN + 1);
    const oldest = newest[limit - 1];
    if (!oldest) return deliveries;
    const firstLeftOut = deliveries[MAX_DELIVERIES_SHOWN];
    if (!firstLeftOut) continue;
    // The page may have ended in the middle of a delivery, or between movements of the same moment.
    const $gte = new Date(Date.parse(firstLeftOut.at) - LONGEST_DELIVERY_MS).toISOString();
    const occurredAt = { $gte, $lte: oldest.occurredAt };
    const older = await database.stock_movements.find({ selector: { ...selector, occurredAt }, index }).exec();
    const movements = new Map([...newest, ...older].map((movement) => [movement.id, movement]));
    return groupDeliveries([...movements.values()], zone).slice(0, MAX_DELIVERIES_SHOWN + 1);
  }
}

/** The newest first. Movements with one reference are one delivery; those without are one for each reason and day. */
export function groupDeliveries(movements: readonly StockMovement[], zone: TradingZone): Delivery[] {
  const arrived = movements.filter(({ quantity = 0 }) => quantity > 0).sort(inLedgerOrder);
  return [...groupBy(arrived, (movement) => deliveryKeyOf(movement, zone))]
    .map(([key, group]): Delivery => ({
      key,
      reference: group[0]?.referenceNumber?.trim() || undefined,
      counterparty: group[0]?.referenceCounterparty?.trim() || undefined,
      kind: key.startsWith("opening:") ? "opening" : "arrival",
      at: group.reduce((latest, { occurredAt }) => (occurredAt > latest ? occurredAt : latest), ""),
      rows: [...groupBy(group, ({ variantId }) => variantId)].map(([variantId, ofVariant]) => ({
        productId: ofVariant[0]?.productId ?? "",
        variantId,
        quantity: sumStockQuantities(ofVariant.map(({ quantity = 0 }) => quantity)),
      })),
    }))
    .sort((a, b) => ((a.at === b.at ? a.key < b.key : a.at > b.at) ? -1 : 1));
}

function deliveryKeyOf({ referenceNumber, reason, occurredAt }: StockMovement, zone: TradingZone): string {
  const reference = referenceNumber?.trim();
  if (reference) return `ref:${reference}`;
  const day = businessDateInZone(occurredAt, zone);
  return reason === "opening" ? `opening:${day}` : `none:${reason}:${day}`;
}

const inLedgerOrder = (a: StockMovement, b: StockMovement): number => (ledgerKeyOf(a) < ledgerKeyOf(b) ? -1 : 1);
const ledgerKeyOf = ({ variantId, occurredAt, id }: StockMovement): string => `${variantId} ${occurredAt} ${id}`;
