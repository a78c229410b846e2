/*
 * Takes embroidery designs through their whole life on one till: tiles are imported from a file
 * and from traced pictures, bound to a new design, renamed and retired, and finally frozen into an
 * order. The tests share the till, the cashier and the archive, and must run in order, because
 * strips 701 and 702 come from the second test, the design Lotus from the third, and code 700 from
 * the fourth. Actions go through the screens, while the results are mostly read from the head
 * office archive, where they arrive later and so are polled for.
 */
import { hash } from "node:crypto";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Locator } from "playwright-core";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { STRIP_LIBRARY } from "#dev/shop/description.ts";
import { t as builderText, withLang } from "#pattern/strings/lookup.ts";
import { fill } from "#ui/strings/fill.ts";
import { Cashier } from "./cashier.ts";
import { chooseWith, drawStrip, openDesigns, openLibrary, writeFolder } from "./design-screens.ts";
import { MovableClock } from "./movable-clock.ts";
import { exportedFile, startEmbroideredGarment } from "./preview-page.ts";
import { type RunningTill, startTill } from "./running-till.ts";

/* One scenario, in order: from a folder of pictures to the sheet of an order whose design has since been retired. */

const WAIT = { timeout: 40_000, interval: 50 };

/**
 * The till runs on this clock, which lets the last test move it a year ahead while the till is
 * down.
 */
const clock = new MovableClock(new Date().toISOString());
let till: RunningTill;
let cashier: Cashier;
beforeAll(async () => {
  till = await startTill({ clock });
  cashier = await Cashier.pairAndSignIn(till);
});
afterAll(async () => {
  await till.stop();
  clock.stop();
});

const shoot = (name: string) => till.page.screenshot({ path: `artefacts/designs/${name}.png` });
/**
 * The exact match keeps a name from also finding cards whose longer names contain it.
 */
const card = (name: string) => till.page.getByRole("listitem", { name, exact: true });
const tileOf = (code: string) => till.office.archive.all("tappe_tiles").find((tile) => tile.code === code);
/**
 * Found by its name, so this is undefined before the design has arrived and would be again if a
 * rename were saved. The last test leans on that when a taken name is refused.
 */
const lotus = () => till.office.archive.all("tappe_sets").find(({ name }) => name === "Lotus");
const bindingOf = (id: string) => lotus()?.groupBindings.find(({ groupId }) => groupId === id);

function ring(n: number): Locator {
  const links = till.page.getByRole("region", { name: cashier.t.tdLinksTitle });
  return links.getByRole("listitem").filter({ hasText: fill(cashier.t.tdGroupRing, { n }) });
}

/**
 * Binds a ring to one fixed tile; the editor must already be open with its links showing. Waiting
 * for the dialog to go keeps the next key press from landing in it.
 */
async function fixRing(n: number, code: string): Promise<void> {
  const { page, t, dialog } = cashier;
  await ring(n).getByRole("button", { name: t.tdSrcFixed }).press("Enter");
  await cashier.enter(page.getByRole("searchbox", { name: t.tdSearchTiles }), code);
  await cashier.use(dialog.getByRole("button", { name: code }));
  await dialog.waitFor({ state: "detached" });
}

async function openLotus(): Promise<void> {
  await openDesigns(cashier);
  await cashier.use(card("Lotus").getByRole("link"));
  await till.page.getByText(cashier.t.tdUpToDate, { exact: true }).waitFor();
}

