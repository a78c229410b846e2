import type { Order } from "#shared/collections/order/order.schema.ts";

export interface LaneRow {
  readonly order: Pick<Order, "id" | "deviceCode" | "orderNumber" | "customerName">;
}

export interface OrderGroup<Row extends LaneRow> {
  readonly orderId: string;
  readonly order: Row["order"];
  readonly rows: readonly Row[];
}

/** Each order stands where its first row stood, and its rows keep their order. */
export function groupByOrder<Row extends LaneRow>(rows: readonly Row[]): OrderGroup<Row>[] {
  const groups = new Map<string, Omit<OrderGroup<Row>, "rows"> & { readonly rows: Row[] }>();
  for (const row of rows) {
    const { order } = row;
    const group = groups.get(order.id) ?? { orderId: order.id, order, rows: [] };
    group.rows.push(row);
    groups.set(order.id, group);
  }
  return [...groups.values()];
}
