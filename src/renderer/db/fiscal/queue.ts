import { filter, firstValueFrom } from "rxjs";
import type { FbrVerdict } from "#bridge/contract.ts";
import { log, tryInvoke } from "#bridge/page/client.ts";
import { isSharedId } from "#shared/business/fiscal/after-sync.ts";
import { buildFbrPayload } from "#shared/business/fiscal/fbr-payload.ts";
import {
  FISCAL_RECONCILE_LOOKBACK_DAYS,
  fiscalStatus,
  nextFiscalAction,
} from "#shared/business/fiscal/fiscal-standing.ts";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import { DAY_MS } from "#shared/constants/durations.ts";
import { currentTime } from "#shared/utils/current-time.ts";
import { claimRecord, storeVerdict } from "#ui/db/fiscal/attempts.ts";
import { reportImsHealth } from "#ui/db/fiscal/health.ts";
import { logFiscalFailure } from "#ui/db/fiscal/log-failure.ts";
import { notePosted, wasPosted } from "#ui/db/fiscal/posted.ts";
import { type FiscalScope, isOwnRecord, unacceptedRecords$ } from "#ui/db/fiscal/unaccepted.ts";
import { readHeadOfficeHas } from "#ui/db/outbox/outbox.ts";
import { pulledInFull$, surelyCurrent } from "#ui/db/replication/pull-state.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

export const SWEEP_MS = 120_000;

/** From this age on, head office may have declared a record itself. */
const OLD_AFTER_MS = FISCAL_RECONCILE_LOOKBACK_DAYS * DAY_MS;

const POSTED_BEFORE: FbrVerdict = {
  outcome: "unknown",
  message: "Posted before a backup was restored: check before resending.",
};

/** Of a credit: the FBR holds nothing that it could take off. */
const CORRECTS_REJECTED: FbrVerdict = {
  outcome: "rejected",
  message: "Not sent: the FBR rejected the invoice that this corrects.",
};

/**
 * Posts this till's due records to the fiscal program, each at most once. `catchUp` brings head office's latest records
 * and resolves to whether it could. Returns the function that stops the queue.
 */
export function startFiscalQueue(
  database: TillDatabase,
  scope: FiscalScope,
  catchUp: () => Promise<boolean>,
): () => void {
  let isStopped = false;
  let isSweeping = false;

  /** Head office may know of attempts that are not here: after a restore, or in a state that this build cannot read. */
  const sendable = (records: readonly FiscalInvoice[]) => surelyCurrent(database, scope, "fiscal_invoices", records);

  /** A record from before the till was paired again counts as old: head office may have settled it with the old pairing. */
  const isOld = ({ issuedAt, deviceId }: FiscalInvoice) =>
    deviceId !== scope.deviceId || currentTime() - Date.parse(issuedAt) >= OLD_AFTER_MS;

  async function sendDue(records: readonly FiscalInvoice[]): Promise<void> {
    const isDue = (record: FiscalInvoice) => isOwnRecord(scope, record) && nextFiscalAction(record) === "send";
    const due = await sendable(records.filter(isDue));
    if (due.length === 0 || isStopped) return;
    if (!(await probe())) return;
    await sendAll(due.filter((record) => !isOld(record)));
    const old = due.filter(isOld);
    // This may take long, so it comes last.
    if (old.length > 0 && !isStopped && (await catchUp())) await sendAll(await sendable(old));
  }

  async function sendAll(records: readonly FiscalInvoice[]): Promise<void> {
    for (const record of records) {
      if (isStopped) return;
      await sendRecord(database, record);
    }
  }

  async function probe(): Promise<boolean> {
    const answer = await tryInvoke("fbr:health");
    const isHealthy = answer.ok && answer.value.healthy;
    if (!isStopped) reportImsHealth(isHealthy);
    return isHealthy;
  }

  async function sweep(): Promise<void> {
    if (isStopped || isSweeping) return;
    isSweeping = true;
    try {
      await sendDue(await firstValueFrom(unacceptedRecords$(database, scope), { defaultValue: [] }));
    } catch (error) {
      logSweepFailure(error);
    } finally {
      isSweeping = false;
    }
  }

  const unsubscribe = database.feed.subscribe("fiscal_invoices", (changes) => {
    const inserted = changes.flatMap(({ before, after }) => (after && !before ? [after] : []));
    sendDue(inserted as readonly unknown[] as readonly FiscalInvoice[]).catch(logSweepFailure);
  });
  // The first sweep: at once, or when the first pull ends.
  const pulled = pulledInFull$(database, scope, ["fiscal_invoices"])
    .pipe(filter(Boolean))
    .subscribe({ next: () => void sweep(), error: logSweepFailure });
  const timer = setInterval(() => void sweep(), SWEEP_MS);

  return () => {
    isStopped = true;
    reportImsHealth(true);
    clearInterval(timer);
    pulled.unsubscribe();
    unsubscribe();
  };
}

/**
 * The claim also skips a record that another sweep or insert is sending. Whatever fails after it leaves the record
 * "unknown", for head office to look into. Never rejects.
 */
async function sendRecord(database: TillDatabase, { id: usin, refUsin }: FiscalInvoice): Promise<void> {
  try {
    const corrected = refUsin ? await database.fiscal_invoices.get(refUsin) : undefined;
    // The FBR must know a sale before its credit. A later sweep sends that.
    if (corrected && nextFiscalAction(corrected) === "send") return;
    if (isSharedId(usin) && !(await isAtHeadOffice(database, usin))) return;
    const claimed = await claimRecord(database, usin);
    if (!claimed) return;
    const verdict = await verdictOn(claimed, corrected);
    await storeVerdict(database, usin, verdict);
    log.info("fbr", "fiscal record sent to the IMS", { usin, outcome: verdict.outcome });
  } catch (error) {
    logFiscalFailure("fiscal record could not be sent", error, { usin });
  }
}

const isAtHeadOffice = async (database: TillDatabase, id: string): Promise<boolean> =>
  (await database.read(["fiscal_invoices", "sync_state"], () => readHeadOfficeHas("fiscal_invoices", id))) === "yes";

async function verdictOn(record: FiscalInvoice, corrected: FiscalInvoice | undefined): Promise<FbrVerdict> {
  if (wasPosted(record.id)) return POSTED_BEFORE;
  return corrected && fiscalStatus(corrected) === "rejected" ? CORRECTS_REJECTED : post(record);
}

async function post(record: FiscalInvoice): Promise<FbrVerdict> {
  notePosted(record.id, true);
  const answer = await tryInvoke("fbr:post", { payload: buildFbrPayload(record) });
  if (!answer.ok) return { outcome: "unknown", message: answer.error.code };
  if (answer.value.outcome === "unreachable") notePosted(record.id, false);
  return answer.value;
}

const logSweepFailure = (error: unknown) => logFiscalFailure("fiscal sweep failed", error);
