import type { ReactNode } from "react";
import { Link } from "react-router";
import { formatGarmentNumber } from "#shared/business/orders/order-number.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { ROW_LINK } from "#ui/components/LinkedRow.tsx";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";
import { GarmentText, OrderNumber } from "#ui/features/order-actions/order-pieces.tsx";
import { ticketHref } from "#ui/features/ticket-lookup/garment-mark.ts";
import { useSession } from "#ui/session/session-value.ts";
import { summariseGarment } from "#ui/utils/garment-description.ts";

/** Beside the number of a garment that was ordered several times. */
export const TimesPieces = ({ garment: { quantity } }: Pick<GarmentWithOrder, "garment">) =>
  quantity > 1 && <Latin className="whitespace-nowrap">× {formatNumber(quantity)}</Latin>;

interface GarmentNameProps extends GarmentWithOrder {
  /** On the second line. */
  readonly due?: ReactNode;
  /** Badges. */
  readonly children?: ReactNode;
}

/**
 * Which garment a row is about: its number, which leads to its order if the person may see that, and what was ordered. By
 * their numbers alone, nobody tells a customer's jacket from the trousers.
 */
export function GarmentName({ garment, order, due, children }: GarmentNameProps) {
  const number = <OrderNumber order={order} garment={garment} />;
  return (
    <div className="min-w-40 @max-4xl:min-w-28">
      <div className="flex items-center gap-x-near @max-4xl:flex-wrap">
        {useSession().can("order.view") ? (
          <Link to={ticketHref(order.id)} className={ROW_LINK}>
            {number}
          </Link>
        ) : (
          number
        )}
        <TimesPieces garment={garment} />
        {children}
      </div>
      {/* Takes the room that its column has, and never asks for more. */}
      <p className="flex w-0 min-w-full gap-x-near text-xs text-muted-foreground @max-4xl:flex-wrap">
        {due}
        <bdi className="truncate">{summariseGarment(garment)}</bdi>
      </p>
    </div>
  );
}

/** What tells `widestRows` how wide a `GarmentName` is. The spaces stand for the frames of the badges and of the group. */
export const textOfName = (
  row: GarmentWithOrder,
  badges: readonly (string | false | undefined)[],
  isGrouped = false,
): string =>
  [formatGarmentNumber(row), row.garment.quantity > 1 && `× ${row.garment.quantity}`, ...badges]
    .filter(Boolean)
    .join("    ") + (isGrouped ? "  " : "");

interface GarmentAndCustomerProps extends GarmentWithOrder {
  /** On the first line. */
  readonly children?: ReactNode;
}

/** Under the title of a dialog about one garment. */
export const GarmentAndCustomer = ({ garment, order, children }: GarmentAndCustomerProps) => (
  <>
    <OrderNumber order={order} garment={garment} /> <TimesPieces garment={garment} /> · <bdi>{order.customerName}</bdi>
    {children}
    <GarmentText garment={garment} />
  </>
);
