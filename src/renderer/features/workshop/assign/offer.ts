import { isFaultFix, offeredRolesFor } from "#shared/business/workshop/assignment.ts";
import { allowsFaultToAnotherArtisan } from "#shared/business/workshop/business-line-workflow.ts";
import { type RosterEntry, rosterRoleFor, type WorkPath } from "#shared/business/workshop/roster.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { isCuttingRole } from "#shared/constants/roles.ts";
import type { FaultContext } from "#ui/db/workshop/previews.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";

export interface AssignTarget {
  readonly rows: readonly GarmentWithOrder[];
  readonly mode: "assign" | "reassign";
  readonly recut?: boolean | undefined;
  /** The sizes that were changed after the cut. Whoever cut the garment is then not at fault. */
  readonly newSizes?: string | undefined;
}

export interface RosterGroup {
  readonly path: WorkPath;
  readonly artisans: readonly RosterEntry[];
}

/** Who may be chosen for the garments. */
export interface Offer {
  readonly groups: readonly RosterGroup[];
  /** The path of the only group, which decides the dialog's wording. */
  readonly kind: WorkPath | "neutral";
  readonly isFault: boolean;
  readonly isReadingFault?: boolean;
  readonly singleFault?: SingleFault;
  readonly candidates: readonly RosterEntry[];
  readonly obstacle?: "fix_unavailable" | "none_fits_batch" | undefined;
}

/** One faulty garment, which may also go to somebody other than its maker. */
export interface SingleFault {
  readonly makerName: string;
  /** Absent when the maker is no longer on the roster. */
  readonly maker: RosterEntry | undefined;
  /** The maker is fixing it already, and it is to be passed on. */
  readonly isWithMaker: boolean;
  readonly allowsAnother: boolean;
  readonly others: readonly RosterEntry[];
  readonly isSwitchedOff: boolean;
}

type Workflow = Pick<Brand, "businessLineWorkflow"> | undefined;

/** The row whose `FaultContext` `offerFor` needs. What an artisan has may be a repair, which only its spells tell. */
export function possibleFaultRow({ rows, recut, mode }: AssignTarget): GarmentWithOrder | undefined {
  const [row] = rows;
  return row && rows.length === 1 && (recut || mode === "reassign" || isFaultFix(row.garment)) ? row : undefined;
}

export function offerFor(
  target: AssignTarget,
  rosters: readonly RosterGroup[],
  brand: Workflow,
  fault: FaultContext | undefined,
): Offer {
  const roleGroups = brand ? rosters.filter(({ path }) => mayTakeAll(path, target, brand)) : rosters;
  const single = possibleFaultRow(target);
  const isReadingFault = single !== undefined && !fault;
  if (single && (target.recut || isFaultFix(single.garment) || fault?.fault)) {
    return { ...singleFaultOffer(single, roleGroups, brand, fault), isReadingFault };
  }

  const faults = target.rows.filter(({ garment }) => target.recut || isFaultFix(garment));
  const makers = new Set(faults.map(({ garment }) => garment.designerId));
  const isFault = faults.length > 0;
  const isMixed = isFault && (faults.length < target.rows.length || makers.size > 1);
  const makersGroups = roleGroups
    .map(({ path, artisans }) => ({ path, artisans: artisans.filter(({ user }) => makers.has(user.id)) }))
    .filter(({ artisans }) => !isMixed && artisans.length > 0);
  const groups = isFault ? makersGroups : roleGroups;
  const offer = { groups, kind: kindOf(groups), isFault, isReadingFault, candidates: artisansOf(groups) };
  if (groups.length > 0) return offer;
  if (isFault && !isMixed) return { ...offer, obstacle: "fix_unavailable" };
  return rosters.length > 0 ? { ...offer, obstacle: "none_fits_batch" } : offer;
}

function singleFaultOffer(
  { garment, order }: GarmentWithOrder,
  groups: readonly RosterGroup[],
  brand: Workflow,
  fault: FaultContext | undefined,
): Offer {
  const { designerId: makerId, designerName: makerName = "" } = fault?.step ?? garment;
  const artisans = artisansOf(groups);
  const maker = artisans.find(({ user }) => user.id === makerId);
  const isWithMaker = garment.status === "with_designer" && garment.designerId === makerId;
  const allowsAnother = fault?.kind === "same_or_other" && fault.step !== undefined;
  const others = allowsAnother ? artisans.filter((artisan) => artisan !== maker) : [];
  const isSwitchedOff =
    brand !== undefined && !allowsFaultToAnotherArtisan(brand.businessLineWorkflow, order.businessLine);
  const candidates = maker && !isWithMaker ? [maker, ...others] : others;
  return {
    groups,
    kind: kindOf(groups),
    isFault: true,
    singleFault: { makerName, maker, isWithMaker, allowsAnother, others, isSwitchedOff },
    candidates,
    obstacle: fault && candidates.length === 0 ? "fix_unavailable" : undefined,
  };
}

function mayTakeAll(path: WorkPath, { rows, recut }: AssignTarget, brand: Workflow): boolean {
  const role = rosterRoleFor(path);
  if (recut) return isCuttingRole(role);
  return rows.every(({ garment, order }) =>
    offeredRolesFor(garment, brand?.businessLineWorkflow, order.businessLine).includes(role),
  );
}

const artisansOf = (groups: readonly RosterGroup[]) => groups.flatMap(({ artisans }) => artisans);

const kindOf = ([first, ...more]: readonly RosterGroup[]): Offer["kind"] =>
  first && more.length === 0 ? first.path : "neutral";
