/*
 * Exercises the whole preview, from resolving a design to drawing, printing and customising it,
 * against a test till and with drawing itself replaced. Before each test a new till gets one user
 * and one tile; the test then inserts its designs and calls `show`, which renders a draft whose
 * picked design lives in React state. Designs go in before `show` where the first render should
 * find them, while later database changes check that the open preview follows. Waiting helpers
 * cover the lazy modules and database reads in between.
 */
import { act, useState } from "react";
import { toast } from "sonner";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { answering, asked, aSet, aTile, ordering } from "#pattern/testing/documents.ts";
import type { AttributeChain } from "#shared/business/pricing/attribute-chain.ts";
import { appError } from "#shared/errors.ts";
import { seedPrintingHalted } from "#ui/boot/printing-halted.ts";
import { typeInto, untilShown } from "#ui/components/testing.tsx";
import { ThemeProvider } from "#ui/components/theme.tsx";
import * as setWrites from "#ui/db/tappe/set-writes.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { openTestTill } from "#ui/db/testing/till.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import type { PreviewPlan } from "#ui/features/image-libraries/preview-plan.ts";
import { PatternPreview } from "#ui/features/tappe/preview/PatternPreview.tsx";
import type { PreviewedGarment } from "#ui/features/tappe/preview/useTappeSetResolution.ts";
import { PERSON, renderScreen, WORDS } from "#ui/screens/testing.tsx";
import { fill } from "#ui/strings/fill.ts";
import { standInForHost } from "#ui/testing/host.ts";

// This DOM cannot draw. The pictures and the builder's canvas are tested in a browser.
vi.mock("#ui/images/sheet-pictures.ts", () => ({ drawSheetPicture: () => new Promise(() => {}) }));
vi.mock("#ui/builder/parts.ts", () => ({
  createParts: () => ({ render() {}, isResizing: () => false, startStyles() {}, async start() {} }),
}));

/**
 * Shared by the waits here, since content may need several lazy imports and database reads before
 * it appears.
 */
const WAIT = { timeout: 20_000 };
/**
 * With neither parts nor gaps the preview starts on the set view, so most tests need not switch to
 * the sheet first.
 */
const NO_LAYERS: PreviewPlan = { parts: [], gaps: [], unmappedLibraries: [] };
/**
 * Code 7 has a tile from `beforeEach`, while 999 has none until the size test adds it. One lane is
 * therefore drawn and the other reports a missing code.
 */
const { entries } = answering({ edge: "7", lace: "999" });
const classic = aSet({
  brandId: "b",
  isDefault: true,
  groupBindings: [asked("ring-1", "edge"), asked("ring-2", "lace"), asked("@set", "design")],
});

let database: TillDatabase;
let shown: ReturnType<typeof renderScreen>;
beforeEach(async () => {
  standInForHost({ "app:hold-quit": () => undefined });
  ({ database } = await openTestTill());
  await database.users.insert(PERSON);
  await database.tappe_tiles.insert(aTile("7", { brandId: "b" }));
});
// The halt is set outside the rendered tree, so removing the screen would not lift it for the next
// test.
afterEach(() => {
  shown.remove();
  seedPrintingHalted(false);
});

/**
 * Each test names only what differs from a new draft without picture layers. Giving `ordered` also
 * turns `isDraft` off.
 */
interface Shown {
  readonly plan?: PreviewPlan;
  readonly minSelections?: number;
  readonly copiedSetId?: string;
  readonly ordered?: PreviewedGarment["ordered"];
}

function show({ plan = NO_LAYERS, minSelections = 0, copiedSetId = "", ordered }: Shown = {}) {
  // The `design` field has no options in the chain, so any design picked here is one that the form
  // does not offer.
  const fields = [
    ...["edge", "lace"].map((id) => documentFor("attribute_fields", { id, inputType: "TEXT", active: true })),
    documentFor("attribute_fields", { id: "design", inputType: "SELECT", active: true, minSelections }),
    documentFor("attribute_fields", { id: "size", inputType: "NUMBER", active: true }),
  ];
  const chain: AttributeChain = { groups: [], fields, options: [], storePrices: [] };
  // Holds the pick as an order form would: `onPick` changes the state, and the preview resolves
  // again with the new id. Entries stay fixed, because `onEntry` does nothing.
  function Draft() {
    const [pickedSetId, onPick] = useState<string | undefined>(copiedSetId);
    return (
      <PatternPreview
        garment={{ businessLine: "tappe", chain, entries, pickedSetId, isDraft: !ordered, ordered }}
        plan={plan}
        adjust={{ fields, entries, onEntry: () => {}, onPick }}
        exportName={{ customerName: "Mina" }}
        onConfigure={() => {}}
      />
    );
  }
  shown = renderScreen(
    <ThemeProvider>
      <Draft />
    </ThemeProvider>,
    { database },
  );
}

