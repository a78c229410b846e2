/*
 * Runs the whole garments screen against a test workshop's database. Each test fills the database
 * through `show`, works the page through its DOM as somebody at the counter would, and then reads
 * either the listed rows or the stored garment. Lists and saves settle later than the press that
 * causes them, so most steps wait through `lists`, `untilShown` or `vi.waitFor`. A check that
 * something is absent therefore follows a wait for something that is present.
 */
import { act } from "react";
import { Link } from "react-router";
import { expect, onTestFinished, test, vi } from "vitest";
import { aSet } from "#pattern/testing/documents.ts";
import { appliedAttributesToEntries } from "#shared/business/pricing/applied-attributes.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { Capability } from "#shared/constants/capabilities.ts";
import { money } from "#shared/utils/money.ts";
import { typeInto, untilShown } from "#ui/components/testing.tsx";
import { documentFor } from "#ui/db/testing/documents.ts";
import { openTestWorkshop, workFor, WORKSHOP_CONTEXT } from "#ui/db/testing/workshop.ts";
import { hrefOfView } from "#ui/routes/asked-view.ts";
import { GarmentsScreen } from "#ui/screens/garments/GarmentsScreen.tsx";
import { buttonNamed, pressButton, renderScreen, sessionOf, WORDS as t } from "#ui/screens/testing.tsx";
import { garmentStatusLabel } from "#ui/strings/statuses.ts";

const { brandId, storeId, user } = WORKSHOP_CONTEXT;
/**
 * As a `createdAt` it puts a garment outside the opening filter for today. As a `readyForDesignAt`
 * only its presence counts, because that is what `isInPool` looks at.
 */
const LONG_AGO = "2025-01-01T08:00:00.000Z";
const ALERT_LINK = hrefOfView("/garments", "overdue");
const CHANGES = { id: "trial", at: LONG_AGO, byId: user.id, byName: "Maryam", outcome: "changes" } as const;

/**
 * The business line alone is enough for a garment that was taken just now; `fields` overrides
 * whatever the test cares about.
 */
type Work = readonly [line: BusinessLine, fields?: Partial<OrderDetail>];

/** The garments are "1", "2" and so on, numbered T1-0001-1, T1-0002-1. The women's form asks for a waist and a sleeve. */
async function show(garments: readonly Work[], can: (capability: Capability) => boolean = () => true) {
  const { database, host } = await openTestWorkshop();
  const live = { brandId, deletedAt: "", active: true };
  await database.attribute_groups.insert(
    documentFor("attribute_groups", { ...live, id: "size", label: "Size", businessLine: "womens" }),
  );
  // The limit of 200 is what the test that types 999 runs into.
  for (const [ordinal, id] of ["waist", "sleeve"].entries()) {
    const field = { ...live, id, ordinal, label: id, groupId: "size", inputType: "NUMBER", maxValue: 200 } as const;
    await database.attribute_fields.insert(documentFor("attribute_fields", field));
  }
  for (const [index, [line, fields]] of garments.entries()) {
    const taken = { detailNumber: 1, createdAt: new Date().toISOString(), unitAmount: money(0, "IRT") };
    // The test's own fields are spread last and win over the defaults, so `{ createdAt: LONG_AGO
    // }` replaces the present time.
    const { order, garment } = workFor(`${index + 1}`, line, { ...taken, ...fields });
    await database.orders.insert({ ...order, deviceCode: "T1", orderNumber: index + 1, customerName: "Omid" });
    await database.order_details.insert(garment);
  }
  const session = { ...sessionOf(user, storeId), can };
  // The link stands beside the screen under the same router, so a test can follow it while the
  // screen is already mounted.
  const { remove } = renderScreen(
    <>
      <Link to={ALERT_LINK} />
      <GarmentsScreen />
    </>,
    { database, terminal: { brandId, deviceId: "T1" }, session },
  );
  // Runs after a failed test too, so no screen is left in the document for the next one.
  onTestFinished(() => remove());
  // `first` reads the database anew at each call, which shows what was saved and not what the form
  // holds.
  return { database, host, first: () => database.order_details.get("1") };
}

/**
 * Takes the order number out of the printed one: "T1-0001-1" gives "0001", and so 1.
 */
