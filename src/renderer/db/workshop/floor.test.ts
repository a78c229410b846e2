/*
 * Plays through the workshop's hand-overs, completions, take-backs and pool moves on a test
 * database that is opened anew for each test. Small helpers act on a garment by its id, and the
 * results are read back from the garment, its spells and the pay corrections. The suit has to be
 * cut before a tailor may have it, while the dress can go straight to an artisan. The amounts
 * recur: the cutter earns 100, Ali 500 and Bahar 400. Later groups cover faulty work, refusals,
 * tills that worked offline and runs that fail halfway.
 */
import { firstValueFrom } from "rxjs";
import { beforeEach, describe, expect, test } from "vitest";
import { toAppError } from "#shared/errors.ts";
import { money } from "#shared/utils/money.ts";
import type { Acting } from "#ui/db/acting.ts";
import { stepRedos$ } from "#ui/db/pay/corrections.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { refuseWrites } from "#ui/db/testing/refused-writes.ts";
import { openTestWorkshop, personFor, type TestWorkshop, WORKSHOP_CONTEXT } from "#ui/db/testing/workshop.ts";
import { assignDesigner, type FaultHandOver, giveForTrialChanges } from "#ui/db/workshop/assign.ts";
import { completeAndShelveGarment, completeStep, previewDesignerCompletion } from "#ui/db/workshop/finish-step.ts";
import { markReadyForDesign, undoReadyForDesign } from "#ui/db/workshop/pool.ts";
import { previewAssignment, readFaultContext } from "#ui/db/workshop/previews.ts";
import { takeBackFromDesigner } from "#ui/db/workshop/take-back.ts";
import { readWorkNotes } from "#ui/db/workshop/work-notes.ts";
import { renderError } from "#ui/strings/errors.ts";
import { stringsFor } from "#ui/strings/string-table.ts";

const context: Acting = WORKSHOP_CONTEXT;
/**
 * May preview an assignment, but is refused when setting a one-off rate or deciding about an
 * artisan's pay.
 */
const CASHIER = { ...context, user: personFor("cashier", "cashier") };
/**
 * Has an artisan's role but may not assign work, complete a step of the dress or put it in the
 * pool.
 */
const STRANGER = { ...context, user: personFor("stranger", "hand_designer") };
const t = stringsFor("en");

let shop: TestWorkshop;
beforeEach(async () => {
  shop = await openTestWorkshop();
  await shop.addGarment("suit", "mens");
  await shop.addGarment("dress", "womens");
});

/**
 * The fault argument carries what a plain hand-over lacks: a re-cut, a note, a redo or a pay
 * decision.
 */
const give = (id: string, to: string, fault?: FaultHandOver, by = context) =>
  assignDesigner(shop.database, id, to, by, { fault });
const finish = (id: string) => completeStep(shop.database, id, context);
/**
 * The notes key is left out when there are none, so the call looks like one from a caller that
 * gave no reason.
 */
const takeBack = (id: string, notes?: string) =>
  takeBackFromDesigner(shop.database, id, context, { ...(notes !== undefined && { notes }) });
const garment = (id: string) => shop.database.order_details.get(id);
/**
 * Writes to the garment directly, past the workshop's own checks, to set up states that the
 * actions would not produce in that order.
 */
const edit = (id: string, fields: object) => shop.database.order_details.modify(id, (one) => ({ ...one, ...fields }));

const dropArtisanSteps = () =>
  shop.database.brands.modify("brand", (brand) => ({ ...brand, businessLineWorkflow: undefined }));

/**
 * Runs strictly one after the other, because the next artisan can be given the garment only once
 * the one before has finished. With no artisans it does nothing, which one of the tables below
 * relies on.
 */
async function make(id: string, ...artisans: string[]) {
  for (const artisan of artisans) {
    await give(id, artisan);
    await finish(id);
  }
}

/**
 * Gives one line per spell, such as "ali completed 500". A missing amount joins as an empty
 * string, and trim removes the space it leaves, so unpaid work reads "ali completed".
 */
const ledger = async (id: string) =>
  (await shop.spellsOf(id)).map(({ designerId, outcome, commissionAmount }) =>
    [designerId, outcome, commissionAmount?.amount].join(" ").trim(),
  );

/**
 * Without a deduction the decision is still sent, and is stored as pay that was kept. The id is
 * fixed, so a test that decides twice has to give the second decision an id of its own.
 */
const redo = (deduct?: number): FaultHandOver => ({
  redo: { reason: "left" },
  payDecision: { clientDesignerPayCorrectionId: "decision", reason: "Redone", ...(deduct && { deduct }) },
});

