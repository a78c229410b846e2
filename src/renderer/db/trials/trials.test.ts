import { firstValueFrom } from "rxjs";
import { expect, test } from "vitest";
import { spellKindFor } from "#shared/business/workshop/assignment.ts";
import { expectedTrialDay, isAwaitingTrial, latestTrialEntry } from "#shared/business/workshop/trials.ts";
import type { TrialEntry } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { mergeConflictingDocuments } from "#ui/db/merge/merge.ts";
import { handOverGarments } from "#ui/db/shelves/hand-over.ts";
import { openTestWorkshop, WORKSHOP_CONTEXT as context, workFor, WORKFLOW } from "#ui/db/testing/workshop.ts";
import { moveTrialDate, recordTrialChanges, recordTrialDoneHere, recordTrialFits } from "#ui/db/trials/record-trial.ts";
import { trialsList$ } from "#ui/db/trials/trials-list.ts";
import { completeStep } from "#ui/db/workshop/finish-step.ts";
import { findFinishedSpells } from "#ui/db/workshop/read-garment.ts";

const TODAY = "2030-01-10";
const AWAITING = { status: "returned_from_designer", designerRole: "hand_designer", trialDate: TODAY } as const;
const ON_SHELF = { kind: "shelf", shelfId: "bin" } as const;
const HAND_OVER = { kind: "hand_over" } as const;
const DESIGNER = { ...context, user: { ...context.user, role: "digital_designer" } } as const;

const refused = (reason: string) => ({ ok: false, reason });
const raised = (constraint: string) => ({ errors: [{ params: { constraint } }] });
const changes = (nextTrialDate?: string): TrialEntry => ({
  id: "first",
  at: "2020-01-01T00:00:00.000Z",
  byId: "maryam",
  byName: "Maryam",
  outcome: "changes",
  note: "Shorten",
  ...(nextTrialDate && { nextTrialDate }),
});

async function openTrial(fields: Partial<OrderDetail> = {}, line: BusinessLine = "womens") {
  const { database, addGarment } = await openTestWorkshop();
  await addGarment("g", line, { ...AWAITING, ...fields });
  return { database, garment: () => database.order_details.get("g") };
}

test("a garment that fits goes on a shelf with its trial, and the trial is recorded once", async () => {
  const { database, garment } = await openTrial();
  expect(await recordTrialFits(database, "g", ON_SHELF, DESIGNER)).toEqual(refused("no_capability"));
  expect(await recordTrialFits(database, "g", ON_SHELF, context)).toEqual({ ok: true });
  expect(await recordTrialFits(database, "g", HAND_OVER, context)).toEqual(refused("not_awaiting"));
  expect(await garment()).toMatchObject({
    status: "ready_for_delivery",
    shelfId: "bin",
    trials: [{ outcome: "fits", byId: context.actor.userId }],
  });
});

test("a fix at the counter needs its note, and makes the garment ready to be handed over", async () => {
  const { database, garment } = await openTrial({ trials: [changes(TODAY)] });
  await expect(recordTrialDoneHere(database, "g", "  ", HAND_OVER, context)).rejects.toMatchObject(
    raised("trial_note_required"),
  );
  expect(await recordTrialDoneHere(database, "g", " Hem ", HAND_OVER, context)).toMatchObject({ ok: true });
  expect(await garment()).toMatchObject({
    status: "ready_for_delivery",
    trials: [{ outcome: "changes" }, { outcome: "done_here", note: "Hem" }],
  });
});

test("changes after a trial go to an artisan, and a refusal is returned, not thrown", async () => {
  const { database, garment } = await openTrial();
  const send = (nextTrialDate: string, by: typeof DESIGNER | typeof context = context) =>
    recordTrialChanges(database, "g", { note: "Shorten", artisanId: "ali", nextTrialDate }, by);
  expect(await send("2030-01-15", DESIGNER)).toEqual(refused("no_capability"));
  expect(await send("2030-01-21")).toEqual(refused("after_ready"));
  expect(await send("2030-01-15")).toEqual({ ok: true });
  expect(await garment()).toMatchObject({ status: "with_designer", designerId: "ali", trialDate: "2030-01-15" });
});

test.each([
  ["after_ready", "2030-01-21", {}, "womens"],
  ["not_offered", "2030-01-15", {}, "cleaning"],
  ["not_awaiting", "2030-01-15", { trials: [{ ...changes(), outcome: "done_here" }] }, "womens"],
  ["at_limit", "2030-01-15", { trials: [changes(), { ...changes(), id: "second" }] }, "womens"],
] as [string, string, Partial<OrderDetail>, BusinessLine][])(
  "a date that is refused as %s writes nothing, but the date can still be removed",
  async (reason, day, fields, line) => {
    const { database, garment } = await openTrial(fields, line);
    const before = await garment();
    expect(await moveTrialDate(database, "g", day, context)).toEqual(refused(reason));
    expect(await garment()).toEqual(before);
    expect(await moveTrialDate(database, "g", null, context)).toEqual({ ok: true });
    expect(await garment()).not.toHaveProperty("trialDate");
  },
);