const listed = () =>
  [...document.querySelectorAll("tbody a")].map(({ textContent }) => Number(textContent.slice(3, 7)));
/**
 * Sorts before it compares, so the order on the screen is not tested and `numbers` must be
 * ascending.
 */
const lists = (numbers: readonly number[]) =>
  vi.waitFor(() => expect(listed().toSorted((a, b) => a - b)).toEqual(numbers));
/**
 * Relies on the spoken name that the sizing form gives its inputs, the group's label followed by
 * the field's. It waits, because the fields appear only once the form has loaded.
 */
const box = (name: string) =>
  vi.waitUntil(() => document.querySelector<HTMLInputElement>(`[aria-label="Size ${name}"]`));
const measured = (garment: OrderDetail | undefined) => appliedAttributesToEntries(garment?.appliedAttributes ?? []);

test("a scan on a result row replaces the old search term", async () => {
  await show([["womens"], ["womens"]]);
  await lists([1, 2]);
  const search = document.querySelector("input[type=search]") as HTMLInputElement;
  typeInto(search, "T1-0001");
  await lists([1]);
  const row = document.querySelector("tbody a") as HTMLElement;
  row.focus();
  // The event has to bubble, since the handler sits on the screen's body and not on the row.
  act(() => void row.dispatchEvent(new KeyboardEvent("keydown", { key: "T", bubbles: true })));
  expect(document.activeElement).toBe(search);
  // "T1-0001" has seven characters, so a selection from 0 to 7 covers the whole term and the
  // scanned text replaces it.
  expect(search).toMatchObject({ selectionStart: 0, selectionEnd: 7 });
});

test("a customer's older garments are one button away from a search that finds none of today's", async () => {
  await show([
    ["womens", { createdAt: LONG_AGO }],
    ["womens", { status: "with_designer" }],
  ]);
  // Neither garment passes the opening filters: the first was taken on an earlier day, and the
  // second is with a designer.
  await untilShown(t.garmentsNothingHeld);
  expect(buttonNamed(t.ticketClearOtherFilters)).toBeUndefined();
  // Each order that `show` creates belongs to "Omid", so the term fits both garments once the
  // other filters are gone. It is typed in lower case and must match all the same.
  typeInto(document.querySelector("input[type=search]") as HTMLInputElement, "omid");
  await untilShown(t.garmentsNoMatch);
  await pressButton(t.ticketClearOtherFilters);
  await lists([1, 2]);
});

test("a status that the opening filters exclude is one button away, and stays chosen", async () => {
  await show([["womens", { createdAt: LONG_AGO, status: "ready_for_delivery" }], ["womens"]]);
  // The status joins the filters for today and for held garments, and nothing passes all three.
  // Clearing the others drops those two and keeps the status, which leaves garment 1.
  await pressButton(garmentStatusLabel("ready_for_delivery", t));
  await untilShown(t.garmentsNoMatch);
  await pressButton(t.ticketClearOtherFilters);
  await lists([1]);
  // The second press takes the status off again. "Cancelled" then matches neither garment, so the
  // list of both can only come from clearing everything. That goes back to no filters at all and
  // not to the opening ones, which would hide the older garment 1.
  await pressButton(garmentStatusLabel("ready_for_delivery", t));
  await pressButton(garmentStatusLabel("cancelled", t));
  await pressButton(t.filterClearAll);
  await lists([1, 2]);
  expect(buttonNamed(t.filterClearAll)).toBeUndefined();
});

test("an alert's link opens on the overdue garments, and the default list is one button away", async () => {
  const overdue = { createdAt: LONG_AGO, promisedDeliveryDate: "2025-01-10" };
  // Only 2 and 5 are overdue. Garment 3 has a past day but is delivered, garment 4 is promised for
  // 2125, and garment 1 keeps the day that `workFor` gives it. Garment 5 shows that the view is
  // not tied to one business line.
  await show([
    ["womens"],
    ["womens", { ...overdue, status: "with_designer" }],
    ["womens", { ...overdue, status: "delivered" }],
    ["womens", { ...overdue, promisedDeliveryDate: "2125-01-10" }],
    ["mens", overdue],
  ]);
  await lists([1]);
  act(() => document.querySelector<HTMLElement>(`[href="${ALERT_LINK}"]`)?.click());
  await lists([2, 5]);
  // Inside the overdue view this button leads back to the opening filters. It is gone afterwards,
  // as the next check expects.
  await pressButton(t.shelvesOverdue);
  await lists([1]);
  expect(buttonNamed(t.shelvesOverdue)).toBeUndefined();
});

