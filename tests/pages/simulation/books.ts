import { computeOnHand } from "#shared/business/stock/ledger.ts";
import type { StockMovement } from "#shared/collections/stock-movement/stock-movement.schema.ts";
import type { HeadOffice, ServerDocument } from "./head-office.ts";
import type { PlannedOrder } from "./order-plan.ts";
import type { SimulatedTill } from "./till.ts";

/** Each merge stamps its result a millisecond after both sides, so edits this close together may end either way. */
export const MERGE_DRIFT_MS = 5;

/**
 * Checks head office's orders, garments and stock against each other. It knows every order that a till began,
 * acknowledged or not.
 */
export class Books {
  readonly #headOffice: HeadOffice;
  #orders: { readonly till: SimulatedTill; readonly order: PlannedOrder }[] = [];
  readonly #seenLive = new Set<string>();
  readonly #cancellations: {
    readonly till: SimulatedTill;
    readonly orderId: string;
    readonly garments: readonly string[];
  }[] = [];
  /** Garments that left "pending" at some till. */
  readonly #made = new Set<string>();
  /** Garments that a till has handed over, whether or not another one has cancelled them. */
  #handedOver: { readonly till: SimulatedTill; readonly garmentId: string }[] = [];
  readonly #recuts: { readonly till: SimulatedTill; readonly garmentId: string }[] = [];
  /** The contested note holds the time at which it was written. */
  #latestNote = 0;
  readonly #overwrites: string[] = [];

  constructor(headOffice: HeadOffice) {
    this.#headOffice = headOffice;
  }

  expect(till: SimulatedTill, order: PlannedOrder): void {
    this.#orders.push({ till, order });
  }

  /**
   * Somebody tried to cancel the order or one of its garments, whether or not the till acknowledged it. `garments` are
   * those that the till knew.
   */
  allowCancelling(till: SimulatedTill, orderId: string, garments: readonly string[]): void {
    this.#cancellations.push({ till, orderId, garments });
  }

  /** The garment's cloth may be cut, so cancelling the garment at another till does not put the cloth back. */
  noteMade(garmentId: string): void {
    this.#made.add(garmentId);
  }

  noteHandedOver(till: SimulatedTill, garmentId: string): void {
    this.#handedOver.push({ till, garmentId });
  }

  /** Somebody tried to change the garment's cloth, whether or not the till acknowledged it. */
  allowRecutting(till: SimulatedTill, garmentId: string): void {
    this.#recuts.push({ till, garmentId });
  }

  /** Head office refuses a movement at random. Its garment's stock is then wrong, and a till lists it. */
  noteRefusedMovement({ sourceId }: ServerDocument): void {
    this.#orders = this.#orders.filter(({ order }) => order.garments[0] !== sourceId);
  }

  noteCommit(collection: string, document: Readonly<Record<string, unknown>>): void {
    if (collection === "orders" && !document["cancelledAt"]) this.#seenLive.add(String(document["id"]));
    if (collection !== "day_closings") return;
    const note = Number(document["notes"] ?? 0);
    if (note < this.#latestNote - MERGE_DRIFT_MS) this.#overwrites.push(`note ${note} replaced ${this.#latestNote}`);
    this.#latestNote = note;
  }

  /** Of an order that is not in the backup, head office keeps whatever had reached it. */
  restore(till: SimulatedTill, backedUp: readonly ServerDocument[]): void {
    const ids = new Set(backedUp.map(({ id }) => id));
    this.#handedOver = this.#handedOver.filter((one) => one.till !== till);
    this.#orders = this.#orders.filter((one) => one.till !== till || ids.has(one.order.orderId));
    // The same goes for a cancellation or other cloth: the till may have pushed its movement and not yet its garment.
    const cancelled = new Set(this.#cancellations.filter((one) => one.till === till).map(({ orderId }) => orderId));
    const recut = new Set(this.#recuts.filter((one) => one.till === till).map(({ garmentId }) => garmentId));
    this.#orders = this.#orders.filter(
      ({ order }) => !cancelled.has(order.orderId) && !order.garments.some((id) => recut.has(id)),
    );
  }

  problems(): readonly string[] {
    const ofOrders = this.#orders
      .filter(({ order }) => !this.#wasPartlyRefused(order))
      .flatMap(({ till, order }) =>
        this.#problemsOf(order, till).map((problem) => `order ${order.orderId} ${problem}`),
      );
    return [...this.#overwrites, ...ofOrders];
  }

  #problemsOf({ orderId, garments: garmentIds }: PlannedOrder, till: SimulatedTill): string[] {
    const office = this.#headOffice;
    const order = office.get("orders", orderId);
    const isLive = order !== undefined && order["cancelledAt"] === undefined;
    const garments = garmentIds.flatMap((id) => office.get("order_details", id) ?? []);
    const ledger = office.all("stock_movements").filter((row) => row["sourceId"] === garmentIds[0]);
    const taken = -computeOnHand(ledger as unknown as readonly StockMovement[]);
    const liveGarments = garments.filter((garment) => garment["status"] !== "cancelled").length;

    const cancellations = this.#cancellations.filter((one) => one.orderId === orderId);
    if (cancellations.length > 0) {
      const [first = ""] = garmentIds;
      const isHandedOver = this.#handedOver.some(({ garmentId }) => garmentId === first);
      const cloth = isHandedOver ? "used" : this.#made.has(first) ? "unsure" : "whole";
      // A garment that reaches the till after its order was cancelled there is named in a banner, for a person to cancel.
      const isWhole = cancellations.every((one) => garmentIds.every((id) => one.garments.includes(id)));
      return problemsAfterCancelling(isWhole ? order : undefined, garments, taken, cloth);
    }

    const problems: string[] = [];
    if (liveGarments !== (isLive ? garmentIds.length : 0)) problems.push(`has ${liveGarments} live garments`);
    const inUse = clothOf(garments[0]);
    if (taken !== (isLive ? inUse : 0)) problems.push(`took ${taken} m of cloth, and uses ${inUse}`);
    if (!isLive && this.#seenLive.has(orderId)) problems.push(`of till ${till.index} was pushed before it was whole`);
    return problems.map((problem) => `(${isLive ? "live" : "undone"}) ${problem}`);
  }

  #wasPartlyRefused({ orderId, garments, saleId, cancelId }: PlannedOrder): boolean {
    const rows = [
      `orders|${orderId}`,
      ...garments.map((id) => `order_details|${id}`),
      ...[saleId, cancelId].map((id) => `stock_movements|${id}`),
    ];
    return rows.some((row) => this.#headOffice.refused.has(row));
  }
}

/** Whoever cancels a garment that is being made decides about its cloth, so that may be either way. */
function problemsAfterCancelling(
  order: ServerDocument | undefined,
  garments: readonly ServerDocument[],
  taken: number,
  cloth: "used" | "unsure" | "whole",
) {
  const statuses = garments.map((garment) => garment["status"]);
  const [first] = statuses;
  const inUse = clothOf(garments[0]);
  const allowed = first !== "cancelled" ? [inUse] : { used: [inUse], unsure: [0, inUse], whole: [0] }[cloth];
  const isUnfinished = statuses.some((status) => status !== "delivered" && status !== "cancelled");
  return [
    ...(allowed.includes(taken) ? [] : [`took ${taken} m of cloth for a garment that is ${String(first)}`]),
    ...(order?.["cancelledAt"] && isUnfinished ? ["is cancelled, and a garment of it is not"] : []),
  ];
}

const clothOf = (garment: ServerDocument | undefined): number =>
  (garment?.["cloth"] as { quantity?: number } | undefined)?.quantity ?? 0;