/** The refusal's constraint, capability or code. A constraint must have a sentence of its own. */
async function refusalOf(act: Promise<unknown>): Promise<unknown> {
  // Both handlers go to a single then, so the failure raised when the act succeeds is not caught
  // by the second handler and still fails the test.
  const failure = toAppError(
    await act.then(
      () => expect.fail("It was not refused."),
      (error: unknown) => error,
    ),
  );
  // The general validation sentence would mean that the refusal has no wording of its own for the
  // user.
  expect(renderError(failure, t).message).not.toBe(t.errorValidationFailed);
  const { params, code } = failure.primary;
  return params["constraint"] ?? params["capability"] ?? code;
}

describe("a garment in the workshop", () => {
  test("when it is cut, passed on, sewn and shelved, only the finished steps are paid", async () => {
    // A start date in the past makes shelving stamp readyAt, which is checked at the end.
    await shop.database.brands.modify("brand", (brand) => ({ ...brand, readyAtFrom: "2020-01-01T00:00:00.000Z" }));
    await make("suit", "cutter");
    // Kept to compare with the garment at the end: the re-cut that follows must not move the date
    // of the first cut.
    const { cutAt } = (await garment("suit")) ?? {};
    expect(cutAt).toBeDefined();
    await give("suit", "cutter", { recut: true });
    await finish("suit");
    await give("suit", "ali");
    // Giving it to the artisan who already has it opens no second spell, as the list of spells
    // below confirms.
    expect(await give("suit", "ali")).toEqual({ kind: "unchanged" });
    await give("suit", "bahar");
    expect(await previewDesignerCompletion(shop.database, "suit")).toMatchObject({ commission: { amount: 400 } });
    expect(await completeAndShelveGarment(shop.database, "suit", "bin", context)).toEqual({ kind: "completed" });

    // The re-cut is completed without an amount, and Ali, who passed the garment on unfinished,
    // gets nothing either.
    expect(await ledger("suit")).toEqual([
      "cutter completed 100",
      "cutter completed",
      "ali reassigned",
      "bahar completed 400",
    ]);
    expect(await garment("suit")).toMatchObject({
      status: "ready_for_delivery",
      shelfId: "bin",
      designerId: "bahar",
      cutAt,
      readyAt: expect.any(String),
    });
  });

  // With the artisan step still in the workflow, a suit that is with its cutter is refused a
  // shelf. Once the step is gone, the cutter's completion can shelve it directly, and the same run
  // also records the cut.
  test("when its line loses the artisan step meanwhile, the artisan is still paid and it goes on a shelf", async () => {
    await give("suit", "cutter");
    await dropArtisanSteps();
    await completeAndShelveGarment(shop.database, "suit", "bin", context);
    expect(await ledger("suit")).toEqual(["cutter completed 100"]);
    expect(await garment("suit")).toMatchObject({ status: "ready_for_delivery", cutAt: expect.any(String) });
  });

  test("when its line loses the artisan step meanwhile, it can still be taken back", async () => {
    await give("dress", "ali");
    await dropArtisanSteps();
    await takeBack("dress");
    expect(await garment("dress")).toMatchObject({ status: "pending" });
    expect(await ledger("dress")).toEqual(["ali cancelled"]);
  });

  test("when it is taken back, it has no artisan and the spell earns nothing", async () => {
    await give("dress", "dara");
    // The reason is stored without its outer spaces. The second take-back has nothing to undo and
    // must leave that note as it is.
    await takeBack("dress", " ill ");
    expect(await takeBack("dress")).toEqual({ kind: "unchanged" });
    expect(await shop.spellsOf("dress")).toMatchObject([{ outcome: "cancelled", notes: "ill" }]);
    expect(await garment("dress")).toMatchObject({ status: "pending" });
    expect(await garment("dress")).not.toHaveProperty("designerRole");
  });

  test("a rate set at the counter is previewed, stored and paid", async () => {
    const oneOff = { commissionRate: 0.125, note: "plain" };
    // A line total of 1000 at a rate of 0.125 gives 125, the same figure that is stored on the
    // spell after finishing.
    const preview = await previewAssignment(shop.database, "dress", "ali", CASHIER, { oneOff });
    expect(preview).toMatchObject({ lineTotal: { amount: 1000 }, earning: { amount: 125 } });
    // The cashier could see the price a moment ago, but agreeing to it takes a right of its own.
    expect(await refusalOf(assignDesigner(shop.database, "dress", "ali", CASHIER, { oneOff }))).toBe("work.set_rate");
    await assignDesigner(shop.database, "dress", "ali", context, { oneOff });
    await finish("dress");
    expect(await shop.spellsOf("dress")).toMatchObject([
      { rateIsOneOff: true, rateNote: "plain", commissionAmount: { amount: 125 } },
    ]);
  });

  test("changes after a trial are unpaid, through a new cut too, and never enter the pool", async () => {
    // Puts the pool stamp on the suit at the start, so that the check further down can show it is
    // gone when the garment is pending again.
    await edit("suit", { trialDate: "2030-01-10", readyForDesignAt: "2026-01-01T00:00:00.000Z" });
    const send = (nextTrialDate: string, note = " shorter ") =>
      giveForTrialChanges(shop.database, "suit", "cutter", context, { note, nextTrialDate });
    // Nobody has worked on the suit yet, so there is no trial to make changes after. The same date
    // is accepted once it has been cut and sewn.
    expect(await send("2030-01-15")).toEqual({ kind: "refused", reason: "not_awaiting" });
    await make("suit", "cutter", "ali");
    expect(await send("2030-01-21")).toEqual({ kind: "refused", reason: "after_ready" });
    // A note of blanks counts as no note, since the artisan would not know what to change.
    expect(await refusalOf(send("2030-01-15", " "))).toBe("trial_note_required");
    await send("2030-01-15");
    await finish("suit");
    // The changes have had their new cut, so the next step belongs to a tailor and a second cutter
    // is refused.
    expect(await refusalOf(give("suit", "cutter2"))).toBe("after_cut_hand_only");
    await give("suit", "bahar");
    await takeBack("suit");
    expect(await garment("suit")).toMatchObject({
      status: "pending",
      trialDate: "2030-01-15",
      trials: [{ note: "shorter" }],
    });
    expect(await garment("suit")).not.toHaveProperty("readyForDesignAt");
    await make("suit", "bahar");
    // Skips the two paid spells from before the trial. None of the three that follow has an
    // amount, although two of them were completed.
    expect((await ledger("suit")).slice(2)).toEqual(["cutter completed", "bahar cancelled", "bahar completed"]);
  });
});

