/*
 * Drives the trial dialog through the DOM against a test workshop database, and checks both what
 * it shows and what ends up stored. openDialog prepares a garment that awaits its trial and a
 * session with just the listed capabilities; goOn then picks an outcome and moves to its step.
 * From there the tests follow the ways out: artisan, shelf, hand-over, refusal and refund.
 * Elements are looked up in the whole document, which makes the clean-up after a test necessary.
 */
import { act } from "react";
import { toast } from "sonner";
import { expect, onTestFinished, test, vi } from "vitest";
import { receipt } from "#shared/business/testing/documents.ts";
import type { Capability } from "#shared/constants/capabilities.ts";
import { money } from "#shared/utils/money.ts";
import { typeInto, untilShown } from "#ui/components/testing.tsx";
import { documentFor } from "#ui/db/testing/documents.ts";
import { openTestWorkshop, WORKSHOP_CONTEXT as context, workFor, WORKFLOW } from "#ui/db/testing/workshop.ts";
import { TrialDialog } from "#ui/features/trials/TrialDialog.tsx";
import { pressButton, renderScreen, WORDS as t } from "#ui/screens/testing.tsx";
import type { SessionValue } from "#ui/session/session-value.ts";

const { brandId, storeId, user } = context;

async function openDialog(line: "mens" | "womens", ...capabilities: Capability[]) {
  const { database, addGarment } = await openTestWorkshop();
  // The same fields go into the stored garment and into the dialog's props, so the two agree when
  // it opens. A test can then change the stored one alone.
  const awaiting = {
    status: "returned_from_designer",
    designerRole: "hand_designer",
    trialDate: "2030-01-10",
  } as const;
  await addGarment("g", line, awaiting);
  await database.stores.insert(documentFor("stores", { id: storeId, brandId, deletedAt: "" }));
  const brand = documentFor("brands", { id: brandId, businessLineWorkflow: WORKFLOW });
  const session = {
    user,
    session: { user: { userId: user.id }, activeStoreId: storeId },
    // Answers from the list given by the test, so a capability left out is one the user lacks.
    can: (capability: Capability) => capabilities.includes(capability),
  } as Partial<SessionValue>;
  const dialog = <TrialDialog {...workFor("g", line, awaiting)} brand={brand} onClose={() => {}} />;
  const { remove } = renderScreen(dialog, { database, session, terminal: { brandId } });
  // The helpers below search the whole document, so a dialog left behind would be counted in the
  // next test.
  onTestFinished(remove);
  return { database };
}

const cards = () => [...document.querySelectorAll("label:has([role=radio])")];
/**
 * In page order: the cancel or back button first and the main action last. goOn and several tests
 * rely on these positions.
 */
const buttons = () => [...document.querySelectorAll("[data-slot=dialog-footer] button")];
/**
 * Gives the texts of the enabled buttons; the empty array makes flatMap drop a disabled one.
 */
const enabled = () => buttons().flatMap((button) => (button.matches(":disabled") ? [] : button.textContent));

function goOn(outcome: string) {
  const card = cards().find(({ textContent }) => textContent.startsWith(outcome));
  // Two separate acts, because Continue is disabled until the choice has been rendered.
  act(() => (card as HTMLElement).click());
  act(() => (buttons().at(-1) as HTMLElement).click());
}

test("offers only what the user may do, and waits for a required note", async () => {
  await openDialog("womens", "work.deliver");
  // Without work.assign the artisan card is left out, which leaves two of three.
  expect(cards()).toHaveLength(2);
  goOn(t.trialDoneHere);
  expect(buttons().map(({ textContent }) => textContent)).toEqual([t.trialBack, t.trialHandOver]);
  // The note is still empty, so canSettle is false and the hand-over stays disabled.
  expect(enabled()).toEqual([t.trialBack]);
});

test.each([
  ["womens", ["ali", "bahar"]],
  ["mens", ["ali", "bahar", "cutter", "cutter2"]],
] as const)("changes on the %s line can go to %j", async (line, names) => {
  await openDialog(line, "work.assign");
  goOn(t.trialByArtisan);
  // Waits for the roster, which may load after the step opens. Tailors are drawn before cutters,
  // and on the womens line the cutters are missing because the roles for changes do not include
  // theirs.
  await vi.waitFor(() => expect(cards().map(({ textContent }) => textContent)).toEqual(names));
  expect(enabled()).toEqual([t.trialBack]);
});

test("changes begin with the choice of the artisan, who is named beside the button with what is still missing", async () => {
  await openDialog("womens", "work.assign");
  goOn(t.trialByArtisan);
  await vi.waitFor(() => expect(cards()).toHaveLength(2));
  // Goes back and in again. The roster is loaded by now, so the cards exist as the step opens and
  // the focus can land on the first of them.
  act(() => (buttons()[0] as HTMLElement).click());
  goOn(t.trialByArtisan);
  await vi.waitFor(() => expect(document.activeElement).toBe(cards()[0]?.querySelector("[role=radio]")));
  const notices = () => document.querySelector("[data-slot=dialog-notices]")?.textContent;
  expect(notices()).toBe(t.designChooseAny);
  act(() => (cards()[1] as HTMLElement).click());
  // The sentence with the name is followed directly by what is missing, as textContent joins the
  // two without a space.
  expect(notices()).toBe(t.faultConfirmGive.replace("{name}", "bahar") + t.faultNeedFixNote);
});

