/*
 * Drives the assign dialog through its DOM against a test workshop database, then checks what was
 * stored as spells and pay corrections. A test usually prepares garments with the database
 * functions, calls `open`, picks an artisan, fills in what the dialog asks for and confirms. The
 * helpers wait for text or controls to turn up, since the dialog reacts asynchronously. Several
 * tests change the database between opening and confirming, to show that the dialog refuses to act
 * on what is no longer true. The shared `shop` is replaced before each test.
 */
import { act } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import type { SessionInfo } from "#bridge/contract.ts";
import { can } from "#shared/business/access/capability-checks.ts";
import { rosterRoleFor, type WorkPath } from "#shared/business/workshop/roster.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { money } from "#shared/utils/money.ts";
import { typeInto } from "#ui/components/testing.tsx";
import { documentFor } from "#ui/db/testing/documents.ts";
import { refuseWrites } from "#ui/db/testing/refused-writes.ts";
import { ARTISANS, openTestWorkshop, personFor, type TestWorkshop, WORKSHOP_CONTEXT } from "#ui/db/testing/workshop.ts";
import { assignDesigner, giveForTrialChanges } from "#ui/db/workshop/assign.ts";
import { completeStep } from "#ui/db/workshop/finish-step.ts";
import { takeBackFromDesigner } from "#ui/db/workshop/take-back.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";
import { AssignDialog } from "#ui/features/workshop/assign/AssignDialog.tsx";
import type { WorkBatch } from "#ui/features/workshop/work-batch.ts";
import { renderScreen, WORDS as t } from "#ui/screens/testing.tsx";
import { fill } from "#ui/strings/fill.ts";

let shop: TestWorkshop;
// Tests may change garments freely, because the next one starts from a new workshop. The suit is
// the only one of the three that the tests send through a cutter, and the skirt is the only line
// of two pieces.
beforeEach(async () => {
  shop = await openTestWorkshop();
  await shop.addGarment("suit", "mens");
  await shop.addGarment("dress", "womens");
  await shop.addGarment("skirt", "womens", { quantity: 2 });
});

/**
 * Walks a garment through finished steps in the order given: `make("suit", "cutter", "ali")` has
 * it cut by the cutter and then worked on by ali. Each step has to be completed before the next
 * assignment.
 */
async function make(id: string, ...artisans: string[]) {
  for (const artisan of artisans) {
    await assignDesigner(shop.database, id, artisan, WORKSHOP_CONTEXT);
    await completeStep(shop.database, id, WORKSHOP_CONTEXT);
  }
}

interface Opening {
  readonly role?: User["role"];
  readonly people?: readonly User[];
  readonly recut?: boolean;
  readonly newSizes?: string;
  /** The station's path, when the garment is to be passed on from there. */
  readonly passOn?: WorkPath;
}

/**
 * Renders the dialog as the given role would see it and returns the spy that hears of a successful
 * hand-over. The artisans on offer come from `people` alone, not from the users already in the
 * database, so leaving somebody out of `people` keeps them off the list.
 */
async function open(
  ids: readonly string[],
  { role = "store_manager", people = ARTISANS, recut, newSizes, passOn }: Opening = {},
) {
  const { database } = shop;
  for (const person of people) await database.users.upsert(person);
  const rowOf = async (id: string) =>
    ({ garment: await database.order_details.get(id), order: await database.orders.get(id) }) as GarmentWithOrder;
  // Promise.all keeps the order of `ids`, so the rows reach the dialog in the order that the test
  // names them.
  const rows = await Promise.all(ids.map(rowOf));
  // Passing on concerns the one station where the garment lies; a plain assignment gets the groups
  // of all three paths and leaves the dialog to choose.
  const paths = passOn ? [passOn] : (["cutting", "hand", "digital"] as const);
  const groups = paths.map((path) => ({
    path,
    artisans: people.filter((user) => user.role === rosterRoleFor(path)).map((user) => ({ user, holdingNow: 0 })),
  }));
  const user = personFor("counter", role);
  const onGave = vi.fn<(batch: WorkBatch) => void>();
  const brand = await database.brands.get("brand");
  renderScreen(
    <AssignDialog
      target={{ rows, mode: passOn ? "reassign" : "assign", recut, newSizes }}
      {...{ groups, brand, onGave }}
      onClose={() => {}}
    />,
    {
      database,
      terminal: { brandId: "brand", deviceId: "T1" },
      session: {
        user,
        session: { user: { userId: user.id }, activeStoreId: "store" } as SessionInfo,
        // Uses the real capability check without any configured exceptions, so the role alone
        // decides what the user may do.
        can: (capability) => can(user, capability, { configs: [] }),
      },
    },
  );
  return onGave;
}