test("opens on today's held garments, and each toggle lists the garments that it counts", async () => {
  const { database } = await show([
    ["womens"],
    ["womens", { createdAt: LONG_AGO }],
    ["womens", { createdAt: LONG_AGO, readyForDesignAt: LONG_AGO }],
    ["mens", { status: "returned_from_designer", designerRole: "master", cutAt: LONG_AGO }],
  ]);
  // Garment 1 alone is both held and from today. Garment 2 is older, 3 is in the pool already, and
  // 4 is back from an artisan.
  await lists([1]);
  // The two filters are today and held, the ones that `DEFAULT_FILTERS` adds to `NO_FILTERS`.
  await untilShown(`2 ${t.filterApplied}`);
  await pressButton(`1 ${t.garmentBackFromArtisan}`);
  await lists([4]);
  expect(buttonNamed(t.faultRecutAction)).toBeDefined();
  // A second press restores the opening filters through `returnedToggle(false)`. The backlog
  // toggle then lifts only the limit to today, so garment 1 stays listed beside the older garment
  // 2.
  await pressButton(`1 ${t.garmentBackFromArtisan}`);
  await pressButton(`1 ${t.garmentsBacklog}`);
  await lists([1, 2]);
  expect(buttonNamed(`1 ${t.garmentsBacklog}`)).toBeUndefined();

  // One assignment that ended as `released` is enough to count the pooled garment 3 as stuck, and
  // its note is shown with the garment.
  const handedBack = { orderDetailId: "3", outcome: "released", endedAt: LONG_AGO, notes: "Too fine" } as const;
  await database.designer_assignments.insert(
    documentFor("designer_assignments", { id: "s", brandId, storeId, ...handedBack }),
  );
  await pressButton(`1 ${t.garmentsStuck}`);
  await lists([3]);
  await untilShown(`${t.designQuarantined}Too fine`);
  // Choosing held garments ends the stuck view, since `releaseChoice` clears `stuckOnly`. The
  // limit to today stays lifted, and so garment 2 is listed as well.
  await pressButton(t.garmentsHeld);
  await lists([1, 2]);

  // Goes straight from one toggle to the other. The first leaves `returned_from_designer` as the
  // only status, which would hide the pending garment 3 if `stuckToggle` did not clear it through
  // `showingPending`.
  await pressButton(`1 ${t.garmentBackFromArtisan}`);
  await pressButton(`1 ${t.garmentsStuck}`);
  await lists([3]);
});

test("without a digital designer nothing is sent to the pool, and what waits there already is listed as stuck", async () => {
  const { database } = await show([["womens"], ["womens", { createdAt: LONG_AGO, readyForDesignAt: LONG_AGO }]]);
  await lists([1]);
  expect(buttonNamed(`1 ${t.garmentsStuck}`)).toBeUndefined();
  // Once "dara" is inactive no digital designer is left, and garment 2, which has waited in the
  // pool without being counted, becomes stuck.
  await act(() => database.users.modify("dara", (person) => ({ ...person, active: false })));
  await pressButton(`1 ${t.garmentsStuck}`);
  await lists([2]);
  await untilShown(t.designPoolUnattended);
  await pressButton(t.garmentsSize);
  // Waits for the button that must be there before it checks that sending to the pool is not
  // offered.
  await vi.waitFor(() => expect(buttonNamed(t.garmentSizingSaveAndGive)).toBeDefined());
  expect(buttonNamed(t.garmentSizingSaveAndSend)).toBeUndefined();
});

