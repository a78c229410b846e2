/*
 * Pins down how artisan steps, trials and shelving depend on one another, mostly through tables of
 * garments run against one small workflow. Small builders make garments, trials and spells whose
 * times are minutes, so that a larger number means later. Several tests put the same garment to
 * more than one function, because shelving relies on the answer about trials and the two must
 * agree.
 */
import { describe, expect, test } from "vitest";
import { garment, minute, sample } from "#shared/business/testing/documents.ts";
import {
  assignableRolesFor,
  faultFixKind,
  faultyStepFor,
  hasDoneAlready,
  quarantineThreshold,
  spellKindFor,
} from "#shared/business/workshop/assignment.ts";
import { canAssignShelf, canCompleteAndShelve, shelvingRevertStatus } from "#shared/business/workshop/shelving.ts";
import { canOfferNextTrial, isAwaitingTrial, trialChangeRolesFor } from "#shared/business/workshop/trials.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { TrialEntry } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { DesignerRole } from "#shared/constants/roles.ts";

/**
 * The two lines are opposites: `mens` has cutting and at most two trials, `tappe` has neither but
 * lets a fault go to another artisan. A line without an entry, such as `cleaning` below, stands
 * for one without an artisan step.
 */
const WORKFLOW = {
  mens: { requiresDesignerStep: true, requiresCuttingStep: true, offersTrial: true, maxTrials: 2 },
  tappe: { requiresDesignerStep: true, faultToAnotherArtisan: true },
};

/**
 * Marks the cut as made, which a garment keeps even when its status falls back to pending.
 */
const CUT = { cutAt: minute(1) };
const backFrom = (designerRole: DesignerRole) => ({ status: "returned_from_designer", designerRole }) as const;
const heldBy = (designerRole: DesignerRole) => ({ status: "with_designer", designerRole }) as const;
/**
 * The id is the same unless overridden, so a test of two trials at one instant must give one of
 * them another id.
 */
const trial = (at: number, outcome: TrialEntry["outcome"], fields: Partial<TrialEntry> = {}): TrialEntry => ({
  id: "a",
  at: minute(at),
  byId: "asif",
  byName: "Asif",
  outcome,
  ...fields,
});
/**
 * `at` sets both the id and the end of the spell, so `spell3` is the one that ended at minute 3.
 * Spells count as completed unless a test says otherwise.
 */
const spell = (at: number, designerRole: DesignerRole, fields: Partial<DesignerAssignment> = {}) =>
  sample("designer_assignments", {
    id: `spell${at}`,
    designerRole,
    outcome: "completed",
    endedAt: minute(at),
    ...fields,
  });

// Each row gives the line, the garment's fields, the roles that may take it next and whether it
// may be shelved. Being back is not enough for the shelf: a garment back from `master` still needs
// sewing, while one back from a hand or digital designer may go.
test.each<[string, BusinessLine, Partial<OrderDetail>, DesignerRole[], boolean]>([
  ["uncut", "mens", {}, ["master"], false],
  ["being cut", "mens", heldBy("master"), ["master"], false],
  ["back from its cut", "mens", { ...CUT, ...backFrom("master") }, ["hand_designer"], false],
  ["cut and taken back", "mens", CUT, ["hand_designer"], false],
  ["sewn", "mens", { ...CUT, ...backFrom("hand_designer") }, ["hand_designer"], true],
  ["new, on a line without cutting", "tappe", {}, ["hand_designer", "digital_designer"], false],
  ["finished on a computer", "tappe", backFrom("digital_designer"), [], true],
  ["ready", "tappe", { status: "ready_for_delivery", designerRole: "hand_designer" }, [], true],
  ["delivered", "tappe", { status: "delivered" }, [], false],
  ["cancelled", "mens", { status: "cancelled" }, [], false],
])(
  "a garment that is %s can go to the right artisans, and to a shelf only when allowed",
  (_, line, fields, roles, mayBeShelved) => {
    expect(assignableRolesFor(garment(1, 0, fields), WORKFLOW, line)).toEqual(roles);
    expect(canAssignShelf(garment(1, 0, fields), WORKFLOW, line)).toBe(mayBeShelved);
  },
);

test("without an artisan step a garment is shelved directly, even one that an artisan had when the step was switched off", () => {
  expect(canAssignShelf({ status: "pending" }, undefined, "mens")).toBe(true);
  expect(canAssignShelf(backFrom("hand_designer"), undefined, "mens")).toBe(true);
  // The garment is still with its artisan, so `canAssignShelf` alone would refuse it. The combined
  // action judges it as if it were already back.
  expect(canCompleteAndShelve(heldBy("hand_designer"), undefined, "mens")).toBe(true);
  expect([shelvingRevertStatus(WORKFLOW, "cleaning"), shelvingRevertStatus(WORKFLOW, "mens")]).toEqual([
    "pending",
    "returned_from_designer",
  ]);
});

