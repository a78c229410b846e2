import {
  allowsFaultToAnotherArtisan,
  type BusinessLineWorkflow,
  requiresCuttingStep,
} from "#shared/business/workshop/business-line-workflow.ts";
import { isHeldByCutter } from "#shared/business/workshop/garment-status.ts";
import { latestTrialEntry, trialChangeRolesFor, waitsForTrialChanges } from "#shared/business/workshop/trials.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { CUTTING_ROLES, type DesignerRole, isCuttingRole } from "#shared/constants/roles.ts";
import { compareInstants, isAfter, isAtOrAfter } from "#shared/utils/instants.ts";

type Garment = Pick<OrderDetail, "status" | "designerRole" | "cutAt">;
type Spell = Pick<DesignerAssignment, "designerRole" | "outcome" | "endedAt" | "faultFix" | "trialChange">;

export const isAvailableForDesigner = ({ status }: Pick<OrderDetail, "status">): boolean => status === "pending";

export const needsCutting = (
  { cutAt }: Pick<OrderDetail, "cutAt">,
  workflow: BusinessLineWorkflow | undefined,
  line: BusinessLine,
): boolean => requiresCuttingStep(workflow, line) && !cutAt;

/** A garment back from a hand designer may be shelved. If it is handed out again instead, that is to fix a fault. */
export const isFaultFix = ({ status, designerRole }: Pick<OrderDetail, "status" | "designerRole">): boolean =>
  status === "returned_from_designer" && designerRole === "hand_designer";

/** Sewn work goes back only to hand designers, whoever made it. */
export const SEWING_FIX_ROLES: readonly DesignerRole[] = ["hand_designer"];

/**
 * Returns the roles that may take the garment next: none if it is finished, only cutting roles if it must be cut first.
 */
export function assignableRolesFor(
  garment: Garment,
  workflow: BusinessLineWorkflow | undefined,
  line: BusinessLine,
): readonly DesignerRole[] {
  if (isFaultFix(garment)) return SEWING_FIX_ROLES;
  const isInWork = garment.status === "pending" || garment.status === "with_designer";
  if (!isInWork && !isBackFromCut(garment)) return [];
  if (needsCutting(garment, workflow, line)) return CUTTING_ROLES;
  return requiresCuttingStep(workflow, line) ? ["hand_designer"] : ["hand_designer", "digital_designer"];
}

/** Returns the roles to offer the garment to. The changes that a trial asked for have roles of their own. */
export const offeredRolesFor = (
  garment: Garment & Pick<OrderDetail, "trials">,
  workflow: BusinessLineWorkflow | undefined,
  line: BusinessLine,
): readonly DesignerRole[] =>
  waitsForTrialChanges(garment) ? trialChangeRolesFor(workflow, line) : assignableRolesFor(garment, workflow, line);

/** True if the garment is cut but not sewn, and no artisan has it. Any fault must then be in the cut. */
export const canRecut = (garment: Garment): boolean =>
  Boolean(garment.cutAt) && (garment.status === "pending" || isBackFromCut(garment));

/**
 * Returns the step whose fault is being fixed: the latest completed one that was neither a fix nor a trial change. In a
 * cutter's hands, and while the garment is only cut, that is a cut. Digital designers get no garment back, so the artisan
 * who last changed theirs after a trial counts as its maker.
 */
export function faultyStepFor<Step extends Spell>(garment: Garment, spells: readonly Step[]): Step | undefined {
  const isRecut = canRecut(garment) || (garment.status === "with_designer" && isHeldByCutter(garment));
  const steps = spells
    .filter(({ outcome, faultFix }) => outcome === "completed" && !faultFix)
    .filter(({ designerRole }) => isCuttingRole(designerRole) === isRecut)
    .toSorted(byEnd);
  return (
    steps.findLast(({ designerRole, trialChange }) => !trialChange && designerRole !== "digital_designer") ??
    steps.findLast(({ trialChange }) => trialChange) ??
    steps.at(-1)
  );
}

export type FaultFixKind = "none" | "same_only" | "same_or_other";

/** Whether there is a step to fix, and whether somebody other than its maker may fix it. */
export function faultFixKind(
  garment: Garment,
  spells: readonly Spell[],
  workflow: BusinessLineWorkflow | undefined,
  line: BusinessLine,
): FaultFixKind {
  if (!faultyStepFor(garment, spells)) return "none";
  return allowsFaultToAnotherArtisan(workflow, line) ? "same_or_other" : "same_only";
}

export const faultFixRolesFor = ({ designerRole }: Pick<Spell, "designerRole">): readonly DesignerRole[] =>
  isCuttingRole(designerRole) ? CUTTING_ROLES : [designerRole];

/** A trial's changes count as made only once they are sewn. A cutter's step does not complete them. */
export function spellKindFor(
  garment: Pick<OrderDetail, "trials">,
  spells: readonly Spell[],
): "trial_change" | "ordinary" {
  const trial = latestTrialEntry(garment.trials);
  if (trial?.outcome !== "changes") return "ordinary";
  const areMade = spells.some(
    ({ outcome, trialChange, designerRole, endedAt }) =>
      outcome === "completed" && trialChange && !isCuttingRole(designerRole) && endedAt && isAfter(endedAt, trial.at),
  );
  return areMade ? "ordinary" : "trial_change";
}

/** Counts the distinct designers who handed the garment back since `pooledAt`, or ever if that is `undefined`. */
export const declinersSince = (
  released: readonly Pick<DesignerAssignment, "designerId" | "endedAt">[],
  pooledAt: string | undefined,
): number =>
  new Set(
    released
      .filter(({ endedAt }) => !pooledAt || (endedAt !== undefined && isAtOrAfter(endedAt, pooledAt)))
      .map(({ designerId }) => designerId),
  ).size;

/**
 * Whether the artisan has already finished this work on the garment, so that doing it again is not paid. A redo counts
 * as separate work, once for each step that it fixes. Work that somebody else has done again since is no longer the
 * artisan's.
 */
export function hasDoneAlready(
  { designerId, redoOfAssignmentId }: Pick<DesignerAssignment, "designerId" | "redoOfAssignmentId">,
  spells: readonly (Spell & Pick<DesignerAssignment, "designerId" | "redoOfAssignmentId">)[],
): boolean {
  const steps = spells
    .filter(({ outcome, faultFix, trialChange }) => outcome === "completed" && !faultFix && !trialChange)
    .toSorted(byEnd);
  // Another till may have given the garment to an artisan of another role, who does other work.
  const isRedoneAfter = (step: Spell, at: number) =>
    steps
      .slice(at)
      .some((later) => later.designerId !== designerId && faultFixRolesFor(step).includes(later.designerRole));
  return steps.some(
    (step, at) =>
      step.designerId === designerId &&
      (redoOfAssignmentId ? step.redoOfAssignmentId === redoOfAssignmentId : !isRedoneAfter(step, at)),
  );
}

const MAX_QUARANTINE_THRESHOLD = 3;

/** How many digital designers must hand a garment back before the pool sets it aside. */
export const quarantineThreshold = (eligibleDesigners: number): number =>
  Math.min(Math.max(1, eligibleDesigners), MAX_QUARANTINE_THRESHOLD);

const isBackFromCut = (garment: Garment) => garment.status === "returned_from_designer" && isHeldByCutter(garment);

const byEnd = (a: Spell, b: Spell): number => compareInstants(a.endedAt ?? "", b.endedAt ?? "");
