/*
 * Tests the preview beside the garment form: stacked pictures for a line without designs, the
 * drawn sheet, the design frozen with an order, and the customising of a design. One till and one
 * cashier serve all the tests, so they must run in the order they stand in. The third amends the
 * design that the second has frozen, and the last goes on in the dialog and with the copy that the
 * fourth leaves behind. Drawings are compared as pixels, as SVG without words or as a hash of
 * that, and saved documents are read from the head office's archive.
 */
import { hash } from "node:crypto";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { Locator } from "playwright-core";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { drawSnapshot, exportMetaForSnapshot } from "#pattern/design/draw.ts";
import { snapshotFromGarmentDesign } from "#pattern/design/snapshot.ts";
import { exportSvg } from "#pattern/export/svg.ts";
import { t as builderText, withLang } from "#pattern/strings/lookup.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { fill } from "#ui/strings/fill.ts";
import { Cashier } from "./cashier.ts";
import { exportedFile, startEmbroideredGarment } from "./preview-page.ts";
import { type RunningTill, SCALED_WINDOW, startTill } from "./running-till.ts";

const WAIT = { timeout: 40_000, interval: 50 };

let till: RunningTill;
let cashier: Cashier;
const loaded: string[] = [];
beforeAll(async () => {
  till = await startTill();
  till.page.on("request", (request) => loaded.push(request.url()));
  const { archive } = till.office;
  const { brandId = "", updatedAt = "" } = archive.all("tappe_sets")[0] ?? {};
  const layer = {
    brandId,
    updatedAt,
    deletedAt: "",
    businessLine: "mens",
    kind: "static",
    imageLibrary: "parts",
    active: true,
  } as const;
  // The places in the list become layerOrder 0, 1 and 2. No picture is made for lost, so it is the
  // one the preview later counts as missing.
  archive.commit(
    ["collar", "body", "lost"].map((imageCode, layerOrder) => [
      "design_layers",
      documentFor("design_layers", { ...layer, id: `layer-${imageCode}`, imageCode, layerOrder }),
    ]),
  );
  cashier = await Cashier.pairAndSignIn(till, "store_manager");
});
afterAll(() => till.stop());

const shoot = (name: string) => till.page.screenshot({ path: `artefacts/preview/${name}.png` });
/**
 * Drops text and title elements with their content, which differ with the language and the title
 * given, so that two drawings are compared by their shapes.
 */
const withoutWords = (svg: string) => svg.replaceAll(/<(text|title)\b.*?<\/\1>/g, "");
const setNamed = (name: string) => till.office.archive.all("tappe_sets").find((set) => set.name === name);

test("a line without designs stacks its pictures at one scale, and loads no pattern engine", async () => {
  const { page, t } = cashier;
  await cashier.openNewOrder();
  await cashier.chooseLine("mens");
  await cashier.findCustomer(cashier.customers()[0]?.phone ?? "");
  await cashier.addGarment();
  const pane = page.getByRole("complementary", { name: t.previewTitle });
  await pane.getByText(t.previewUnmappedTitle).waitFor();

  // In a small window the form needs the room until somebody asks for the preview. Beside the open menu it covers the form,
  // and shows what is missing there.
  const menu = page.locator("[data-sidebar=trigger]");
  await till.resize(SCALED_WINDOW);
  await pane.waitFor({ state: "detached" });
  await cashier.use(cashier.button(t.previewShowAction));
  await pane.waitFor();
  await menu.click();
  await pane.waitFor({ state: "detached" });
  await cashier.use(cashier.button(t.previewShowAction));
  await pane.waitFor();
  await cashier.press("F10");
  await pane.waitFor({ state: "detached" });
  await menu.click();
  await till.resize();

  const folder = join(till.userData, "parts");
  for (const [code, width] of Object.entries({ collar: 300, body: 600 })) {
    await page.screenshot({ path: join(folder, `${code}.png`), clip: { x: 700, y: 0, width, height: 200 } });
  }
  till.answerDialogs(folder);
  await till.invoke("library:choose", { library: "parts" });
  await cashier.use(cashier.button(t.previewHideAction));
  await cashier.use(cashier.button(t.previewShowAction));
  await pane.getByText(`${t.previewMissingImages} 1`).waitFor();
  const widthOf = async (shown: Locator) => (await shown.boundingBox())?.width ?? 0;
  const [collar, body] = [pane.getByRole("img", { name: "collar" }), pane.getByRole("img", { name: "body" })];
  // At one scale the widths keep the ratio of 600 to 300, which is 2; if each picture were fitted
  // to the same width by itself, it would be 1. Until both are laid out the quotient is 0,
  // Infinity or NaN, and the poll goes on.
  await expect.poll(async () => (await widthOf(body)) / (await widthOf(collar)), WAIT).toBeCloseTo(2);
  await expect.poll(() => widthOf(body), WAIT).toBeLessThan(await widthOf(pane));
  await shoot("pictures");
  // Shows that the log does catch parts of the program by name, without which the empty list that
  // follows would prove nothing.
  expect(loaded.filter((url) => /NewOrderScreen/.test(url)).length).toBeGreaterThan(0);
  expect(loaded.filter((url) => /templates-|render-sheet|sheet-picture|CustomiseView/.test(url))).toEqual([]);

  await cashier.openPayment();
  await cashier.confirmPayment();
  // splice empties the shared list while reading it, so the one expected 404 does not fail the
  // later tests, which want no errors at all.
  expect(till.pageErrors.splice(0)).toEqual([expect.stringContaining("404")]);
});