test("a library file from outside: what is refused is named, also far down, and the rest is imported", async () => {
  const { t, dialog } = cashier;
  // The default path is a plain triangle that passes the import, so a tile is refused just for the
  // part a case replaces.
  const tile = (code: string, path = "M0 0 L9 0 L5 5 Z") => ({ code, widthUnits: 10, heightUnits: 5, paths: [path] });
  // Of these 64 tiles 4 are refused and 60 remain. The path of "huge" runs to 1,000,004
  // characters, 4 plus 200,000 times 5. "G7" comes last and clashes with "g7", so codes are
  // compared without regard to case, and the problem is named even at the end of a long list.
  const tiles = [
    tile("script", "<script>alert(1)</script>"),
    tile("../up"),
    tile("huge", `M0 0${" L1 1".repeat(200_000)}`),
    ...Array.from({ length: 60 }, (_, n) => tile(`g${n}`)),
    tile("G7"),
  ];
  const file = join(till.userData, "library.json");
  await openLibrary(cashier);
  await cashier.use(cashier.button(t.tdImportButton));
  // A file that is not JSON comes first, to show that the dialog stays usable and accepts the next
  // choice.
  writeFileSync(file, "{ broken");
  await chooseWith(cashier, t.tdImportChoose, file);
  await dialog.getByText(t.tdImportBad).waitFor();
  writeFileSync(file, JSON.stringify({ tiles }));
  await chooseWith(cashier, t.tdImportChoose, file);

  const problems = { script: t.tdImpProbPath, "../up": t.tdImpProbCode, huge: t.tdImpProbLarge, G7: t.tdImpProbDup };
  // Both filters apply to the same list item, so a reason shown beside some other code does not
  // count.
  for (const [code, problem] of Object.entries(problems))
    await dialog.getByRole("listitem").filter({ hasText: code }).filter({ hasText: problem }).waitFor();
  // This name with a space keeps the import button disabled. "Outside" is accepted, and is stored
  // in lower case, as the filter on the archive below shows.
  await cashier.enter(dialog.getByLabel(t.tdImportLibrary), "From Outside");
  expect(await cashier.button(t.tdImportRun).isDisabled()).toBe(true);
  await shoot("import-file");
  await cashier.enter(dialog.getByLabel(t.tdImportLibrary), "Outside");
  await cashier.use(cashier.button(`${t.tdImportRun}: 60`));
  await dialog.getByText(`${t.tdImpAdded}: 60`).waitFor();
  await dialog.getByText(`${t.tdImpSame}: 60`).waitFor();
  await cashier.press("Escape");
  const imported = () => till.office.archive.all("tappe_tiles").filter(({ library }) => library === "outside");
  await expect.poll(imported, WAIT).toHaveLength(60);
});

test("a folder of pictures becomes strips; a trace can be stopped, and a broken picture fails alone", async () => {
  const { page, t, dialog } = cashier;
  const [five, eight] = [await drawStrip(page, 5), await drawStrip(page, 8)];
  // 400 copies of the picture that takes more work to trace keep the job running long enough to be
  // stopped.
  const many = Object.fromEntries(Array.from({ length: 400 }, (_, n) => [`${n}.jpg`, eight]));
  await cashier.use(cashier.button(t.tdImportButton));
  await chooseWith(cashier, t.tdTraceChoose, writeFolder(join(till.userData, "many"), many));
  // Waits for a count that starts with 1 to 9, so at least one picture is done before the stop.
  await dialog.getByText(new RegExp(`${t.tdTracing}: [1-9]`)).waitFor();
  await cashier.waitForFocus(cashier.button(t.tdTraceCancel));
  await cashier.press("Enter");
  const tracedLine = await dialog.getByText(`${t.tdTraceFolder}:`).innerText();
  // The stop button had the focus, and focus must remain inside the dialog once the tracing has
  // ended.
  await dialog.and(page.locator(":focus-within")).waitFor();
  // The match turns into text and then a number, so ["37"] gives 37. The import button must offer
  // exactly the pictures traced before the stop.
  const traced = Number(/\d+/.exec(tracedLine));
  expect(traced).toBeLessThan(400);
  await cashier.button(`${t.tdImportRun}: ${traced}`).waitFor();

  // Two pictures become strips, the broken one is named in an alert, and the text file is merely
  // counted as skipped. That leaves 2 to import.
  const files = { "701.jpg": five, "702.jpg": eight, "703.png": "no picture", "notes.txt": "" };
  await chooseWith(cashier, t.tdTraceChoose, writeFolder(join(till.userData, "strips"), files));
  await dialog.getByRole("alert").filter({ hasText: "703.png" }).waitFor();
  await dialog.getByText(`${t.tdTraceSkipped}: 1`).waitFor();
  await cashier.enter(dialog.getByLabel(t.tdImportLibrary), STRIP_LIBRARY);
  await cashier.use(cashier.button(`${t.tdImportRun}: 2`));
  await dialog.getByText(t.tdImportDone).waitFor();
  await shoot("import-folder");
  await cashier.press("Escape");
  await card("701").waitFor();
  await shoot("library");
  await expect
    .poll(() => tileOf("701"), WAIT)
    .toMatchObject({ kind: "strip", library: STRIP_LIBRARY, widthUnits: 240 });
});

