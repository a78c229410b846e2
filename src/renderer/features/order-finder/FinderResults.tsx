/*
 * Renders the result list of the order finder from the model that `useOrderFinder` supplies.
 * Without a list or a brand it shows a loading state, without choices an explanation, and
 * otherwise a listbox whose options are orders or single garments. The focus stays in the search
 * box, so the highlight is drawn here and tied to that box through `optionId`. A click passes the
 * choice back to the model, which holds what is highlighted and picked.
 */
import Check from "lucide-react/icons/check";
import ReceiptText from "lucide-react/icons/receipt-text";
import { memo, useEffect } from "react";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import type { OrderListRow } from "#ui/db/orders/order-list.ts";
import type { TicketLookup } from "#ui/db/orders/ticket-lookup.ts";
import {
  GarmentText,
  GarmentValue,
  NoOrders,
  OrderStatusBadge,
  OrderNumber,
} from "#ui/features/order-actions/order-pieces.tsx";
import type { FinderChoice, FinderMode, FinderModel } from "#ui/features/order-finder/useOrderFinder.ts";
import { TicketLookupNotice } from "#ui/features/ticket-lookup/TicketLookupNotice.tsx";
import { useStoreZone } from "#ui/hooks/frame.ts";
import { businessLineLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayIn } from "#ui/utils/brand-dates.ts";

/**
 * The search box names the highlighted option by this id in `aria-activedescendant`, so both
 * places have to build it here.
 */
export const optionId = ({ id }: FinderChoice): string => `finder-choice-${id}`;

interface FinderResultsProps {
  readonly finder: FinderModel;
  readonly mode: FinderMode;
  /**
   * Undefined until the brand is loaded. The days in the order rows depend on it, so the list
   * waits for it.
   */
  readonly brand: Brand | undefined;
  /**
   * Comes from the parent, because the search box points to the same id with `aria-controls`.
   */
  readonly listId: string;
  readonly onClose: () => void;
}

export function FinderResults({ finder, mode, brand, listId, onClose }: FinderResultsProps) {
  const t = useStrings();
  const zone = useStoreZone();
  const { list, choices, highlighted } = finder;
  // A string compares by value, so the effect below runs when the highlight moves to another row,
  // not when the model hands over a new object for the same one.
  const highlightedId = highlighted && optionId(highlighted);
  useEffect(() => {
    // The options do not receive the focus, so the browser does not scroll to them by itself.
    // `nearest` leaves the list still when the row is already in view.
    if (highlightedId) document.getElementById(highlightedId)?.scrollIntoView({ block: "nearest" });
  }, [highlightedId]);

  if (!list || !brand) return <ScreenLoading />;
  // A term of spaces counts as no search, so the heading for recent orders stays.
  const searching = list.term.trim() !== "";
  if (choices.length === 0) return <FinderEmpty ticket={list.ticket} {...{ searching, mode, onClose }} />;
  return (
    <>
      {!searching && <p className="px-group pt-near text-xs text-muted-foreground">{t.orderFinderRecent}</p>}
      <div
        id={listId}
        role="listbox"
        tabIndex={-1}
        aria-label={t.ordersTitle}
        aria-multiselectable={mode.kind === "copy"}
        className="max-h-[min(22rem,50dvh)] scroll-py-near overflow-y-auto overscroll-contain p-near outline-none"
        // The focus stays in the search box, which handles the keys.
        onMouseDown={(event) => event.preventDefault()}
      >
        {choices.map((choice) => {
          // A choice with a garment is one that can be ticked, and its `aria-selected` tells
          // whether it is picked. A choice without one stands for the whole order, where the
          // highlighted row is the selected one.
          const { id, row, garment } = choice;
          return (
            // oxlint-disable-next-line jsx-a11y/click-events-have-key-events
            <div
              key={id}
              id={optionId(choice)}
              role="option"
              tabIndex={-1}
              aria-selected={garment ? finder.isPicked(id) : choice === highlighted}
              className={cn(
                "flex min-h-target cursor-pointer items-center gap-field rounded-control px-near hover:bg-accent",
                finder.isPicked(id) && "bg-selected",
                choice === highlighted && "ring-2 ring-ring ring-inset",
              )}
              onClick={() => {
                // The clicked row becomes the highlighted one before it is chosen, so the mouse
                // and the keys share one current row.
                finder.highlight(choice);
                finder.choose(choice);
              }}
            >
              {garment ? (
                <GarmentChoiceRow garment={garment} order={row.order} picked={finder.isPicked(id)} />
              ) : (
                <OrderChoiceRow row={row} day={dayIn(brand, zone, row.order.createdAt)} />
              )}
            </div>
          );
        })}
      </div>
      {list.capped && <p className="border-t px-group py-near text-xs text-muted-foreground">{t.ordersTruncated}</p>}
    </>
  );
}