/** The digital designer's dress goes to a tailor for changes. */
async function giveDressAfterTrial() {
  // The trial date is set before the work is done, because the changes that follow are changes
  // after a trial.
  await edit("dress", { trialDate: "2030-01-10" });
  await make("dress", "dara");
  await giveForTrialChanges(shop.database, "dress", "ali", context, { note: "shorter" });
}

test("a digital designer's garment that a tailor changed after a trial can go back to that tailor", async () => {
  await giveDressAfterTrial();
  await finish("dress");
  await give("dress", "ali");
  await takeBack("dress");
  await make("dress", "ali");
  // Ali's first spell holds the trial changes and is unpaid. The work he is given afterwards has
  // no amount either.
  expect(await ledger("dress")).toEqual(["dara completed", "ali completed", "ali cancelled", "ali completed"]);
  await give("dress", "ali");
  // With Ali's repair still open, another tailor is refused: on the dress a fault goes back to the
  // artisan who did the work.
  expect(await refusalOf(give("dress", "bahar"))).toBe("fault_fix_same_artisan");
});

test("what is to be put right is read until it is sewn, and a later fault does not bring old changes back", async () => {
  // Reads the garment afresh on each call and flattens the notes of its one entry to their texts,
  // so an empty list means there is nothing to put right.
  const notes = async () =>
    [...(await readWorkNotes(shop.database, [(await garment("suit"))!])).values()].flat().map(({ text }) => text);
  await edit("suit", { trialDate: "2030-01-10" });
  await make("suit", "cutter", "ali");
  expect(await notes()).toEqual([]);
  await giveForTrialChanges(shop.database, "suit", "cutter", context, { note: "Shorter\nand wider" });
  expect(await notes()).toEqual(["Shorter\nand wider"]);
  await finish("suit");
  // The cutter is done, but the changes still have to be sewn, so the tailor must be able to read
  // the note.
  expect(await notes()).toEqual(["Shorter\nand wider"]);
  await make("suit", "ali");
  expect(await notes()).toEqual([]);
  // Just the new fault shows up here. The trial note was settled when Ali finished and must not
  // return with it.
  await give("suit", "ali", { note: " The seam is open " });
  expect(await notes()).toEqual(["The seam is open"]);
  await takeBack("suit", "Ali is ill");
  expect(await notes()).toEqual(["The seam is open\nAli is ill"]);
  // The fault context offers the joined note, and handing it on gives the next spell both what is
  // wrong and why the garment came back.
  const { note } = await readFaultContext(shop.database, "suit", context);
  await give("suit", "ali", { note });
  await finish("suit");
  expect(await notes()).toEqual([]);
});

