import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";

export interface WorkRow {
  readonly garment: OrderDetail;
  readonly order: Order;
}

/** What a workshop dialog reports to the screen that opened it. */
export interface WorkBatch {
  readonly kind: "gave" | "took_back" | "finished";
  readonly artisanName: string;
  /** The garments that were written. */
  readonly rows: readonly WorkRow[];
  /** How many the artisan had already. */
  readonly skipped: number;
}
