import {
  type BusinessLineWorkflow,
  offersTrial,
  requiresCuttingStep,
  trialLimitFor,
} from "#shared/business/workshop/business-line-workflow.ts";
import { isHeldByCutter, isInShop } from "#shared/business/workshop/garment-status.ts";
import type { TrialEntry } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { CUTTING_ROLES, type DesignerRole } from "#shared/constants/roles.ts";
import { MAX_TRIAL_ENTRIES_PER_GARMENT } from "#shared/constants/trials.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { compareInstants } from "#shared/utils/instants.ts";

export type TrialGarment = Pick<OrderDetail, "status" | "designerRole" | "trialDate" | "trials">;

export type TrialRefusal =
  | "not_awaiting"
  | "no_capability"
  | "at_limit"
  | "not_offered"
  | "after_ready"
  | "rolled_back"
  | "needs_attention";

/** Ordered by time, not by position, because lists are merged across terminals. On a tie the greater id is later. */
const inOrder = (trials: readonly TrialEntry[]): readonly TrialEntry[] =>
  trials.toSorted((a, b) => compareInstants(a.at, b.at) || (a.id < b.id ? -1 : 1));

export const latestTrialEntry = (trials: readonly TrialEntry[] = []): TrialEntry | undefined => inOrder(trials).at(-1);

/** What the trials changed about the garment. Its measurements do not say so. */
export const changesFromTrials = (trials: readonly TrialEntry[] = []): readonly string[] =>
  inOrder(trials).flatMap(({ outcome, note }) => (outcome === "fits" ? [] : (note ?? [])));

export const trialChangesCount = (trials: readonly Pick<TrialEntry, "outcome">[] = []): number =>
  trials.filter(({ outcome }) => outcome === "changes").length;

/** True if changes after a trial are still to be made. They go to a hand designer, never to the digital pool. */
export const waitsForTrialChanges = ({ status, trials }: Pick<OrderDetail, "status" | "trials">): boolean =>
  status === "pending" && latestTrialEntry(trials)?.outcome === "changes";

/** Sewn, and not to be shelved before the customer has tried it on. */
export function isAwaitingTrial(
  garment: TrialGarment,
  workflow: BusinessLineWorkflow | undefined,
  line: BusinessLine,
): boolean {
  if (garment.status !== "returned_from_designer" || isHeldByCutter(garment)) return false;
  return offersTrial(workflow, line) && expectedTrialDay(garment) !== undefined;
}

/** True if the latest trial asked for no further one. `trialDate` is then meaningless. */
function areTrialsOver(trials: readonly TrialEntry[] | undefined): boolean {
  const latest = latestTrialEntry(trials);
  return latest !== undefined && !(latest.outcome === "changes" && latest.nextTrialDate);
}

const isUnfinished = (status: OrderDetail["status"]): boolean => isInShop(status) && status !== "ready_for_delivery";

/** Whether its trial is still to come. Only then is its day waited for. */
const hasTrialAhead = ({ status, trials }: Pick<OrderDetail, "status" | "trials">): boolean =>
  isUnfinished(status) && !areTrialsOver(trials);

/** The day on which the customer is still to come and try the garment on. */
export const expectedTrialDay = (garment: Pick<OrderDetail, "status" | "trialDate" | "trials">): string | undefined =>
  hasTrialAhead(garment) ? garment.trialDate : undefined;

export type TrialBucket = "today" | "not_back" | "missed";

/** Where the trials list shows a garment. A customer cannot miss the trial of a garment that is not back. */
export function trialListBucket(
  garment: TrialGarment,
  workflow: BusinessLineWorkflow | undefined,
  line: BusinessLine,
  today: string,
): TrialBucket | undefined {
  const day = expectedTrialDay(garment);
  if (!day || day > today || !offersTrial(workflow, line)) return undefined;
  if (!isAwaitingTrial(garment, workflow, line)) return "not_back";
  return day === today ? "today" : "missed";
}

/** Whether the trial that is being recorded may be followed by another. */
export const canOfferNextTrial = (
  { trials = [] }: Pick<OrderDetail, "trials">,
  workflow: BusinessLineWorkflow | undefined,
  line: BusinessLine,
): boolean => offersTrial(workflow, line) && allowsTrialAfter([...trials, { outcome: "changes" }], workflow, line);

/** A trial that could not be recorded would keep the garment from ever being shelved. */
const allowsTrialAfter = (
  trials: readonly Pick<TrialEntry, "outcome">[],
  workflow: BusinessLineWorkflow | undefined,
  line: BusinessLine,
): boolean =>
  trials.length < MAX_TRIAL_ENTRIES_PER_GARMENT &&
  trialChangesCount(trials) < (trialLimitFor(workflow, line) ?? Infinity);

/** Why the garment cannot be given a trial day, or another one. */
export function trialDayRefusal(
  garment: Pick<OrderDetail, "status" | "trials">,
  workflow: BusinessLineWorkflow | undefined,
  line: BusinessLine,
): "not_offered" | "not_awaiting" | "at_limit" | undefined {
  if (!offersTrial(workflow, line)) return "not_offered";
  if (hasTrialAhead(garment)) return undefined;
  const { status, trials = [] } = garment;
  if (!isUnfinished(status) || latestTrialEntry(trials)?.outcome !== "changes") return "not_awaiting";
  return allowsTrialAfter(trials, workflow, line) ? undefined : "at_limit";
}

/** The fields for a trial day that was agreed on later. After changes it is the latest entry that tells of a next trial. */
export function withTrialDay({ trials }: Pick<OrderDetail, "trials">, trialDate: BusinessDate) {
  const latest = latestTrialEntry(trials);
  if (latest?.outcome !== "changes" || latest.nextTrialDate) return { trialDate };
  return {
    trialDate,
    trials: trials?.map((entry) => (entry === latest ? { ...entry, nextTrialDate: trialDate } : entry)),
  };
}

export const trialChangeRolesFor = (
  workflow: BusinessLineWorkflow | undefined,
  line: BusinessLine,
): readonly DesignerRole[] => ["hand_designer", ...(requiresCuttingStep(workflow, line) ? CUTTING_ROLES : [])];

export const promisedDateFor = (
  garment: Pick<OrderDetail, "promisedDeliveryDate">,
  order: Pick<OrderDetail, "promisedDeliveryDate">,
): string | undefined => garment.promisedDeliveryDate ?? order.promisedDeliveryDate;
