/*
 * Shows one order inside the finder: a head with its state and money, a scrolling body with its
 * garments, and a footer of actions. The head, the dialogs and the garments work from one view of
 * the order, so a change to the order reaches them together. Buttons do not open a dialog
 * themselves: they call begin, which stores a single dialog value, and the dialogs at the end
 * render from that value. When an action succeeds, its callback sets the outcome sentence, which
 * the head shows in its status region.
 */
import ArrowLeft from "lucide-react/icons/arrow-left";
import ReceiptText from "lucide-react/icons/receipt-text";
import Wallet from "lucide-react/icons/wallet";
import { useState } from "react";
import { type CancelTarget, totalsAfterCancelling } from "#shared/business/orders/cancelling.ts";
import { orderBill } from "#shared/business/orders/order-bill.ts";
import { formatGarmentNumber } from "#shared/business/orders/order-number.ts";
import { orderStatusOf } from "#shared/business/orders/order-status.ts";
import { garmentsAsCounted } from "#shared/business/orders/order-totals.ts";
import { resolvePricingTier } from "#shared/business/workshop/business-line-workflow.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { DialogFooter, DialogScrollBody } from "#ui/components/dialog-parts.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Row, Rows } from "#ui/components/Row.tsx";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { useGoodsStockNote } from "#ui/features/goods/useGoodsStockNote.ts";
import { CancelButton } from "#ui/features/order-actions/CancelButton.tsx";
import { CancelConfirm } from "#ui/features/order-actions/CancelConfirm.tsx";
import { CollectDialog } from "#ui/features/order-actions/CollectDialog.tsx";
import { type CancelOffer, garmentOffers, hasSomethingToPay, orderOffers } from "#ui/features/order-actions/offers.ts";
import {
  GarmentsAwaited,
  GarmentCloth,
  GarmentStateBadge,
  GarmentText,
  GarmentValue,
  PricedLine,
  linesHeading,
  MoneyFigure,
  Notice,
  OrderStatusBadge,
  PaymentStatusBadge,
  ShelfBadge,
  OrderNumber,
} from "#ui/features/order-actions/order-pieces.tsx";
import { useOrderActions } from "#ui/features/order-actions/useOrderActions.ts";
import { BillRows } from "#ui/features/payments/BillRows.tsx";
import { useMoneyRefusal } from "#ui/features/payments/useMoneyRefusal.ts";
import { HandOverButton } from "#ui/features/shelves/HandOverButton.tsx";
import { HandOverDialog } from "#ui/features/shelves/HandOverDialog.tsx";
import { OwedNotice } from "#ui/features/shelves/OwedNotice.tsx";
import {
  garmentFound,
  previewGarmentAnchorId,
  ticketHref,
  useDetailsReady,
  useScrollTo,
} from "#ui/features/ticket-lookup/garment-mark.ts";
import { useStoreZone } from "#ui/hooks/frame.ts";
import { useOrderView, useShelfLabels } from "#ui/hooks/orders.ts";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { useSession } from "#ui/session/session-value.ts";
import { fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { formatMoney } from "#ui/utils/amounts.ts";
import { dayIn } from "#ui/utils/brand-dates.ts";

interface OrderPreviewProps {
  /** The order as the list had it. */
  readonly listed: OrderView;
  /**
   * Supplies the currency for the cancellation figures, the workflow that decides what a rush
   * garment is, and the date format of the head.
   */
  readonly brand: Brand;
  /** The garment that the search term named. */
  readonly markedNumber: number | undefined;
  /**
   * Called by the Back button, which has the focus when the preview opens.
   */
  readonly onBack: () => void;
  /**
   * Called when the ticket link is clicked, and also when the hand-over dialog asks to open the
   * order.
   */
  readonly onOpenTicket: () => void;
}

/** An order inside the finder, with the counter's everyday actions. Key it by the order. */
export function OrderPreview({ listed, brand, markedNumber, onBack, onOpenTicket }: OrderPreviewProps) {
  // The hooks below run on each render without a condition, as React requires. The fallback to the
  // listed order lets them do so before the order's own read has an answer.
  const t = useStrings();
  // Read by itself: newer orders can push it off the list while its payment is being taken.
  const view = useOrderView(listed.order.id) ?? listed;
  // Taken from the live view and not from the listed order, so that the actions below work on
  // current data.
  const { order } = view;
  // The rows, the shelf labels and the marked garment are all taken from this one array. A row
  // finds out whether it is the marked one by identity, so looking the mark up in view.garments
  // instead could leave no row marked.
  const garments = garmentsAsCounted(order, view.garments);
  // Its rows are shown for a discount above zero or for tax added on top. Otherwise the body ends
  // with the garments, and the total stands in the head alone.
  const bill = orderBill(view);
  // Passed to orderOffers for the footer and to garmentOffers for each row, so both decide by the
  // same permissions.
  const { can } = useSession();
  const offers = orderOffers(view, can);
  const paymentRefusal = useMoneyRefusal("payment.record");
  // Taking a payment needs both the offer and no refusal. A refusal removes the button, and its
  // text takes the button's place if the order has something to pay.
  const mayCollect = offers.takePayment && !paymentRefusal;
  // One set of actions serves both the payment dialog and the cancel dialog.
  const actions = useOrderActions();
  // Needed after a cancellation, when reportCancelled decides whether to mention the goods.
  const stockNote = useGoodsStockNote(order.id);
  const shelfLabelOf = useShelfLabels(garments);
  // Only the answer "no_such" drops the number from the ticket link. Any other answer keeps it, so
  // the ticket can still look for the garment.
  const isMarkKnown = garmentFound(markedNumber, garments, useDetailsReady()) !== "no_such";
  // Stays undefined when no garment has the number. Then no row is highlighted and there is no
  // anchor to scroll to.
  const marked = garments.find(({ detailNumber }) => detailNumber === markedNumber);
  // The id must be built just as PreviewGarmentRow builds the id of its element, or there is
  // nothing to scroll to.
  useScrollTo(marked && previewGarmentAnchorId(marked.id));
  // One value for three dialogs, so two can never be open together. A hand-over without a
  // garmentId is for the order as a whole, and one with it starts from a single row. The cancel
  // target is either the word "order" or the garment itself. Undefined means that no dialog is
  // open.
  const [dialog, setDialog] = useState<
    "payment" | { readonly handOver: { readonly garmentId?: string } } | { readonly cancel: CancelTarget }
  >();
  // The sentence about the last finished action. It is undefined until something succeeds and
  // again once another action begins.
  const [outcome, setOutcome] = useState<string>();

  // Every button that opens a dialog goes through here, which keeps the outcome and the dialog in
  // step.
  function begin(next: typeof dialog) {
    // Without this, the success message of the previous action would still stand in the head while
    // the next one is under way.
    setOutcome(undefined);
    setDialog(next);
  }

  // Builds the outcome from up to three sentences. Cancelling one garment gives the first alone,
  // because the other two also need isWholeOrder. The default covers a result that does not say
  // whether the order was left open.
  function reportCancelled(isWholeOrder: boolean, isLeftOpen = false) {
    // Works out the money from the order as it will stand after cancelling, rather than from its
    // present totals. If that leaves 70 overpaid, the whole-order message ends with 70 as a
    // formatted amount, and at 0 the sentence is left out.
    const { computedOverpaidAmount: owed } = totalsAfterCancelling(view, brand.currencyCode);
    const sentences = [
      isLeftOpen ? t.orderCancelledLeftOpen : t.orderCancelled,
      isWholeOrder && stockNote?.standing && t.goodsCancelledStockNote,
      isWholeOrder && owed.amount > 0 && `${t.orderCancelHoldsMoney} ${formatMoney(owed)}`,
    ];
    // A condition that fails leaves false or undefined in the array. Filtering before the join
    // keeps those words, and stray spaces, out of the message.
    setOutcome(sentences.filter(Boolean).join(" "));
  }

  return (
    <>
      <PreviewHead {...{ view, brand, outcome, onBack }} onRefunded={() => setOutcome(t.paymentRefundDone)} />
      <DialogScrollBody className="grid auto-rows-max grid-cols-1 content-start gap-near border-t">
        <p className="text-xs text-muted-foreground">{linesHeading(garments, t)}</p>
        <GarmentsAwaited view={view} wanted={markedNumber} />
        <div className="grid grid-cols-[minmax(0,1fr)_auto_auto_auto] gap-near">
          {garments.map((garment) => (
            <PreviewGarmentRow
              key={garment.id}
              {...{ garment, order, brand }}
              shelfLabel={shelfLabelOf(garment)}
              marked={garment === marked}
              onHandOver={
                garmentOffers(garment, can).handOver ? () => begin({ handOver: { garmentId: garment.id } }) : undefined
              }
              cancelOffer={garmentOffers(garment, can).cancel}
              onCancel={() => begin({ cancel: garment })}
            />
          ))}
        </div>
        {(bill.discount.amount > 0 || bill.taxOnTop) && (
          <Rows className="px-field pt-near">
            <BillRows bill={bill} />
            <Row strong label={t.ordersColumnTotal} value={<MoneyText money={bill.total} />} />
          </Rows>
        )}
      </DialogScrollBody>
      <DialogFooter className="items-center justify-start">
        {paymentRefusal && hasSomethingToPay(view) && (
          <p className="basis-full text-xs text-muted-foreground">{paymentRefusal}</p>
        )}
        {mayCollect && (
          <Button onClick={() => begin("payment")}>
            <Wallet />
            {t.paymentTakeAction}
          </Button>
        )}
        {offers.handOver && (
          <HandOverButton variant={mayCollect ? "secondary" : "default"} onClick={() => begin({ handOver: {} })} />
        )}
        <ButtonLink
          variant="outline"
          to={ticketHref(order.id, isMarkKnown ? markedNumber : undefined)}
          onClick={onOpenTicket}
        >
          <ReceiptText />
          {t.orderOpenTicket}
        </ButtonLink>
        <CancelButton
          offer={offers.cancel}
          label={t.orderCancelOrderAction}
          className="ms-auto"
          onClick={() => begin({ cancel: "order" })}
        />
      </DialogFooter>

      <CollectDialog
        {...{ view, brand, actions }}
        open={dialog === "payment"}
        onClose={() => setDialog(undefined)}
        onCollected={() => setOutcome(t.paymentRecorded)}
      />
      {typeof dialog === "object" && "handOver" in dialog && (
        <HandOverDialog
          {...dialog.handOver}
          {...{ order, brand }}
          onClose={() => setDialog(undefined)}
          onOpenOrder={onOpenTicket}
          onHandedOver={() => {
            // This callback has to close the dialog itself. The payment and cancel dialogs instead
            // report success and closing through two separate callbacks.
            setDialog(undefined);
            setOutcome(t.shelvesHandedOverConfirmation);
          }}
        />
      )}
      {typeof dialog === "object" && "cancel" in dialog && (
        <CancelConfirm
          {...{ view, actions }}
          target={dialog.cancel}
          onCancelled={({ orderLeftOpen }, isWholeOrder) => reportCancelled(isWholeOrder, orderLeftOpen)}
          onClose={() => setDialog(undefined)}
        />
      )}
    </>
  );
}

/**
 * The head gets the live view rather than the listed order, so its figures follow a payment or a
 * cancellation made below it.
 */
interface PreviewHeadProps extends Pick<OrderPreviewProps, "brand" | "onBack"> {
  readonly view: OrderView;
  /**
   * Owned by OrderPreview, because actions in the footer and in the rows set it too. Undefined
   * shows no notice.
   */
  readonly outcome: string | undefined;
  /**
   * Lets the parent replace the outcome once money is given back, so an earlier sentence about
   * money still held does not remain.
   */
  readonly onRefunded: () => void;
}

/**
 * Shows the figures and offers the refund. The notice about money owed to the customer needs a
 * balance of exactly zero: an order with anything left to pay does not show it.
 */
function PreviewHead({ view, brand, outcome, onRefunded, onBack }: PreviewHeadProps) {
  const t = useStrings();
  // These are the garments of the view itself, not the counted ones that the parent lists. The
  // order's status is derived from them.
  const { order, garments, totals } = view;
  // One instant can fall on two different days in two zones, so the zone is passed to dayIn
  // explicitly.
  const zone = useStoreZone();
  return (
    <div className="grid shrink-0 gap-field p-group">
      <div className="flex items-center gap-near">
        {/* It has the focus because a second Enter must not act on this order. */}
        <Button autoFocus variant="ghost" size="sm" className="me-near" onClick={() => onBack()}>
          <ArrowLeft className="mirrored" />
          {t.back}
        </Button>
        <h3 className="text-xl font-title">{fillNodes(t.orderNumbered, { number: <OrderNumber order={order} /> })}</h3>
        <OrderStatusBadge status={orderStatusOf(order, garments)} />
        <PaymentStatusBadge totals={totals} />
      </div>
      <p className="flex flex-wrap gap-x-group">
        <bdi className="font-title">{order.customerName}</bdi>
        <Latin>{order.customerPhone}</Latin>
        <Latin className="text-muted-foreground">{dayIn(brand, zone, order.createdAt)}</Latin>
      </p>
      <dl className="grid grid-cols-3 items-baseline gap-group">
        <MoneyFigure label={t.ordersColumnTotal} value={totals.computedTotal} />
        <MoneyFigure label={t.ordersColumnPaid} value={totals.computedAmountPaid} />
        <MoneyFigure label={t.ordersColumnBalance} value={totals.computedBalanceDue} emphasis />
      </dl>
      {totals.computedBalanceDue.amount === 0 && <OwedNotice {...{ view, brand, onRefunded }} disabled={false} />}
      <div role="status" className="empty:hidden">
        {outcome && <Notice tone="success">{outcome}</Notice>}
      </div>
    </div>
  );
}

/**
 * The row decides nothing about permissions. The parent has already turned them into onHandOver
 * and cancelOffer.
 */
interface PreviewGarmentRowProps {
  readonly garment: OrderDetail;
  readonly order: Order;
  readonly brand: Brand;
  /**
   * Undefined is passed on to ShelfBadge as it is.
   */
  readonly shelfLabel: string | undefined;
  readonly marked: boolean;
  /**
   * Undefined means that this garment cannot be handed over now, and the row then has no button
   * for it.
   */
  readonly onHandOver: (() => void) | undefined;
  readonly cancelOffer: CancelOffer | undefined;
  readonly onCancel: () => void;
}

/**
 * Each row spans the parent's four columns as a subgrid, so prices and buttons line up from row to
 * row. The cancel button is fixed to the fourth column and therefore stays in place in a row that
 * has no hand-over button.
 */
function PreviewGarmentRow({
  garment,
  order,
  brand,
  shelfLabel,
  marked,
  onHandOver,
  cancelOffer,
  onCancel,
}: PreviewGarmentRowProps) {
  const t = useStrings();
  // Given to both buttons, which would otherwise be the same in each row.
  const number = formatGarmentNumber({ order, garment });
  // The tier is resolved through the brand's workflow for this business line. Comparing
  // garment.pricingTier with "rush" directly would bypass that workflow.
  const isRush = resolvePricingTier(brand.businessLineWorkflow, order.businessLine, garment.pricingTier) === "rush";
  return (
    <div
      id={previewGarmentAnchorId(garment.id)}
      aria-current={marked || undefined}
      className={cn(
        "col-span-4 grid min-h-target grid-cols-subgrid items-center gap-y-tight rounded-card border px-field py-tight",
        garment.status === "cancelled" && "border-dashed text-muted-foreground",
        marked && "border-primary ring-1 ring-primary",
      )}
    >
      <PricedLine amount={<GarmentValue garment={garment} />}>
        <div className="flex items-center gap-near">
          {marked && <Badge>{t.ticketThisGarment}</Badge>}
          <OrderNumber order={order} garment={garment} />
          <span className="w-0 flex-1">
            <GarmentText garment={garment} />
          </span>
          <GarmentStateBadge garment={garment} />
          {isRush && <Badge variant="warning">{t.orderTierRush}</Badge>}
          <ShelfBadge label={shelfLabel} />
        </div>
      </PricedLine>
      {onHandOver && <HandOverButton garmentNumber={number} variant="outline" size="sm" onClick={onHandOver} />}
      <CancelButton
        offer={cancelOffer}
        label={t.orderCancelGarment}
        garmentNumber={number}
        className="col-start-4"
        onClick={onCancel}
      />
      <GarmentCloth garment={garment} />
    </div>
  );
}
