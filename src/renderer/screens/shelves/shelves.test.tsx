/*
 * Tests the shelves screen as a whole by rendering it over a test database, pressing its buttons
 * and reading the page. `show` prepares the store, bins and garments and returns once the rack and
 * the rows are drawn; the small helpers after it read bin labels from the table, the list and the
 * shelf lane. Several tests write to the database directly, before or after the screen is drawn,
 * and then wait for the page to follow.
 */
import { toast } from "sonner";
import { expect, onTestFinished, test, vi } from "vitest";
import type { ShelfLayout } from "#shared/business/workshop/rack.ts";
import type { Capability } from "#shared/constants/capabilities.ts";
import { untilShown } from "#ui/components/testing.tsx";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BIN, openTestWorkshop, workFor, WORKSHOP_CONTEXT } from "#ui/db/testing/workshop.ts";
import { assignDesigner } from "#ui/db/workshop/assign.ts";
import { completeStep } from "#ui/db/workshop/finish-step.ts";
import { takeBackFromDesigner } from "#ui/db/workshop/take-back.ts";
import { ShelvesScreen } from "#ui/screens/shelves/ShelvesScreen.tsx";
import { buttonNamed, pressButton, renderScreen, sessionOf, WORDS as t } from "#ui/screens/testing.tsx";

const { brandId, storeId, user } = WORKSHOP_CONTEXT;

const TWO_BY_TWO: ShelfLayout = {
  rows: { kind: "alpha", count: 2 },
  columns: { kind: "numeric", count: 2 },
  labelOrder: "row_first",
};

/** By label: the position, and whether the bin is active. */
const BINS = { A1: [0, 0, true], A2: [0, 1, false], B1: [1, 0, true], C1: [2, 0, true], C2: [2, 1, false] } as const;

/** One garment lies in A1 and one in the retired C2. Ali is sewing a third. */
async function show(shelfLayout: ShelfLayout | undefined, bins: Partial<typeof BINS> = BINS, lacking?: Capability) {
  const { database, addGarment, spellsOf } = await openTestWorkshop();
  const store = documentFor("stores", { id: storeId, brandId, deletedAt: "" });
  await database.stores.upsert({ ...store, ...(shelfLayout && { shelfLayout }) });
  // The test workshop brings a bin of its own, which would otherwise appear in the rack beside
  // those passed in.
  await database.shelves.remove(BIN.id);
  // The label also serves as the id, so `shelfId: "A1"` below means the bin labelled A1.
  for (const [label, [rowIndex, columnIndex, active]] of Object.entries(bins)) {
    await database.shelves.insert({ ...BIN, id: label, label, rowIndex, columnIndex, active });
  }
  for (const shelfId of ["A1", "C2"]) await addGarment(shelfId, "womens", { status: "ready_for_delivery", shelfId });
  await addGarment("dress", "womens");
  await assignDesigner(database, "dress", "ali", WORKSHOP_CONTEXT);
  // Takes away one capability. When `lacking` is left out, no capability equals undefined and the
  // session may do everything.
  const session = { ...sessionOf(user, storeId), can: (capability: Capability) => capability !== lacking };
  const context = { database, terminal: { brandId, deviceId: "T1" }, session };
  const { remove } = renderScreen(<ShelvesScreen />, context);
  onTestFinished(() => remove());
  // Two waits, because the rack and the lanes are separate parts of the page: the summary text
  // shows that the rack has loaded, the hand-over button that a shelved garment has its row.
  await untilShown(t.shelvesRackBinsActive);
  await vi.waitUntil(() => buttonNamed(t.shelvesHandOver));
  return { database, spellsOf };
}

const all = (selector: string, within: ParentNode = document) => [...within.querySelectorAll(selector)];
/**
 * In a bin's box the label is the element right after the button. Headers, missing places and
 * elements that are themselves the label contain no button, so their whole text is used.
 */
const labelOf = (box: Element) => box.querySelector("button + *")?.textContent ?? box.textContent;
const grid = () => all("#shelf-rack tbody tr").map((row) => all("th, td", row).map(labelOf));
/**
 * `only` narrows the buttons by an extra selector, for instance to those with a tab stop.
 */
const strays = (only = "") => all(`#shelf-rack [role=group] button${only} + *`).map(labelOf);
const binsOnShelf = () => all("#shelf-lane-on-shelf tbody td:nth-child(4)").map(labelOf);
/**
 * Takes the last button of the dialog as the one that confirms, and counts both ways of disabling
 * it.
 */
