/*
 * Runs the whole design screen on a test workshop database, and checks both what the user reads
 * and what is stored. `show` fills the database, renders the screen and waits for its rows; each
 * test then presses buttons by their words. Changes made directly in the database play the part of
 * another till, and the screen is expected to follow them by itself. Reads and renders are
 * asynchronous, so nearly every step waits for a text before the next one.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { Capability } from "#shared/constants/capabilities.ts";
import { typeInto, untilShown } from "#ui/components/testing.tsx";
import { openTestWorkshop, personFor, workFor, WORKSHOP_CONTEXT } from "#ui/db/testing/workshop.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { assignDesigner } from "#ui/db/workshop/assign.ts";
import { completeStep } from "#ui/db/workshop/finish-step.ts";
import { DesignScreen } from "#ui/screens/designers/DesignScreen.tsx";
import { buttonNamed, pressButton, renderScreen, sessionOf, WORDS as t } from "#ui/screens/testing.tsx";
import { fill } from "#ui/strings/fill.ts";

const { brandId, storeId, user } = WORKSHOP_CONTEXT;

/** Ali holds the three dresses of order T1-0001, the first of which has a trial. The cutter holds a suit. */
async function show(can: (capability: Capability) => boolean = () => true) {
  const workshop = await openTestWorkshop();
  const { database } = workshop;
  await database.orders.insert({ ...workFor("dresses", "womens").order, deviceCode: "T1", orderNumber: 1 });
  for (const detailNumber of [1, 2, 3]) {
    // Spreading `false` adds nothing, so the second and third dress have no trial date at all.
    const fields = { orderId: "dresses", detailNumber, ...(detailNumber === 1 && { trialDate: "2030-01-10" }) };
    await database.order_details.insert(workFor(`dress${detailNumber}`, "womens", fields).garment);
    await assignDesigner(database, `dress${detailNumber}`, "ali", WORKSHOP_CONTEXT);
  }
  await workshop.addGarment("suit", "mens");
  await assignDesigner(database, "suit", "cutter", WORKSHOP_CONTEXT);
  // Replaces the session's own check, so that a test can take away a single capability. By default
  // everything is allowed.
  const session = { ...sessionOf(user, storeId), can };
  const { remove } = renderScreen(<DesignScreen />, { database, terminal: { brandId, deviceId: "T1" }, session });
  // Removes the screen even when the test fails, so the next one does not find its buttons in the
  // document.
  onTestFinished(() => remove());
  // The first render has no rows yet; a test that pressed a button at once would find none.
  await untilShown("T1-0001-3");
  return workshop;
}

/**
 * Undefined when no dialog is open, which is how a test checks that it has closed.
 */
const dialogText = () => document.querySelector("[role=alertdialog], [role=dialog]")?.textContent;
/**
 * Takes the first button of each table row. An order's header is a row as well, so three grouped
 * dresses give four entries, and a row without a button gives undefined.
 */
const mainButtons = () =>
  [...document.querySelectorAll("#design-lane-with-artisan tbody tr")].map(
    (row) => row.querySelector("button")?.textContent,
  );
/** Its end is for screen readers only. */
const finishAll = (count: number) => `${count} ${t.designGarmentsWord} · ${t.designFinishAll}T1-0001`;

// With all rights, the header counts two of the three dresses, because the one with a trial is not
// shelved. Without "work.update_status" no row has an ending: the header remains but has no
// button, and passing on leads each row. Without "work.shelve" there is no header, so three
// entries are left, and the trial can still be completed.
test.each<[Capability | undefined, (string | undefined)[]]>([
  [undefined, [finishAll(2), t.trialCompleteReady, t.shelvesComplete, t.shelvesComplete]],
  ["work.update_status", [undefined, t.designReassign, t.designReassign, t.designReassign]],
  ["work.shelve", [t.trialCompleteReady, t.designReassign, t.designReassign]],
])("a row's main button changes for a user who lacks %s", async (lacking, buttons) => {
  await show((capability) => capability !== lacking);
  expect(mainButtons()).toEqual(buttons);
});