test("a garment without a promised day has nothing in its place beside its name", async () => {
  const { database } = await show([["womens"]]);
  // The name starts with a promised day beside it. Without this first check, an element that was
  // empty from the start would pass the test.
  const name = await vi.waitUntil(() => document.querySelector("tbody td div > p"));
  expect(name.textContent).not.toBe("");
  await database.orders.modify("1", (order) => {
    // Leaves the property out altogether instead of setting it to undefined.
    const { promisedDeliveryDate: _, ...undated } = order;
    return undated;
  });
  await vi.waitFor(() => expect(document.querySelector("tbody td div > p")?.textContent).toBe(""));
});

test("a garment that was taken while the clock was ahead waits with today's", async () => {
  // 86,400,000 milliseconds are one day, so the garment is dated three days ahead. It is listed
  // only if the filter for today does not stop at the end of today.
  await show([["womens", { createdAt: new Date(Date.now() + 3 * 86_400_000).toISOString() }]]);
  await vi.waitFor(() => expect(listed()).toHaveLength(1));
});

test("the toggle of earlier days lists its garments also while finished or sent work is shown", async () => {
  await show([
    ["womens", { createdAt: LONG_AGO }],
    ["womens", { status: "with_designer", readyForDesignAt: LONG_AGO }],
  ]);
  await pressButton(t.garmentsSent);
  await pressButton(garmentStatusLabel("with_designer", t));
  await lists([2]);
  // The filters now ask for sent garments with a designer, and a held garment fails on both
  // counts. `backlogChoice` has to clear the status and turn the release back to held, besides
  // lifting the limit to today.
  await pressButton(`1 ${t.garmentsBacklog}`);
  await lists([1]);
  expect(buttonNamed(t.garmentsHeld)?.getAttribute("aria-pressed")).toBe("true");
});

test("a batch holds only the ticked garments that may go to one artisan", async () => {
  await show([
    ["womens"],
    ["womens", { readyForDesignAt: LONG_AGO }],
    ["womens", { status: "returned_from_designer", designerRole: "hand_designer" }],
  ]);
  // The held filter is on at the start, so this press takes it off and lets the pooled and the
  // returned garment into the list.
  await pressButton(t.garmentsHeld);
  await lists([1, 2, 3]);
  for (const tick of document.querySelectorAll<HTMLElement>("tbody [role=checkbox]")) act(() => tick.click());
  // The count is 1 although each checkbox on the page was ticked. Garment 2 is pending with a
  // `readyForDesignAt`, which `isRoutable` refuses.
  expect(buttonNamed(`1 ${t.designGarmentWord} · ${t.designGiveAll}`)).toBeDefined();
});

test("a scan after a press of a filter goes into the search box, and does not press the filter again", async () => {
  await show([["womens"]]);
  await pressButton(t.garmentsHeld);
  const filter = buttonNamed(t.garmentsHeld);
  // A scanner types like a keyboard, so its first character arrives at the filter that was pressed
  // last and still has the focus.
  filter?.focus();
  filter?.dispatchEvent(new KeyboardEvent("keydown", { key: "T", bubbles: true }));
  expect(document.activeElement?.getAttribute("type")).toBe("search");
});

test("an empty list says so when there are older garments that were not looked at", async () => {
  const { database } = await show([["retail", { status: "delivered" }]]);
  await pressButton(t.garmentsHeld);
  await untilShown(t.garmentsNoMatch);
  expect(document.body.textContent).not.toContain(t.garmentsTruncated);
  const { garment } = workFor("1", "retail", { status: "delivered", createdAt: new Date().toISOString() });
  // Detail numbers run from 2 to 401, since the order's first garment has 1 already. With so many
  // garments the list says that it was cut short, and it must still say that nothing matched.
  await database.order_details.bulkInsert(
    Array.from({ length: 400 }, (_, index) => ({ ...garment, id: `more ${index}`, detailNumber: index + 2 })),
  );
  await untilShown(t.garmentsTruncated);
  expect(document.body.textContent).toContain(t.garmentsNoMatch);
});