/**
 * Takes the last dialog in the document, because a test that opens the dialog twice means the
 * later one.
 */
const dialog = () => [...document.querySelectorAll("[role=dialog]")].at(-1) as HTMLElement;
const shows = (text: string) => vi.waitFor(() => expect(dialog().textContent).toContain(text));
/**
 * Tries again until a match turns up, as waitFor repeats a callback that throws. Without a text
 * the first element for the selector will do, since any string includes the empty one. On a
 * timeout the message quotes the dialog's whole text.
 */
const find = <E extends HTMLElement>(selector: string, text = "") =>
  vi.waitFor(() => {
    const found = [...dialog().querySelectorAll<E>(selector)].find((one) => one.textContent.includes(text));
    return found ?? expect.fail(`No ${selector} "${text}" in: ${dialog().textContent}`);
  });
/**
 * The search stays outside `act` because it may wait; only the click goes inside, so that React
 * has applied the update before the test goes on.
 */
async function press(selector: string, text?: string) {
  const control = await find(selector, text);
  act(() => control.click());
}
const pick = (name: string) => press("[aria-pressed]", name);
/**
 * Waits for an enabled submit button, so it also proves that nothing blocks the dialog any more.
 */
const confirm = () => press("[type=submit]:not([disabled])");
/**
 * Writes into the first field input of the dialog, so the test has to bring the dialog to a state
 * where that is the intended box.
 */
const type = async (text: string) => typeInto(await find<HTMLInputElement>("[data-slot=field] input"), text);
const sayFault = async (text: string) => typeInto(await find<HTMLTextAreaElement>("textarea"), text);
/**
 * Reads the names at once without waiting. Call it after a step that has waited for the list to
 * settle, such as `pick` or `isBlockedBy`.
 */
const offered = () => [...dialog().querySelectorAll("[aria-pressed] bdi")].map(({ textContent }) => textContent);

/**
 * Checks the reason as well as the disabled button, since the button alone would not tell which
 * rule holds the dialog back.
 */
async function isBlockedBy(text: string) {
  await shows(text);
  expect((await find<HTMLButtonElement>("[type=submit]")).disabled).toBe(true);
}

test("a batch is assigned at a rate typed in Persian digits, and skips a garment that the artisan already has", async () => {
  await assignDesigner(shop.database, "dress", "ali", WORKSHOP_CONTEXT);
  const onGave = await open(["dress", "skirt"]);
  await pick("ali");
  expect(offered()).toEqual(["ali", "bahar", "dara"]);
  await shows(t.designHeldTag);
  await shows("1,000");
  await press("label", t.designOneOffToggleBatch);
  // One is not a number and the other lies above the limit of 100.
  for (const bad of ["half", "101"]) {
    await type(bad);
    await isBlockedBy(t.designRateInvalid);
  }
  // This is 12.5 in Persian digits with the Persian decimal separator; the spell below stores it
  // as 0.125.
  await type("۱۲٫۵");
  await shows("250");
  await confirm();
  await vi.waitFor(() => expect(onGave).toHaveBeenCalled());
  // The dress was already with ali, so it is counted as skipped and only the skirt is among the
  // rows given.
  expect(onGave.mock.lastCall).toMatchObject([
    { artisanName: "ali", skipped: 1, rows: [{ garment: { id: "skirt" } }] },
  ]);
  expect(await shop.spellsOf("skirt")).toMatchObject([{ commissionRate: 0.125, rateIsOneOff: true }]);
});

test("a batch from several orders is not shown as the first customer's, and counts pieces", async () => {
  await open(["dress", "skirt"]);
  // Counts pieces and not lines: one dress and a skirt line of two make 3.
  expect(dialog().querySelector("[data-slot=dialog-description]")?.textContent).toBe(`3 ${t.designGarmentsWord}`);
});

test.each(["nobody", "ali"])(
  "a garment that %s had is not taken from the artisan to whom another till has given it meanwhile",
  async (holder) => {
    if (holder !== "nobody") await assignDesigner(shop.database, "dress", holder, WORKSHOP_CONTEXT);
    await open(["dress"], { people: [...ARTISANS, personFor("omid", "hand_designer")] });
    await pick("omid");
    // Stands in for the other till: the dialog was opened, and omid picked, before this
    // assignment. Confirming must fail and leave bahar's spell as the latest.
    await assignDesigner(shop.database, "dress", "bahar", WORKSHOP_CONTEXT);
    await confirm();
    await shows(t.errorWriteConflict);
    expect((await shop.spellsOf("dress")).at(-1)).toMatchObject({ designerId: "bahar", outcome: "in_progress" });
  },
);

