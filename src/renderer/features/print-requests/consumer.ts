import { log, type Outcome, tryInvoke } from "#bridge/page/client.ts";
import type { CompanionPrintMode } from "#shared/constants/companion.ts";
import { type AppError, toAppError } from "#shared/errors.ts";
import { createQueue } from "#shared/utils/queue.ts";
import { QueueStore } from "#ui/features/print-requests/queue-store.ts";
import { Reporter } from "#ui/features/print-requests/reporter.ts";
import {
  type AnyPrintRequest,
  type ClaimRefusal,
  LOG_SCOPE,
  type PrintRequest,
  type RequestPrinter,
  type TagPrintRequest,
} from "#ui/features/print-requests/requests.ts";
import { notPrinted, type PrintOutcome } from "#ui/features/printing/print-outcome.ts";

const HALTED_GRACE_MS = 45_000;
const HALTED_RECHECK_MARGIN_MS = 500;
/** When the lists are read again in queue mode, or after a failure. */
const REFRESH_MS = 60_000;
const INTERRUPTED_REASON = "interrupted: claimed, then the till stopped before reporting";

/** Head office keeps two lists: papers of orders, and product tags. */
type List = "orders" | "tags";
const CLAIMED = { orders: "print-request:list-claimed", tags: "print-request:list-claimed-tags" } as const;

interface Listings {
  "print-request:list-pending": { readonly requests: readonly PrintRequest[]; readonly printMode: CompanionPrintMode };
  "print-request:list-claimed": readonly PrintRequest[];
  "print-request:list-pending-tags": readonly TagPrintRequest[];
  "print-request:list-claimed-tags": readonly TagPrintRequest[];
}

/** Lists, claims and prints the requests of phones. No request is printed twice; when in doubt it is reported as failed. */
export class RequestConsumer {
  readonly queue = new QueueStore();
  readonly #reporter = new Reporter();
  /** Passes and a person's commands never overlap. */
  readonly #inTurn = createQueue();
  readonly #recovered = new Set<List>();
  readonly #attempted = new Set<string>();
  readonly #printedOnce = new Set<string>();
  readonly #firstSeen = new Map<string, number>();
  readonly #haltNoted = new Set<string>();
  #printer: RequestPrinter | undefined;
  #isOnline = false;
  #isWanted = false;
  #isDraining = false;
  #refreshTimer: ReturnType<typeof setTimeout> | undefined;
  #recheckTimer: ReturnType<typeof setTimeout> | undefined;