const canConfirm = () => !all("[role=dialog] button").at(-1)?.matches(":disabled, [aria-disabled=true]");

test("the rack can be transposed, and a retired bin outside it still shows what it holds", async () => {
  await show(TWO_BY_TWO);
  // No bin has row 1 and column 1, so that place reads as missing. C1 and C2 have row index 2,
  // outside the two rows of the layout, and land in the list instead.
  expect(grid()).toEqual([
    ["A", "A1", "A2"],
    ["B", "B1", t.shelvesRackNoBin],
  ]);
  expect(strays()).toEqual(["C1", "C2"]);
  await pressButton(`${t.shelvesRackShowBin} C2`);
  await pressButton(t.shelvesRackTranspose);
  // A2 and B1 trade places while the missing place stays on the diagonal.
  expect(grid()).toEqual([
    ["1", "A1", "B1"],
    ["2", "A2", t.shelvesRackNoBin],
  ]);
  // Before the press the lane also held the garment in A1, so a lone C2 proves that the choice
  // filters the lane.
  await vi.waitFor(() => expect(binsOnShelf()).toEqual(["C2"]));
});

test("without a layout the bins are listed, with one tab stop for all", async () => {
  await show(undefined);
  // A2 is absent because it is inactive and holds nothing; C2 is inactive as well but still holds
  // a garment. With no bin chosen, the first one is the tab stop.
  expect([grid(), strays(), strays("[tabindex='0']")]).toEqual([[], ["A1", "B1", "C1", "C2"], ["A1"]]);
  expect(buttonNamed(t.shelvesRackTranspose)).toBeUndefined();
});

test("without any bin the screen and the picker say so, and nothing can be confirmed", async () => {
  await show(undefined, {});
  await untilShown(t.shelvesRackNoLayout);
  // Both garments still point to A1 and C2, but neither bin exists here, so the lane shows a dash
  // for each.
  expect(binsOnShelf()).toEqual(["—", "—"]);
  await pressButton(t.shelvesComplete);
  await untilShown(t.shelvesNoBins);
  expect(canConfirm()).toBe(false);
});

test("a garment whose repair was taken back says what is still wrong with it", async () => {
  const { database } = await show(undefined);
  // The dress is finished once and then assigned again with a fault, so the note belongs to the
  // second round of work. It must still be shown after that work is taken back.
  await completeStep(database, "dress", WORKSHOP_CONTEXT);
  await assignDesigner(database, "dress", "ali", WORKSHOP_CONTEXT, {
    fault: { note: "The left seam is open" },
  });
  await takeBackFromDesigner(database, "dress", WORKSHOP_CONTEXT);
  await vi.waitFor(() =>
    expect(all("#shelf-lane-to-shelve tbody tr").map(({ textContent }) => textContent)).toEqual([
      expect.stringMatching(`${t.shelvesNeedsBin}.*The left seam is open`),
    ]),
  );
});

test("an undo that comes too late says for which garment", async () => {
  const { database } = await show(TWO_BY_TWO);
  // Both garments join the order of the garment in A1, and their detail numbers 2 and 3 tell them
  // apart in the message.
  const sewn = { orderId: "A1", status: "returned_from_designer", designerRole: "hand_designer" } as const;
  for (const detailNumber of [2, 3]) {
    const { garment } = workFor(`sewn${detailNumber}`, "womens", { ...sewn, detailNumber });
    await database.order_details.insert(garment);
  }
  await pressButton(t.shelvesShelveAll);
  await untilShown(t.shelvesPlanLegend);
  await pressButton(t.shelvesShelve);
  await vi.waitUntil(() => buttonNamed(t.shelvesUndo));
  // Changes one garment between the shelving and the undo, so the undo meets a garment that has
  // moved on since.
  await database.order_details.modify("sewn3", (garment) => ({ ...garment, status: "delivered", shelfId: undefined }));
  await pressButton(t.shelvesUndo);
  // Exactly one toast is expected, and no letter may follow the `-3` in its title, though other
  // characters may. The garment that did not change is still undone: it gets back the status it
  // had before shelving.
  await vi.waitFor(() => expect(toast.getToasts()).toMatchObject([{ title: expect.stringMatching(/-3\P{L}*$/u) }]));
  expect((await database.order_details.get("sewn2"))?.status).toBe(sewn.status);
});