test("why a garment is taken back is kept whole, however long the earlier note is", async () => {
  await make("suit", "cutter", "ali");
  await give("suit", "ali", { note: "x".repeat(2000) });
  await takeBack("suit", "Ali is ill");
  // The reason and its line break take 11 characters, so the earlier note is cut from 2000 to 1989
  // and the whole stays at 2000. Cutting at the end instead would lose the reason.
  expect((await shop.spellsOf("suit")).at(-1)?.notes).toBe(`${"x".repeat(1989)}\nAli is ill`);
});

describe("a faulty garment", () => {
  // Runs after the outer setup, so in this group the suit's first spell is the cutter's and its
  // second is Ali's finished work. The tests skip or pick spells by that position.
  beforeEach(() => make("suit", "cutter", "ali"));

  // Bahar gets the redo with its reason and the deduction of 500, and then the garment moves on to
  // a third tailor without either being repeated.
  async function passRedoOn() {
    await shop.database.users.insert(personFor("third", "hand_designer"));
    await give("suit", "bahar", redo(500));
    await give("suit", "third");
  }
  const redos = async () => [...(await firstValueFrom(stepRedos$(shop.database, ["suit"]))).values()].flat();
  /** Who redid Ali's step, by the artisans' record. */
  const redoneBy = async () => (await redos()).map(({ designerName }) => designerName);

  test.each([
    [300, { type: "deduction", amount: { amount: 300 } }],
    [undefined, { type: "kept", amount: { amount: 0 } }],
  ])(
    "a redo by another artisan is paid, and the decision about the first artisan's pay is stored (%s)",
    async (deduct, decision) => {
      expect(await readFaultContext(shop.database, "suit", context)).toMatchObject({
        kind: "same_or_other",
        step: { designerId: "ali", worth: 500, salaried: false },
      });
      await give("suit", "bahar", redo(deduct));
      await finish("suit");
      // The cutter's spell comes first and is passed over: what counts is Ali's original work and
      // Bahar's redo, which must point to it.
      const [, first, second] = await shop.spellsOf("suit");
      expect(second).toMatchObject({
        redoOfAssignmentId: first?.id,
        redoReason: "left",
        commissionAmount: { amount: 400 },
      });
      expect(await shop.corrections()).toMatchObject([
        { ...decision, designerId: "ali", redoAssignmentId: second?.id },
      ]);
    },
  );

  // The number says how many pay decisions the hand-out stores. Ali repairing his own work needs
  // none, while a redo by somebody else brings one, even if it is passed on again.
  test.each<[string, () => Promise<unknown>, number]>([
    ["its maker", () => give("suit", "ali"), 0],
    ["somebody else", () => give("suit", "bahar", redo(500)), 1],
    ["whom it was passed on to", () => give("suit", "ali").then(() => give("suit", "bahar", redo(500))), 1],
    ["whom a redo was passed on to", passRedoOn, 1],
  ])(
    "when it is taken back from %s it is finished work again, and nothing stays deducted",
    async (_who, handOut, decisions) => {
      // Taken before the hand-out, because the take-back has to bring back exactly these values,
      // including when Ali was assigned.
      const { designerId, designerName, designerRole, assignedAt, status } = (await garment("suit")) ?? {};
      await handOut();
      await takeBack("suit");
      expect(await garment("suit")).toMatchObject({ designerId, designerName, designerRole, assignedAt, status });
      // Compares the whole list, so it checks both the number of decisions and that they were
      // cancelled. For 0 decisions the list must be empty.
      expect((await shop.corrections()).map(({ cancelledAt }) => Boolean(cancelledAt))).toEqual(
        Array(decisions).fill(true),
      );
      expect(await redoneBy()).toEqual([]);
      // The original work has been paid, so fixing it again adds a completed spell without an
      // amount.
      await make("suit", "ali");
      expect((await ledger("suit")).at(-1)).toBe("ali completed");
    },
  );

  test("when it is passed back to its maker the work is not paid again, and the deduction is cancelled", async () => {
    await give("suit", "bahar", redo(500));
    expect(await redoneBy()).toEqual(["bahar"]);
    await make("suit", "ali");
    // The mark shows that Ali is repairing his own work. The deduction goes too, since Bahar did
    // not redo it in the end.
    expect((await shop.spellsOf("suit")).at(-1)).toMatchObject({ faultFix: true });
    expect(await shop.corrections()).toMatchObject([{ cancelledAt: expect.any(String) }]);
    expect(await redoneBy()).toEqual([]);
  });

  test("a redo that its maker took over does not count beside a later one", async () => {
    await passRedoOn();
    await give("suit", "ali");
    await give("suit", "third", { redo: { reason: "cannot_do_it" } });
    await finish("suit");
    expect(await redoneBy()).toEqual(["third"]);
  });

  // Two spells belong to one redo here: Bahar's, which started it, and the third tailor's, which
  // finished it. The redo and its decision keep the id of Bahar's spell, but the name shown is
  // that of the tailor who did the work.
  test("a redo that is passed on keeps its reason, names who finished it, and is decided about once", async () => {
    await passRedoOn();
    await finish("suit");
    const [, sewn, passedOn, redone] = await shop.spellsOf("suit");
    expect(await redos()).toMatchObject([{ id: passedOn?.id, designerId: "third", designerName: "third" }]);
    // The finishing spell points to Ali's original work and not to Bahar's unfinished spell, and
    // the reason has come along.
    expect(redone).toMatchObject({ redoOfAssignmentId: sewn?.id, redoReason: "left" });
    expect(await shop.corrections()).toMatchObject([{ redoAssignmentId: passedOn?.id, amount: { amount: 500 } }]);
  });

  test("what is to be put right can be worded anew for the artisan who has it already", async () => {
    await give("suit", "bahar", { ...redo(), note: "A seam is open" });
    const again = { note: "Both seams are open" };
    // The same artisan with a new note is a change, and with the same note it is none. The list
    // compared below has one entry, so the note was changed without a further spell being left
    // behind.
    expect(await give("suit", "bahar", again)).toEqual({ kind: "assigned" });
    expect(await give("suit", "bahar", again)).toEqual({ kind: "unchanged" });
    expect((await shop.spellsOf("suit")).slice(2)).toMatchObject([{ designerId: "bahar", notes: again.note }]);
  });

  test("a repair that its maker has is passed on only for a reason, and to a tailor", async () => {
    await give("suit", "ali");
    expect(await refusalOf(give("suit", "bahar"))).toBe("redo_reason_required");
    // A reason alone is not enough: the suit is already cut, so it has to go to an artisan who
    // sews.
    expect(await refusalOf(give("suit", "dara", redo()))).toBe("after_cut_hand_only");
    await give("suit", "bahar", redo(500));
    await finish("suit");
    expect((await ledger("suit")).slice(2)).toEqual(["ali reassigned", "bahar completed 400"]);
    // The deduction is aimed at Ali, whose work is being redone, and takes the full 500 he had
    // earned.
    expect(await shop.corrections()).toMatchObject([{ designerId: "ali", amount: { amount: 500 } }]);
  });

  test("a re-cut is passed on to another cutter, and not to a tailor", async () => {
    await shop.addGarment("coat", "mens");
    await make("coat", "cutter");
    await give("coat", "cutter", { recut: true });
    expect(await refusalOf(give("coat", "ali"))).toBe("recut_master_only");
    await give("coat", "cutter2", redo(100));
    expect(await garment("coat")).toMatchObject({ designerId: "cutter2" });
    // Taking back the re-cut cancels the deduction from the first cutter but keeps the first cut
    // valid, so the coat can go on to a tailor without being cut again.
    await takeBack("coat");
    expect(await shop.corrections()).toMatchObject([{ cancelledAt: expect.any(String) }]);
    await make("coat", "ali");
    expect(await ledger("coat")).toEqual([
      "cutter completed 100",
      "cutter reassigned",
      "cutter2 cancelled",
      "ali completed 500",
    ]);
  });

  test.each([
    ["bahar", () => give("suit", "bahar", redo())],
    ["whom the redo was passed on to", () => give("suit", "fourth", redo()).then(() => give("suit", "bahar"))],
  ])(
    "an artisan whose work was redone by %s is paid for fixing that, also when it is passed on to them",
    async (_who, redoStep) => {
      await shop.database.users.bulkInsert([personFor("third", "hand_designer"), personFor("fourth", "hand_designer")]);
      await redoStep();
      await finish("suit");
      // Splits the decision from the reason so that it can be sent with a different id, since the
      // first redo has already used the fixed one.
      const { payDecision, ...reason } = redo(400);
      await give("suit", "third", {
        ...reason,
        payDecision: { ...payDecision!, clientDesignerPayCorrectionId: "second" },
      });
      await make("suit", "ali");
      // The work Ali fixes here is the third tailor's and not his own, so he is paid in full. Both
      // earlier deductions stay, because those redos were finished.
      expect((await ledger("suit")).at(-1)).toBe("ali completed 500");
      expect((await shop.corrections()).filter(({ cancelledAt }) => cancelledAt)).toEqual([]);
    },
  );

  test("when a re-cut is taken back the garment is pending again, and the deduction is cancelled", async () => {
    await shop.addGarment("coat", "mens");
    await make("coat", "cutter");
    await give("coat", "cutter2", { recut: true, ...redo(100) });
    await takeBack("coat");
    // The coat is waiting for a tailor once more, as it was after the first cut.
    expect(await garment("coat")).toMatchObject({ status: "pending" });
    expect(await shop.corrections()).toMatchObject([{ cancelledAt: expect.any(String) }]);
  });
});

