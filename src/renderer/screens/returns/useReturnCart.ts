import { useState } from "react";
import { garmentsAsCounted } from "#shared/business/orders/order-totals.ts";
import { exchangeLineOf } from "#shared/business/returns/exchange-piece.ts";
import { previewReturnVisit } from "#shared/business/returns/return-visit.ts";
import { returnableLines, windowBreaches } from "#shared/business/returns/returnable-lines.ts";
import { exceedsMoneyLimit } from "#shared/utils/money.ts";
import { useReplication } from "#ui/boot/replication.ts";
import { useMoneyRefusals } from "#ui/components/money-refusals.tsx";
import { nowAsDateString } from "#ui/db/ids.ts";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import type { Visit } from "#ui/db/returns/return-body.ts";
import { anyInOutbox$, outboxIdsOf } from "#ui/db/returns/sales.ts";
import { useTillRefusal } from "#ui/features/fiscal/fiscal-hooks.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { cartLines, composeSwaps, isWithin, type LateTerms, needsNote } from "#ui/screens/returns/cart.ts";
import type { ReturnsShop } from "#ui/screens/returns/shop.ts";
import { type CartToast, usePicks } from "#ui/screens/returns/usePicks.ts";
import type { RecordedVisit } from "#ui/screens/returns/useSlipPrint.ts";
import { useVisitMoney } from "#ui/screens/returns/useVisitMoney.ts";
import { useVisitRecording } from "#ui/screens/returns/useVisitRecording.ts";
import { useActor, useSession } from "#ui/session/session-value.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { formatAmount } from "#ui/utils/amounts.ts";

export interface Approver {
  readonly userId: string;
  readonly name: string;
}

interface LateOverride {
  readonly reason: string;
  readonly approval?: { readonly approver: Approver; readonly terms: LateTerms };
}

export type Cart = ReturnType<typeof useReturnCart>;

/** One visit on one order: what comes back and goes out, its money, and what blocks it. */
export function useReturnCart(shop: ReturnsShop, view: OrderView, onRecorded: (visit: RecordedVisit) => void) {
  const t = useStrings();
  const actor = useActor();
  const mayTakeLate = useSession().can("inventory.return_late");
  const tillRefusal = useTillRefusal();
  const { brand, settings, zone, online } = shop;
  const { currencyCode } = brand;
  const { order, garments, payments } = view;

  const [now] = useState(nowAsDateString);
  const [override, setOverride] = useState<LateOverride>({ reason: "" });
  const [toast, setToast] = useState<CartToast>();
  const refusals = useMoneyRefusals();
  const isUnsent = useStream(anyInOutbox$, outboxIdsOf(view));
  const { ready } = useReplication();
  // Another till may have taken these goods back while this one was off.
  const isCaughtUp = ready.has("orders") && ready.has("order_details") && ready.has("payments");

  const returnable = returnableLines(garmentsAsCounted(order, garments), { settings, now, zone });
  const { picks, changePick, setSwap, renewIds, scan } = usePicks(returnable);
  const lines = cartLines(returnable, picks);
  const swaps = composeSwaps(lines, shop);
  const exchanges = [...swaps.values()].flatMap(({ piece }) => piece ?? []);
  const exchangeLines = exchanges.map(exchangeLineOf);
  const preview = previewReturnVisit(order, garments, payments, { currencyCode, lines, exchangeLines });
  const breaches = windowBreaches(lines, exchanges, returnable);
  const money = useVisitMoney(preview.settlement, payments, brand);

  const lateTerms: LateTerms = {
    goods: returnable.flatMap((line) => {
      const late = breaches.find(({ orderDetailId }) => orderDetailId === line.orderDetailId);
      const quantity = late && lines.find(({ entryId }) => entryId === late.entryId)?.quantity;
      return quantity ? { line, quantity } : [];
    }),
    refund: { amount: money.refund, currencyCode },
  };
  const { approval } = override;
  const lateApprover = approval && isWithin(lateTerms, approval.terms) ? approval.approver : undefined;
  const approverId = mayTakeLate ? actor().userId : lateApprover?.userId;
  const visit: Visit = {
    orderId: order.id,
    lines: lines.flatMap(({ reason, swap: _swap, ...line }) => (reason ? { ...line, reason } : [])),
    exchanges,
    money: money.rows,
    windowOverride: breaches.length > 0 ? { reason: override.reason, approverId } : undefined,
  };
  const recording = useVisitRecording({ view, shop, visit, lines, onRecorded, tell: setToast });
  const { unanswered, unfinished } = recording;

  /** Returns what the cashier still has to enter. */
  function missingText(): string | undefined {
    if (lines.some(({ reason }) => !reason)) return t.retNeedReason;
    if (lines.some(needsNote)) return t.retNeedNote;
    if (breaches.length > 0 && !override.reason.trim()) return t.retNeedOverride;
    return breaches.length > 0 && !approverId ? t.retLateNeedsManager : undefined;
  }

  /** Returns what blocks the visit, other than being offline. */
  function problemText(): string | undefined {
    if (refusals.anyRefused) return t.moneyRefusedBeforeSave;
    if (lines.length === 0) return undefined;
    if (unfinished && unfinished !== unanswered) return t.retFinishFirst;
    if (tillRefusal && money.rows.length > 0) return tillRefusal;
    if (!isCaughtUp) return t.retNotCaughtUp;
    if (isUnsent) return t.retSaleUnsent;
    if (missing) return missing;
    if (preview.problems.length > 0) return t.retProblemLine;
    if (exchanges.length < swaps.size) return t.retPickBlocked;
    // A discount can keep the total within the limit when a piece alone exceeds it.
    if (exchanges.length > 0 && exceedsMoneyLimit(Math.max(preview.exchangeValue, preview.newTotal))) {
      return t.errorOrderTotalTooLarge;
    }
    return money.fits ? undefined : fill(t.retSplitBad, { amt: formatAmount(money.refund, currencyCode) });
  }
  const missing = missingText();
  const problem = problemText();
  const canSettle = online && lines.length > 0 && isUnsent === false && !problem;
  const isMissing = online && missing !== undefined && problem === missing;

  return {
    view,
    refusals,
    returnable,
    picks,
    lines,
    swaps,
    exchanges,
    preview,
    breaches,
    money,
    lateReason: override.reason,
    lateTerms,
    lateApprover,
    mayTakeLate,
    problem,
    blockText: online ? problem : t.retOfflineBanner,
    canSettle,
    isMissing,
    confirmation: recording.confirmation,
    toast,
    setToast,
    changePick,
    setSwap,
    scan,
    record: recording.record,
    unanswered,
    /** Set while head office holds a return of this order whose answer never arrived. */
    finishUnanswered: unfinished && recording.finishUnanswered,
    /** An approval holds only for the reason that it was given for. */
    setLateReason: (reason: string) => setOverride({ reason }),
    approveLate: (approver: Approver, terms: LateTerms) => setOverride({ ...override, approval: { approver, terms } }),
    /** Or leads to what is missing. */
    askConfirm: (): void => {
      if (canSettle) recording.ask();
      else if (isMissing) goToMissing();
    },
    dismissConfirm(): void {
      if (recording.confirmation?.phase !== "ask") renewIds();
      recording.dismiss();
      money.dropUnfitEdit();
    },
  };
}

/** It stands below all lines of the order, often out of sight. */
function goToMissing(): void {
  const place = document.querySelector("[data-missing]");
  (place?.querySelector("input") ?? place?.querySelector("button"))?.focus();
}
