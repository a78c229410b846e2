import CircleCheck from "lucide-react/icons/circle-check";
import ClockAlert from "lucide-react/icons/clock-alert";
import Info from "lucide-react/icons/info";
import Zap from "lucide-react/icons/zap";
import type { ComponentProps, ReactNode } from "react";
import { Link } from "react-router";
import { formatGarmentNumber } from "#shared/business/orders/order-number.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { TableCell, TableRow } from "#ui/components/Table.tsx";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";
import { GarmentText, OrderNumber } from "#ui/features/order-actions/order-pieces.tsx";
import { ticketHref } from "#ui/features/ticket-lookup/garment-mark.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { type BrandDateSettings, dayText } from "#ui/utils/brand-dates.ts";
import { summariseGarment } from "#ui/utils/garment-description.ts";

/* The small pieces that every list of the workshop shows in the same way. */

/** About as many rows as are in view under a station's filters. Rows with buttons are slow to render. */
export const ROWS_PER_FRAME = 5;

/** Makes a link cover its `LinkedRow`. */
export const ROW_LINK = "scroll-my-12 font-title after:absolute after:inset-0";

interface LinkedRowProps extends ComponentProps<typeof TableRow> {
  /** The row is under an `OrderGroupHeader`, and gets a side border in its colour to show where the order ends. */
  readonly isGrouped?: boolean;
  /** Only holds the columns open: it is one of the `widestRows`, and not yet its turn. */
  readonly isAhead?: boolean;
}

/** A row that one link covers. Its buttons go in an `ActionsCell`, which lies above the link. */
export const LinkedRow = ({ isGrouped, isAhead, className, ...props }: LinkedRowProps) => (
  <TableRow
    className={cn(
      "relative focus-within:bg-selected",
      isGrouped && "*:first:border-s-12 *:first:border-s-muted",
      isAhead && "collapse",
      className,
    )}
    {...props}
  />
);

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
): string => [formatGarmentNumber(row), ...badges.filter(Boolean)].join("    ") + (isGrouped ? "  " : "");

interface GarmentAndCustomerProps extends GarmentWithOrder {
  /** On the first line. */
  readonly children?: ReactNode;
}

/** Under the title of a dialog about one garment. */
export const GarmentAndCustomer = ({ garment, order, children }: GarmentAndCustomerProps) => (
  <>
    <OrderNumber order={order} garment={garment} /> · <bdi>{order.customerName}</bdi>
    {children}
    <GarmentText garment={garment} />
  </>
);

export function GarmentCountText({ count }: { readonly count: number }) {
  const t = useStrings();
  return (
    <span>
      <Latin>{formatNumber(count)}</Latin> {count === 1 ? t.designGarmentWord : t.designGarmentsWord}
    </span>
  );
}

export const ActionsCell = ({ children }: { readonly children: ReactNode }) => (
  <TableCell className="w-0">
    <div className="flex items-center justify-end gap-tight *:scroll-my-12 @max-4xl:w-max @max-4xl:max-w-60 @max-4xl:flex-wrap">
      {children}
    </div>
  </TableCell>
);

/** Shares the width that the other columns leave with the garment's `w-2/3`, and shortens the name to fit. */
export const CustomerCell = ({ name, children }: { readonly name: string; readonly children?: ReactNode }) => (
  <TableCell className="w-1/3 max-w-0 min-w-28">
    <bdi className="name-fit">{name}</bdi>
    {children}
  </TableCell>
);

interface DueDayProps {
  readonly day: BusinessDate | undefined;
  readonly overdue?: boolean;
  readonly brand: BrandDateSettings;
}

export const DueDay = ({ day, overdue, brand }: DueDayProps) =>
  day ? (
    <Latin className={cn("whitespace-nowrap", overdue && "font-title text-warning")}>{dayText(day, brand)}</Latin>
  ) : (
    "—"
  );

export const OverdueBadge = () => (
  <Badge variant="warning">
    <ClockAlert />
    {useStrings().shelvesOverdue}
  </Badge>
);

export const RushBadge = () => (
  <Badge variant="warning">
    <Zap />
    {useStrings().orderTierRush}
  </Badge>
);

/** How many digital designers have handed the garment back. */
export const HandedBackBadge = ({ decliners }: { readonly decliners: number }) => (
  <Badge variant="warning">
    {useStrings().designHandedBack} <Latin>{formatNumber(decliners)}</Latin>
  </Badge>
);

/** Why digital designers handed the garment back, on one line. */
export const HandBackReasons = ({ reasons }: { readonly reasons: readonly string[] | undefined }) =>
  reasons?.[0] !== undefined && (
    <p className="text-xs text-muted-foreground" title={reasons.join(" · ")}>
      <bdi className="name-fit max-w-40">{reasons.join(" · ")}</bdi>
    </p>
  );

interface DoneNoticeProps {
  readonly onDismiss: () => void;
  /** It turned out that there was nothing to do. */
  readonly isUnchanged?: boolean;
  /** Buttons before the one that dismisses the notice, such as an undo. */
  readonly actions?: ReactNode;
  readonly children: ReactNode;
}

/** Says what was just done, until it is dismissed. Belongs in a `NoticeArea`. */
export const DoneNotice = ({ onDismiss, isUnchanged = false, actions, children }: DoneNoticeProps) => (
  <Alert
    variant={isUnchanged ? "info" : "success"}
    role="presentation"
    className="items-center py-tight [&>svg]:row-span-1 [&>svg]:mt-0"
  >
    {isUnchanged ? <Info /> : <CircleCheck />}
    <div className="flex items-center gap-near">
      <div className="min-w-0 flex-1">{children}</div>
      {actions}
      <Button variant="ghost" size="sm" onClick={() => onDismiss()}>
        {useStrings().dismiss}
      </Button>
    </div>
  </Alert>
);