// Each row names the expected refusal, the action that must meet it and, if needed, the steps that
// prepare for it. Some rows sit right at a limit: Ali earned 500 for the suit, so a deduction of
// 501 would take his pay below zero.
test.each<[string, () => Promise<unknown>, (() => Promise<unknown>)?]>([
  ["work.assign", () => give("dress", "ali", {}, STRANGER)],
  ["RECORD_NOT_FOUND", () => give("dress", "nobody")],
  ["no_designer_step", () => give("dress", "ali"), () => dropArtisanSteps()],
  ["not_a_designer", () => give("dress", "x"), () => shop.database.users.insert(personFor("x", "cashier"))],
  [
    "inactive_designer",
    () => give("dress", "x"),
    () => shop.database.users.insert(personFor("x", "master", { active: false })),
  ],
  [
    "not_at_this_store",
    () => give("dress", "x"),
    () => shop.database.users.insert(personFor("x", "master", { storeIds: [] })),
  ],
  ["range", () => assignDesigner(shop.database, "dress", "ali", context, { oneOff: { commissionRate: 1.5 } })],
  [
    "required",
    () => give("dress", "x"),
    () => shop.database.users.insert(personFor("x", "hand_designer", { compensationModel: "fixed" })),
  ],
  ["needs_cutting_first", () => give("suit", "ali")],
  ["master_only_cuts", () => give("suit", "cutter2"), () => make("suit", "cutter")],
  ["after_cut_hand_only", () => give("suit", "dara"), () => make("suit", "cutter")],
  ["finished_goes_to_shelf", () => give("dress", "ali"), () => make("dress", "dara")],
  ["nothing_to_recut", () => give("suit", "cutter", { recut: true })],
  ["recut_master_only", () => give("suit", "ali", { recut: true }), () => make("suit", "cutter")],
  ["fault_fix_same_artisan", () => give("dress", "bahar", redo()), () => make("dress", "ali")],
  [
    "fault_fix_same_artisan",
    () => give("dress", "bahar", redo()),
    () => make("dress", "ali").then(() => give("dress", "ali")),
  ],
  ["redo_reason_required", () => give("suit", "bahar"), () => make("suit", "cutter", "ali")],
  [
    "redo_note_required",
    () => give("suit", "bahar", { redo: { reason: "other", note: " " } }),
    () => make("suit", "cutter", "ali"),
  ],
  ["pay_decision_without_redo", () => give("dress", "ali", redo())],
  ["designer_pay.correct", () => give("suit", "bahar", redo(), CASHIER), () => make("suit", "cutter", "ali")],
  ["correction_below_zero", () => give("suit", "bahar", redo(501)), () => make("suit", "cutter", "ali")],
  [
    "not_returnable",
    () => takeBack("dress"),
    () => give("dress", "ali").then(() => edit("dress", { status: "delivered" })),
  ],
  ["work.update_status", () => completeStep(shop.database, "dress", STRANGER)],
  ["not_with_designer", () => finish("dress")],
  [
    "not_with_designer",
    () => completeAndShelveGarment(shop.database, "suit", "bin", context),
    () => give("suit", "cutter"),
  ],
  [
    "wrong_store",
    () => completeAndShelveGarment(shop.database, "dress", "far", context),
    () => giveWithBin({ storeId: "other" }),
  ],
  [
    "inactive",
    () => completeAndShelveGarment(shop.database, "dress", "far", context),
    () => giveWithBin({ active: false }),
  ],
  [
    "unpriced_spell",
    () => finish("dress"),
    () => edit("dress", { status: "with_designer" }).then(() => openSpell({ compensationModel: "fixed" })),
  ],
  [
    "earning_too_large",
    () => finish("dress"),
    () =>
      edit("dress", { status: "with_designer", quantity: 2 }).then(() =>
        openSpell({ compensationModel: "fixed", pieceRate: { amount: 1e12, currencyCode: "IRT" } }),
      ),
  ],
  ["no_pool_on_cutting_line", () => markReadyForDesign(shop.database, "suit", context)],
  [
    "trial_change_role",
    () => markReadyForDesign(shop.database, "dress", context),
    () => giveDressAfterTrial().then(() => takeBack("dress")),
  ],
  ["order.update", () => markReadyForDesign(shop.database, "dress", STRANGER)],
  ["not_pending", () => undoReadyForDesign(shop.database, "dress", context), () => give("dress", "dara")],
])("a refusal writes nothing: %s", async (expected, act, prepare) => {
  // The preparation writes on purpose, so it has to be done before the snapshot is taken.
  // Otherwise its own changes would look like those of the refused action.
  await prepare?.();
  // Covers both garments with their spells, so a write to the wrong garment is noticed too.
  const state = () => Promise.all(["suit", "dress"].flatMap((id) => [garment(id), shop.spellsOf(id)]));
  const before = await state();
  expect(await refusalOf(act())).toBe(expected);
  expect(await state()).toEqual(before);
});

