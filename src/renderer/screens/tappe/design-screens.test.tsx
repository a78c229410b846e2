/*
 * Draws the list, library and editor screens over a test database, and checks both what the page
 * says and what is stored. The setup opens a new till and stores the signed-in person for every
 * test, and the teardown removes the screen that show kept. Tests put designs and strips straight
 * into the database, before the screen is drawn or while it is open. A write of the second kind
 * plays the part of a change made elsewhere.
 */
import { act, type ReactNode } from "react";
import { Navigate, Route, Routes, useLocation } from "react-router";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { aSet, aTile, fixed } from "#pattern/testing/documents.ts";
import type { TappeSet } from "#shared/collections/tappe-set/tappe-set.schema.ts";
import { TAPPE_SET_CHOICE_GROUP } from "#shared/constants/patterns.ts";
import { typeInto, untilShown } from "#ui/components/testing.tsx";
import { ThemeProvider } from "#ui/components/theme.tsx";
import { openTestTill } from "#ui/db/testing/till.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { tappeWriteErrorText } from "#ui/features/tappe/write-error-text.ts";
import { TappeEditorScreen } from "#ui/screens/tappe/editor/TappeEditorScreen.tsx";
import { TappeLibraryScreen } from "#ui/screens/tappe/library/TappeLibraryScreen.tsx";
import { TappeListScreen } from "#ui/screens/tappe/list/TappeListScreen.tsx";
import { buttonNamed, PERSON, renderScreen, WORDS } from "#ui/screens/testing.tsx";
import { standInForHost } from "#ui/testing/host.ts";

// This DOM cannot draw. The canvas and the panels are tested in a browser.
vi.mock("#ui/builder/parts.ts", () => ({
  createParts: () => ({ render() {}, isResizing: () => false, startStyles() {}, async start() {} }),
}));

/**
 * Passed to every poll and wait here. Text appears only after database reads, and the editor's
 * also after a lazy import.
 */
const WAIT = { timeout: 20_000 };

let database: TillDatabase;
let shown: ReturnType<typeof renderScreen>;
beforeEach(async () => {
  standInForHost({ "app:hold-quit": () => undefined });
  ({ database } = await openTestTill());
  await database.users.insert(PERSON);
});
// Two tests remove their screen themselves to see what closing does, so remove runs twice for them
// and has to bear it.
afterEach(() => shown.remove());

const show = (screen: ReactNode) => (shown = renderScreen(<ThemeProvider>{screen}</ThemeProvider>, { database }));
/**
 * Without fields this stores an active design with the id "set", which storedSet reads back. Tests
 * that need a second design pass their own id.
 */
const addSet = (fields: Partial<TappeSet> = {}) =>
  act(() => database.tappe_sets.insert(aSet({ brandId: "b", ...fields })));
const untilLoaded = (text: string) => untilShown(text, WAIT);
/**
 * The cast hides that nothing may match. A test that polls for an element not yet drawn still
 * needs the optional chaining.
 */
const box = (selector: string) => document.querySelector<HTMLInputElement>(selector) as HTMLInputElement;
const storedSet = () => database.tappe_sets.get("set");

/**
 * Prints the query string into the page, where a test can read the router's location.
 */
function Query() {
  return <output>{useLocation().search}</output>;
}

// The stored design is retired, so the new one counts as the first although the list is not empty.
// The redirect is there to supply the router state that a link from an order would carry.
test("the first design, asked for from an order, becomes the default, and the link back to the order stays", async () => {
  await addSet({ active: false });
  show(
    <Routes>
      <Route path="/here" element={<Navigate to="/tappe?new=1" state={{ returnTo: "/orders/new" }} />} />
      <Route path="/tappe" element={[<TappeListScreen key="list" />, <Query key="query" />]} />
    </Routes>,
  );
  await untilLoaded(WORDS.tdMakeDefaultFirst);
  typeInto(box("[role=dialog] input"), "Rose");
  act(() => box("[role=dialog] [type=submit]").click());
  // An empty query shows that the list has dropped "?new=1" from its address. The link is looked
  // for after that, since the change of address could have lost the router state.
  await vi.waitFor(() => expect(box("output").textContent).toBe(""), WAIT);
  expect(box("a[href='/orders/new']").textContent).toBe(WORDS.tdBackToOrder);
  // A function, so that each poll reads the cards anew. The new default is expected before the
  // retired design, though it was stored later.
  const cards = () => [...document.querySelectorAll("li")].map((card) => card.getAttribute("aria-label"));
  await expect.poll(cards, WAIT).toEqual(["Rose", "Classic"]);
  expect(box("li").textContent).toContain(WORDS.tdDefaultBadge);
});