test("a garment that the chosen artisan has finished meanwhile is not given to them again, as unpaid work", async () => {
  await open(["dress"]);
  await pick("bahar");
  // Bahar gets and finishes the garment after being picked in the open dialog. Giving it again
  // would make a second spell, which the one-element list at the end rules out, as toMatchObject
  // also compares the length of arrays.
  await make("dress", "bahar");
  await confirm();
  await shows(t.errorWriteConflict);
  expect(await shop.spellsOf("dress")).toMatchObject([{ outcome: "completed" }]);
});

test("a garment that was handed over meanwhile is not said to go to a shelf", async () => {
  await open(["dress"]);
  await pick("bahar");
  // The dialog still holds the row from before the delivery, so the conflict can only come to
  // light when it confirms.
  await shop.database.order_details.modify("dress", (garment) => ({ ...garment, status: "delivered" }));
  await confirm();
  await shows(t.errorWriteConflict);
  expect(await shop.spellsOf("dress")).toEqual([]);
});

test("a faulty garment goes back to its maker without a word about the fault", async () => {
  await make("dress", "ali");
  const onGave = await open(["dress"]);
  await shows(t.faultFixQ);
  // No artisan is picked and no reason given: the dialog has already settled on ali, who made the
  // dress, and can be confirmed as it stands.
  await confirm();
  await vi.waitFor(() => expect(onGave).toHaveBeenCalled());
  expect((await shop.spellsOf("dress")).at(-1)).toMatchObject({ designerId: "ali", outcome: "in_progress" });
});

test("a deduction is made although the first try was undone", async () => {
  // The suit has two finished steps. The fault is laid to ali, who did the later one, so the
  // deduction at the end concerns ali and not the cutter.
  await make("suit", "cutter", "ali");
  const onGave = await open(["suit"]);
  await shows(t.designFaultFixNotice);
  await sayFault("The seam is open");
  await pick("bahar");
  await isBlockedBy(t.faultNeedReason);
  await press("label", t.faultReasonOther);
  await isBlockedBy(t.faultNeedNote);
  // Leaving "other" removes the note box and with it the demand for a note. What still blocks the
  // dialog after this is the amount, which is now the first field input that `type` finds.
  await press("label", fill(t.faultReasonLeft, { name: "ali" }));
  for (const bad of ["501", "0", ""]) {
    await type(bad);
    await isBlockedBy(t.faultFixAmount);
  }
  await type("300");

  // Makes writes to the garments fail, so the first confirmation is undone. The dialog stays open
  // with its answers, and the same form goes through once the refusal is lifted.
  const refusing = refuseWrites(shop.database, (collection) => collection === "order_details");
  await confirm();
  await shows(t.designGiveRolledBack);
  refusing.mockRestore();
  await confirm();
  await vi.waitFor(() => expect(onGave).toHaveBeenCalled());
  // Corrections cancelled along the way do not count. Exactly one must be in force, so the retry
  // neither loses the deduction nor takes it twice.
  const live = (await shop.corrections()).filter(({ cancelledAt }) => !cancelledAt);
  expect(live).toMatchObject([
    { designerId: "ali", amount: { amount: 300 }, reason: expect.stringContaining("bahar") },
  ]);
});

test("a re-cut by new sizes says which, and whoever cut by the earlier ones is not at fault", async () => {
  await make("suit", "cutter");
  // New sizes take the place of a described fault: nothing is typed into the dialog, and "Waist
  // 80" becomes the note of the new spell.
  const onGave = await open(["suit"], { recut: true, newSizes: "Waist 80" });
  await shows(fill(t.faultBonusHint, { name: "cutter" }));
  await pick("cutter2");
  await press("label", fill(t.faultReasonCannot, { name: "cutter" }));
  await confirm();
  await vi.waitFor(() => expect(onGave).toHaveBeenCalled());
  expect((await shop.spellsOf("suit")).at(-1)).toMatchObject({ designerId: "cutter2", notes: "Waist 80" });
  // The test never touches the deduction choice, so this also shows that the cutter keeps the pay
  // unless the user says otherwise.
  expect(await shop.corrections()).toMatchObject([{ type: "kept" }]);
});