/**
 * The given fields come last and override a usable bin, which leaves one thing wrong with it per
 * row: the store or the active flag.
 */
async function giveWithBin(fields: object) {
  await give("dress", "ali");
  await shop.database.shelves.insert(
    documentFor("shelves", { id: "far", storeId: "store", active: true, deletedAt: "", ...fields }),
  );
}

/** As if it had come from another till. */
const openSpell = (fields: object) =>
  shop.database.designer_assignments.insert(
    documentFor("designer_assignments", {
      id: "z",
      orderDetailId: "dress",
      designerId: "ali",
      designerRole: "hand_designer",
      outcome: "in_progress",
      ...fields,
    }),
  );

describe("after two tills worked offline", () => {
  test.each(["ali", "bahar"])(
    "when a garment and its spell name different artisans nobody is paid, until it is given to %s",
    async (right) => {
      await give("dress", "ali");
      // The garment now names Bahar while the open spell is still Ali's. Neither way of finishing
      // may choose between them.
      await edit("dress", { designerId: "bahar" });
      expect(await refusalOf(finish("dress"))).toBe("not_with_designer");
      expect(await refusalOf(completeAndShelveGarment(shop.database, "dress", "bin", context))).toBe(
        "not_with_designer",
      );
      // Giving the garment again settles the question, even when it goes to Ali: his old spell is
      // closed as reassigned and a new one is opened and paid.
      await make("dress", right);
      // The space at the end of the expected text matters. The ledger trims unpaid lines, so this
      // matches only if an amount follows.
      expect(await ledger("dress")).toEqual(["ali reassigned", expect.stringContaining(`${right} completed `)]);
    },
  );

  test("two open spells pay nobody, and giving the garment again closes both", async () => {
    await give("dress", "ali");
    // Ali is named on the garment and holds a spell of his own, so it is the second open spell
    // alone that blocks the payment.
    await openSpell({ designerId: "bahar" });
    expect(await refusalOf(finish("dress"))).toBe("not_with_designer");
    await make("dress", "ali");
    // Bahar's spell is listed last although it was stored before Ali's second one, so the list
    // does not follow the order of writing.
    expect(await ledger("dress")).toEqual(["ali reassigned", "ali completed 500", "bahar reassigned"]);
  });

  test.each([
    [[], { status: "pending" }],
    [["ali"], { status: "returned_from_designer", designerId: "ali" }],
  ])("a garment whose spell was withdrawn can be taken back (finished by %j)", async (makers, after) => {
    await make("dress", ...makers);
    // The garment says it is with Bahar, but no open spell backs that up. Taking it back returns
    // it to what the finished spells show: pending if there are none, or otherwise the last
    // maker's finished work.
    await edit("dress", { status: "with_designer", designerId: "bahar", designerRole: "hand_designer" });
    expect(await takeBack("dress")).toEqual({ kind: "assigned" });
    expect(await garment("dress")).toMatchObject(after);
  });

  test("a second spell for work that is paid already earns nothing", async () => {
    await make("dress", "ali");
    // At a rate of 0.5 on 1000 this spell would bring another 500. It is still completed, but
    // without an amount, because Ali has already finished the same work.
    await openSpell({ commissionRate: 0.5 });
    await edit("dress", { status: "with_designer" });
    await finish("dress");
    expect(await ledger("dress")).toEqual(["ali completed 500", "ali completed"]);
  });
});

