import type { z } from "zod";
import { invoke, log } from "#bridge/page/client.ts";
import { exchangeLineOf } from "#shared/business/returns/exchange-piece.ts";
import type { ReturnRecord, UnlinkedRefundRecord } from "#shared/business/returns/return-record.ts";
import { type AppError, toAppError } from "#shared/errors.ts";
import type { createUnlinkedRefundSchema } from "#shared/inputs/returns.ts";
import { newClientId } from "#ui/db/ids.ts";
import type { MoneyRow, ReturnBody, Visit } from "#ui/db/returns/return-body.ts";

const RESEND_DELAY_MS = 1500;

export type UnlinkedRefundBody = z.output<typeof createUnlinkedRefundSchema>;

type SendOutcome<Answer> =
  | { readonly kind: "recorded"; readonly answer: Answer & { readonly replayed: boolean } }
  | { readonly kind: "refused"; readonly error: AppError }
  /** No response came. Head office may or may not have recorded it. */
  | { readonly kind: "dropped" };

/*
 * The requests that got no response, keyed by their content. Recording the same content again resends that body, so
 * that it counts once. Money is handed out only after a response, so this is right even if another customer returns the
 * same thing.
 */
const unansweredReturns = new Map<string, ReturnBody>();
const unansweredRefunds = new Map<string, UnlinkedRefundBody>();

export const unansweredReturnLike = ({ orderId, lines, exchanges, money }: Visit): ReturnBody | undefined =>
  unansweredReturns.get(
    returnContent({ orderId, lines, exchangeLines: exchanges.map(exchangeLineOf), payments: money }),
  );

export const unansweredReturnsOf = (orderId: string): ReturnBody[] =>
  [...unansweredReturns.values()].filter((body) => body.orderId === orderId);

/** The unanswered body with this content, or else a new one. */
export const unlinkedRefundBody = (refund: Omit<UnlinkedRefundBody, "clientRefundId">): UnlinkedRefundBody =>
  unansweredRefunds.get(refundContent(refund)) ?? { clientRefundId: newClientId(), ...refund };

export async function sendReturn(body: ReturnBody): Promise<SendOutcome<{ readonly return: ReturnRecord }>> {
  const key = body.clientReturnId;
  const send = () => invoke("returns:create", body);
  const outcome = await sendWithOneResend<{ readonly return: ReturnRecord }>(send, "return", key);
  keepWhileInDoubt(unansweredReturns, returnContent(body), body, outcome);
  if (outcome.kind === "recorded") {
    const { answer } = outcome;
    log.info("returns", "return recorded", {
      key,
      reference: answer.return.referenceNumber,
      replayed: answer.replayed,
    });
  }
  return outcome;
}

export async function sendUnlinkedRefund(
  body: UnlinkedRefundBody,
): Promise<SendOutcome<{ readonly refund: UnlinkedRefundRecord }>> {
  const key = body.clientRefundId;
  const send = () => invoke("unlinked-refunds:create", body);
  const outcome = await sendWithOneResend<{ readonly refund: UnlinkedRefundRecord }>(send, "unlinked refund", key);
  keepWhileInDoubt(unansweredRefunds, refundContent(body), body, outcome);
  if (outcome.kind === "recorded") {
    const { refund, replayed } = outcome.answer;
    log.info("returns", "unlinked refund recorded", { key, reference: refund.referenceNumber, replayed });
  }
  return outcome;
}

/** Never rejects. */
async function sendWithOneResend<Answer>(
  send: () => Promise<unknown>,
  what: string,
  key: string,
): Promise<SendOutcome<Answer>> {
  async function attempt(): Promise<SendOutcome<Answer>> {
    try {
      return { kind: "recorded", answer: (await send()) as Answer & { readonly replayed: boolean } };
    } catch (failure) {
      const error = toAppError(failure);
      if (error.code === "NETWORK_UNAVAILABLE") return { kind: "dropped" };
      const constraint = String(error.params["constraint"] ?? "");
      log.warn("returns", `${what} refused`, { key, code: error.code, constraint });
      return { kind: "refused", error };
    }
  }

  const first = await attempt();
  if (first.kind !== "dropped") return first;
  await new Promise((resolve) => setTimeout(resolve, RESEND_DELAY_MS));
  const second = await attempt();
  if (second.kind === "dropped") log.warn("returns", `${what} got no answer`, { key });
  return second;
}

function keepWhileInDoubt<Body>(held: Map<string, Body>, content: string, body: Body, outcome: SendOutcome<unknown>) {
  const isInDoubt = outcome.kind === "dropped" || (outcome.kind === "refused" && leavesOutcomeUnknown(outcome.error));
  if (isInDoubt) held.set(content, body);
  else held.delete(content);
}

/**
 * These errors (a timeout, "too many requests", failed authentication) leave open whether an earlier attempt was
 * recorded.
 */
const leavesOutcomeUnknown = (error: AppError): boolean =>
  error.shouldRetry(true) || error.category === "authentication";

/** Compares goods and money only, because a cashier who enters a visit again may choose another reason. */
function returnContent(visit: {
  readonly orderId: string;
  readonly lines: readonly ReturnBody["lines"][number][];
  readonly exchangeLines: ReturnBody["exchangeLines"];
  readonly payments: readonly MoneyRow[];
}): string {
  const pieceFor = (entryId: string) =>
    visit.exchangeLines.find(({ returnEntryIds }) => returnEntryIds.includes(entryId))?.goodsLine.variantId;
  return JSON.stringify([
    visit.orderId,
    visit.lines.map(({ orderDetailId, quantity, entryId }) => [orderDetailId, quantity, pieceFor(entryId)]),
    visit.payments.map(({ type, method, amount, refundsPaymentId }) => [type, method, amount.amount, refundsPaymentId]),
  ]);
}

const refundContent = ({ variantId, quantity, unitPrice, method }: Omit<UnlinkedRefundBody, "clientRefundId">) =>
  JSON.stringify([variantId, quantity, unitPrice.amount, method]);