test("a cashier gives a re-cut to another cutter, and the first one's pay stays undecided", async () => {
  await make("suit", "cutter");
  const onGave = await open(["suit"], { role: "cashier", recut: true });
  await sayFault("Too narrow");
  await pick("cutter2");
  // A re-cut is offered to cutters alone, the first one included; ali and bahar do not appear.
  expect(offered()).toEqual(["cutter", "cutter2"]);
  await press("label", fill(t.faultReasonCannot, { name: "cutter" }));
  await shows(fill(t.faultPendingHelp, { name: "cutter" }));
  await confirm();
  await vi.waitFor(() => expect(onGave).toHaveBeenCalled());
  expect((await shop.spellsOf("suit")).at(-1)).toMatchObject({ redoReason: "cannot_do_it", notes: "Too narrow" });
  // Not even a "kept" entry is stored, unlike in the test above, because a cashier may not decide
  // about the pay.
  expect(await shop.corrections()).toEqual([]);
});

test.each([
  ["a fault among other garments", ["dress", "skirt"], ARTISANS, t.designNoneFitsBatch],
  ["cut and uncut lines together", ["suit", "skirt"], ARTISANS, t.designNoneFitsBatch],
  ["a maker who has left, where nobody else may mend it", ["dress"], ARTISANS.slice(1), t.faultSwitchHint],
  ["no cutters", ["suit"], [], t.designNoMastersHint],
])("no artisan is offered, and the dialog says why: %s", async (_case, ids, people, text) => {
  // Runs for every case, but matters only where the dress is among the opened garments: there it
  // is finished work that comes back as faulty.
  await make("dress", "ali");
  await open(ids, { people });
  await isBlockedBy(text);
  expect(dialog().textContent).not.toContain(t.faultFixQ);
  expect(offered()).toEqual([]);
});

// The first name in each list is the one picked. For the suit that is the cutter, although ali had
// the changes before they were taken back, so the earlier holder does not limit the choice. Dara
// is offered for a new dress in the first test but is missing here, having had no part in making a
// garment.
test.each([
  ["dress", ["ali", "bahar"]],
  ["suit", ["cutter", "cutter2", "ali", "bahar"]],
])("changes after a trial that were taken back are offered only to who may make them: %s", async (id, names) => {
  const { database } = shop;
  await database.order_details.modify(id, (garment) => ({ ...garment, trialDate: "2030-01-10" }));
  await make(id, ...(id === "suit" ? ["cutter", "ali"] : ["ali"]));
  await giveForTrialChanges(database, id, "ali", WORKSHOP_CONTEXT, { note: "Shorter" });
  await takeBackFromDesigner(database, id, WORKSHOP_CONTEXT);
  const onGave = await open([id]);
  await pick(names[0]!);
  expect(offered()).toEqual(names);
  await confirm();
  await vi.waitFor(() => expect(onGave).toHaveBeenCalled());
  expect((await shop.spellsOf(id)).at(-1)).toMatchObject({ designerId: names[0], trialChange: true });
});

test("a re-cut is passed on to another cutter for a reason, and from there without asking again", async () => {
  await make("suit", "cutter");
  // The second assignment is left unfinished, so the re-cut is in progress with the first cutter
  // when the dialog opens to pass it on.
  await assignDesigner(shop.database, "suit", "cutter", WORKSHOP_CONTEXT, { fault: { recut: true } });
  const people = [...ARTISANS, personFor("cutter3", "master", { compensationModel: "salary" })];
  const onGave = await open(["suit"], { passOn: "cutting", people });
  await pick("cutter2");
  // The cutter who holds the garment now is not offered, as passing on has to go to somebody else.
  expect(offered()).toEqual(["cutter2", "cutter3"]);
  await sayFault("Too narrow");
  await isBlockedBy(t.faultNeedReason);
  await press("label", fill(t.faultReasonLeft, { name: "cutter" }));
  await confirm();
  await vi.waitFor(() => expect(onGave).toHaveBeenCalled());

  // The re-cut now lies with cutter2. Passing it on again asks for neither reason nor note, and
  // the new spell takes both over from the one before.
  const onGaveAgain = await open(["suit"], { passOn: "cutting", people });
  await pick("cutter3");
  await confirm();
  await vi.waitFor(() => expect(onGaveAgain).toHaveBeenCalled());
  expect((await shop.spellsOf("suit")).at(-1)).toMatchObject({
    designerId: "cutter3",
    redoReason: "left",
    notes: "Too narrow",
  });
  // A single correction, for the first cutter: the second passing-on adds none for cutter2.
  expect(await shop.corrections()).toMatchObject([{ designerId: "cutter", amount: { amount: 100 } }]);
});