const untilLoaded = (text: string) => untilShown(text, WAIT);
/**
 * An `aria-label` wins over the text, and the match is exact. With several matches, the first in
 * document order is taken.
 */
const button = (name: string) =>
  [...document.querySelectorAll("button")].find((one) => (one.getAttribute("aria-label") ?? one.textContent) === name);

/**
 * Waits for the button first, then clicks inside `act`, so React has applied the state changes
 * before the test goes on.
 */
async function press(name: string) {
  const found = await vi.waitUntil(() => button(name), WAIT);
  await act(async () => found.click());
}

// A single gap is enough to count as having layers, so the waiting text shows although the default
// design could be drawn.
test("a line with picture layers starts on its pictures", async () => {
  await database.tappe_sets.insert(classic);
  show({ plan: { ...NO_LAYERS, gaps: [{ layerId: "collar", reason: "unfilled", label: "Collar" }] } });
  await untilLoaded(WORDS.tappeViewSet);
  expect(document.body.textContent).toContain(WORDS.previewWaitingForCodes);
});

// Rejecting the host's print call lets one test check both the document that was sent and the
// message after the failure.
test("the customer's paper lists the codes that were drawn; a failed print is announced", async () => {
  const print = vi.fn<() => Promise<never>>(() => Promise.reject(appError("INTERNAL_ERROR", "Out of paper.")));
  standInForHost({ "print:document": print });
  await database.brands.insert(
    documentFor("brands", { id: "b", countryCode: "IR", currencyCode: "IRT", deletedAt: "" }),
  );
  await database.tappe_sets.insert(classic);
  show();
  // The bar shows before it has read the brand, which a paper needs.
  await vi.waitFor(async () => {
    // `waitFor` repeats this callback, so the guard stops further presses once a print has been
    // requested. Early presses may come to nothing while the brand is still being read.
    if (print.mock.calls.length === 0) await press(WORDS.tappePrintCustomer);
    expect(print).toHaveBeenCalled();
  }, WAIT);
  await vi.waitFor(() => expect(toast.getToasts()).toMatchObject([{ title: WORDS.printFailed }]), WAIT);
  // Code 999 was answered but has no tile, so the paper lists 7 alone. The outer array with a
  // single entry also proves that printing was requested once.
  expect(print.mock.calls).toMatchObject([
    [{ job: { documents: [{ heading: { customerName: "Mina" }, codes: ["7"] }] } }],
  ]);

  // Halting while the screen is open checks that the button picks up its notice without a new
  // render from the test.
  act(() => seedPrintingHalted(true));
  const noticeId = button(WORDS.tappePrintCustomer)?.getAttribute("aria-describedby") ?? "";
  expect(document.getElementById(noticeId)?.textContent).toBe(WORDS.printingHaltedNotice);
});

test("the first design is created as the default and opens for customising; a refused last save is reported", async () => {
  const showError = vi.spyOn(toast, "error");
  show();
  const create = await vi.waitUntil(() => button(WORDS.designCreate), WAIT);
  // Both clicks fall in one `act`, so the second does not wait for the first creation to finish.
  // No error may come of it.
  act(() => {
    create.click();
    create.click();
  });
  await untilLoaded(WORDS.tdUpToDate);
  expect(showError).not.toHaveBeenCalled();
  const [created] = await database.tappe_sets.find({ selector: { brandId: "b" } }).exec();
  expect(created).toMatchObject({ name: WORDS.designBlankName, isDefault: true });

  await press(WORDS.tdLinksShow);
  await press(WORDS.tdSrcField);
  await untilLoaded(WORDS.tdPickFieldNone);
  // Replaced only after the builder has opened, so the creation is really saved and just the later
  // change is refused.
  vi.spyOn(setWrites, "saveSet").mockResolvedValue({ ok: false, code: "FAILED", params: {} });
  await press(WORDS.tdSrcNone);
  // Leaving the builder is what brings up the unsaved change. The message must stay until
  // dismissed, hence the endless duration.
  await press(WORDS.modeView);
  const message = fill(WORDS.customiseLastSaveFailed, { name: WORDS.designBlankName });
  const staying = { description: WORDS.tdErrFailed, duration: Infinity };
  await vi.waitFor(() => expect(showError).toHaveBeenCalledWith(message, staying), WAIT);
});

