import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import { DAY_MS, HOUR_MS } from "#shared/constants/durations.ts";
import { compareInstants } from "#shared/utils/instants.ts";

/** The counter is alerted to a record that the authority has not accepted within this time. */
export const FISCAL_ALARM_HOURS = 20;

/** How long head office goes on looking for a record that the authority has not accepted. */
export const FISCAL_RECONCILE_LOOKBACK_DAYS = 7;

/** A number that comes later than this has missed the receipt, which is then printed again. */
export const FBR_LATE_NUMBER_AFTER_MS = 120_000;

type FiscalStatus = "accepted" | "pending" | "rejected" | "unknown";

/**
 * Derives a record's status, which is never stored. An acceptance is final. Otherwise the latest attempt decides, or
 * the first in the list if several have the same time.
 */
export function fiscalStatus({ attempts }: Pick<FiscalInvoice, "attempts">): FiscalStatus {
  if (attempts.some(({ outcome }) => outcome === "accepted")) return "accepted";
  const latest = latestAttempt(attempts);
  return latest === undefined || latest.outcome === "unreachable" ? "pending" : latest.outcome;
}

const latestAttempt = (attempts: FiscalInvoice["attempts"]) =>
  attempts.toSorted((a, b) => compareInstants(b.at, a.at))[0];

/** A record with an unknown outcome may have arrived. Resending could declare it twice, so head office investigates. */
export const nextFiscalAction = (record: Pick<FiscalInvoice, "attempts">) => NEXT_ACTIONS[fiscalStatus(record)];

const NEXT_ACTIONS = {
  pending: "send",
  unknown: "reconcile",
  accepted: "none",
  rejected: "none",
} as const satisfies Record<FiscalStatus, string>;

export const isFiscalOverdue = (
  record: Pick<FiscalInvoice, "attempts" | "issuedAt">,
  now: string,
  warnHours = FISCAL_ALARM_HOURS,
): boolean => fiscalStatus(record) !== "accepted" && compareInstants(now, record.issuedAt) >= warnHours * HOUR_MS;

/**
 * Whether to go on telling the counter of an overdue record: while it is still to be sent, and for a week after the latest
 * answer. Later nothing more happens to it, and a warning that never ends hides the next one.
 */
export const isFiscalAlarm = (record: Pick<FiscalInvoice, "attempts" | "issuedAt">, now: string): boolean =>
  isFiscalOverdue(record, now) &&
  (nextFiscalAction(record) === "send" ||
    compareInstants(now, latestAttempt(record.attempts)?.at ?? now) < FISCAL_RECONCILE_LOOKBACK_DAYS * DAY_MS);

/** The authority's own number. */
export const fbrNumberOf = ({ attempts }: Pick<FiscalInvoice, "attempts">): string | undefined =>
  attempts.find(({ outcome, fbrInvoiceNumber }) => outcome === "accepted" && fbrInvoiceNumber)?.fbrInvoiceNumber;

/**
 * Returns the time of acceptance if it was too late for the receipt. Credits are never late: no receipt waits for them.
 */
export function lateFbrNumberAt(
  { kind, issuedAt, attempts }: Pick<FiscalInvoice, "kind" | "issuedAt" | "attempts">,
  lateAfterMs = FBR_LATE_NUMBER_AFTER_MS,
): string | undefined {
  if (kind === "credit") return undefined;
  const [first] = attempts
    .filter(({ outcome }) => outcome === "accepted")
    .toSorted((a, b) => compareInstants(a.at, b.at));
  return first && compareInstants(first.at, issuedAt) > lateAfterMs ? first.at : undefined;
}

export const fiscalRecordCovers = (
  record: Pick<FiscalInvoice, "paymentId" | "paymentIds">,
  paymentId: string,
): boolean => record.paymentId === paymentId || (record.paymentIds?.includes(paymentId) ?? false);

/** Returns the declaration state to print on a receipt. `tier` is the one stored on the payment. */
export function receiptFbrState(
  tier: number | undefined,
  record?: Pick<FiscalInvoice, "attempts">,
): "none" | "offline" | "accepted" | "rejected" {
  if (tier !== 3) return "none";
  const status = record && fiscalStatus(record);
  return status === "accepted" || status === "rejected" ? status : "offline";
}