interface OrderChoiceRowProps {
  readonly row: OrderListRow;
  /**
   * Formatted by the parent, since memoisation compares props shallowly and an equal string counts
   * as unchanged.
   */
  readonly day: string;
}

// The rows are memoised because every key in the search box renders the list again.
const OrderChoiceRow = memo(({ row: { order, totals, status }, day }: OrderChoiceRowProps) => (
  <>
    <OrderNumber order={order} className="font-title" />
    <span className="min-w-0 flex-1">
      <bdi className="name-fit">{order.customerName}</bdi>
    </span>
    <Latin className="text-muted-foreground">{day}</Latin>
    <MoneyText
      money={totals.computedGrossTotal}
      className="min-w-24 text-right text-xs text-muted-foreground *:font-text"
    />
    <Owed totals={totals} />
    <span className="min-w-32">
      <OrderStatusBadge status={status} />
    </span>
  </>
));

/**
 * Money to give back goes before money still due. With nothing overpaid and 700 due it shows 700
 * under the balance label. With both at zero the span stays empty but keeps its width, so the
 * columns beside it do not shift.
 */
function Owed({ totals }: Pick<OrderListRow, "totals">) {
  const t = useStrings();
  const { computedBalanceDue: due, computedOverpaidAmount: overpaid } = totals;
  const isOverpaid = overpaid.amount > 0;
  return (
    <span className={cn("min-w-44 text-right", isOverpaid && "text-warning")}>
      {(isOverpaid || due.amount > 0) && (
        <>
          <span className="text-xs">{isOverpaid ? t.orderOverpaid : t.ordersColumnBalance}</span>{" "}
          <MoneyText money={isOverpaid ? overpaid : due} />
        </>
      )}
    </span>
  );
}

interface GarmentChoiceRowProps {
  readonly garment: OrderDetail;
  readonly order: Order;
  readonly picked: boolean;
}

/**
 * The box with the tick is decoration and hidden from screen readers, because the option around it
 * already says whether it is picked. The garment comes with its order, which supplies the number
 * and the customer's name.
 */
const GarmentChoiceRow = memo(({ garment, order, picked }: GarmentChoiceRowProps) => (
  <>
    <span
      aria-hidden
      className={cn(
        "grid size-4 shrink-0 place-items-center rounded-chip border-[1.5px] border-input bg-card",
        picked && "border-primary bg-primary text-primary-foreground",
      )}
    >
      {picked && <Check className="size-3 stroke-[3.5]" />}
    </span>
    <OrderNumber order={order} garment={garment} />
    <span className="min-w-0 flex-1">
      <GarmentText garment={garment} />
    </span>
    <span className="w-28 text-muted-foreground">
      <bdi className="name-fit">{order.customerName}</bdi>
    </span>
    <span className="min-w-32 text-right">
      <GarmentValue garment={garment} />
    </span>
  </>
));

interface FinderEmptyProps extends Pick<FinderResultsProps, "mode" | "onClose"> {
  readonly ticket: TicketLookup;
  /**
   * Tells a search without a match from a list that has no orders to show, as the two need
   * different texts.
   */
  readonly searching: boolean;
}

function FinderEmpty({ ticket, searching, mode, onClose }: FinderEmptyProps) {
  const t = useStrings();
  // The term does not name a ticket, so there is nothing to look up and a plain notice is enough.
  if (ticket.kind === "not_a_ticket") {
    return searching ? (
      <NoOrders title={t.ordersNoMatch} hint={t.ordersNoMatchHint} />
    ) : (
      <NoOrders title={t.ordersEmpty} hint={t.ordersEmptyHint} />
    );
  }
  // The business line can be read just when the ticket was found here. In the other cases it stays
  // undefined and no reason about it is given.
  const line = ticket.kind === "here" ? ticket.order.businessLine : undefined;
  // While copying, an order of another line cannot be offered. If the finder copies for `mens` and
  // the ticket belongs to `retail`, the notice names `retail` as the reason instead of leaving the
  // list empty without a word.
  const isOtherLine = line && mode.kind === "copy" && line !== mode.businessLine;
  return (
    <TicketLookupNotice
      lookup={ticket}
      level="order"
      icon={ReceiptText}
      framed={false}
      filtered={false}
      reasons={isOtherLine ? [`${t.orderFinderTicketOtherLine} ${businessLineLabel(line, t)}`] : undefined}
      openTicket={mode.kind === "open" ? { onNavigate: onClose } : undefined}
    />
  );
}