test("the sheet follows the answers, and the order freezes the design that was shown", async () => {
  const { page, t, dialog } = cashier;
  const { pane, stripBox, drawnSheet, defaultSet } = await startEmbroideredGarment(cashier);
  const pixels = () => drawnSheet.screenshot().then((picture) => picture.toString("base64"));

  await cashier.enter(stripBox, "999");
  await pane.getByText(t.tappeCodesNotFound).waitFor();
  const withoutStrip = await pixels();
  await cashier.enter(stripBox, "103", "Tab");
  await pane.getByText(t.tappeCodesNotFound).waitFor({ state: "detached" });
  expect(await pixels()).not.toBe(withoutStrip);
  await shoot("panel");

  // The payment is opened and left once before the design is changed, so the frozen set checked
  // below must come from the later confirmation.
  await cashier.openPayment();
  await cashier.press("Escape");
  await dialog.waitFor({ state: "detached" });
  await cashier.use(cashier.button(t.previewExpandAction));
  const other = till.office.archive.all("tappe_sets").find(({ id }) => id !== defaultSet.id);
  await cashier.use(
    dialog.getByRole("group", { name: t.designPickerLabel }).getByRole("button", { name: other?.name ?? "" }),
  );
  // Three decimals are typed and two are kept: the frozen parameter is expected as 4.33.
  await cashier.enter(dialog.getByRole("region", { name: t.tappeAdjustTitle }).getByRole("textbox"), "4.333", "Tab");
  await dialog.getByRole("img", { name: t.tappeSheetAlt }).waitFor();

  const file = join(till.userData, "sheet.svg");
  till.answerDialogs(file);
  await cashier.use(dialog.getByRole("button", { name: "SVG" }));
  await page.getByText(t.tappeExportSaved).waitFor();
  await shoot("dialog");
  await cashier.press("Escape");
  await dialog.waitFor({ state: "detached" });

  await cashier.openPayment();
  const order = await cashier.orderAtHeadOffice(await cashier.confirmPayment());
  const frozen = await vi.waitUntil(
    () => till.office.archive.all("garment_designs").find(({ orderId }) => orderId === order.id),
    WAIT,
  );
  expect(frozen.setId).toBe(other?.id);
  expect(frozen.state.params).toContainEqual({ key: "wajab", value: 4.33 });
  expect(frozen.codes).toContainEqual({ groupId: "ring-1", code: "103", found: true });

  // Redraws the sheet from nothing but the frozen document, to compare it with the file that was
  // exported before the order was paid.
  const snapshot = snapshotFromGarmentDesign(frozen);
  const drawing = drawSnapshot(snapshot);
  if (drawing.status !== "ready") throw new Error("The frozen design cannot be drawn.");
  const redrawn = exportSvg(drawing.sheet, exportMetaForSnapshot(snapshot, drawing.built, { title: "" }));
  const [exported = [], expected = []] = [readFileSync(file, "utf8"), redrawn].map((svg) =>
    withoutWords(svg).split("\n"),
  );
  // Only the first differing line is reported, cut to 300 characters, instead of two whole
  // drawings. The search runs over the exported lines alone, so the length check is needed to
  // notice lines missing at their end.
  expect(exported.find((line, at) => line !== expected[at])?.slice(0, 300)).toBeUndefined();
  expect(exported).toHaveLength(expected.length);
  expect(till.pageErrors).toEqual([]);
});

