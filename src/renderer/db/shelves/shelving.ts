import { log } from "#bridge/page/client.ts";
import type { BusinessLineWorkflow } from "#shared/business/workshop/business-line-workflow.ts";
import { canTransitionOrderDetailStatus, isHeldByCutter } from "#shared/business/workshop/garment-status.ts";
import { readyStampFor } from "#shared/business/workshop/ready-stamp.ts";
import { canAssignShelf, shelvingRevertStatus } from "#shared/business/workshop/shelving.ts";
import { isAwaitingTrial } from "#shared/business/workshop/trials.ts";
import type { TrialEntry } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { OrderDetailStatus } from "#shared/constants/garment-statuses.ts";
import {
  changedElsewhere,
  garmentOf,
  requireGarment,
  requireCapability,
  type Acting,
  type Shown,
} from "#ui/db/acting.ts";
import { type Changes, patchWithAudit } from "#ui/db/audit.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { refuse } from "#ui/db/refuse.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { requireUsableBin } from "#ui/db/workshop/bins.ts";
import { readRoutedGarment } from "#ui/db/workshop/read-garment.ts";

/** If somebody has put the garment into another bin since it was shown, it is not there to be shelved. */
type ShownBin = Shown<Pick<OrderDetail, "shelfId">>;

interface ShelvingOptions extends ShownBin {
  /** The trial that ends the garment's wait, recorded in the same write. */
  readonly trialEntry?: TrialEntry;
}

export async function shelveGarment(
  database: TillDatabase,
  garmentId: string,
  shelfId: string,
  context: Acting,
  { trialEntry, seen }: ShelvingOptions = {},
): Promise<void> {
  requireCapability(context, "work.shelve", "This action");
  const { garment, order, workflow, brand } = await readRoutedGarment(database, garmentId);
  const decide: Decision = (current) => {
    const trials = trialEntry && withTrial(current, trialEntry);
    refuseUnlessShelvable({ ...current, ...trials }, workflow, order.businessLine);
    const isReady = current.status === "ready_for_delivery";
    if (isReady && current.shelfId === shelfId && !trials) return undefined;
    refuseIfPutElsewhere(current, seen);
    return {
      shelfId,
      ...trials,
      ...(!isReady && { status: "ready_for_delivery", ...readyStampFor(brand, nowAsDateString()) }),
    };
  };
  if (!decide(garment)) return;
  await requireUsableBin(database, shelfId, context);
  await changeGarment(database, garmentId, context, decide);
}

/** Records the trial of a garment that is handed over at once, without a bin. */
export async function readyAfterTrial(
  database: TillDatabase,
  garmentId: string,
  trialEntry: TrialEntry,
  context: Acting,
): Promise<void> {
  requireCapability(context, "work.deliver", "This action");
  const { order, workflow, brand } = await readRoutedGarment(database, garmentId);
  await changeGarment(database, garmentId, context, (current) => {
    const trials = withTrial(current, trialEntry);
    const isFinished = canAssignShelf({ ...current, ...trials }, workflow, order.businessLine);
    if (!isFinished || !canTransitionOrderDetailStatus(current.status, "ready_for_delivery")) refuseNotReady();
    return { ...trials, status: "ready_for_delivery", ...readyStampFor(brand, nowAsDateString()) };
  });
}

export async function moveGarment(
  database: TillDatabase,
  garmentId: string,
  shelfId: string,
  context: Acting,
  { seen }: ShownBin = {},
): Promise<void> {
  requireCapability(context, "work.shelve", "This action");
  const garment = await garmentOf(database, garmentId);
  const decide: Decision = (current) => {
    if (!current.shelfId) refuse("shelfId", "not_shelved", "That garment is not on a shelf.");
    if (current.shelfId === shelfId) return undefined;
    refuseIfPutElsewhere(current, seen);
    return { shelfId };
  };
  if (!decide(garment)) return;
  await requireUsableBin(database, shelfId, context);
  await changeGarment(database, garmentId, context, decide);
}