describe("a run that fails", () => {
  // Refuses garment writes by the status they would set, which lets a test choose the step at
  // which a run breaks.
  const refuseGarments = (status: string) =>
    refuseWrites(
      shop.database,
      (collection, document) => collection === "order_details" && document["status"] === status,
    );

  test("a redo leaves no open spell and no live decision", async () => {
    await make("suit", "cutter", "ali");
    // The hand-over breaks when the garment is to change hands. The spell and the pay decision are
    // kept as cancelled records and not removed.
    refuseGarments("with_designer");
    expect(await give("suit", "bahar", redo(500))).toMatchObject({ kind: "rolled_back" });
    expect((await ledger("suit")).at(-1)).toBe("bahar cancelled");
    expect(await shop.corrections()).toMatchObject([
      { cancellationReason: "The hand-over it belonged to did not complete." },
    ]);
  });

  // Runs with and without an earlier note, because the undo must remove the reason "why" and bring
  // back the old note, or none if there was none.
  test.each([undefined, "The seam is open"])("taking a redo back changes nothing (note: %s)", async (note) => {
    await make("suit", "cutter", "ali");
    await give("suit", "bahar", { ...redo(500), ...(note && { note }) });
    refuseGarments("returned_from_designer");
    expect(await takeBack("suit", "why")).toMatchObject({ kind: "rolled_back" });
    const spell = (await shop.spellsOf("suit")).at(-1);
    expect([spell?.outcome, spell?.endedAt, spell?.notes]).toEqual(["in_progress", undefined, note]);
    // The take-back would have cancelled the deduction. As it failed, the decision has to be in
    // force again.
    expect((await shop.corrections()).map(({ cancelledAt }) => cancelledAt)).toEqual([undefined]);
  });

  test("a failed finish leaves nothing earned", async () => {
    await give("dress", "ali");
    // Lets the run get as far as the shelf. By then the spell is closed with its pay and the
    // garment is marked as returned, so both steps must be undone.
    refuseGarments("ready_for_delivery");
    expect(await completeAndShelveGarment(shop.database, "dress", "bin", context)).toMatchObject({
      kind: "rolled_back",
    });
    expect(await ledger("dress")).toEqual(["ali in_progress"]);
    expect(await garment("dress")).toMatchObject({ status: "with_designer" });
  });

  test("of two concurrent actions on one garment, the second writes nothing", async () => {
    const outcomes = await Promise.all([give("dress", "ali"), give("dress", "bahar")]);
    expect(outcomes.map(({ kind }) => kind)).toEqual(["assigned", "rolled_back"]);
    expect(await ledger("dress")).toEqual(["ali in_progress"]);
    // One execution record means that the losing action left no trace, not even a record of its
    // own run.
    expect(await shop.database.saga_executions.find().exec()).toHaveLength(1);
    await Promise.all([finish("dress"), takeBack("dress")]);
    // Either action may win, so the test accepts both results. What it demands is that the garment
    // agrees with its spell: returned if Ali was paid, and pending if he was not.
    const isPaid = (await ledger("dress")).includes("ali completed 500");
    expect(await garment("dress")).toMatchObject({ status: isPaid ? "returned_from_designer" : "pending" });
  });
});