// The same pick leads to different notes: with no required answer the design is merely not saved,
// and with one required the form needs an option for it.
test.each([
  [0, WORDS.designNotSaved],
  [1, WORDS.designNeedsOption],
])("picking a design that the form does not offer shows a note (required answers: %i)", async (minSelections, note) => {
  await database.tappe_sets.insert(classic);
  await database.tappe_sets.insert(aSet({ id: "rose", name: "Rose", brandId: "b" }));
  show({ minSelections });
  await untilLoaded(WORDS.tappeLanesFilled);
  await press(WORDS.previewExpandAction);
  await press("Rose");
  await expect.poll(() => document.body.textContent, WAIT).toContain(note);
});

// Both ways in which a design can vanish must give the same notice.
test.each([
  ["retired", { active: false }],
  ["deleted", { deletedAt: "2026-01-01T00:00:00.000Z" }],
])("a copy of a garment whose design was %s since says so beside the drawing", async (_what, change) => {
  // `classic` is there to fall back on. `GarmentPreview` shows the notice only when the
  // resolution's source is "default", so without it this test would not cover that path.
  await database.tappe_sets.insert(classic);
  await database.tappe_sets.insert(aSet({ id: "rose", name: "Rose", brandId: "b", ...change }));
  show({ copiedSetId: "rose" });
  const notice = fill(WORDS.designNotFound, { name: "Rose" });
  await expect.poll(() => document.body.textContent, WAIT).toContain(notice);
});

// Binds the `jeegWidth` parameter to the numeric `size` field, which gives the dialog a decimal
// box to type in.
test("a size that was set in the enlarged preview is written already, so closing it asks nothing", async () => {
  await database.tappe_sets.insert({ ...classic, paramBindings: [{ paramKey: "jeegWidth", fieldId: "size" }] });
  show();
  await untilLoaded(WORDS.tappeLanesFilled);
  await press(WORDS.previewExpandAction);
  const box = await vi.waitUntil(
    () => document.querySelector<HTMLInputElement>("[role=dialog] [inputmode=decimal]"),
    WAIT,
  );
  // The dialog is closed straight after typing, without leaving the box first. That it disappears
  // shows that no question about typed text stood in the way.
  typeInto(box, "412.12345");
  await press(WORDS.close);
  await vi.waitFor(() => expect(document.querySelector("[role=dialog]")).toBeNull());
});

test("a drawing that is too large to be saved with the order says so", async () => {
  await database.tappe_sets.insert(classic);
  show();
  await untilLoaded(WORDS.tappeLanesFilled);
  expect(document.body.textContent).not.toContain(WORDS.tappeTooDetailed);
  // Five paths of 190,000 characters make 950,000 for a tile. Changing tile 7 and adding 999 puts
  // that much in both lanes, about 1.9 million characters together.
  const paths = Array.from({ length: 5 }, () => "M0 0 L1 1 Z".padEnd(190_000));
  await database.tappe_tiles.modify("7", (tile) => ({ ...tile, paths }));
  await database.tappe_tiles.insert(aTile("999", { brandId: "b", paths }));
  await untilLoaded(WORDS.tappeTooDetailed);
});

test("designs that could not be read are not shown as a garment without pictures", async () => {
  // Throwing from `find` stands for a failed read. The set view must then show the error and leave
  // out the body that speaks of missing pictures.
  vi.spyOn(database.tappe_sets, "find").mockImplementation(() => {
    throw new Error("disk");
  });
  show();
  await untilLoaded(WORDS.errorUnexpected);
  expect(document.body.textContent).not.toContain(WORDS.previewNothingConfigured);
});

test("a garment that was ordered without a drawing is drawn once its design is chosen, and an empty design says what it lacks", async () => {
  await database.tappe_sets.insert(classic);
  await database.tappe_sets.insert(aSet({ id: "rose", name: "Rose", brandId: "b" }));
  // An order that carries no saved design: nothing is resolved, so there is no switch between
  // views until one is chosen.
  show({ ordered: ordering(undefined as never, answering({ edge: "7", lace: "999" })) });
  await untilLoaded(WORDS.designNotDrawn);
  expect(button(WORDS.tappeViewSet)).toBeUndefined();
  // Rose is given no bindings here, so after the pick each of its lanes is unbound and the sheet
  // says that the design is empty.
  await press("Rose");
  await untilLoaded(WORDS.tappeLanesEmpty);
  expect(document.body.textContent).not.toContain(WORDS.designNotDrawn);
});
