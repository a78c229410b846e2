import { useState } from "react";
import { log } from "#bridge/page/client.ts";
import { toAppError } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { buildReturnDto, recomposeExchanges, type ReturnBody, type Visit } from "#ui/db/returns/return-body.ts";
import { sendReturn, unansweredReturnLike, unansweredReturnsOf } from "#ui/db/returns/sending.ts";
import { hasArrived } from "#ui/db/returns/unfinished.ts";
import type { CartLine } from "#ui/screens/returns/cart.ts";
import { type ReturnRefusal, returnRefusal } from "#ui/screens/returns/refusals.ts";
import type { ReturnsShop } from "#ui/screens/returns/shop.ts";
import type { CartToast } from "#ui/screens/returns/usePicks.ts";
import type { RecordedVisit } from "#ui/screens/returns/useSlipPrint.ts";
import { useActor } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

export interface Confirmation {
  readonly phase: "ask" | "saving" | "dropped" | "refused";
  /** Once it is built, and until it is refused. */
  readonly body?: ReturnBody;
  readonly refusal?: ReturnRefusal;
}

interface RecordingInputs {
  readonly view: OrderView;
  readonly shop: ReturnsShop;
  readonly visit: Visit;
  readonly lines: readonly CartLine[];
  readonly onRecorded: (visit: RecordedVisit) => void;
  readonly tell: (toast: CartToast) => void;
}

/** Has head office record a visit, and keeps a visit whose answer was lost, so that it is never recorded twice. */
export function useVisitRecording({ view, shop, visit, lines, onRecorded, tell }: RecordingInputs) {
  const t = useStrings();
  const { database, terminal } = useBoot();
  const actor = useActor();
  const { order, garments } = view;
  const [confirmation, setConfirmation] = useState<Confirmation>();
  const unanswered = unansweredReturnLike(visit);
  const unfinished = unansweredReturnsOf(order.id).find((body) => hasArrived(body, garments));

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
      { ...shop.branch, currencyCode: shop.brand.currencyCode },
      visit.exchanges,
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
        tell({ tone: "warning", text: t.retRefusedPiece });
      }
    } catch (error) {
      const reason = toAppError(error).message.slice(0, 160);
      log.warn("returns", "the visit could not be prepared", { orderId: order.id, reason });
      setConfirmation({ phase: "refused", refusal: returnRefusal(error, t, "return") });
    }
  }

  return {
    confirmation,
    /** The body of an earlier try at this very visit, to which no answer came. */
    unanswered,
    /** A return of this order that head office has recorded, but whose answer never arrived. */
    unfinished,
    record,
    finishUnanswered: () => void (unfinished && send(unfinished)),
    ask: () => setConfirmation({ phase: "ask" }),
    dismiss: () => setConfirmation(undefined),
  };
}