test("a new design is bound to a question and made the default; an unlinked lane keeps the question", async () => {
  const { page, t } = cashier;
  const { archive } = till.office;
  // Read before anything changes, because the flag moves to Lotus later. Its name serves as the
  // duplicate, and the question behind its first ring is used again for the new design.
  const former = archive.all("tappe_sets").find(({ isDefault }) => isDefault);
  const fieldId = former?.groupBindings.find(({ groupId }) => groupId === "ring-1")?.fieldId ?? "";
  await openDesigns(cashier);
  await cashier.use(cashier.button(t.tdNewDesign));
  await cashier.enter(page.getByLabel(t.tdNameLabel), former?.name ?? "", "Enter");
  await page.getByText(t.tdErrDuplicate).waitFor();
  // The spaces around the name must be gone when it is stored, since lotus() compares it exactly.
  await cashier.enter(page.getByLabel(t.tdNameLabel), " Lotus ", "Enter");
  await card("Lotus").getByText(t.tdReadinessUnbound).waitFor();
  await card("Lotus").locator("img").waitFor();
  await shoot("list");
  await openLotus();

  await ring(1).getByRole("button", { name: t.tdSrcField }).press("Enter");
  await cashier.use(ring(1).getByRole("combobox"));
  await page.getByRole("option", { name: archive.get("attribute_fields", fieldId)?.label ?? "" }).press("Enter");
  await fixRing(2, "702");
  await cashier.use(ring(1).getByRole("button").first());
  await cashier.use(cashier.button(t.tdLinksHide));
  // The pattern builder has its own texts, so the label is looked up there, in Persian, and not in
  // the cashier's strings.
  await cashier.use(cashier.button(withLang("fa", () => builderText("insp.unlinkLane"))));
  await cashier.use(cashier.button(t.tdLinksShow));
  await cashier.use(cashier.button(t.tdSetDefault));
  await page.getByText(t.tdSavedState, { exact: true }).waitFor();
  await shoot("editor");

  // The unlinked lane gets a group of its own, with an id that starts with "solo:". There must be
  // exactly one, and it must still point to the question that ring 1 was bound to.
  const solo = () => lotus()?.groupBindings.filter(({ groupId }) => groupId.startsWith("solo:"));
  await expect.poll(solo, WAIT).toMatchObject([{ source: "field", fieldId }]);
  expect(bindingOf("ring-2")).toMatchObject({ source: "fixed", tileId: tileOf("702")?.id });
  // Making Lotus the default has to take the flag from the former design, so the list holds one
  // name.
  const defaults = () => archive.all("tappe_sets").filter(({ isDefault }) => isDefault);
  await expect.poll(() => defaults().map(({ name }) => name), WAIT).toEqual(["Lotus"]);
});

test("a strip that a design uses cannot be retired; another is renamed, retired and brought back", async () => {
  const { page, t } = cashier;
  await openLibrary(cashier);
  // "70" is part of 701, 702 and the later 700, so a search for it keeps all of them in view.
  await cashier.type("70");
  // Ring 2 of Lotus is fixed to this strip, so it stays, and its card links to the design that
  // holds it.
  await cashier.use(card("702").getByRole("button", { name: t.tdRetire }));
  await card("702").getByRole("link", { name: "Lotus" }).waitFor();
  await cashier.use(cashier.button(`${t.tdEdit} 701`));
  await cashier.enter(page.getByRole("textbox", { name: t.tdFieldCode, exact: true }), "702", "Enter");
  await card("701").getByText(t.tdErrDuplicate).waitFor();
  await shoot("library-refusals");
  await cashier.enter(page.getByRole("textbox", { name: t.tdFieldCode, exact: true }), "700", "Enter");
  await cashier.use(card("700").getByRole("button", { name: t.tdRetire }));
  await card("700").waitFor({ state: "detached" });
  await cashier.use(cashier.button(t.tdShowRetired));
  await cashier.use(card("700").getByRole("button", { name: t.tdRestore }));
  await card("700").getByRole("button", { name: t.tdRetire }).waitFor();
  // Renaming changes the code alone: the tile is found under 700 but still bears the name 701 from
  // its picture.
  await expect.poll(() => tileOf("700"), WAIT).toMatchObject({ active: true, name: "701" });
});

