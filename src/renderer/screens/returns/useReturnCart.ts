import { useState } from "react";
import { log } from "#bridge/page/client.ts";
import { garmentsAsCounted } from "#shared/business/orders/order-totals.ts";
import { exchangeLineOf } from "#shared/business/returns/exchange-piece.ts";
import { previewReturnVisit } from "#shared/business/returns/return-visit.ts";
import { returnableLines, windowBreaches } from "#shared/business/returns/returnable-lines.ts";
import { toAppError } from "#shared/errors.ts";
import { exceedsMoneyLimit } from "#shared/utils/money.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { useReplication } from "#ui/boot/replication.ts";
import { useMoneyRefusals } from "#ui/components/money-refusals.tsx";
import { nowAsDateString } from "#ui/db/ids.ts";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { buildReturnDto, recomposeExchanges, type ReturnBody, type Visit } from "#ui/db/returns/return-body.ts";
import { anyInOutbox$, outboxIdsOf } from "#ui/db/returns/sales.ts";
import { sendReturn, unansweredReturnLike, unansweredReturnsOf } from "#ui/db/returns/sending.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { cartLines, composeSwaps, isWithin, type LateTerms, needsNote } from "#ui/screens/returns/cart.ts";
import { type ReturnRefusal, returnRefusal } from "#ui/screens/returns/refusals.ts";
import type { ReturnsShop } from "#ui/screens/returns/shop.ts";
import { type CartToast, usePicks } from "#ui/screens/returns/usePicks.ts";
import type { RecordedVisit } from "#ui/screens/returns/useSlipPrint.ts";
import { useVisitMoney } from "#ui/screens/returns/useVisitMoney.ts";
import { useActor, useSession } from "#ui/session/session-value.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { formatAmount } from "#ui/utils/amounts.ts";

export interface Confirmation {
  readonly phase: "ask" | "saving" | "dropped" | "refused";
  /** Once it is built, and until it is refused. */
  readonly body?: ReturnBody;
  readonly refusal?: ReturnRefusal;
}

export interface Approver {
  readonly userId: string;
  readonly name: string;
}

interface LateOverride {
  readonly reason: string;
  readonly approval?: { readonly approver: Approver; readonly terms: LateTerms };
}

export type Cart = ReturnType<typeof useReturnCart>;

/** One visit on one order: what comes back and goes out, its money, what blocks it, and its recording. */
export function useReturnCart(shop: ReturnsShop, view: OrderView, onRecorded: (visit: RecordedVisit) => void) {
  const t = useStrings();
  const { database, terminal } = useBoot();
  const actor = useActor();
  const mayTakeLate = useSession().can("inventory.return_late");
  const { brand, branch, settings, zone, online } = shop;
  const { currencyCode } = brand;
  const { order, garments, payments } = view;

  const [now] = useState(nowAsDateString);
  const [override, setOverride] = useState<LateOverride>({ reason: "" });
  const [confirmation, setConfirmation] = useState<Confirmation>();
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
  const unanswered = unansweredReturnLike(visit);
  const unfinished = unfinishedReturnOf(view);

  /** Returns what blocks the visit, other than being offline. */
  function problemText(): string | undefined {
    if (refusals.anyRefused) return t.moneyRefusedBeforeSave;
    if (lines.length === 0) return undefined;
    if (unfinished && unfinished !== unanswered) return t.retFinishFirst;
    if (!isCaughtUp) return t.retNotCaughtUp;
    if (isUnsent) return t.retSaleUnsent;
    if (lines.some(({ reason }) => !reason)) return t.retNeedReason;
    if (lines.some(needsNote)) return t.retNeedNote;
    if (breaches.length > 0 && !override.reason.trim()) return t.retNeedOverride;
    if (breaches.length > 0 && !approverId) return t.retLateNeedsManager;
    if (preview.problems.length > 0) return t.retProblemLine;
    if (exchanges.length < swaps.size) return t.retPickBlocked;
    // A discount can keep the total within the limit when a piece alone exceeds it.
    if (exchanges.length > 0 && exceedsMoneyLimit(Math.max(preview.exchangeValue, preview.newTotal))) {
      return t.errorOrderTotalTooLarge;
    }
    return money.fits ? undefined : fill(t.retSplitBad, { amt: formatAmount(money.refund, currencyCode) });
  }
  const problem = problemText();
  const canSettle = online && lines.length > 0 && isUnsent === false && !problem;

  async function send(body: ReturnBody): Promise<void> {
    setConfirmation({ phase: "saving", body });
    const outcome = await sendReturn(database, body);
    if (outcome.kind === "recorded") onRecorded({ record: outcome.answer.return, order, garments });
    else if (outcome.kind === "dropped") setConfirmation({ phase: "dropped", body });
    else setConfirmation({ phase: "refused", refusal: returnRefusal(outcome.error, t, "return") });
  }

  /** `undefined` when a piece going out is no longer what the cart showed. */
  async function buildBody(): Promise<ReturnBody | undefined> {
    const fresh = await recomposeExchanges(
      database,
      { ...branch, currencyCode },
      exchanges,
      ({ forEntryId }) => lines.find(({ entryId }) => entryId === forEntryId)?.swap?.override,
    );
    const context = { deviceId: terminal.deviceId, actor: actor() };
    return fresh && buildReturnDto(database, context, { ...visit, exchanges: fresh });
  }

  async function record(): Promise<void> {
    const held = confirmation?.body ?? unanswered;
    setConfirmation({ phase: "saving", body: held });
    try {
      const body = held ?? (await buildBody());
      if (body) await send(body);
      else {
        setConfirmation(undefined);
        setToast({ tone: "warning", text: t.retRefusedPiece });
      }
    } catch (error) {
      const reason = toAppError(error).message.slice(0, 160);
      log.warn("returns", "the visit could not be prepared", { orderId: order.id, reason });
      setConfirmation({ phase: "refused", refusal: returnRefusal(error, t, "return") });
    }
  }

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
    confirmation,
    toast,
    setToast,
    changePick,
    setSwap,
    scan,
    record,
    /** Set while head office holds a return of this order whose answer never arrived. */
    finishUnanswered: unfinished && (() => void send(unfinished)),
    /** An approval holds only for the reason that it was given for. */
    setLateReason: (reason: string) => setOverride({ reason }),
    approveLate: (approver: Approver, terms: LateTerms) => setOverride({ ...override, approval: { approver, terms } }),
    askConfirm: (): void => {
      if (canSettle) setConfirmation({ phase: "ask" });
    },
    dismissConfirm(): void {
      if (confirmation?.phase !== "ask") renewIds();
      setConfirmation(undefined);
      money.dropUnfitEdit();
    },
  };
}

/** An unanswered body whose entries have since arrived by replication. */
function unfinishedReturnOf({ order, garments }: OrderView): ReturnBody | undefined {
  const arrived = new Set(garments.flatMap(({ returns = [] }) => returns.map(({ id }) => id)));
  return unansweredReturnsOf(order.id).find(({ lines }) => lines.some(({ entryId }) => arrived.has(entryId)));
}