export async function takeOffShelf(database: TillDatabase, garmentId: string, context: Acting): Promise<void> {
  requireCapability(context, "work.shelve", "This action");
  const { garment, order, workflow } = await readRoutedGarment(database, garmentId);
  if (!garment.shelfId) return;
  await changeGarment(database, garmentId, context, (current) => {
    if (!current.shelfId) return undefined;
    // The bin may be a leftover on a garment that an artisan has. Taking it off the shelf must not finish their work.
    if (current.status !== "ready_for_delivery") return { shelfId: undefined };
    // Finished work stays finished, though its line may have lost its artisan step meanwhile.
    const wasMade = current.designerRole !== undefined;
    const status = wasMade ? "returned_from_designer" : shelvingRevertStatus(workflow, order.businessLine);
    return { shelfId: undefined, status };
  });
}

interface UnshelvingEntry {
  readonly garmentId: string;
  /** The bin that it was put into. */
  readonly shelfId: string;
  readonly previousStatus: OrderDetailStatus;
  /** The bin that it was moved from. */
  readonly previousShelfId?: string | undefined;
}

/**
 * Undoes a batch of shelvings or moves, garment by garment. Those that have left their bin are left alone: another till
 * may have moved them.
 */
export async function unshelveGarments(
  database: TillDatabase,
  entries: readonly UnshelvingEntry[],
  context: Acting,
): Promise<{ readonly reverted: readonly string[]; readonly movedOn: readonly string[] }> {
  const reverted: string[] = [];
  const movedOn: string[] = [];
  requireCapability(context, "work.shelve", "This action");
  for (const { garmentId, shelfId, previousStatus, previousShelfId } of entries) {
    const isWritten = await changeGarment(database, garmentId, context, (current) =>
      current.status === "ready_for_delivery" && current.shelfId === shelfId
        ? { status: previousStatus, shelfId: previousShelfId }
        : undefined,
    );
    (isWritten ? reverted : movedOn).push(garmentId);
  }
  const counts = { asked: entries.length, reverted: reverted.length, movedOn: movedOn.length };
  log.info("orders", "undid a shelving", { ...counts, ids: reverted.join(",") });
  return { reverted, movedOn };
}

export const refuseNotReady = (): never =>
  refuse("status", "not_ready_for_delivery", "That garment is not ready to be handed over.");

/** Returns `undefined` when there is nothing to write, and refuses by throwing. */
type Decision = (garment: OrderDetail) => Changes<OrderDetail> | undefined;

/** Decides inside the transaction, so that a hand-over that arrived since the first read is not overwritten. */
const changeGarment = (database: TillDatabase, garmentId: string, { actor }: Acting, decide: Decision) =>
  database.write(["order_details"], function* ({ order_details }) {
    const changes = decide(requireGarment(yield* order_details.get(garmentId), garmentId));
    if (changes) yield* patchWithAudit(order_details, garmentId, changes, actor);
    return changes !== undefined;
  });

function refuseIfPutElsewhere({ id, shelfId = "" }: OrderDetail, seen: ShownBin["seen"]): void {
  if (seen && shelfId !== (seen.shelfId ?? "")) throw changedElsewhere("order_details", id);
}

const withTrial = ({ trials = [] }: OrderDetail, entry: TrialEntry) => ({ trials: [...trials, entry] });

function refuseUnlessShelvable(
  garment: OrderDetail,
  workflow: BusinessLineWorkflow | undefined,
  line: BusinessLine,
): void {
  if (canAssignShelf(garment, workflow, line)) return;
  if (isAwaitingTrial(garment, workflow, line)) {
    const message = "This garment is waiting for its trial. Record the trial before it goes on a shelf.";
    refuse("status", "awaiting_trial", message);
  }
  if (garment.status === "returned_from_designer" && isHeldByCutter(garment)) {
    const message = "This garment has only been cut. Give it to the next artisan before it goes on a shelf.";
    refuse("status", "cut_only", message);
  }
  const message = "This garment cannot go on a shelf yet. Work on this line has to come back from a designer first.";
  refuse("status", "not_shelvable", message);
}
