/*
 * Holds the state of the order page: which dialog is open, which banners show, and what the viewer
 * may do with the order and its garments. The dialogs report back through the `on…` methods, which
 * set a banner and may queue a follow-up dialog in `next`. An effect opens the queued one only
 * when no other is open. What the address says about a payment just taken is weighed against the
 * current balance.
 */
import { useEffect, useId, useState } from "react";
import { useSearchParams } from "react-router";
import { type CancelTarget, totalsAfterCancelling } from "#shared/business/orders/cancelling.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { latestDesignRevisions$ } from "#ui/db/tappe/design-revisions.ts";
import { useGoodsStockNote } from "#ui/features/goods/useGoodsStockNote.ts";
import { garmentOffers, orderOffers, trialOffers } from "#ui/features/order-actions/offers.ts";
import { useOrderActions } from "#ui/features/order-actions/useOrderActions.ts";
import { useMoneyRefusal } from "#ui/features/payments/useMoneyRefusal.ts";
import { usePrintOrder } from "#ui/features/printing/usePrintOrder.ts";
import { useGarmentMark } from "#ui/features/ticket-lookup/garment-mark.ts";
import { useWorkNotes } from "#ui/features/workshop/useWorkNotes.ts";
import { useShelfLabels } from "#ui/hooks/orders.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { useRepeat } from "#ui/screens/orders/useRepeat.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * One value for all of these, so no two can be open at once. The refund has its own flag,
 * `refundOpen`, and `next` keeps the two from overlapping when one follows the other.
 */
type OpenDialog =
  | "payment"
  | "terms"
  | { readonly handOver: { readonly garmentId?: string } }
  | { readonly cancel: CancelTarget }
  | { readonly designOf: string }
  | { readonly trialOf: OrderDetail }
  | { readonly trialDateOf: OrderDetail };

export type SummaryModel = ReturnType<typeof useOrderSummary>;

export function useOrderSummary(view: OrderView, brand: Brand) {
  const t = useStrings();
  const { order, garments, totals } = view;
  const { can } = useSession();
  const refundRefusal = useMoneyRefusal("payment.refund");
  const stockNote = useGoodsStockNote(order.id);
  const [params, setParams] = useSearchParams();
  const [dialog, setDialog] = useState<OpenDialog>();
  const [refundOpen, setRefundOpen] = useState(false);
  const [next, setNext] = useState<"refund" | "terms">();
  const [collected, setCollected] = useState(false);
  const [done, setDone] = useState<string>();
  const [paymentDone, setPaymentDone] = useState<string>();
  const repeat = useRepeat(view, brand, () => setDone(undefined));
  const garmentIds = garments.map(({ id }) => id);

  // A dialog that closes gives the focus back to its opener, and would take it from one that opened at the same time.
  useEffect(() => {
    // Also runs again when a dialog closes, so something queued while one was open is not lost.
    if (!next || dialog || refundOpen) return undefined;
    const timer = setTimeout(() => {
      // Taken off the queue first, or the dialog would open again as soon as it is closed.
      setNext(undefined);
      if (next === "refund") setRefundOpen(true);
      else setDialog(next);
    });
    return () => clearTimeout(timer);
  }, [next, dialog, refundOpen]);

  const isSet = (name: string) => params.get(name) === "1";
  // The money can also have been taken since while handing over, or at another till.
  const paymentMissed = isSet("unpaid") && !collected && totals.computedBalanceDue.amount > 0;
  const offers = orderOffers(view, can);
  // Where the refund is refused, nothing is queued, and what was queued before is dropped.
  const offerRefund = () => setNext(refundRefusal ? undefined : "refund");
  const closeDialog = () => setDialog(undefined);

  return {
    view,
    brand,
    stockNote,
    repeat,
    offers,
    offersOf: (garment: OrderDetail) => garmentOffers(garment, can),
    trialOffersOf: (garment: OrderDetail) => trialOffers(garment, order, brand.businessLineWorkflow, can),
    actions: useOrderActions(),
    printer: usePrintOrder(brand),
    haltedNoticeId: useId(),
    mark: useGarmentMark(garments),
    shelfLabelOf: useShelfLabels(garments),
    workNotes: useWorkNotes(garments),
    latestDesigns: useTolerantStream("garment designs", latestDesignRevisions$, { brandId: brand.id, garmentIds }),
    banners: {
      justTaken: isSet("taken") && !paymentMissed,
      paymentMissed,
      paymentPartlyMissed: paymentMissed && isSet("partial"),
      collected,
      done,
      paymentDone,
    },
    setPaymentDone,
    dialog,
    closeDialog,
    refundOpen,
    setRefundOpen,
    /** Money that the customer is to keep is a discount first. Its refund then opens by itself. */
    discountFirst:
      offers.amend && can("order.discount")
        ? () => {
            // The queue waits while the refund is open, so it has to close for the terms to
            // appear.
            setRefundOpen(false);
            setNext("terms");
          }
        : undefined,

    open(next: OpenDialog) {
      // Taking a payment or looking at a design changes nothing that the last sentence said. Other
      // dialogs clear it.
      const keepsBanner = next === "payment" || (typeof next === "object" && "designOf" in next);
      if (!keepsBanner) setDone(undefined);
      setPaymentDone(undefined);
      setDialog(next);
    },

    onCollected() {
      // Hides the notice of a missed payment at once, even before the balance has changed.
      setCollected(true);
      // Drops the parameters, so that a reload does not announce the payment again. Replacing adds
      // no step to the history.
      if (isSet("taken") || isSet("unpaid")) setParams({}, { replace: true });
    },

    onHandedOver() {
      closeDialog();
      setDone(t.shelvesHandedOverConfirmation);
    },

    onTermsSaved(createsRefund: boolean) {
      closeDialog();
      setDone(t.orderTermsSaved);
      // Closing comes first, but the order within the method does not matter to the refund: it
      // waits in `next` until the terms are closed.
      if (createsRefund) offerRefund();
    },

    /** Sees the order as it was before the cancellation. */
    onCancelled(isWholeOrder: boolean, isLeftOpen = false) {
      const sentence = isLeftOpen ? t.orderCancelledLeftOpen : t.orderCancelled;
      setDone(isWholeOrder && stockNote?.standing ? `${sentence} ${t.goodsCancelledStockNote}` : sentence);
      // As `view` still has the garments uncancelled, its own totals would not do. With 1000
      // cancelled, 400 handed over and 700 paid, 300 are owed.
      const { computedOverpaidAmount: owed } = totalsAfterCancelling(view, brand.currencyCode);
      // Cancelling one garment among several offers no refund, even if it leaves the order
      // overpaid.
      if (isWholeOrder && owed.amount > 0) offerRefund();
    },
  };
}