test("without any design the list says so, and offers the first", async () => {
  show(<TappeListScreen />);
  await untilLoaded(WORDS.tdEmptyTitle);
  act(() => buttonNamed(WORDS.tdNewDesign)?.click());
  await expect.poll(() => box("[role=dialog]")?.textContent, WAIT).toContain(WORDS.tdMakeDefaultFirst);
});

test("an import into the empty library that is refused half way says why, and what was saved", async () => {
  show(<TappeLibraryScreen />);
  await untilLoaded(WORDS.tdLibEmptyTitle);
  act(() => buttonNamed(WORDS.tdImportButton)?.click());
  await untilLoaded(WORDS.tdImportHelp);
  // One tile more than the 40 that fit in a batch, so that the import needs two batches, of 40 and
  // 1.
  const tiles = Array.from({ length: 41 }, (_, id) => ({ id, widthUnits: 9, heightUnits: 4, paths: ["M0 0 L9 4 Z"] }));
  const picker = box("input[type=file]");
  // A script cannot fill a file input with files of its own, so the property is defined over the
  // element's own and the change event is sent by hand.
  Object.defineProperty(picker, "files", { value: [new File([JSON.stringify(tiles)], "library.json")] });
  act(() => void picker.dispatchEvent(new Event("change", { bubbles: true })));
  await untilLoaded(`${WORDS.tdImportRun}: 41`);

  // Each batch looks its user up.
  vi.spyOn(database.users, "get").mockResolvedValueOnce(PERSON).mockResolvedValueOnce(undefined);
  // The first batch finds the user and stores 40 tiles. The second gets undefined and stops the
  // import with RECORD_NOT_FOUND, so one tile is left over.
  act(() => buttonNamed(WORDS.tdImportRun)?.click());
  await untilLoaded(`${tappeWriteErrorText(WORDS, "RECORD_NOT_FOUND")} ${WORDS.tdImpStopped}`);
  expect(document.body.textContent).toContain(`${WORDS.tdImpAdded}: 40`);
  expect(document.body.textContent).not.toContain(WORDS.tdImportDone);

  // Both prepared answers are used up, so the user is found again. All 41 tiles are sent once
  // more: the 40 stored ones count as unchanged and the last one is added.
  act(() => buttonNamed(WORDS.tdImportRun)?.click());
  await untilLoaded(`${WORDS.tdImpAdded}: 1 · ${WORDS.tdImpUpdated}: 0 · ${WORDS.tdImpUnchanged}: 40`);
  expect(document.body.textContent).not.toContain(WORDS.tdImpStopped);
});

// The form edits the code while the name changes in the database. The stored strip must end with
// both, code "70" and name "Rose", so saving may not write back the strip as it was when the form
// opened.
test("a strip's code that is being typed stays when the strip changes elsewhere, and saving it keeps that change", async () => {
  await act(() => database.tappe_tiles.insert(aTile("7", { brandId: "b" })));
  show(<TappeLibraryScreen />);
  await untilLoaded(WORDS.tdRetire);
  act(() => box(`[aria-label="${WORDS.tdEdit} 7"]`).click());
  typeInto(box("li form input"), "70");
  await act(() => database.tappe_tiles.modify("7", (tile) => ({ ...tile, name: "Rose", version: tile.version + 1 })));
  await vi.waitFor(() => expect(box("li form input").value).toBe("70"), WAIT);
  act(() => box("li form [type=submit]").click());
  await expect.poll(() => database.tappe_tiles.get("7"), WAIT).toMatchObject({ code: "70", name: "Rose" });
});

test("the editor opens when its design arrives, keeps a change from elsewhere, and saves a name typed as it closes", async () => {
  show(<TappeEditorScreen setId="set" />);
  await untilLoaded(WORDS.tdNotHereYet);
  // Stored only after the screen has said that the design is missing, so the editor has to open
  // from a live read.
  const { version } = await addSet();
  await untilLoaded(WORDS.tdUpToDate);
  // The version is left as it was, so the version + 1 expected below stands for a single save by
  // the editor.
  await act(() => database.tappe_sets.modify("set", (set) => ({ ...set, unit: "in" })));
  typeInto(box(`[aria-label="${WORDS.tdNameLabel}"]`), " Rose ");
  // Closes the screen straight after typing, so that the name goes out through the field's cleanup
  // and need not wait for its timer. The spaces around " Rose " must be gone from what is stored.
  shown.remove();
  await expect.poll(storedSet, WAIT).toMatchObject({ name: "Rose", unit: "in", version: version + 1 });
});

