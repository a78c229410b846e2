import ClockAlert from "lucide-react/icons/clock-alert";
import Zap from "lucide-react/icons/zap";
import type { ReactNode } from "react";
import { pieceCountOf } from "#shared/business/orders/order-rules.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { TableCell } from "#ui/components/Table.tsx";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { type BrandDateSettings, dayText } from "#ui/utils/brand-dates.ts";

/* The small pieces that every list of the workshop shows in the same way. */

/** About as many rows as are in view under a station's filters. Rows with buttons are slow to render. */
export const ROWS_PER_FRAME = 5;

export const PieceCountText = ({ rows }: { readonly rows: readonly Pick<GarmentWithOrder, "garment">[] }) => (
  <GarmentCountText count={pieceCountOf(rows.map(({ garment }) => garment))} />
);

export function GarmentCountText({ count }: { readonly count: number }) {
  const t = useStrings();
  return (
    <span>
      <Latin>{formatNumber(count)}</Latin> {count === 1 ? t.designGarmentWord : t.designGarmentsWord}
    </span>
  );
}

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