test("a garment that is taken off its shelf again is no longer said to be in a bin", async () => {
  await show(TWO_BY_TWO);
  // The first press opens the picker; the second, on the same label, confirms it once the button
  // is enabled.
  await pressButton(t.shelvesMove);
  await vi.waitUntil(canConfirm);
  await pressButton(t.shelvesMove);
  await untilShown(t.shelvesMovedConfirmation);
  await pressButton(t.shelvesTakeOff);
  // Read without waiting, so the notice has to be gone by the time the press resolves.
  expect(document.body.textContent).not.toContain(t.shelvesMovedConfirmation);
});

test("a garment that is with its artisan is shelved only by who may finish work", async () => {
  await show(TWO_BY_TWO, BINS, "work.update_status");
  // Waits for the row first, as a button that is absent from a lane not yet drawn would prove
  // nothing.
  await vi.waitUntil(() => document.querySelector("#shelf-lane-to-shelve tbody tr"));
  expect(buttonNamed(t.shelvesComplete)).toBeUndefined();
});

test.each([
  ["who may see orders", undefined, 1],
  ["who may not", "order.view", 0],
] as const)("links from a row to its order, for a person %s", async (_who, lacking, links) => {
  await show(TWO_BY_TWO, BINS, lacking);
  // The button stands in the row under test, so the count of 0 links is not taken from an empty
  // lane.
  await vi.waitUntil(() => buttonNamed(t.shelvesComplete));
  expect(all("#shelf-lane-to-shelve tbody a")).toHaveLength(links);
});

test("work without a rate cannot be finished", async () => {
  const { database, spellsOf } = await show(TWO_BY_TWO);
  // Drops the field from the record altogether, which is not the same as a rate of zero.
  for (const { id } of await spellsOf("dress")) {
    await database.designer_assignments.modify(id, ({ commissionRate: _rate, ...spell }) => spell);
  }
  await pressButton(t.shelvesComplete);
  await untilShown(t.designFinishStepUnpriced);
  // Waits for the suggested bin as well, so that a suggestion still on its way cannot be what
  // keeps the button disabled.
  await untilShown(t.shelvesSuggestionEmptiest);
  expect(canConfirm()).toBe(false);
});

test("nothing moves while many garments appear: the lane below waits, and the widest row holds the columns", async () => {
  const { database, addGarment } = await openTestWorkshop();
  for (const id of ["1", "2", "3", "4", "5", "6", "7", "8"])
    await addGarment(id, "womens", { status: "returned_from_designer" });
  await addGarment("shelved", "womens", { status: "ready_for_delivery", shelfId: BIN.id });
  // The past date makes this garment overdue, and the text for that marks its row for the
  // observer.
  await database.orders.modify("8", (order) => ({ ...order, promisedDeliveryDate: "2020-01-01" }));
  const seen: string[] = [];
  const rowsOf = (lane: string) => all(`#${lane} tbody tr`);
  // Records each state of the page as visible rows, whether the overdue row is present, and
  // whether the lower lane is shown. Collapsed rows are left out of the count but still searched
  // for the overdue text, so that row is noticed even while collapsed. Nothing is recorded before
  // the first row exists.
  const look = new MutationObserver(() => {
    const rows = rowsOf("shelf-lane-to-shelve");
    const holds = rows.some((row) => row.textContent.includes(t.shelvesOverdue));
    const isBelowShown = !document.querySelector("#shelf-lane-on-shelf")?.closest("[hidden]");
    if (rows.length > 0)
      seen.push(`${rows.filter((row) => !row.matches(".collapse")).length} ${holds} ${isBelowShown}`);
  });
  // Starts before the screen is rendered, so the first drawing is seen too. Attributes are watched
  // because rows and lanes can be revealed by a change of class or `hidden` alone.
  look.observe(document.body, { subtree: true, childList: true, attributes: true });
  const session = sessionOf(user, storeId);
  const { remove } = renderScreen(<ShelvesScreen />, { database, terminal: { brandId, deviceId: "T1" }, session });
  // Disconnects first, so that removing the screen is not recorded.
  onTestFinished(() => (look.disconnect(), remove()));
  await vi.waitFor(() => expect(seen.at(-1)).toBe("8 true true"));
  // The set drops repeats but keeps the order of first appearance, so this allows just two states,
  // one after the other. An intermediate one such as "8 true false" would fail.
  expect([...new Set(seen)]).toEqual(["5 true false", "8 true true"]);
});