test("the editor says that its design was changed elsewhere, and shows the change when asked", async () => {
  await addSet();
  show(<TappeEditorScreen setId="set" />);
  await untilLoaded(WORDS.tdUpToDate);
  typeInto(box(`[aria-label="${WORDS.tdNameLabel}"]`), "Rose");
  // The editor's own save also comes back as a changed design, and must not be taken for a
  // conflict.
  await untilLoaded(WORDS.tdSavedState);
  expect(document.body.textContent).not.toContain(WORDS.tdErrConflict);
  // Only the name differs and the version stays the same, so the notice cannot depend on a higher
  // version.
  await act(() => database.tappe_sets.modify("set", (set) => ({ ...set, name: "Tulip" })));
  await untilLoaded(WORDS.tdErrConflict);
  act(() => buttonNamed(WORDS.tdReload)?.click());
  await untilLoaded(WORDS.tdUpToDate);
  expect(box(`[aria-label="${WORDS.tdNameLabel}"]`).value).toBe("Tulip");
});

test("a design that is made the default in its editor shows the question that it takes over", async () => {
  // No question with the id "gone" is stored, so once the editor shows this choice it has to say
  // that the field is missing. That text is the sign that the choice arrived.
  const choice = { groupId: TAPPE_SET_CHOICE_GROUP, source: "field", fieldId: "gone" } as const;
  await addSet();
  await addSet({ id: "former", name: "Former", isDefault: true, groupBindings: [choice] });
  show(<TappeEditorScreen setId="set" />);
  await untilLoaded(WORDS.tdRememberNone);
  act(() => buttonNamed(WORDS.tdSetDefault)?.click());
  await untilLoaded(WORDS.tdFieldGone);
  expect(document.body.textContent).not.toContain(WORDS.tdErrConflict);
  // The choice was stored on the former default, and is now on the design that replaced it.
  expect(await storedSet()).toMatchObject({ groupBindings: [choice] });
});

test("undo in the builder brings back the strip that the links panel replaced, and its link with it", async () => {
  await act(() => database.tappe_tiles.insert(aTile("rose", { brandId: "b" })));
  const groupBindings = [fixed("ring-1", "rose")];
  await addSet({ groupBindings });
  show(<TappeEditorScreen setId="set" />);
  await untilLoaded(WORDS.tdUpToDate);
  const row = [...document.querySelectorAll("li")].find((group) => group.textContent.includes("rose"));
  // Changing the source to a field drops the fixed strip, and with no field chosen yet the group
  // has no link at all. Hence the empty list expected next.
  act(() => [...row!.querySelectorAll("button")].find((button) => button.textContent === WORDS.tdSrcField)?.click());
  await expect.poll(storedSet, WAIT).toMatchObject({ groupBindings: [] });
  // The builder draws inside a shadow root, which a query on the document does not enter.
  act(() => box("[data-owns-keys]").shadowRoot?.querySelector<HTMLElement>("[data-ref=undo]")?.click());
  await expect.poll(storedSet, WAIT).toMatchObject({ groupBindings });
});

test("a size that the template does not list is dropped on opening", async () => {
  // The sample's own sizes are the ones that the template lists, so the count must fall back to
  // theirs.
  const { params } = aSet();
  await addSet({ params: [...params, { key: "gone", value: 1 }] });
  show(<TappeEditorScreen setId="set" />);
  await untilLoaded(WORDS.tdSavedState);
  expect((await storedSet())?.params).toHaveLength(params.length);
});

test("a newer till's design is not opened, so it loses nothing", async () => {
  const stored = await addSet({ templateVersion: 2, params: [{ key: "newer", value: 1 }] });
  show(<TappeEditorScreen setId="set" />);
  await untilLoaded(WORDS.tappeUnavailable);
  // Closing is when a pending save would go out, so the stored design is compared after it, whole
  // and with its version.
  shown.remove();
  expect(await storedSet()).toEqual(stored);
});
