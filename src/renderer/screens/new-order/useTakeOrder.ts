import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { useNavigate } from "react-router";
import { firstValueFrom } from "rxjs";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { compareInstants } from "#shared/utils/instants.ts";
import type { Money } from "#shared/utils/money.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { openModal } from "#ui/components/focus/open-modal.ts";
import { typeAhead } from "#ui/components/focus/type-ahead.ts";
import { customerOfDraft$ } from "#ui/db/customers/same-customer.ts";
import type { TakenOrder } from "#ui/db/orders/commit-draft.ts";
import { waitForEarlierEdits } from "#ui/db/orders/drafts.ts";
import type { TenderRow } from "#ui/db/payments/outcome.ts";
import { draftDesignCapturer } from "#ui/db/tappe/design-capture.ts";
import { showChangeDue } from "#ui/features/payments/change-due.tsx";
import type { OrderPrinter } from "#ui/features/printing/usePrintOrder.ts";
import { useActing } from "#ui/hooks/useActing.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { focusOrderStart } from "#ui/screens/new-order/focus.ts";
import { checkRun, type TendersRecorded, takeOrder, type TakeOutcome } from "#ui/screens/new-order/take-order.ts";
import type { Editor } from "#ui/screens/new-order/useEditor.ts";
import type { Notices } from "#ui/screens/new-order/useNotice.ts";
import type { OpenDraft } from "#ui/screens/new-order/useOpenDraft.ts";
import type { OrderInProgress } from "#ui/screens/new-order/useOrderInProgress.ts";
import { type JustTaken, useTakenOrder } from "#ui/screens/new-order/useTakenOrder.ts";
import { useWaitingScans } from "#ui/screens/new-order/waiting-scans.ts";
import { useSession } from "#ui/session/session-value.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { useStrings } from "#ui/strings/language.tsx";

const SCANS = { kind: "scans" } as const;

interface TakeInputs {
  readonly brand: Brand;
  readonly order: OrderInProgress;
  readonly drafts: OpenDraft;
  readonly editor: Editor;
  readonly notices: Notices;
  readonly writer: { readonly countFailedEdits: () => number };
  readonly printer: OrderPrinter;
  readonly setSaving: (isSaving: boolean) => void;
}

export const takenOrderPath = (orderId: string, recorded: TendersRecorded = "all"): string =>
  `${pathTo(ROUTES.orderSummary, { orderId })}?taken=1${{ all: "", none: "&unpaid=1", some: "&unpaid=1&partial=1" }[recorded]}`;

