import { proposeRefundSplit } from "#shared/business/payments/refund-split.ts";
import { composeExchangePiece } from "#shared/business/returns/exchange-piece.ts";
import { previewReturnVisit } from "#shared/business/returns/return-visit.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { money } from "#shared/utils/money.ts";
import type { Acting } from "#ui/db/acting.ts";
import { newId } from "#ui/db/ids.ts";
import { buildReturnDto, type MoneyRow, type ReturnBody, type Visit } from "#ui/db/returns/return-body.ts";
import { readStockSources } from "#ui/db/stock/stock-sources.ts";
import type { Collection } from "#ui/db/store/collection.ts";
import { readRecords } from "#ui/db/store/requests.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import type { Life } from "./life.ts";

interface Entry {
  readonly orderDetailId: string;
  readonly quantity: number;
  readonly disposition: "restock" | "damaged";
}

/** Brings goods back, each for `pieceInstead` where one is named, and pays or refunds what the till asks for. */
export async function returnGoods(
  { database, orderId, view, context }: Life,
  { orderDetailId, quantity, disposition }: Entry,
  pieceInstead: string | undefined,
  method: MoneyRow["method"],
): Promise<ReturnBody> {
  const { order, garments, payments } = await view();
  const acting = await context();
  const { currencyCode } = acting;
  // Ties the returned line to its replacement: the exchange and the preview both refer to this
  // same id.
  const entryId = newId();
  const line = { orderDetailId, entryId, quantity, reason: "changed_mind", note: "", disposition } as const;

  const exchanges: Visit["exchanges"][number][] = [];
  if (pieceInstead) {
    const { sourceOf, onHandOf } = await readStockSources(database, acting);
    // One replacement piece goes out whatever quantity comes back, and with no override it must
    // pass the stock rules as they stand.
    const sale = { quantity: 1, alreadyOnTicket: 0, override: undefined, currencyCode };
    const onHand = onHandOf(pieceInstead) ?? 0;
    const verdict = composeExchangePiece({ ...sale, source: sourceOf(pieceInstead)!, onHand });
    // A plain Error, which the life test does not count as a refusal, so unless it is caught on
    // the way the test fails.
    if (!verdict.ok) throw new Error(`No exchange: ${JSON.stringify(verdict.issues)}`);
    exchanges.push({ ...verdict.exchange, clientOrderDetailId: newId(), forEntryId: entryId });
  }

  const exchangeLines = exchanges.map(({ goodsLine }) => ({ goodsLine, returnEntryIds: [entryId] }));
  // Needs the replacement lines as well, since their price is set against the value of what comes
  // back.
  const { settlement } = previewReturnVisit(order, garments, payments, { currencyCode, lines: [line], exchangeLines });
  const rows: MoneyRow[] = [];
  if (settlement.kind === "refund") {
    // Takes of 300, 200 and 0 become two refund rows, as a zero take has nothing to give back.
    const split = proposeRefundSplit(settlement.amount, payments).filter(({ take }) => take > 0);
    for (const { paymentId, take } of split) {
      // Each row names the payment it refunds, but the money goes back by the caller's method,
      // however it was first paid.
      rows.push({ type: "refund", method, amount: money(take, currencyCode), refundsPaymentId: paymentId });
    }
  } else if (settlement.kind === "collect" && settlement.minimum > 0) {
    // Collects no more than the minimum the preview asks for. In the cases not handled here the
    // body carries no money rows.
    rows.push({ type: "payment", method, amount: money(settlement.minimum, currencyCode) });
  }
  const till = { deviceId: acting.deviceId, actor: acting.actor };
  const body = await buildReturnDto(database, till, { orderId, lines: [line], exchanges, money: rows });
  await recordAtHeadOffice(database, acting, body);
  return body;
}

const KNOWN_THERE = [
  "brands",
  "stores",
  "devices",
  "users",
  "customers",
  "products",
  "product_variants",
  "orders",
  "order_details",
  "payments",
  "fiscal_invoices",
] as const;

interface Stored {
  readonly id: string;
}

/**
 * Written by hand because the module is imported through a variable path, which the type checker
 * cannot follow. It must be kept in step with that module.
 */
interface ReturnRoutes {
  readonly returnRoutes: (archive: object, newId: () => string) => Readonly<Record<string, (call: object) => unknown>>;
}

/** Not a literal, because the stand-in's types need those of Node. */
const RETURN_ROUTES = "#dev/head-office/returns.ts";

/** The stand-in records the return over copies of the till's documents, and the till receives what it wrote. */
async function recordAtHeadOffice(
  database: TillDatabase,
  { deviceId = "", storeId }: Acting,
  body: ReturnBody,
): Promise<void> {
  const { returnRoutes } = (await import(/* @vite-ignore */ RETURN_ROUTES)) as ReturnRoutes;
  // Filled completely before the route runs, because the archive answers without waiting.
  const tables = new Map<string, Map<string, Stored>>();
  for (const name of KNOWN_THERE) {
    const documents = await database.read([name], () => readRecords(name));
    tables.set(name, new Map(documents.map((document) => [document.id, document])));
  }
  const written: (readonly [CollectionName | "returns", Stored])[] = [];
  // `commit` only gathers the writes, in order. The tables stay as they were, so a read after a
  // commit still finds the old document.
  const archive = {
    get: (table: string, id: string) => tables.get(table)?.get(id),
    all: (table: string) => [...(tables.get(table)?.values() ?? [])],
    commit: (writes: typeof written) => void written.push(...writes),
  };
  const device = { ...archive.get("devices", deviceId), storeId };
  try {
    // Nothing is awaited here: the route must have thrown or committed by the time it returns.
    returnRoutes(archive, newId)["POST /v1/sync/returns"]?.({ device, body });
  } catch (refusal) {
    throw new Error("The till offered a return that head office refuses.", { cause: refusal });
  }
  for (const [name, document] of written) {
    // `returns` is not one of the till's collections, so that record has nowhere to go.
    if (name === "returns") continue;
    const { refused } = await (database[name] as unknown as Collection<typeof name>).restore([document as never]);
    // `restore` hands refusals back instead of throwing, so without this check a rejected document
    // would go unnoticed.
    if (refused.length > 0) throw new Error(`The till refused ${name} of a return: ${JSON.stringify(refused)}`);
  }
}
