import {
  assignableRolesFor,
  faultFixKind,
  faultFixRolesFor,
  faultyStepFor,
  hasDoneAlready,
  isFaultFix,
  SEWING_FIX_ROLES,
  spellKindFor,
} from "#shared/business/workshop/assignment.ts";
import { isHeldByCutter } from "#shared/business/workshop/garment-status.ts";
import { trialChangeRolesFor } from "#shared/business/workshop/trials.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import { isCuttingRole } from "#shared/constants/roles.ts";
import { refuse } from "#ui/db/refuse.ts";
import type { AssignmentKind, Artisan } from "#ui/db/workshop/artisans.ts";
import type { GarmentWork } from "#ui/db/workshop/change-holder.ts";

type ResolvedAssignment =
  | { readonly kind: Exclude<AssignmentKind, "redo"> }
  | { readonly kind: "redo"; readonly step: DesignerAssignment };

const REFUSALS = {
  finished_goes_to_shelf: "This garment is finished. Its next place is a shelf.",
  needs_cutting_first: "This garment has to be cut by a Master before anybody else can work on it.",
  master_only_cuts: "A Master only cuts. This garment has been cut, so it goes to a karigar now.",
  after_cut_hand_only: "After the cut, this garment goes to a karigar — a hand designer — and nobody else.",
  trial_change_role: "Changes after a trial go to a karigar, or on a cutting line to a Master.",
  recut_master_only: "Only a Master can cut a garment again.",
  recut_same_master: "A bad cut goes back only to the Master who cut it, to put right their own work.",
  fault_fix_same_artisan: "A finished garment goes back only to the karigar who did it, to put right their own work.",
} as const;

function refuseArtisan(constraint: keyof typeof REFUSALS): never {
  refuse("designerId", constraint, REFUSALS[constraint]);
}

/** The finished work in which there is a fault. */
export type Fault = "cut" | "sewing";

/**
 * Returns the fault that the next artisan would fix, or `undefined` when there is other work to do. A repair that is passed
 * on is still a repair: as new work, it would be paid a second time.
 */
export function faultToFix({ garment, openSpell, finishedSpells }: GarmentWork, recut: boolean): Fault | undefined {
  if (recut) return "cut";
  const isRepairHeld = garment.status === "with_designer" && faultyStepFor(garment, finishedSpells) !== undefined;
  const areChangesDue = spellKindFor(garment, finishedSpells) === "trial_change";
  if (isRepairHeld && isHeldByCutter(garment)) {
    // A cutter also cuts for a trial's changes, and that cut can be faulty too. Only the spell tells which it is.
    return (openSpell ? openSpell.trialChange : areChangesDue) ? undefined : "cut";
  }
  return !areChangesDue && (isRepairHeld || isFaultFix(garment)) ? "sewing" : undefined;
}

/** Returns the kind of assignment that giving the garment to this artisan would be, whether or not it is allowed. */
export function assignmentKindFor(work: GarmentWork, artisanId: string, recut: boolean): AssignmentKind {
  const { garment, finishedSpells } = work;
  if (faultToFix(work, recut)) {
    const makerId = faultyStepFor(garment, finishedSpells)?.designerId ?? garment.designerId;
    return makerId === artisanId ? "fix" : "redo";
  }
  if (spellKindFor(garment, finishedSpells) === "trial_change") return "trial_change";
  return hasDoneAlready({ designerId: artisanId }, finishedSpells) ? "fix" : "ordinary";
}

/** Throws when the workshop's rules do not allow this artisan to take the garment. */
export function resolveHandOver(work: GarmentWork, artisan: Artisan, recut: boolean): ResolvedAssignment {
  const { garment, order, workflow, finishedSpells } = work;
  const kind = assignmentKindFor(work, artisan.id, recut);
  const step = faultyStepFor(garment, finishedSpells);
  const fault = faultToFix(work, recut);
  if (kind === "trial_change") requireTrialChangeRole(work, artisan);
  else if (fault === "cut") requireRecut(step, artisan);
  else requireRoleAllowed(work, artisan, fault);

  if (kind !== "redo") return { kind };
  if (step && faultFixKind(garment, finishedSpells, workflow, order.businessLine) === "same_or_other") {
    return { kind, step };
  }
  return refuseArtisan(fault === "cut" ? "recut_same_master" : "fault_fix_same_artisan");
}

export function requireTrialChangeRole({ garment, order, workflow }: GarmentWork, { role }: Artisan): void {
  if (garment.status === "returned_from_designer" && isHeldByCutter(garment)) {
    if (role !== "hand_designer") refuseArtisan("after_cut_hand_only");
  } else if (!trialChangeRolesFor(workflow, order.businessLine).includes(role)) {
    refuseArtisan("trial_change_role");
  }
}

function requireRecut(step: DesignerAssignment | undefined, { role }: Artisan): void {
  if (!step || !isCuttingRole(step.designerRole)) {
    refuse("status", "nothing_to_recut", "This garment has no finished cut to do again.");
  }
  if (!faultFixRolesFor(step).includes(role)) refuseArtisan("recut_master_only");
}

function requireRoleAllowed(
  { garment, order, workflow }: GarmentWork,
  { role }: Artisan,
  fault: Fault | undefined,
): void {
  const allowed = fault ? SEWING_FIX_ROLES : assignableRolesFor(garment, workflow, order.businessLine);
  if (allowed.includes(role)) return;
  if (allowed.length === 0) refuseArtisan("finished_goes_to_shelf");
  if (allowed.every(isCuttingRole)) refuseArtisan("needs_cutting_first");
  refuseArtisan(isCuttingRole(role) ? "master_only_cuts" : "after_cut_hand_only");
}