test("an order keeps its sheet byte for byte after its design is changed and retired", async () => {
  const { page, t } = cashier;
  const { stripBox, drawnSheet } = await startEmbroideredGarment(cashier);
  // Ring 1 takes its strip from the answer to the question, here 700, while ring 2 is fixed to
  // 702. Both therefore end up in the order's frozen design.
  await cashier.enter(stripBox, "700", "Tab");
  await drawnSheet.waitFor();
  await cashier.openPayment();
  const order = await cashier.orderAtHeadOffice(await cashier.confirmPayment());
  const frozen = await vi.waitUntil(
    () => till.office.archive.all("garment_designs").find(({ orderId }) => orderId === order.id),
    WAIT,
  );
  expect(frozen.setName).toBe("Lotus");
  expect(frozen.tiles.map(({ code }) => code).sort()).toEqual(["700", "702"]);

  // Exports the sheet in three formats, one after another, and returns their digests. Equal
  // digests mean equal bytes. It needs the order's page open, and closes the dialog so that the
  // caller can move on.
  async function exportSheet() {
    await cashier.use(cashier.button(t.gdButtonLabel.split("{")[0] ?? ""));
    const digests = [];
    for (const kind of ["svg", "png", "ai"] as const) digests.push(hash("sha256", await exportedFile(cashier, kind)));
    await cashier.press("Escape");
    await cashier.dialog.waitFor({ state: "detached" });
    return digests;
  }
  // The address is built from the page's current one at each call, so it also works after the
  // restart.
  const openOrder = () => till.page.goto(new URL(`/orders/${order.id}`, till.page.url()).href);
  await openOrder();
  const before = await exportSheet();

  // Leaving with a name that is taken loses only the name.
  await openLotus();
  const taken = till.office.archive.all("tappe_sets").find(({ name }) => name !== "Lotus")?.name ?? "";
  await cashier.enter(page.getByLabel(t.tdNameLabel), taken);
  await page.getByText(t.tdErrDuplicate).waitFor();
  await fixRing(1, "103");
  await cashier.use(page.getByRole("link", { name: t.tdAllDesigns }));
  await page.getByText(fill(t.tdNameNotSaved, { name: taken })).waitFor();
  // lotus() still finds the design, so the taken name was not stored, while the change to ring 1
  // made after it was.
  await expect.poll(() => bindingOf("ring-1"), WAIT).toMatchObject({ source: "fixed", tileId: tileOf("103")?.id });

  await openLotus();
  // Frees strip 702 from its last ring, so that the library lets it be retired below, which it
  // refused before.
  await ring(2).getByRole("button", { name: t.tdSrcNone, exact: true }).press("Enter");
  await cashier.use(cashier.button(t.tdRetire));
  await cashier.use(page.getByRole("alertdialog").getByRole("button", { name: t.tdRetire }));
  await page.getByText(t.tdReadOnlyRetired).waitFor();
  await page.getByRole("alertdialog").waitFor({ state: "detached" });
  await shoot("editor-retired");
  await expect.poll(() => [lotus()?.active, bindingOf("ring-2")?.source], WAIT).toEqual([false, "none"]);
  await openLibrary(cashier);
  await cashier.use(card("702").getByRole("button", { name: t.tdRetire }));
  await card("702").waitFor({ state: "detached" });

  // The order is opened again after a restart with the clock 365 days on. By then its design is
  // retired, ring 1 is bound to another tile and 702 is retired too, so matching digests show that
  // the sheet depends on none of them.
  await till.quit();
  await clock.set(new Date(Date.now() + 365 * 86_400_000).toISOString());
  await till.start();
  await cashier.waitForShell();
  await openOrder();
  expect(await exportSheet()).toEqual(before);
  expect(till.pageErrors).toEqual([]);
});