test("a measurement keeps the unit it was taken in until another number is typed", async () => {
  const taken = (fieldId: string, ordinal: number) =>
    ({ fieldId, inputType: "NUMBER", ordinal, numberValue: 90, unit: "cm" }) as const;
  const size = { groupId: "size", groupLabel: "Size", ordinal: 0, showOnCustomerReceipt: false };
  const { first } = await show([
    ["womens", { appliedAttributes: [{ ...size, fields: [taken("waist", 0), taken("sleeve", 1)] }] }],
  ]);
  await pressButton(t.garmentsSize);
  const unitBeside = async (name: string) => (await box(name)).nextElementSibling?.textContent;
  expect([await unitBeside("waist"), await unitBeside("sleeve")]).toEqual(["cm", "cm"]);
  // Only the waist is typed again. Its new number was not taken in centimetres, so the unit goes,
  // while the untouched sleeve keeps "cm".
  typeInto(await box("waist"), "36");
  expect([await unitBeside("waist"), await unitBeside("sleeve")]).toEqual([undefined, "cm"]);
  await pressButton(t.garmentSizingSaveAndSend);
  await untilShown(`${t.garmentsSentConfirmation} T1-0001-1`);
  // Looks at the stored fields directly, because `measured` shows a number without a unit as
  // having the unit "".
  const fields = (await first())?.appliedAttributes[0]?.fields;
  expect(fields?.map(({ numberValue, unit }) => [numberValue, unit])).toEqual([
    [36, undefined],
    [90, "cm"],
  ]);
});

test("a garment is measured and sent to the pool, and the send is undone", async () => {
  const { first } = await show([["womens"]]);
  await pressButton(t.garmentsSize);
  // Too large for the waist, while the sleeve is still blank: the blank only brings a warning, but
  // the number stops the save.
  typeInto(await box("waist"), "999");
  await untilShown(t.garmentSizingBlankWarning);
  await pressButton(t.garmentSizingSaveAndSend);
  await untilShown(t.garmentSizingBlocked);
  await untilShown(`waist — ${t.orderIssueNumberTooLarge} 200`);
  // The version is still 1, so the refused save wrote nothing.
  expect(await first()).toMatchObject({ version: 1 });

  // Mixes Persian and Latin digits in one number, which has to be read as 82.5. The sleeve stays
  // blank and is not stored.
  typeInto(await box("waist"), "۸۲.5");
  await pressButton(t.garmentSizingSaveAndSend);
  await untilShown(`${t.garmentsSentConfirmation} T1-0001-1`);
  expect(measured(await first())).toEqual([{ fieldId: "waist", numberValue: 82.5, unit: "" }]);
  await untilShown(t.printTicketsOld);
  await lists([]);
  await pressButton(t.garmentsUndoSend);
  await lists([1]);
});

test("Escape asks before it throws measurements away, and keeps them if it was pressed by mistake", async () => {
  await show([["womens"]]);
  await pressButton(t.garmentsSize);
  typeInto(await box("waist"), "82");
  const waist = await box("waist");
  act(() => void waist.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true })));
  await untilShown(t.orderDiscardChangesTitle);
  await pressButton(t.orderKeepEditing);
  await vi.waitFor(() => expect(document.body.textContent).not.toContain(t.orderDiscardChangesTitle));
  expect((await box("waist")).value).toBe("82");
  // The typed 82 is still unsaved, so the cancel button has to ask as Escape did.
  await pressButton(t.cancel);
  await pressButton(t.orderDiscardChanges);
  await vi.waitFor(() => expect(document.querySelector("[role=dialog]")).toBeNull());
});

test("measuring says when a size changes what is embroidered", async () => {
  const { database, first } = await show([["tappe"]]);
  const { orderId } = (await first())!;
  await act(async () => {
    const businessLineWorkflow = { tappe: { requiresDesignerStep: true } };
    await database.brands.modify(brandId, (brand) => ({ ...brand, businessLineWorkflow }));
    const live = { brandId, deletedAt: "", active: true };
    await database.attribute_groups.insert(
      documentFor("attribute_groups", { ...live, id: "sheet", label: "Size", businessLine: "tappe" }),
    );
    for (const id of ["length", "chest"]) {
      const field = { ...live, id, label: id, groupId: "sheet", inputType: "NUMBER" } as const;
      await database.attribute_fields.insert(documentFor("attribute_fields", field));
    }
    // The set takes its parameter from the field `length` and has no binding for `chest`. The
    // garment's design refers to this set, so a change of the length alone alters the drawing.
    await database.tappe_sets.insert(aSet({ brandId, paramBindings: [{ paramKey: "wajab", fieldId: "length" }] }));
    const design = { id: "d", brandId, orderId, orderDetailId: "1", designRevision: 1, setId: "set" };
    await database.garment_designs.insert(documentFor("garment_designs", design));
  });
  await pressButton(t.garmentsSize);
  typeInto(await box("chest"), "50");
  expect(document.body.textContent).not.toContain(t.garmentSizingRedraws);
  // Both fields are filled from here on. That matters, because the warning about blanks takes
  // precedence over the one about the drawing.
  typeInto(await box("length"), "5");
  await untilShown(t.garmentSizingRedraws);
});