/** From F10 through the payment dialog to the next order. */
export function useTakeOrder({ brand, order, drafts, editor, notices, writer, printer, setSaving }: TakeInputs) {
  const t = useStrings();
  const { database } = useBoot();
  const navigate = useNavigate();
  const acting = useActing();
  const { can } = useSession();
  const [isPaymentOpen, setPaymentOpen] = useState(false);
  const [error, setError] = useState<string>();
  const { takenOrder, setTakenOrder, print } = useTakenOrder(printer);
  // As it was when the action began: the commit deletes the draft.
  const { draft, chain, customer } = order;

  const stopAtObstacle = useObstacle(order, editor, notices);
  const isBusy = useRef(false);
  const hasLeft = useRef(false);

  /** Runs one action at a time. The draft is held meanwhile, and stays held if the action leaves the screen. */
  async function exclusively(action: () => Promise<void>) {
    if (isBusy.current) return;
    isBusy.current = true;
    drafts.hold(true);
    try {
      await action();
    } finally {
      if (!hasLeft.current) {
        isBusy.current = false;
        drafts.hold(false);
        setSaving(false);
      }
    }
  }

  /** A second F10 must not start another check: an Enter in the dialog would be dropped while it runs. */
  function take() {
    if (!isPaymentOpen) void typeAhead(() => exclusively(checkAndOpenPayment));
  }

  async function checkAndOpenPayment() {
    // The checks must see the scan or digit that came just before the key. If its write failed, the screen says so, and
    // the customer must not pay for an order without it.
    const failedBefore = writer.countFailedEdits();
    await waitForEarlierEdits(database, draft.id).catch(() => {});
    // So must a customer who was chosen just before it.
    if (draft.customerId) await firstValueFrom(customerOfDraft$(database, draft.customerId)).catch(() => {});
    if (writer.countFailedEdits() > failedBefore) return;
    if (stopAtObstacle()) return;
    const check = await checkRun(database, draft.id);
    if (check.kind !== "ready") {
      await conclude(check);
      return;
    }
    // F2 was pressed meanwhile, and an order number typed there must not become the amount.
    if (openModal()) return;
    setError(undefined);
    notices.clear();
    flushSync(() => setPaymentOpen(true));
  }

  // What is typed meanwhile is meant for the next order.
  const confirmPayment = (tenders: readonly TenderRow[], change: Money | undefined) =>
    typeAhead(() =>
      exclusively(async () => {
        if (!customer || !chain || !acting) return;
        setSaving(true);
        const outcome = await takeOrder(database, draft.id, tenders, {
          ...acting,
          chain,
          businessLineWorkflow: brand.businessLineWorkflow,
          customerName: customer.name,
          customerPhone: customer.phone,
          captureDesigns: draftDesignCapturer(database, brand.id, chain),
        });
        if (outcome.kind === "committed" && outcome.recorded === "all") showChangeDue(change, customer.name, t);
        await conclude(outcome);
      }),
    );

  // A restore can bring back a draft that has been taken since. Say so before somebody enters the same order again, but
  // never take away what somebody is typing.
  const leaveIfTaken = useEffectEvent(async (taken: Order | undefined) => {
    if (!taken || isPaymentOpen || compareInstants(draft.updatedAt, taken.createdAt) > 0) return;
    await exclusively(async () => {
      const check = await checkRun(database, draft.id);
      if (check.kind === "already_taken") await conclude(check);
    });
  });
  useEffect(() => {
    const arrival = database.orders.get$(draft.orderId).subscribe((taken) => void leaveIfTaken(taken));
    return () => arrival.unsubscribe();
  }, [database, draft.orderId]);

  async function conclude(outcome: TakeOutcome) {
    if (outcome.kind !== "committed" && outcome.kind !== "already_taken") {
      // At once, and together: what was typed for the next order is not meant for this one, and a field that can be used
      // again only later would take the focus back then.
      flushSync(() => {
        setSaving(false);
        setPaymentOpen(false);
      });
      explain(outcome);
      return;
    }
    const { recorded } = outcome;
    const already = outcome.kind === "already_taken";
    if (!already) print(outcome);
    if (recorded !== "all" && can("order.view")) {
      hasLeft.current = true;
      void navigate(takenOrderPath(outcome.orderId, recorded), { replace: true });
      return;
    }
    await moveToNextOrder({ ...outcome, printed: !already && !printer.halted, already });
    // Whoever may not open the order must still learn it.
    if (recorded !== "all") setError(recorded === "none" ? t.paymentNotRecorded : t.paymentPartlyRecorded);
  }

  function explain(outcome: Exclude<TakeOutcome, TakenOrder>) {
    if (outcome.kind === "blocked") {
      const { refusals } = outcome;
      notices.show({ text: t.orderBlockedAnnounce, refusals }, outcome.draft);
      const first = refusals.find(({ goodsIssues }) => !goodsIssues) ?? refusals[0];
      if (first) editor.goTo({ kind: first.goodsIssues ? "goods" : "garment", lineId: first.garmentId });
    } else if (outcome.kind === "in_flight") notices.show({ text: t.orderTaking });
    else if (outcome.kind === "rolled_back") announceError(t.orderRolledBack);
    else if (outcome.kind === "needs_attention") announceError(t.orderNeedsAttention);
    // What the commit has refused stops the order on screen as well, and has a place there.
    else if (!stopAtObstacle()) announceError(errorText(renderError(outcome.failure, t)));
  }

  /** Takes the last error away first, or a screen reader would not say the same one again. */
  function announceError(text: string) {
    flushSync(() => setError(undefined));
    setError(text);
  }

  async function moveToNextOrder(taken: JustTaken) {
    // The order is taken whatever happens here. Without a next draft, `useOpenDraft` tries again.
    const next = await drafts.startNext(draft.businessLine).catch(() => undefined);
    setTakenOrder(taken);
    setPaymentOpen(false);
    setError(undefined);
    setSaving(false);
    editor.reset();
    if (next) drafts.open(next);
    focusOrderStart();
  }

  return { take, confirmPayment, isPaymentOpen, closePayment: () => setPaymentOpen(false), error, takenOrder, print };
}

/** Returns a function that shows the first thing in the way at that moment, if any, and leads to it. */
function useObstacle({ draft, sellsGoods, obstacles }: OrderInProgress, editor: Editor, notices: Notices) {
  const t = useStrings();
  const scansWait = useWaitingScans(draft.id).length > 0 && sellsGoods;
  const obstacle = scansWait ? { text: t.goodsScansWaitingStop, place: SCANS } : obstacles[0];
  // It can also go without an edit of the draft: an archived customer is restored, or stock comes in.
  if (notices.current?.isObstacle && notices.current.text !== obstacle?.text) notices.clear();

  const lineIds = draft.garments.map(({ orderDetailId }) => orderDetailId);
  const newest = useRef({ obstacle, lineIds });
  useLayoutEffect(() => {
    newest.current = { obstacle, lineIds };
  });
  return (): boolean => {
    flushSync(() => editor.markTried(newest.current.lineIds));
    if (!newest.current.obstacle) return false;
    const { text, place } = newest.current.obstacle;
    notices.show({ text, isObstacle: true });
    if (place) editor.goTo(place);
    return true;
  };
}