describe("trials", () => {
  // A next date is what keeps trials open after changes. Without it, the same outcome ends them.
  const again = { nextTrialDate: "2026-05-09" };
  // The garment's own trial date is set in every row, so only the entries decide whether a trial
  // is still awaited.
  const toTryOn = (trials: TrialEntry[]) => ({ trialDate: "2026-05-06", trials });

  // The last two rows guard the ordering. Minute 2 beats minute 1 although it stands first in the
  // list, and at equal times id `b` counts as later than `a`.
  test.each([
    ["none yet", [], true],
    ["it fits", [trial(1, "fits")], false],
    ["changes, to be tried on again", [trial(1, "changes", again)], true],
    ["changes, without another trial", [trial(1, "changes")], false],
    ["the newest decides, wherever it stands", [trial(2, "done_here"), trial(1, "changes", again)], false],
    ["of one instant, the greater id", [trial(1, "changes", { ...again, id: "b" }), trial(1, "fits")], true],
  ])("%s", (_, trials, waits) => {
    const sewn = { ...backFrom("hand_designer"), ...toTryOn(trials) };
    expect(isAwaitingTrial(sewn, WORKFLOW, "mens")).toBe(waits);
    expect(canAssignShelf(sewn, WORKFLOW, "mens")).toBe(!waits);
    // Still with the artisan, the garment gets the same answer as once it is back, so finishing
    // and shelving in one action cannot skip an awaited trial.
    expect(canCompleteAndShelve({ ...sewn, status: "with_designer" }, WORKFLOW, "mens")).toBe(!waits);
  });

  test("a garment that was only cut, or on a line without trials, does not await a trial", () => {
    expect(isAwaitingTrial({ ...backFrom("master"), ...toTryOn([]) }, WORKFLOW, "mens")).toBe(false);
    // The trial date is set here too, but it has no effect on a line that offers no trials.
    expect(isAwaitingTrial({ ...backFrom("hand_designer"), ...toTryOn([]) }, WORKFLOW, "tappe")).toBe(false);
    expect(canCompleteAndShelve(heldBy("master"), WORKFLOW, "mens")).toBe(false);
  });

  test("the limit counts the trial that is being recorded", () => {
    // The trial being recorded is counted as one more with changes. With a limit of 2, no earlier
    // trial gives 1 < 2 and passes, while one earlier change gives 2 < 2 and is refused.
    expect(canOfferNextTrial({}, WORKFLOW, "mens")).toBe(true);
    expect(canOfferNextTrial({ trials: [trial(1, "changes")] }, WORKFLOW, "mens")).toBe(false);
    expect(canOfferNextTrial({}, WORKFLOW, "tappe")).toBe(false);
  });

  test("changes are made once they are sewn after the trial; a cutter may begin them", () => {
    const kindAfter = (...spells: DesignerAssignment[]) => spellKindFor({ trials: [trial(5, "changes")] }, spells);
    const change = { trialChange: true };
    // None of the three settles the trial of minute 5: the first ended before it, the second is a
    // cutter's, and the third is sewing that was not marked as a trial change.
    expect(kindAfter(spell(4, "hand_designer", change), spell(6, "master", change), spell(7, "hand_designer"))).toBe(
      "trial_change",
    );
    expect(kindAfter(spell(6, "hand_designer", change))).toBe("ordinary");
    expect([trialChangeRolesFor(WORKFLOW, "mens"), trialChangeRolesFor(WORKFLOW, "tappe")]).toEqual([
      ["hand_designer", "master"],
      ["hand_designer"],
    ]);
  });
});

test("the faulty step is the latest real work: the cut if the garment is only cut, else the sewing", () => {
  // Deliberately out of order, with work that must not be blamed at the end: a fault fix, a
  // cutter's trial change and a cancelled spell.
  const spells = [
    spell(3, "hand_designer"),
    spell(2, "hand_designer"),
    spell(1, "master"),
    spell(4, "hand_designer", { faultFix: true }),
    spell(5, "master", { trialChange: true }),
    spell(6, "hand_designer", { outcome: "cancelled" }),
  ];
  const sewn = { ...CUT, ...backFrom("hand_designer") };
  expect(faultyStepFor(sewn, spells)?.id).toBe("spell3");
  expect(faultyStepFor({ ...CUT, ...backFrom("master") }, spells)?.id).toBe("spell1");
  // A garment taken back after its cut is pending again, yet the cut is still the step to blame.
  expect(faultyStepFor({ ...CUT, status: "pending" }, spells)?.id).toBe("spell1");
  // A trial change sewn by hand does count as the latest sewing, unlike the cutter's trial change
  // above.
  const changedByHand = [spell(1, "digital_designer"), spell(2, "hand_designer", { trialChange: true })];
  expect(faultyStepFor(backFrom("hand_designer"), changedByHand)?.id).toBe("spell2");
  // With no spell there is no step to fix. With one, the line's `faultToAnotherArtisan` decides
  // whether someone else may fix it.
  expect([
    faultFixKind(sewn, [], WORKFLOW, "mens"),
    faultFixKind(sewn, spells, WORKFLOW, "mens"),
    faultFixKind(sewn, spells, WORKFLOW, "tappe"),
  ]).toEqual(["none", "same_only", "same_or_other"]);
});

test.each<[string, DesignerRole, boolean]>([
  ["another tailor has redone it since", "hand_designer", false],
  ["another till had given it to a digital designer too", "digital_designer", true],
  ["it has only been cut since", "master", true],
])("a tailor who gets the garment again has done the work already, unless it was redone: %s", (_, role, expected) => {
  // The first designer sewed at minute 1 and another one worked at minute 2. In these rows only a
  // later spell in the same role counts as redoing the work.
  const spells = [spell(1, "hand_designer", { designerId: "ali" }), spell(2, role, { designerId: "other" })];
  expect(hasDoneAlready({ designerId: "ali" }, spells)).toBe(expected);
});

test("the pool sets a garment aside once all designers, or three, have handed it back", () => {
  // The threshold follows the number of designers but stays between 1 and 3: 0 gives 1, 2 stays 2,
  // and 9 is cut down to 3.
  expect([0, 2, 9].map(quarantineThreshold)).toEqual([1, 2, 3]);
});