test("a missing rate is reported by the preview as a problem, and is not thrown", async () => {
  await shop.database.users.insert(personFor("x", "hand_designer", { compensationModel: "fixed" }));
  const preview = (oneOff?: object) => previewAssignment(shop.database, "dress", "x", context, { oneOff });
  // The artisan is paid a fixed sum per piece but has none recorded, so the preview names the
  // field to fill in. A one-off piece rate of 70 fills the gap.
  expect(await preview()).toMatchObject({ termsProblem: { field: "pieceRate" } });
  expect(await preview({ pieceRate: money(70, "IRT") })).toMatchObject({ earning: { amount: 70 } });
});

test("a garment enters the pool and leaves it", async () => {
  // The dress is not in the pool yet, so this shows that leaving it is accepted anyway.
  await undoReadyForDesign(shop.database, "dress", context);
  const { version = 0 } = (await garment("dress")) ?? {};
  await markReadyForDesign(shop.database, "dress", context);
  expect(await garment("dress")).toHaveProperty("readyForDesignAt");
  await undoReadyForDesign(shop.database, "dress", context);
  await undoReadyForDesign(shop.database, "dress", context);
  expect(await garment("dress")).not.toHaveProperty("readyForDesignAt");
  // Entering the pool and leaving it raise the version by one each. The repeated undo adds
  // nothing, which shows that it wrote nothing.
  expect(await garment("dress")).toMatchObject({ version: version + 2 });
});
