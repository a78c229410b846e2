import { spellKindFor } from "#shared/business/workshop/assignment.ts";
import { latestTrialEntry } from "#shared/business/workshop/trials.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { compareInstants } from "#shared/utils/instants.ts";

/** What the counter wrote about a finished garment that was not right. */
export interface WorkNote {
  readonly kind: "fault" | "trial_changes" | "trial_done_here";
  readonly at: string;
  readonly text: string;
}

type Garment = Pick<OrderDetail, "status" | "trials" | "cutAt">;

/** Only such a garment can have something left to put right. Its spells tell whether it does. */
export const mayNeedWork = ({ status, trials = [], cutAt }: Garment): boolean =>
  status === "with_designer" ||
  status === "returned_from_designer" ||
  (status === "pending" && (trials.length > 0 || cutAt !== undefined));

/** What is to be put right by the artisan who has the garment, or who gets it next. `spells` are all of the garment's. */
export function workNotesFor(garment: Garment, spells: readonly DesignerAssignment[]): readonly WorkNote[] {
  if (!mayNeedWork(garment)) return [];
  const repair = unfinishedRepairOf(spells);
  const trial = spellKindFor(garment, spells) === "trial_change" ? trialNoteOf(garment) : undefined;
  return [
    ...(repair?.notes ? [{ kind: "fault", at: repair.assignedAt, text: repair.notes } as const] : []),
    ...(trial ? [trial] : []),
  ];
}

/** An artisan has it, or it was taken back: the fault is then still there. */
function unfinishedRepairOf(spells: readonly DesignerAssignment[]): DesignerAssignment | undefined {
  const latest =
    spells.find(({ outcome }) => outcome === "in_progress") ??
    spells.toSorted((a, b) => compareInstants(a.assignedAt, b.assignedAt)).at(-1);
  return latest?.outcome !== "completed" && (latest?.faultFix || latest?.redoOfAssignmentId) ? latest : undefined;
}

/** What the latest trial changed or asked to change, also once that is done. */
export function trialNoteOf({ trials }: Pick<OrderDetail, "trials">): WorkNote | undefined {
  const latest = latestTrialEntry(trials);
  if (!latest?.note) return undefined;
  return { kind: latest.outcome === "changes" ? "trial_changes" : "trial_done_here", at: latest.at, text: latest.note };
}