test("a re-cut is not passed on where nobody else cuts", async () => {
  await make("suit", "cutter");
  await assignDesigner(shop.database, "suit", "cutter", WORKSHOP_CONTEXT, { fault: { recut: true } });
  // Leaves the holder as the only cutter, so no artisan button is drawn at all.
  await open(["suit"], { passOn: "cutting", people: ARTISANS.filter(({ id }) => id !== "cutter2") });
  await isBlockedBy(t.designNoMasters);
  expect(dialog().querySelector("[aria-pressed]")).toBeNull();
});

test("a repair that only its maker may do cannot be passed on, and the dialog says why", async () => {
  await make("dress", "ali");
  // The dress is finished, so giving it to ali again opens a repair, and that repair is what the
  // dialog is asked to pass on.
  await assignDesigner(shop.database, "dress", "ali", WORKSHOP_CONTEXT);
  await open(["dress"], { passOn: "hand" });
  await isBlockedBy(t.faultSwitchHint);
  await shows(t.designCannotPassOn);
  expect(offered()).toEqual([]);
});

test.each([
  ["agreed", "store_manager", t.designAgreedNeedsAmount],
  ["agreed", "cashier", t.designAgreedNeedsPermission],
  ["fixed", "store_manager", t.designCardNeedsAmount],
  ["fixed", "cashier", t.designNoRateNoPermission],
] as const)(
  "an artisan paid %s without a rate blocks the dialog, with a hint for a %s",
  async (compensationModel, role, text) => {
    await open(["dress"], { role, people: [personFor("omid", "hand_designer", { compensationModel })] });
    await pick("omid");
    await isBlockedBy(text);
    // The submit button must point to the very element that shows the hint, so that a screen
    // reader reads out why it is disabled.
    expect((await find("[type=submit]")).getAttribute("aria-describedby")).toBe((await find("[role=status]", text)).id);
  },
);

test("the rate card's amount fills the box, and an emptied box blocks the dialog until the amount is restored", async () => {
  const live = { brandId: "brand", deletedAt: "" };
  await shop.database.attribute_fields.insert(
    documentFor("attribute_fields", { ...live, id: "work", karigarWork: true }),
  );
  await shop.database.attribute_options.insert(
    documentFor("attribute_options", { ...live, id: "beads", handPieceRate: money(70, "IRT") }),
  );
  // Only "beads" has a rate in the database. Three of them at 70 make 210 for one gown and 420 for
  // the two, while "lace" has no rate and brings up the warning.
  const selectedOptions = ["beads", "lace"].map((id) => ({
    optionId: id,
    label: id,
    quantity: 3,
    pricingType: "NONE" as const,
  }));
  const fields = [{ fieldId: "work", ordinal: 0, inputType: "SELECT" as const, selectedOptions }];
  await shop.addGarment("gown", "womens", {
    quantity: 2,
    appliedAttributes: [{ groupId: "g", groupLabel: "Style", ordinal: 0, showOnCustomerReceipt: true, fields }],
  });
  await open(["gown"], { people: [personFor("omid", "hand_designer", { compensationModel: "fixed" })] });
  await pick("omid");
  await shows("420");
  await shows(`${t.designCardUnpricedLead} lace`);
  // An emptied box does not fall back on the card's amount by itself; the button has to restore
  // it.
  await type("");
  await isBlockedBy(t.designCardBoxEmptied);
  await press("button", t.designCardUseFigure);
  await confirm();
  await vi.waitFor(async () => expect(await shop.spellsOf("gown")).toMatchObject([{ pieceRate: { amount: 210 } }]));
  // The restored figure equals the card's, so the spell stores 210 per piece without being marked
  // as a one-off rate.
  expect((await shop.spellsOf("gown"))[0]).not.toHaveProperty("rateIsOneOff");
});

test("eight artisans get a search box, and a chosen artisan stays chosen when the search hides them", async () => {
  // Eight people in all: one whose name is written with the Arabic yeh, and seven with single
  // letters. The search below uses the Persian yeh and must still find the first.
  const people = ["علي", ..."abcdefg".split("")].map((name, at) => personFor(`p${at}`, "hand_designer", { name }));
  const onGave = await open(["dress"], { people });
  await pick("g");
  typeInto(await find<HTMLInputElement>("[type=search]"), "علی");
  expect(offered()).toEqual(["علي"]);
  // The search has hidden g by now, yet g is the one who gets the garment.
  await confirm();
  await vi.waitFor(() => expect(onGave.mock.lastCall).toMatchObject([{ artisanName: "g" }]));
});
