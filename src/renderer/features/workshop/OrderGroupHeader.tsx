import type { ReactNode } from "react";
import { pieceCountOf } from "#shared/business/orders/order-rules.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { TableCell, TableRow } from "#ui/components/Table.tsx";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";
import { OrderNumber } from "#ui/features/order-actions/order-pieces.tsx";
import type { OrderGroup } from "#ui/features/workshop/order-groups.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface OrderGroupHeaderProps {
  readonly group: OrderGroup<GarmentWithOrder>;
  /** How many columns the lane's table has. */
  readonly columns: number;
  readonly actions?: ReactNode;
}

export function OrderGroupHeader({ group: { order, rows }, columns, actions }: OrderGroupHeaderProps) {
  const t = useStrings();
  return (
    <TableRow className="bg-muted">
      <TableCell colSpan={columns}>
        <div className="flex items-center gap-field">
          <OrderNumber order={order} className="font-title" />
          <bdi className="truncate text-muted-foreground">{order.customerName}</bdi>
          <span className="text-xs whitespace-nowrap text-muted-foreground">
            <Latin>{formatNumber(pieceCountOf(rows.map(({ garment }) => garment)))}</Latin> {t.shelvesGarmentsWord}
          </span>
          {actions && <div className="ms-auto flex items-center gap-near">{actions}</div>}
        </div>
      </TableCell>
    </TableRow>
  );
}