test("amending shows and keeps the ordered design although its set was changed and retired; a new strip is version 2", async () => {
  const { page, t, dialog } = cashier;
  const { archive } = till.office;
  // Newest first, which picks the design frozen by the test before.
  const [first] = archive.all("garment_designs").toSorted((a, b) => b.createdAt.localeCompare(a.createdAt));
  const set = archive.get("tappe_sets", first?.setId ?? "");
  if (!first || !set) throw new Error("No design was frozen.");
  const versions = () => archive.all("garment_designs").filter(({ orderId }) => orderId === first.orderId);
  const goTo = (route: typeof ROUTES.amendOrder | typeof ROUTES.orderSummary) =>
    page.goto(new URL(pathTo(route, { orderId: first.orderId }), page.url()).href);
  const drawing = async () => hash("sha256", withoutWords(String(await exportedFile(cashier, "svg"))));
  const groupBindings = set.groupBindings.filter(({ groupId }) => groupId !== "centre");
  // Changes the set in three ways at once: the link of one group is gone, the set is retired, and
  // its version has risen. The amended order must still show the design as it was ordered.
  archive.commit([["tappe_sets", { ...set, groupBindings, active: false, version: set.version + 1 }]]);

  await goTo(ROUTES.amendOrder);
  await cashier.use(page.locator("[data-slot=screen] ol > li > button").first());
  await cashier.use(cashier.button(t.previewExpandAction));
  await dialog.getByText(fill(t.designNotFoundKept, { name: set.name })).waitFor();
  expect(await cashier.button(t.designEdit).count()).toBe(0);
  await cashier.press("Escape");
  await dialog.waitFor({ state: "detached" });
  // Taken after the set was changed. The order's own version in the summary must give the same
  // hash later, so the amendment has not touched it.
  const shownAtFirst = await drawing();
  const stripField = set.groupBindings.find(({ groupId }) => groupId === "ring-1")?.fieldId;
  await cashier.enter(page.locator(`#garment-field-${stripField} input`), "107", "Tab");
  const shownAfter = await drawing();
  expect(shownAfter).not.toBe(shownAtFirst);
  await cashier.use(cashier.button(t.orderSaveGarment));
  // An amendment adds a document: the first stands as it was, and the second names the same set
  // although that is retired.
  await expect.poll(versions, WAIT).toMatchObject([first, { designRevision: 2, cause: "amend", setId: set.id }]);

  await goTo(ROUTES.orderSummary);
  // The label holds a placeholder, so only the text before its brace is used to find the button.
  await cashier.use(cashier.button(t.gdButtonLabel.split("{")[0] ?? ""));
  expect(await drawing()).toBe(shownAfter);
  await cashier.use(dialog.getByRole("radio", { checked: true }), "ArrowDown");
  await dialog.getByRole("radio", { checked: true, name: t.gdCauseOrder }).waitFor();
  expect(await drawing()).toBe(shownAtFirst);
  await shoot("versions");
  await cashier.press("Escape");
  await dialog.waitFor({ state: "detached" });
  expect(till.pageErrors).toEqual([]);
});

