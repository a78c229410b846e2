import { isInShop } from "#shared/business/workshop/garment-status.ts";
import {
  isAwaitingTrial,
  promisedDateFor,
  trialDayRefusal,
  type TrialRefusal,
  withTrialDay,
} from "#shared/business/workshop/trials.ts";
import type { TrialEntry } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { toAppError } from "#shared/errors.ts";
import { type BusinessDate, trialDateProblem } from "#shared/utils/business-date.ts";
import { holdsCapability, type Acting } from "#ui/db/acting.ts";
import { amendedBy, patchWithAudit } from "#ui/db/audit.ts";
import { newId } from "#ui/db/ids.ts";
import { instantAfterTrials } from "#ui/db/newest-entry.ts";
import { refuse } from "#ui/db/refuse.ts";
import { readyAfterTrial, shelveGarment } from "#ui/db/shelves/shelving.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { giveForTrialChanges } from "#ui/db/workshop/assign.ts";
import { readRoutedGarment } from "#ui/db/workshop/read-garment.ts";

/** Refusals are returned as values, which the dialogs translate. Invalid input and storage failures are thrown. */
export type TrialResult = { readonly ok: true } | { readonly ok: false; readonly reason: TrialRefusal };

/** Before a hand-over the garment only becomes ready: `HandOverDialog` takes the money and hands it over. */
export type AfterTrial = { readonly kind: "shelf"; readonly shelfId: string } | { readonly kind: "hand_over" };

export const recordTrialFits = (database: TillDatabase, garmentId: string, next: AfterTrial, context: Acting) =>
  settleAtCounter(database, garmentId, { outcome: "fits" }, next, context);

export async function recordTrialDoneHere(
  database: TillDatabase,
  garmentId: string,
  note: string,
  next: AfterTrial,
  context: Acting,
): Promise<TrialResult> {
  if (note.trim() === "") refuse("note", "trial_note_required", "Say what was changed at the counter.");
  return settleAtCounter(database, garmentId, { outcome: "done_here", note: note.trim() }, next, context);
}

async function settleAtCounter(
  database: TillDatabase,
  garmentId: string,
  verdict: Pick<TrialEntry, "outcome" | "note">,
  next: AfterTrial,
  context: Acting,
): Promise<TrialResult> {
  if (!holdsCapability(context, next.kind === "shelf" ? "work.shelve" : "work.deliver"))
    return refused("no_capability");
  const { garment, order, workflow } = await readRoutedGarment(database, garmentId);
  if (!isAwaitingTrial(garment, workflow, order.businessLine)) return refused("not_awaiting");

  const { userId: byId, name: byName } = context.actor;
  const entry: TrialEntry = { id: newId(), at: instantAfterTrials(garment), byId, byName, ...verdict };
  if (next.kind === "shelf") await shelveGarment(database, garmentId, next.shelfId, context, { trialEntry: entry });
  else await readyAfterTrial(database, garmentId, entry, context);
  return { ok: true };
}

interface TrialChanges {
  readonly note: string;
  readonly artisanId: string;
  readonly nextTrialDate?: BusinessDate | undefined;
}

export async function recordTrialChanges(
  database: TillDatabase,
  garmentId: string,
  { note, artisanId, nextTrialDate }: TrialChanges,
  context: Acting,
): Promise<TrialResult> {
  try {
    const input = { note, ...(nextTrialDate && { nextTrialDate }) };
    const outcome = await giveForTrialChanges(database, garmentId, artisanId, context, input);
    if (outcome.kind === "refused") return refused(outcome.reason);
    if (outcome.kind === "rolled_back" || outcome.kind === "needs_attention") return refused(outcome.kind);
    return { ok: true };
  } catch (error) {
    if (toAppError(error).code === "CAPABILITY_REQUIRED") return refused("no_capability");
    throw error;
  }
}

/** `null` removes the date. */
export async function moveTrialDate(
  database: TillDatabase,
  garmentId: string,
  trialDate: BusinessDate | null,
  context: Acting,
): Promise<TrialResult> {
  if (!holdsCapability(context, "order.update")) return refused("no_capability");
  const { garment, order, workflow } = await readRoutedGarment(database, garmentId);
  if (!isInShop(garment.status)) {
    refuse("status", "trial_closed", "This garment is closed; its trial cannot move.");
  }
  if (trialDate !== null) {
    const reason =
      trialDayRefusal(garment, workflow, order.businessLine) ??
      trialDateProblem(trialDate, promisedDateFor(garment, order));
    if (reason) return refused(reason);
  }
  const changesTo = (current: OrderDetail) => ({
    ...(trialDate === null ? { trialDate: undefined } : withTrialDay(current, trialDate)),
    ...amendedBy(context.actor),
  });
  await patchWithAudit(database.order_details, garmentId, changesTo, context.actor);
  return { ok: true };
}

const refused = (reason: TrialRefusal): TrialResult => ({ ok: false, reason });