test("a size changed after the cut is said to be so, and the garment can be cut again by it", async () => {
  const { database, first } = await show([
    ["womens", { cutAt: LONG_AGO }],
    ["womens", { createdAt: LONG_AGO }],
  ]);
  const cut = {
    id: "cut",
    brandId,
    storeId,
    orderId: "1",
    orderDetailId: "1",
    designerId: "cutter",
    designerRole: "master",
  } as const;
  // Together with `cutAt` on the garment, this finished assignment of a master records that the
  // cut was made.
  const finished = { outcome: "completed", assignedAt: LONG_AGO, endedAt: LONG_AGO } as const;
  await database.designer_assignments.insert(documentFor("designer_assignments", { ...cut, ...finished }));
  await pressButton(`${t.garmentsSize} T1-0001-1`);
  await box("waist");
  // Opening the form changes no size, so there is no notice yet; it comes once the waist differs
  // from what was cut.
  expect(document.body.textContent).not.toContain(t.garmentSizingCutBefore);
  typeInto(await box("waist"), "80");
  await untilShown(t.garmentSizingCutBefore);
  await pressButton(t.garmentSizingSaveAndRecut);
  await untilShown(t.faultRecutTitle);
  expect(measured(await first())).toEqual([{ fieldId: "waist", numberValue: 80, unit: "" }]);
  // The sizes are saved first, and the recut dialog then opens with the changed one already
  // written in its note.
  await vi.waitFor(() => expect(document.querySelector("textarea")?.value).toBe("waist 80"));
});

test("measuring keeps an answer from before its question asked for a number", async () => {
  const heading = { groupId: "size", groupLabel: "Size", ordinal: 0, showOnCustomerReceipt: false };
  // The sleeve now asks for a number, but the stored answer is text. Measuring the waist must not
  // drop it, and the saved answers follow the fields' ordinals, waist before sleeve.
  const sleeve = { fieldId: "sleeve", inputType: "TEXT", ordinal: 1, textValue: "To the wrist" } as const;
  const { first } = await show([["womens", { appliedAttributes: [{ ...heading, fields: [sleeve] }] }]]);
  await pressButton(t.garmentsSize);
  typeInto(await box("waist"), "80");
  await pressButton(t.garmentSizingSaveAndSend);
  await untilShown(t.garmentsSentConfirmation);
  const answers = [
    { fieldId: "waist", numberValue: 80, unit: "" },
    { fieldId: "sleeve", textValue: "To the wrist" },
  ];
  expect(measured(await first())).toEqual(answers);
});

test("after a refused send the measurements are saved, and can be corrected and saved again", async () => {
  const { database, first } = await show([["womens"]]);
  await pressButton(t.garmentsSize);
  typeInto(await box("waist"), "80");
  // Changes the garment underneath the open dialog, so that the send is refused. The measurements
  // are saved all the same, while the dialog stays open with its error.
  await database.order_details.modify("1", (garment) => ({ ...garment, status: "with_designer" }));
  await pressButton(t.garmentSizingSaveAndSend);
  await vi.waitUntil(() => document.querySelector("[role=dialog] [role=alert]")?.textContent);
  expect(measured(await first())).toEqual([{ fieldId: "waist", numberValue: 80, unit: "" }]);

  await database.order_details.modify("1", (garment) => ({ ...garment, status: "pending" }));
  // Emptying the waist has to remove the 80 that the first attempt saved, so only the sleeve may
  // be left.
  typeInto(await box("waist"), "");
  typeInto(await box("sleeve"), "60");
  await pressButton(t.garmentSizingSaveAndSend);
  await untilShown(t.garmentsSentConfirmation);
  expect(measured(await first())).toEqual([{ fieldId: "sleeve", numberValue: 60, unit: "" }]);
});

