import {
  assignableRolesFor,
  faultFixKind,
  faultFixRolesFor,
  faultyStepFor,
  hasDoneAlready,
  isFaultFix,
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

/** Returns the kind of assignment that giving the garment to this artisan would be, whether or not it is allowed. */
export function assignmentKindFor(
  { garment, finishedSpells }: GarmentWork,
  artisanId: string,
  recut: boolean,
): AssignmentKind {
  if (!recut && spellKindFor(garment, finishedSpells) === "trial_change") return "trial_change";
  const makerId = faultyStepFor(garment, finishedSpells)?.designerId;
  if (recut || isFaultFix(garment)) return (makerId ?? garment.designerId) === artisanId ? "fix" : "redo";
  // A repair that is passed on to the maker is still their own work.
  return makerId === artisanId || hasDoneAlready({ designerId: artisanId }, finishedSpells) ? "fix" : "ordinary";
}

/** Throws when the workshop's rules do not allow this artisan to take the garment. */
export function resolveHandOver(work: GarmentWork, artisan: Artisan, recut: boolean): ResolvedAssignment {
  const { garment, order, workflow, finishedSpells } = work;
  const kind = assignmentKindFor(work, artisan.id, recut);
  const step = faultyStepFor(garment, finishedSpells);
  if (kind === "trial_change") requireTrialChangeRole(work, artisan);
  else if (recut) requireRecut(step, artisan);
  else requireRoleAllowed(work, artisan);

  if (kind !== "redo") return { kind };
  if (step && faultFixKind(garment, finishedSpells, workflow, order.businessLine) === "same_or_other") {
    return { kind, step };
  }
  return refuseArtisan(recut ? "recut_same_master" : "fault_fix_same_artisan");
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

function requireRoleAllowed({ garment, order, workflow }: GarmentWork, { role }: Artisan): void {
  const allowed = assignableRolesFor(garment, workflow, order.businessLine);
  if (allowed.includes(role)) return;
  if (allowed.length === 0) refuseArtisan("finished_goes_to_shelf");
  if (allowed.every(isCuttingRole)) refuseArtisan("needs_cutting_first");
  refuseArtisan(isCuttingRole(role) ? "master_only_cuts" : "after_cut_hand_only");
}