  /** Returns the stop function. What was claimed and reported is remembered across a stop. */
  start(printer: RequestPrinter): () => void {
    this.#printer = printer;
    this.askForPass();
    return () => {
      if (this.#printer !== printer) return;
      this.#printer = undefined;
      clearTimeout(this.#refreshTimer);
      clearTimeout(this.#recheckTimer);
      this.#recheckTimer = undefined;
    };
  }

  setOnline(isOnline: boolean): void {
    const isBack = isOnline && !this.#isOnline;
    this.#isOnline = isOnline;
    if (isBack) this.askForPass();
  }

  askForPass(): void {
    this.#isWanted = true;
    if (!this.#isDraining) void this.#drain();
  }

  /** Prints on a user's command. It is attempted even while printing is halted, and then fails. */
  async printQueued(id: string): Promise<void> {
    const pending = () => this.queue.current().pending.find((one) => one.id === id);
    const print = async () => {
      const request = pending();
      if (this.#printer && request && !this.#printedOnce.has(id)) await this.#claimAndPrint(request, this.#printer);
    };
    const pressed = pending();
    // The row shows it at once, although a request before it may wait a minute for its order.
    if (pressed) await this.#whileWorking(pressed, () => this.#inTurn(print));
    this.askForPass();
  }

  async #drain(): Promise<void> {
    this.#isDraining = true;
    while (this.#isWanted && this.#printer && this.#isOnline) {
      this.#isWanted = false;
      await this.#inTurn(() => this.#pass()).catch((error: unknown) => {
        log.error(LOG_SCOPE, "a pass failed unexpectedly", { code: toAppError(error).code });
      });
    }
    this.#isDraining = false;
  }

  async #pass(): Promise<void> {
    clearTimeout(this.#refreshTimer);
    if (!(await this.#recover("orders"))) return;
    this.#reporter.resend();
    await this.#takeOrderRequests();
    if (!this.#printer || !(await this.#recover("tags"))) return;
    if (this.#printer?.takesTags()) await this.#takeTagRequests();
  }

  /** Fails what an earlier run claimed and never reported: it may have been printed. Returns whether that is done. */
  async #recover(list: List): Promise<boolean> {
    if (this.#recovered.has(list)) return true;
    const claimed = await read(CLAIMED[list]);
    if (!claimed.ok) {
      const { code, retryability } = claimed.error;
      if (list === "orders" || retryability !== "permanent") {
        const claims = list === "orders" ? "claims" : "tags claims";
        this.#noteFailure(`could not read this till's unfinished ${claims}; will retry`, claimed.error);
        return false;
      }
      log.info(LOG_SCOPE, "the tags claims were not listed; nothing to fail", { code });
    }
    for (const { id } of claimed.ok ? claimed.value : []) {
      this.#attempted.add(id);
      this.#printedOnce.add(id);
      log.warn(LOG_SCOPE, "failing a claim interrupted by a restart; it will not be reprinted", { id });
      await this.#reporter.report(id, notPrinted("INTERNAL_ERROR", INTERRUPTED_REASON));
    }
    this.#recovered.add(list);
    return true;
  }

  /**
   * A claim can reach head office although this till got no answer, and even after it gave up waiting. The request is
   * then no longer pending, and is found only among this till's claims. Call it after reading the pending list, so that
   * a claim that arrives in between is not missed.
   */
  async #printHeld(list: List): Promise<void> {
    const claimed = await read(CLAIMED[list]);
    if (!claimed.ok) {
      this.#noteFailure("could not read whether a claim went through; will retry", claimed.error);
      return;
    }
    for (const request of claimed.value) {
      const printer = this.#printer;
      if (!printer) return;
      if (!this.#printedOnce.has(request.id)) await this.#whileWorking(request, () => this.#print(request, printer));
    }
  }

  async #takeOrderRequests(): Promise<void> {
    const pending = await read("print-request:list-pending");
    if (!pending.ok) {
      this.#noteFailure("could not read the pending list", pending.error);
      return;
    }
    const { requests, printMode } = pending.value;
    this.#noteSeen(requests);
    this.queue.publish({ mode: printMode, pending: requests.filter(({ id }) => !this.#printedOnce.has(id)) });
    if (printMode === "auto") await this.#takeAll(requests);
    else this.#refreshLater();
    await this.#printHeld("orders");
  }

  async #takeTagRequests(): Promise<void> {
    const pending = await read("print-request:list-pending-tags");
    if (!pending.ok) {
      this.#noteFailure("could not read the pending tags list", pending.error);
      return;
    }
    this.#noteSeen(pending.value);
    await this.#takeAll(pending.value);
    await this.#printHeld("tags");
  }

  #noteSeen(requests: readonly AnyPrintRequest[]): void {
    for (const { id } of requests) if (!this.#firstSeen.has(id)) this.#firstSeen.set(id, performance.now());
  }

  async #takeAll(requests: readonly AnyPrintRequest[]): Promise<void> {
    for (const request of requests) {
      const { id } = request;
      if (!this.#printer) return;
      if (this.#attempted.has(id) || this.#printedOnce.has(id)) continue;
      if (this.#printer.halted() && this.#leaveForAnotherTill(id)) continue;
      await this.#claimAndPrint(request, this.#printer);
    }
  }

  /** After the grace period the request is claimed and fails, so that the phone is told why nothing was printed. */
  #leaveForAnotherTill(id: string): boolean {
    const graceLeftMs = HALTED_GRACE_MS - (performance.now() - (this.#firstSeen.get(id) ?? 0));
    if (graceLeftMs <= 0) return false;
    if (!this.#haltNoted.has(id)) {
      this.#haltNoted.add(id);
      log.info(LOG_SCOPE, "printing is halted; leaving the request for another till", { id, graceMs: HALTED_GRACE_MS });
    }
    this.#recheckTimer ??= setTimeout(() => {
      this.#recheckTimer = undefined;
      this.askForPass();
    }, graceLeftMs + HALTED_RECHECK_MARGIN_MS);
    return true;
  }

  /** Tries again later: while the till stays online, nothing else might start a pass for hours. */
  #noteFailure(message: string, { code, retryability }: AppError, details: { readonly id?: string } = {}): void {
    log.warn(LOG_SCOPE, message, { ...details, code });
    if (retryability !== "permanent") this.#refreshLater();
  }

  #refreshLater(): void {
    clearTimeout(this.#refreshTimer);
    if (this.#printer) this.#refreshTimer = setTimeout(() => this.askForPass(), REFRESH_MS);
  }

  #claimAndPrint(request: AnyPrintRequest, printer: RequestPrinter): Promise<void> {
    return this.#whileWorking(request, async () => {
      if (await this.#claim(request)) await this.#print(request, printer);
    });
  }

  async #claim(request: AnyPrintRequest): Promise<boolean> {
    const { id } = request;
    this.#attempted.add(id);
    const claim = await tryInvoke("print-request:claim", { id });
    if (claim.ok) return true;
    const { code } = claim.error;
    const refusal = claimRefusal(claim.error);
    if (refusal) {
      log.info(LOG_SCOPE, "claim refused", { id, code, outcome: refusal });
      if (hasRow(request)) this.queue.settle(request, { kind: refusal });
    } else {
      this.#attempted.delete(id);
      this.#noteFailure("claim did not complete; will try again", claim.error, { id });
    }
    return false;
  }

  async #print(request: AnyPrintRequest, printer: RequestPrinter): Promise<void> {
    const { id, kind } = request;
    this.#printedOnce.add(id);
    log.info(LOG_SCOPE, "claimed; printing", { id, kind });
    const outcome = await outcomeOf(request, printer);
    if (outcome.ok) log.info(LOG_SCOPE, "printed", { id });
    else log.warn(LOG_SCOPE, "could not print", { id, code: outcome.code });
    if (hasRow(request)) {
      const result = outcome.ok ? undefined : ({ kind: "failed", code: outcome.code, reason: outcome.reason } as const);
      this.queue.settle(request, result ?? { kind: "printed" });
    }
    await this.#reporter.report(id, outcome);
  }

  async #whileWorking(request: AnyPrintRequest, work: () => Promise<void>): Promise<void> {
    if (!hasRow(request)) return work();
    this.queue.setWorking(request.id, true);
    return work().finally(() => this.queue.setWorking(request.id, false));
  }
}

/** Tag requests never show in the panel. */
const hasRow = (request: AnyPrintRequest): request is PrintRequest => request.kind !== "product_tags";

const read = <Channel extends keyof Listings>(channel: Channel) =>
  tryInvoke<keyof Listings>(channel) as Promise<Outcome<Listings[Channel]>>;

async function outcomeOf(request: AnyPrintRequest, printer: RequestPrinter): Promise<PrintOutcome> {
  try {
    return await (hasRow(request) ? printer.print(request) : printer.printTags(request));
  } catch (error) {
    return notPrinted("INTERNAL_ERROR", toAppError(error).message);
  }
}

/** Returns `undefined` when the error is not a refusal by head office. */
function claimRefusal({ code, params }: AppError): ClaimRefusal | undefined {
  if (code === "RECORD_NOT_FOUND") return "gone";
  if (code !== "STATE_CONFLICT") return undefined;
  if (params["invariant"] === "print-request-expired") return "expired";
  return params["invariant"] === "print-request-already-claimed" ? "taken" : "gone";
}