test("a trial that another till has recorded meanwhile is refused in words, and not recorded twice", async () => {
  const { database } = await openDialog("womens", "work.deliver");
  goOn(t.trialFits);
  // Seeing what is owed shows that the order has been read, so the change below comes after the
  // dialog has settled.
  await vi.waitFor(() => expect(document.body.textContent).toContain(t.shelvesOwes));
  // Alters the database behind the dialog. Its garment prop still has the old status, so the
  // buttons stay and the refusal has to come from the writer, which reads the garment again.
  await database.order_details.modify("g", (garment) => ({ ...garment, status: "delivered" }));
  act(() => (buttons().at(-1) as HTMLElement).click());
  await vi.waitFor(() => expect(document.body.textContent).toContain(t.trialRefusedNotAwaiting));
  expect(await database.order_details.get("g")).not.toHaveProperty("trials");
});

test("a garment that fits is handed over in the ordinary dialog, which offers to take what is owed", async () => {
  const { database } = await openDialog("womens", "work.deliver", "payment.record");
  const { garment: other } = workFor("other", "womens", { status: "ready_for_delivery" });
  // The second garment joins the order of the first, so the hand-over dialog has two to deal with.
  // The fallbacks are there for the types, as get may find nothing.
  const { orderId = "" } = (await database.order_details.get("g")) ?? {};
  await database.order_details.insert({ ...other, orderId, detailNumber: 2 });
  goOn(t.trialFits);
  await pressButton(t.trialHandOver);
  await untilShown(t.paymentCollectTitle);
  // The trial is stored before the hand-over is confirmed: the garment is ready already, and
  // becomes delivered after the next press.
  expect(await database.order_details.get("g")).toMatchObject({ status: "ready_for_delivery" });
  await pressButton(t.shelvesHandOver);
  await vi.waitFor(async () => expect(await database.order_details.get("g")).toMatchObject({ status: "delivered" }));
  // othersStay keeps the second garment out of the hand-over unless the user ticks it.
  expect(await database.order_details.get("other")).toMatchObject({ status: "ready_for_delivery" });
});

test("a garment that stays behind, while another is handed over, is not said to be gone", async () => {
  const { database } = await openDialog("womens", "work.deliver");
  const { garment: other } = workFor("other", "womens", { status: "ready_for_delivery" });
  const { orderId = "" } = (await database.order_details.get("g")) ?? {};
  await database.order_details.insert({ ...other, orderId, detailNumber: 2 });
  const told = vi.spyOn(toast, "success");
  goOn(t.trialFits);
  await pressButton(t.trialHandOver);
  // waitUntil repeats until the result is truthy, so it yields the list once both boxes exist.
  const ticks = await vi.waitUntil(() => {
    const found = document.querySelectorAll<HTMLElement>("label:has([role=checkbox])");
    return found.length === 2 && found;
  });
  // The dialog opens with the trial's garment ticked and the other not. Clicking both swaps them,
  // so the other one leaves and this one stays.
  for (const tick of ticks) act(() => tick.click());
  await pressButton(t.shelvesHandOver);
  await vi.waitFor(() => expect(told).toHaveBeenCalledWith(t.trialToastReady));
  expect(await database.order_details.get("other")).toMatchObject({ status: "delivered" });
});

test("money that the shop owes can be given back before the garment leaves", async () => {
  const { database } = await openDialog("womens", "work.deliver", "payment.refund");
  const { orderId = "" } = (await database.order_details.get("g")) ?? {};
  // Paying 900,000 IRT puts the order above what it owes, which brings up the overpaid words.
  await database.payments.insert(receipt("p", 900_000, { brandId, orderId, amount: money(900_000, "IRT") }));
  goOn(t.trialFits);
  await untilShown(t.shelvesOverpaid);
  await pressButton(t.paymentRefundAction);
  await vi.waitFor(() => expect(document.body.textContent).toContain(t.paymentRefundTitle));
});

test("who may not give money back is told whom to ask", async () => {
  const { database } = await openDialog("womens", "work.deliver");
  const { orderId = "" } = (await database.order_details.get("g")) ?? {};
  await database.payments.insert(receipt("p", 900_000, { brandId, orderId, amount: money(900_000, "IRT") }));
  goOn(t.trialFits);
  await untilShown(t.paymentRefundNoCapability);
  // Checked after the other sentence has appeared; earlier, the button could be missing simply
  // because nothing had loaded.
  expect(document.body.textContent).not.toContain(t.paymentRefundAction);
});

test("leaving the choice of a bin keeps the note that was typed for the trial", async () => {
  await openDialog("womens", "work.shelve");
  goOn(t.trialDoneHere);
  const note = document.querySelector("textarea") as HTMLTextAreaElement;
  typeInto(note, "hem let down by a finger");
  // The button waits for two things, the typed note and the shelf rack.
  await vi.waitFor(() => expect(enabled()).toContain(t.trialPutOnShelf));
  await pressButton(t.trialPutOnShelf);
  await pressButton(t.cancel);
  // One dialog left means the bin picker has closed and the trial dialog is still there. The note
  // survives because it is state of the trial dialog, not of the picker.
  await vi.waitFor(() => expect(document.querySelectorAll("[role=dialog]")).toHaveLength(1));
  expect(document.querySelector("textarea")?.value).toBe("hem let down by a finger");
});