test("a garment with a trial is finished without a bin, and its pay is shown first", async () => {
  const { database } = await show();
  await pressButton(t.trialCompleteReady);
  // The row's button and the dialog's carry the same words, and the second press does nothing
  // until the preview has arrived. Waiting for the amount makes sure of that.
  await vi.waitFor(() => expect(dialogText()).toContain(`${t.designFinishStepEarns} 500`));
  await pressButton(t.trialCompleteReady);
  await untilShown(`${t.designFinishedStepConfirmation} ali`);
  // No second dialog follows, since a garment that waits for its trial is not offered to another
  // artisan.
  expect(dialogText()).toBeUndefined();
  expect(await database.order_details.get("dress1")).toMatchObject({ status: "returned_from_designer" });
});

test("an artisan's row says what is to be put right", async () => {
  const { database } = await show();
  // The dress is finished first and then given to the same artisan again with a fault, which is
  // what puts the note on its row.
  await completeStep(database, "dress3", WORKSHOP_CONTEXT);
  const fault = { note: "The left seam is open" };
  await assignDesigner(database, "dress3", "ali", WORKSHOP_CONTEXT, { fault });
  await untilShown(fault.note);
  const rows = [...document.querySelectorAll("#design-lane-with-artisan tbody tr")];
  // The first entry is the order's header, so the third dress is the fourth row.
  expect(rows.map(({ textContent }) => textContent.includes(fault.note))).toEqual([false, false, false, true]);
});

test("a finished cut is offered to the next artisan, and still reported when nobody is chosen", async () => {
  await show();
  await pressButton(t.designPathCutting);
  await pressButton(t.designCuttingDone);
  await vi.waitFor(() => expect(dialogText()).toContain(t.designFinishStepEarns));
  await pressButton(t.designCuttingDone);
  // The name of another artisan shows that the second dialog has replaced the first. By then the
  // cut is already written, so cancelling must still lead to the notice.
  await vi.waitFor(() => expect(dialogText()).toContain("bahar"));
  await pressButton(t.cancel);
  await untilShown(`${t.designFinishedStepConfirmation} cutter`);
});

test("a ticket whose garments are with another artisan than the chosen one is said to be hidden by the filters", async () => {
  const { database } = await show();
  // A delivered dress moves to the rest of the ticket, while the other two stay with Ali. With
  // Bahar chosen, those two are hidden, so the screen must not claim that the ticket's garments
  // are with no artisan.
  await database.order_details.modify("dress3", (garment) => ({ ...garment, status: "delivered", version: 9 }));
  await pressButton(`${t.designShowTheirWork} bahar`);
  typeInto(await vi.waitUntil(() => document.querySelector("input")), "T1-1");
  await untilShown(t.designLaneRestOfTicketHint);
  expect(document.body.textContent).not.toContain(t.designTicketNotWithArtisan);
  // Clearing the other filters keeps the ticket, and the second dress comes back into the lane.
  await pressButton(t.ticketClearOtherFilters);
  await untilShown("T1-0001-2");
});

test("the chosen artisan who leaves stays named over the garments that they hold", async () => {
  const { database } = await show();
  await pressButton(`${t.designShowTheirWork} ali`);
  await database.users.modify("ali", (artisan) => ({ ...artisan, active: false }));
  // The toggle goes once the artisan is no longer active. The filter must keep the name, and the
  // lane its four rows: the header and three dresses.
  await vi.waitUntil(() => !buttonNamed(`${t.designShowTheirWork} ali`));
  expect(document.querySelector("#design-artisan-filter")?.textContent).toContain("ali");
  expect(document.querySelectorAll("#design-lane-with-artisan tbody tr")).toHaveLength(4);
});

test("giving a garment to the artisan who has it already says that it stays as it is, before and after", async () => {
  const { spellsOf } = await show();
  await pressButton(`${t.designReassign} T1-0001-2`);
  await vi.waitFor(() => expect(dialogText()).toContain("bahar"));
  await pressButton("ali");
  await vi.waitFor(() => expect(dialogText()).toContain(fill(t.designHeldNotice, { name: "ali" })));
  // Nothing changes hands, so the dialog must not promise any pay.
  expect(dialogText()).not.toContain("500");
  await pressButton(t.designConfirmGive);
  await untilShown(t.designAlreadyTheirs);
  // The notice may not sound like a success: no confirmation and no check mark. The single spell
  // shows that no second one was opened for the same artisan.
  expect(document.body.textContent).not.toContain(t.designGaveConfirmation);
  expect(document.querySelector("[role=status] .lucide-circle-check")).toBeNull();
  expect(await spellsOf("dress2")).toHaveLength(1);
});