test("a further trial can be agreed on after the changes were given out, also while another till writes", async () => {
  const { database, garment } = await openTrial({ trials: [changes()] });
  const before = (await garment())!;
  const elsewhere = { ...before, status: "with_designer", updatedAt: "2030-01-01T00:00:00.000Z" } as const;
  expect(isAwaitingTrial(before, WORKFLOW, "womens")).toBe(false);
  expect(await moveTrialDate(database, "g", "2030-01-15", context)).toEqual({ ok: true });
  const agreed = (await garment())!;
  for (const [master, fork] of [
    [elsewhere, agreed],
    [agreed, elsewhere],
  ] as const) {
    const merged = mergeConflictingDocuments("order_details", master, fork, before) as unknown as OrderDetail;
    expect([merged.status, expectedTrialDay(merged)]).toEqual(["with_designer", "2030-01-15"]);
  }
  expect(isAwaitingTrial(agreed, WORKFLOW, "womens")).toBe(true);
});

test("a trial that was recorded while the clock was ahead holds up neither the changes nor the next trial", async () => {
  const early = { ...changes(TODAY), at: "2099-01-01T00:00:00.000Z" };
  const { database, garment } = await openTrial({ trials: [early] }, "mens");
  await recordTrialChanges(database, "g", { note: "Wider", artisanId: "ali", nextTrialDate: "2030-01-15" }, context);
  await completeStep(database, "g", context);
  const { trials, ...sewn } = (await garment())!;
  expect([latestTrialEntry(trials)?.note, sewn.status]).toEqual(["Wider", "returned_from_designer"]);
  const spells = await findFinishedSpells(database, "g");
  expect(spellKindFor({ trials }, spells)).toBe("ordinary");

  await recordTrialFits(database, "g", ON_SHELF, context);
  expect(latestTrialEntry((await garment())?.trials)?.outcome).toBe("fits");
});

test("moving a trial is recorded as an amendment, and is refused once the garment is handed over", async () => {
  const { database, garment } = await openTrial({ trials: [changes(TODAY)] });
  expect(await moveTrialDate(database, "g", "2030-01-20", DESIGNER)).toEqual(refused("no_capability"));
  await moveTrialDate(database, "g", "2030-01-20", context);
  expect(await garment()).toMatchObject({ trialDate: "2030-01-20", amendedById: context.actor.userId });
  await recordTrialFits(database, "g", HAND_OVER, context);
  await handOverGarments(database, ["g"], context);
  await expect(moveTrialDate(database, "g", null, context)).rejects.toMatchObject(raised("trial_closed"));
});

async function openList() {
  const workshop = await openTestWorkshop();
  const { brandId, storeId } = context;
  const read = () =>
    firstValueFrom(trialsList$(workshop.database, { brandId, storeId, workflow: WORKFLOW, today: TODAY }));
  return { ...workshop, read };
}

test("the list has the trials that are due, not back, or missed, and no others", async () => {
  const { database, addGarment, read } = await openList();
  const garments: Record<string, Partial<OrderDetail>> = {
    "a due": {},
    "b second trial": { trials: [changes(TODAY)] },
    "c only cut": { designerRole: "master" },
    "d late artisan": { status: "with_designer", trialDate: "2030-01-07" },
    "e missed yesterday": { trialDate: "2030-01-09" },
    "f missed earlier": { trialDate: "2030-01-07" },
    tomorrow: { trialDate: "2030-01-11" },
    "no further trial": { trials: [changes()] },
    shelved: { status: "ready_for_delivery" },
    cancelled: {},
  };
  for (const [id, fields] of Object.entries(garments)) await addGarment(id, "mens", { ...AWAITING, ...fields });
  await addGarment("no trials on its line", "cleaning", AWAITING);
  await database.orders.modify("cancelled", (order) => ({ ...order, cancelledAt: order.createdAt }));

  const { today, missed } = await read();
  expect(today.map(({ id, bucket }) => [id, bucket])).toEqual([
    ["a due", "today"],
    ["b second trial", "today"],
    ["c only cut", "not_back"],
    ["d late artisan", "not_back"],
  ]);
  expect(missed.map(({ id }) => id)).toEqual(["f missed earlier", "e missed yesterday"]);
});

test("in a season with hundreds of missed trials the list has every one of them, and today's", async () => {
  const { database, addGarment, read } = await openList();
  const missed = Array.from({ length: 450 }, (_, at) => `missed-${at}`);
  const work = missed.map((id) => workFor(id, "mens", { ...AWAITING, trialDate: "2029-01-01" }));
  await database.orders.bulkInsert(work.map(({ order }) => order));
  await database.order_details.bulkInsert(work.map(({ garment }) => garment));
  await addGarment("due", "mens", { ...AWAITING, createdAt: "2031-01-01T00:00:00.000Z" });
  const list = await read();
  expect([list.today.length, list.missed.length]).toEqual([1, 450]);
});
