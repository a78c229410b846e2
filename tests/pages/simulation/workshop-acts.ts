import { assignableRolesFor, canRecut, isFaultFix } from "#shared/business/workshop/assignment.ts";
import { isAwaitingTrial } from "#shared/business/workshop/trials.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { DesignerRole } from "#shared/constants/roles.ts";
import { newClientId } from "#ui/db/ids.ts";
import { handOverGarments } from "#ui/db/shelves/hand-over.ts";
import { moveGarment, shelveGarment, takeOffShelf } from "#ui/db/shelves/shelving.ts";
import { ARTISANS, WORKSHOP_CONTEXT as context, WORKFLOW } from "#ui/db/testing/workshop.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { moveTrialDate, recordTrialChanges, recordTrialFits } from "#ui/db/trials/record-trial.ts";
import { assignDesigner } from "#ui/db/workshop/assign.ts";
import { completeAndShelveGarment, completeStep } from "#ui/db/workshop/finish-step.ts";
import { markReadyForDesign } from "#ui/db/workshop/pool.ts";
import { readFaultContext } from "#ui/db/workshop/previews.ts";
import { takeBackFromDesigner } from "#ui/db/workshop/take-back.ts";
import type { Random } from "./random.ts";

export const BINS = ["bin 1", "bin 2"];

interface Scene {
  readonly db: TillDatabase;
  readonly garment: OrderDetail;
  readonly line: BusinessLine;
  readonly random: Random;
}

type Act = (scene: Scene) => Promise<unknown>;

const anyBin = (random: Random) => random.pick(BINS) as string;
const anyOf = (random: Random, roles: readonly DesignerRole[]) =>
  random.pick(ARTISANS.filter(({ role }) => roles.some((one) => one === role)))?.id ?? "ali";

const give: Act = ({ db, garment, line, random }) =>
  assignDesigner(db, garment.id, anyOf(random, assignableRolesFor(garment, WORKFLOW, line)), context);

const giveFault: Act = async ({ db, garment, random }) => {
  const recut = canRecut(garment);
  const artisan = anyOf(random, [recut ? "master" : "hand_designer"]);
  const { step } = await readFaultContext(db, garment.id, context);
  const decision = {
    clientDesignerPayCorrectionId: newClientId(),
    reason: "Redone",
    ...(random.chance(0.7) && { deduct: 10 }),
  };
  const redo = { redo: { reason: "cannot_do_it" }, payDecision: decision } as const;
  return assignDesigner(db, garment.id, artisan, context, {
    fault: { recut, ...(step?.designerId !== artisan && redo) },
  });
};

const takeBack: Act = ({ db, garment }) => takeBackFromDesigner(db, garment.id, context);
const finish: Act = ({ db, garment }) => completeStep(db, garment.id, context);
const finishAndShelve: Act = ({ db, garment, random }) =>
  completeAndShelveGarment(db, garment.id, anyBin(random), context);
const pool: Act = ({ db, garment }) => markReadyForDesign(db, garment.id, context);
const shelve: Act = ({ db, garment, random }) => shelveGarment(db, garment.id, anyBin(random), context);
const move: Act = ({ db, garment, random }) => moveGarment(db, garment.id, anyBin(random), context);
const takeOff: Act = ({ db, garment }) => takeOffShelf(db, garment.id, context);
const handOver: Act = ({ db, garment }) => handOverGarments(db, [garment.id], context);
const trialFits: Act = ({ db, garment, random }) =>
  recordTrialFits(
    db,
    garment.id,
    random.chance(0.5) ? { kind: "hand_over" } : { kind: "shelf", shelfId: anyBin(random) },
    context,
  );
const trialChanges: Act = ({ db, garment, random }) =>
  recordTrialChanges(
    db,
    garment.id,
    { note: "Shorter", artisanId: anyOf(random, ["hand_designer", "master"]) },
    context,
  );

const agreeOnTrial: Act = ({ db, garment }) => moveTrialDate(db, garment.id, "2030-01-15", context);

const ALL = [
  give,
  giveFault,
  takeBack,
  finish,
  finishAndShelve,
  pool,
  shelve,
  move,
  takeOff,
  handOver,
  trialFits,
  trialChanges,
  agreeOnTrial,
];

/** Mostly an act that the screens offer for the garment, and now and then any other. */
export function pickAct({ garment, line, random }: Scene): Act {
  if (random.chance(0.1)) return random.pick(ALL) as Act;
  const whenBack = isFaultFix(garment) ? [shelve, giveFault] : canRecut(garment) ? [give, give, giveFault] : [shelve];
  const offered = {
    pending: [give, give, give, pool],
    with_designer: [finish, finish, finishAndShelve, give, takeBack, agreeOnTrial],
    returned_from_designer: isAwaitingTrial(garment, WORKFLOW, line) ? [trialFits, trialChanges] : whenBack,
    ready_for_delivery: [handOver, move, takeOff],
    delivered: ALL,
    cancelled: ALL,
  }[garment.status];
  return random.pick(offered) as Act;
}