test("measuring does not overwrite what another till changed meanwhile", async () => {
  const { database, first } = await show([["womens"]]);
  await pressButton(t.garmentsSize);
  typeInto(await box("waist"), "80");
  await database.order_details.modify("1", (garment) => ({ ...garment, notes: "Lined" }));
  await pressButton(t.garmentSizingSaveAndSend);
  await vi.waitUntil(() => document.querySelector("[role=dialog] [role=alert]")?.textContent);
  // The other till's note survives and no measurement is written. The typed 80 stays in its box
  // and need not be typed again.
  expect(await first()).toMatchObject({ notes: "Lined", appliedAttributes: [] });
  expect((await box("waist")).value).toBe("80");
});

// Each row gives a name, the garment, whether the user may give work, and the labels expected
// after the cancel button. An uncut "mens" garment goes to the cutter and is not offered the pool,
// so without the right to give, plain saving is all that is left. A "womens" garment can still be
// sent to the pool without that right, but not after a trial that asked for changes.
test.each<[string, Work, boolean, string[]]>([
  ["held", ["womens"], true, [t.garmentSizingSaveAndSend, t.garmentSizingSaveAndGive]],
  ["held, without the right to give", ["womens"], false, [t.garmentSizingSaveAndSend]],
  ["to be cut", ["mens"], true, [t.garmentSizingSaveAndGiveMaster]],
  ["cut already", ["mens", { cutAt: "2026-01-01T00:00:00.000Z" }], true, [t.garmentSizingSaveAndGive]],
  ["to be cut, without the right to give", ["mens"], false, [t.garmentSizingSave]],
  ["to be changed after a trial", ["womens", { trials: [CHANGES] }], true, [t.garmentSizingSaveAndGive]],
  ["ready", ["womens", { status: "ready_for_delivery" }], true, [t.garmentSizingSave]],
  ["held, with nothing to measure", ["alterations"], true, [t.garmentSizingSend, t.designGiveAnyTitle]],
  ["ready, with nothing to measure", ["alterations", { status: "ready_for_delivery" }], true, []],
])("the measuring dialog offers only the next steps that apply: %s", async (_, work, mayAssign, labels) => {
  const { database } = await show([work], (capability) => mayAssign || capability !== "work.assign");
  await act(async () => {
    // Alterations get a designer step but no fields, which makes the case with nothing to measure.
    // The "mens" line gets one field, so that its form is not empty.
    const alterations = { requiresDesignerStep: true };
    const withAlterations = (brand: Brand) => ({
      ...brand,
      businessLineWorkflow: { ...brand.businessLineWorkflow, alterations },
    });
    await database.brands.modify(brandId, withAlterations);
    const live = { brandId, deletedAt: "", active: true };
    const group = { ...live, id: "neck", label: "Neck", businessLine: "mens" } as const;
    await database.attribute_groups.insert(documentFor("attribute_groups", group));
    const field = { ...live, id: "collar", groupId: "neck", inputType: "NUMBER" } as const;
    await database.attribute_fields.insert(documentFor("attribute_fields", field));
  });
  // Takes the held filter off, or the rows that are ready for delivery would not be listed.
  await pressButton(t.garmentsHeld);
  await pressButton(t.garmentsSize);
  const buttons = () => [...document.querySelectorAll("[role=dialog] button")].map(({ textContent }) => textContent);
  // The order is compared too, since the last button is the one that stands out.
  await vi.waitFor(() => expect(buttons()).toEqual([labels.length > 0 ? t.cancel : t.close, ...labels]));
});

test("who may not change orders is offered no measuring, which would be lost", async () => {
  await show([["womens"], ["womens", { readyForDesignAt: LONG_AGO }]], (capability) => capability !== "order.update");
  await pressButton(t.garmentsHeld);
  // Both rows are on the page before the check, so the buttons are missing for want of the right
  // and not because the list is still loading.
  await lists([1, 2]);
  expect([t.garmentsSize, t.garmentsTakeOutOfPool].map(buttonNamed)).toEqual([undefined, undefined]);
});