test("customising saves into the design, never this customer's strip, and a copy becomes the garment's design", async () => {
  const { page, t, dialog } = cashier;
  const { stripBox, defaultSet, fieldId } = await startEmbroideredGarment(cashier);
  await cashier.enter(stripBox, "103", "Tab");
  await cashier.use(cashier.button(t.previewExpandAction));
  await cashier.use(cashier.button(t.designEdit));
  await dialog.getByText(t.tdUpToDate, { exact: true }).waitFor();
  // A window that gets too small for the preview's column leaves its dialog open.
  await till.resize({ width: 1024, height: 720 });
  await page.locator("[data-sidebar-collapsed]").waitFor();
  await till.resize();
  await cashier.use(cashier.button(t.tdLinksShow));
  const links = dialog.getByRole("region", { name: t.tdLinksTitle });
  const ring = links.getByRole("listitem").filter({ hasText: t.tdGroupRing.replace("{n}", "1") });
  await cashier.use(ring.getByRole("button").first());
  await shoot("customise");

  // The builder has a string table of its own, read here in Persian. The unlinking must be
  // answered by a message and leave no trace: the saved set is checked further down for groups
  // that begin with solo.
  await dialog.getByRole("button", { name: withLang("fa", () => builderText("insp.unlinkLane")) }).press("Enter");
  await page.getByText(withLang("fa", () => builderText("garment.noOnly"))).waitFor();

  // Escape belongs to the builder while the keyboard is in it.
  await dialog.locator("[data-owns-keys] .tp").focus();
  // Neither these keys nor the click in the corner may close the dialog, as the next step works
  // inside it.
  await cashier.press("Escape", "Escape", "Escape", "Escape");
  await page.mouse.click(2, 2);
  await ring.getByRole("button", { name: t.tdSrcFixed }).press("Enter");
  await cashier.enter(page.getByRole("searchbox", { name: t.tdSearchTiles }), "107");
  await shoot("picker");
  await cashier.use(page.getByRole("dialog").last().getByRole("button", { name: "107" }));
  await dialog.getByText(t.tdSavedState, { exact: true }).waitFor();
  // Yields the set itself once ring-1 is fixed; until then the expression is false or undefined
  // and is tried again.
  const saved = await vi.waitUntil(() => {
    const set = setNamed(defaultSet.name);
    return set?.groupBindings.some(({ groupId, source }) => groupId === "ring-1" && source === "fixed") && set;
  }, WAIT);
  // The band is still linked to the field, so the 103 typed for this customer has not been written
  // into the design.
  expect(saved.groupBindings).toContainEqual({ groupId: "band-1", source: "field", fieldId });
  expect(saved.groupBindings.filter(({ groupId }) => groupId.startsWith("solo:"))).toEqual([]);
  expect(saved.params).toHaveLength(defaultSet.params.length);
  // Together with the equal length this compares the parameters without regard to their order.
  expect(saved.params).toEqual(expect.arrayContaining([...defaultSet.params]));

  await cashier.use(cashier.button(t.customiseSaveAsNew));
  // A name that is taken is refused, and the same box takes another. The spaces around Lotus are
  // cut off, as the steps below look for the bare name.
  await cashier.enter(page.getByLabel(t.customiseName), defaultSet.name, "Enter");
  await page.getByText(t.tdErrDuplicate).waitFor();
  await cashier.enter(page.getByLabel(t.customiseName), " Lotus ", "Enter");
  await dialog.getByRole("button", { name: "Lotus", pressed: true }).waitFor();
  await dialog.getByText(t.designNotSaved).waitFor();
  const copy = await vi.waitUntil(() => setNamed("Lotus"), WAIT);
  expect(copy.isDefault).toBe(false);
  expect(copy.groupBindings.map(({ groupId }) => groupId)).not.toContain("@set");
  expect(till.pageErrors).toEqual([]);
});

test("an edit made just before the till is closed is saved", async () => {
  const { t, dialog } = cashier;
  // Works in the dialog that the test before has left open on the copy.
  const ring = dialog.getByRole("listitem").filter({ hasText: t.tdGroupRing.replace("{n}", "2") });
  await cashier.use(cashier.button(t.tdLinksShow));
  // The page's timers stand still, so only closing can save.
  await till.page.evaluate("globalThis.setTimeout = () => 0");
  await ring.getByRole("button", { name: t.tdSrcNone, exact: true }).press("Enter");
  await dialog.getByText(t.tdUnsaved).waitFor();
  await till.quit();
  await till.start();
  await cashier.waitForShell();
  // Read from the head office, so the saved edit must also have been sent on, at the latest after
  // the restart.
  await expect.poll(() => setNamed("Lotus")?.groupBindings, WAIT).toContainEqual({ groupId: "ring-2", source: "none" });
});
