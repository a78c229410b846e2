import { BehaviorSubject, map, type Observable } from "rxjs";
import type { z } from "zod";
import { invoke, log } from "#bridge/page/client.ts";
import { exchangeLineOf } from "#shared/business/returns/exchange-piece.ts";
import type { ReturnRecord, UnlinkedRefundRecord } from "#shared/business/returns/return-record.ts";
import { type AppError, toAppError } from "#shared/errors.ts";
import type { createUnlinkedRefundSchema } from "#shared/inputs/returns.ts";
import { newClientId } from "#ui/db/ids.ts";
import type { MoneyRow, ReturnBody, Visit } from "#ui/db/returns/return-body.ts";
import { UNANSWERED_TABLE } from "#ui/db/store/internal-tables.ts";
import type { Steps, StoredRecord } from "#ui/db/store/port.ts";
import { deleteRecords, putRecords, readRecords } from "#ui/db/store/requests.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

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
 * same thing. Each request is also stored before it is sent, because the power can fail before the response.
 */
const unanswered$ = new BehaviorSubject<ReadonlyMap<string, StoredRequest>>(new Map());

type StoredRequest = StoredRecord &
  (
    | { readonly kind: "return"; readonly body: ReturnBody }
    | { readonly kind: "refund"; readonly body: UnlinkedRefundBody }
  );

/** Call it when the database is opened, before anybody can record a return. */
export async function recallUnanswered(database: TillDatabase): Promise<void> {
  const { value } = await database.transact("readonly", [UNANSWERED_TABLE], () => readRecords(UNANSWERED_TABLE));
  for (const request of value as readonly StoredRequest[]) setUnanswered(request, true);
}

function setUnanswered(request: StoredRequest, isUnanswered: boolean): void {
  const requests = new Map(unanswered$.value);
  if (isUnanswered) requests.set(contentOf(request), request);
  else requests.delete(contentOf(request));
  unanswered$.next(requests);
}

export function unansweredReturnLike({ orderId, lines, exchanges, money }: Visit): ReturnBody | undefined {
  const visit = { orderId, lines, exchangeLines: exchanges.map(exchangeLineOf), payments: money };
  const request = unanswered$.value.get(returnContent(visit));
  return request?.kind === "return" ? request.body : undefined;
}

const returnsIn = (requests: ReadonlyMap<string, StoredRequest>): ReturnBody[] =>
  [...requests.values()].flatMap(({ kind, body }) => (kind === "return" ? [body] : []));

export const unansweredReturnsOf = (orderId: string): ReturnBody[] =>
  returnsIn(unanswered$.value).filter((body) => body.orderId === orderId);

export const unansweredReturns$: Observable<readonly ReturnBody[]> = unanswered$.pipe(map(returnsIn));

export function unansweredRefundLike(refund: RefundContent): UnlinkedRefundBody | undefined {
  const request = unanswered$.value.get(refundContent(refund));
  return request?.kind === "refund" ? request.body : undefined;
}

/** The unanswered body with this content, or else a new one. */
export const unlinkedRefundBody = (refund: Omit<UnlinkedRefundBody, "clientRefundId">): UnlinkedRefundBody =>
  unansweredRefundLike(refund) ?? { clientRefundId: newClientId(), ...refund };

/** Never rejects. */
export async function sendReturn(
  database: TillDatabase,
  body: ReturnBody,
): Promise<SendOutcome<{ readonly return: ReturnRecord }>> {
  const key = body.clientReturnId;
  const outcome = await sendRemembered<{ readonly return: ReturnRecord }>(
    database,
    { id: key, kind: "return", body },
    () => invoke("returns:create", body),
  );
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

/** Never rejects. */
export async function sendUnlinkedRefund(
  database: TillDatabase,
  body: UnlinkedRefundBody,
): Promise<SendOutcome<{ readonly refund: UnlinkedRefundRecord }>> {
  const key = body.clientRefundId;
  const outcome = await sendRemembered<{ readonly refund: UnlinkedRefundRecord }>(
    database,
    { id: key, kind: "refund", body },
    () => invoke("unlinked-refunds:create", body),
  );
  if (outcome.kind === "recorded") {
    const { refund, replayed } = outcome.answer;
    log.info("returns", "unlinked refund recorded", { key, reference: refund.referenceNumber, replayed });
  }
  return outcome;
}

/** The request is on disk before it is sent, and leaves only when head office has recorded or refused it. */
async function sendRemembered<Answer>(
  database: TillDatabase,
  request: StoredRequest,
  send: () => Promise<unknown>,
): Promise<SendOutcome<Answer>> {
  const write = (steps: () => Steps<void>) => database.transact("readwrite", [UNANSWERED_TABLE], steps);
  const { id: key, kind } = request;
  try {
    await write(() => putRecords(UNANSWERED_TABLE, [request]));
  } catch (failure) {
    return { kind: "refused", error: toAppError(failure) };
  }
  const outcome = await sendWithOneResend<Answer>(send, kind, key);
  if (outcome.kind === "dropped" || (outcome.kind === "refused" && leavesOutcomeUnknown(outcome.error))) {
    setUnanswered(request, true);
    return outcome;
  }
  setUnanswered(request, false);
  try {
    await write(() => deleteRecords(UNANSWERED_TABLE, [key]));
  } catch (failure) {
    // After the next start it counts as unanswered. Sending it again then changes nothing.
    log.warn("returns", `an answered ${kind} was not forgotten`, { key, message: toAppError(failure).message });
  }
  return outcome;
}

const contentOf = ({ kind, body }: StoredRequest): string =>
  kind === "return" ? returnContent(body) : refundContent(body);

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

type RefundContent = Pick<UnlinkedRefundBody, "variantId" | "quantity" | "unitPrice" | "method">;

const refundContent = ({ variantId, quantity, unitPrice, method }: RefundContent) =>
  JSON.stringify([variantId, quantity, unitPrice.amount, method]);