test("a refused take-back keeps its dialog and its note for another try", async () => {
  const { database, spellsOf } = await show();
  await pressButton(`${t.designTakeBack} T1-0001-2`);
  typeInto(await vi.waitUntil(() => document.querySelector("textarea")), " Wrong garment ");
  // Puts the garment in a state that cannot be taken back while the dialog is open, which makes
  // the write fail.
  await database.order_details.modify("dress2", (garment) => ({ ...garment, status: "delivered" }));
  await pressButton(t.designTakeBackConfirm);
  // Waits until the alert has text, because an alert that is still empty counts as false here.
  await vi.waitUntil(() => document.querySelector("[role=alertdialog] [role=alert]")?.textContent);

  // With the state put back, the same dialog succeeds at the second press. The note is not typed
  // again, and it is stored without the spaces around it.
  await database.order_details.modify("dress2", (garment) => ({ ...garment, status: "with_designer" }));
  await pressButton(t.designTakeBackConfirm);
  await untilShown(`${t.designTookBackConfirmation} ali`);
  expect(await spellsOf("dress2")).toMatchObject([{ outcome: "cancelled", notes: "Wrong garment" }]);
});

// The last column is the artisan and the outcome of the newest spell after the refused take-back.
// Had the take-back gone through, the outcome would be "cancelled".
test.each([
  ["passed on", (on: TillDatabase) => assignDesigner(on, "dress2", "bahar", WORKSHOP_CONTEXT), "bahar in_progress"],
  ["finished", (on: TillDatabase) => completeStep(on, "dress2", WORKSHOP_CONTEXT), "ali completed"],
])("a garment that another till has %s meanwhile is not said to be taken back", async (_what, act, lastSpell) => {
  const { database, spellsOf } = await show();
  await pressButton(`${t.designTakeBack} T1-0001-2`);
  // Happens after the dialog has opened, so the garment that the dialog holds is already out of
  // date when it is confirmed.
  await act(database);
  await pressButton(t.designTakeBackConfirm);
  await vi.waitFor(() => expect(dialogText()).toContain(t.errorWriteConflict));
  // Without any spell the text becomes "undefined undefined", and the comparison fails with a
  // readable message in place of a TypeError.
  const { designerId, outcome } = (await spellsOf("dress2")).at(-1) ?? {};
  expect(`${designerId} ${outcome}`).toBe(lastSpell);
});

test("an artisan's toggle narrows the lane, and the name search appears from nine artisans on", async () => {
  const { database } = await show();
  await pressButton(`${t.designShowTheirWork} bahar`);
  await untilShown(t.designNoMatchHint);
  await pressButton(t.filterClearAll);
  await untilShown("T1-0001-3");

  const nameSearch = () => document.querySelector<HTMLInputElement>(`[aria-label="${t.designArtisanSearch}"]`);
  // Six tailors join Ali and Bahar, which makes eight, one short of the search. Waiting for the
  // last of them comes first, since the field would be missing anyway while the list is still old.
  await database.users.bulkInsert([3, 4, 5, 6, 7, 8].map((number) => personFor(`tailor ${number}`, "hand_designer")));
  await untilShown("tailor 8");
  expect(nameSearch()).toBeNull();
  // The ninth artisan brings the search field. The rate of 0.55 is shown as 55%.
  await database.users.insert(personFor("tailor 9", "hand_designer", { commissionRate: 0.55 }));
  await untilShown("· 55%");
  // The space in front and the capitals must not matter: Bahar is found and Ali is filtered out,
  // while the total still says nine.
  typeInto(await vi.waitUntil(nameSearch), " BAH");
  await untilShown(`${t.designArtisansOfTotal} 9`);
  expect(buttonNamed(`${t.designShowTheirWork} ali`)).toBeUndefined();
});
