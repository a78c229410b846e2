import { useMemo } from "react";
import { composeAmendment } from "#shared/business/orders/amendments.ts";
import { nextDetailNumber } from "#shared/business/orders/order-rules.ts";
import type { CopyContext } from "#shared/business/pricing/copy-garment.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { type EditingRecord, editingRecordOf, type OpenGarment } from "#ui/screens/amend-order/open-garment.ts";

export interface AmendRow {
  readonly garment: EditingRecord;
  readonly row: Pick<OrderDetail, "detailNumber">;
  readonly result: ReturnType<typeof composeAmendment>;
}

/** The order's work garments, then the one being added, each at what an amendment would make it cost now. */
export function useAmendRows(garments: readonly OrderDetail[], open: OpenGarment | undefined, pricing: CopyContext) {
  const storedRows = useMemo(
    () =>
      garments
        .filter(({ status, goodsLine }) => status !== "cancelled" && !goodsLine)
        .map((garment) => rowOf(editingRecordOf(garment), garment, garment, pricing)),
    [garments, pricing],
  );
  const openRow = useMemo(
    () => open && rowOf(open.record, open.opened ?? { detailNumber: nextDetailNumber(garments) }, open.opened, pricing),
    [open, garments, pricing],
  );
  if (!openRow) return storedRows;
  if (!open?.opened) return [...storedRows, openRow];
  return storedRows.map((row) => (row.garment.orderDetailId === openRow.garment.orderDetailId ? openRow : row));
}

const rowOf = (
  garment: EditingRecord,
  row: AmendRow["row"],
  stored: OrderDetail | undefined,
  pricing: CopyContext,
): AmendRow => ({
  garment,
  row,
  result: composeAmendment(garment, stored, pricing),
});
