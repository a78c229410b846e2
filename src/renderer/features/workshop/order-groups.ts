import type { Order } from "#shared/collections/order/order.schema.ts";
import { groupBy } from "#shared/utils/group-by.ts";

interface LaneRow {
  readonly order: Pick<Order, "id" | "deviceCode" | "orderNumber" | "customerName">;
}

export interface OrderGroup<Row extends LaneRow> {
  readonly orderId: string;
  readonly order: Row["order"];
  readonly rows: readonly Row[];
}

/** Each order is placed at the position of its first row, and its rows keep their order. */
export const groupByOrder = <Row extends LaneRow>(lane: readonly Row[]): OrderGroup<Row>[] =>
  [...groupBy(lane, ({ order }) => order.id)].flatMap(([orderId, rows]) =>
    rows[0] ? { orderId, order: rows[0].order, rows } : [],
  );
