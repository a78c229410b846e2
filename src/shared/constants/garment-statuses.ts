/** A garment's status is authoritative; an order's is derived from its garments'. Summaries keep this order. */
export const ORDER_DETAIL_STATUSES = {
  pending: { code: "pending", name: "Pending", nativeName: "در انتظار" },
  with_designer: { code: "with_designer", name: "With Designer", nativeName: "با طراح" },
  returned_from_designer: { code: "returned_from_designer", name: "Returned From Designer", nativeName: "طراحی شده" },
  ready_for_delivery: { code: "ready_for_delivery", name: "Ready For Delivery", nativeName: "آماده تحویل" },
  delivered: { code: "delivered", name: "Delivered", nativeName: "تحویل شده" },
  cancelled: { code: "cancelled", name: "Cancelled", nativeName: "لغو شده" },
} as const;

export type OrderDetailStatus = keyof typeof ORDER_DETAIL_STATUSES;
