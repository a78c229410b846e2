/*
 * Follows one embroidered garment from its preview to an amended order, and compares the till's
 * screen with head office's archive. The tests share one till and one cashier and must run in this
 * order: the first leaves a dialog open with a design chosen, the second renames that design and
 * stops at the payment, the third confirms it and amends the order, and the last changes the
 * design that was saved last. Each ends by checking that the page has thrown no errors.
 */
import type { Locator } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { fill } from "#ui/strings/fill.ts";
import { Cashier } from "./cashier.ts";
import { startEmbroideredGarment } from "./preview-page.ts";
import { type RunningTill, startTill } from "./running-till.ts";

const WAIT = { timeout: 40_000, interval: 50 };

let till: RunningTill;
let cashier: Cashier;
beforeAll(async () => {
  till = await startTill({ country: "AE" });
  cashier = await Cashier.pairAndSignIn(till, "store_manager");
});
afterAll(() => till.stop());

const shoot = (name: string) => till.page.screenshot({ path: `artefacts/customise/${name}.png` });

/** Touches the middle of a control, which leaves the focus where it is. */
async function touch(control: Locator): Promise<void> {
  const box = await control.boundingBox();
  if (!box) throw new Error("Nothing to touch.");
  // Playwright's click would move the focus and so commit a half-typed value. Raw touch events are
  // sent through the DevTools protocol instead.
  const devTools = await till.page.context().newCDPSession(till.page);
  await devTools.send("Emulation.setTouchEmulationEnabled", { enabled: true });
  const at = { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  await devTools.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: [at] });
  // The list is empty because no finger is left on the screen when a touch ends.
  await devTools.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  await devTools.send("Emulation.setTouchEmulationEnabled", { enabled: false });
}

test("a size that is being typed in the builder counts when the dialog is left with a touch", async () => {
  const { t, dialog } = cashier;
  const { defaultSet } = await startEmbroideredGarment(cashier);
  // Reads head office's copy afresh at each call, so a change counts only once the till has sent
  // it.
  const storedSet = () => till.office.archive.get("tappe_sets", defaultSet.id);
  const sizeOf = (key: string) => storedSet()?.params.find((param) => param.key === key)?.value;
  const size = dialog.getByRole("region", { name: t.tappeAdjustTitle }).getByRole("textbox");
  const builder = dialog.locator("[data-owns-keys]");
  const customise = async () => {
    await cashier.use(cashier.button(t.designEdit));
    await dialog.getByText(t.tdUpToDate, { exact: true }).waitFor();
  };

  await cashier.use(cashier.button(t.previewExpandAction));
  // The order now sets a size of its own, so the slider for that measure in the builder has to be
  // disabled.
  await cashier.enter(size, "3", "Tab");
  await customise();
  await cashier.use(builder.getByRole("button", { name: "Pocket" }).first());
  const pocket = builder.locator("[data-param=pendulLength]");
  await pocket.scrollIntoViewIfNeeded();
  expect(await pocket.locator("input[type=range]").isDisabled()).toBe(true);
  await shoot("decided by the order");
  await cashier.press("Escape", "Escape");

  const wholeSet = builder.getByRole("textbox", { name: "Whole set size" });
  // No Tab or Enter follows, so the 4 is still being typed when the touch closes the dialog.
  // Reopening the preview must show it.
  await cashier.enter(wholeSet, "4");
  await touch(dialog.getByRole("button", { name: t.close }));
  await dialog.waitFor({ state: "detached" });
  await cashier.use(cashier.button(t.previewExpandAction));
  await expect.poll(() => size.inputValue(), WAIT).toBe("4");

  // Entering an empty text only selects what is there. Delete then clears it, and Tab leaves the
  // box.
  await cashier.enter(size, "", "Delete", "Tab");
  await customise();
  await cashier.use(builder.getByRole("button", { name: "Yoke" }).first());
  await cashier.enter(builder.locator("[data-param=jeegHeight] input[inputmode=decimal]"), "433");
  // Picks the second design while 433 is still being typed. The value must reach the design that
  // was being edited.
  await touch(dialog.getByRole("group", { name: t.designPickerLabel }).getByRole("button").nth(1));
  await expect.poll(() => sizeOf("jeegHeight"), WAIT).toBe(433);
  // Every other parameter has to keep its value. The order of the list does not matter.
  expect(storedSet()?.params.filter(({ key }) => key !== "jeegHeight")).toEqual(
    expect.arrayContaining(defaultSet.params.filter(({ key }) => key !== "jeegHeight")),
  );
  await shoot("another design");
  expect(till.pageErrors).toEqual([]);
});

test("an answer that names no design any more is reported beside the garment and before the payment", async () => {
  const { t, dialog, page } = cashier;
  const { archive } = till.office;
  // The garment of the test before this one.
  const chosen = dialog.getByRole("group", { name: t.designPickerLabel }).getByRole("button", { pressed: true });
  const name = await chosen.locator("bdi").innerText();
  const design = archive.all("tappe_sets").find((set) => set.name === name)!;
  await touch(dialog.getByRole("button", { name: t.close }));
  await dialog.waitFor({ state: "detached" });
  // Renames the design at head office under a higher version, while the garment still holds the
  // old name.
  archive.commit([["tappe_sets", { ...design, name: "Rhombs", version: design.version + 1 }]]);

  const warning = fill(t.designNotFound, { name });
  await page.locator("ol").getByText(warning).waitFor();
  await cashier.openPayment();
  await dialog.getByText(warning).waitFor();
  await shoot("unknown design");
  expect(till.pageErrors).toEqual([]);
});

test("while amending, each chip selects its design, also one that the form does not offer", async () => {
  const { t, dialog, page } = cashier;
  const { archive } = till.office;
  // The payment dialog is still open from the test before, so it only needs confirming.
  const order = await cashier.orderAtHeadOffice(await cashier.confirmPayment());
  const designs = () =>
    archive
      .all("garment_designs")
      .filter(({ orderId }) => orderId === order.id)
      .toSorted((a, b) => a.designRevision - b.designRevision)
      .map(({ setName }) => setName);
  await expect.poll(designs, WAIT).toEqual(["Classic"]);

  await page.goto(new URL(pathTo(ROUTES.amendOrder, { orderId: order.id }), page.url()).href);
  await cashier.use(page.locator("[data-slot=screen] ol > li > button").first());
  for (const [at, name] of ["Rhombs", "Classic"].entries()) {
    await cashier.use(cashier.button(t.previewExpandAction));
    // Asking for a button that is not pressed makes sure that the step really changes the choice.
    await cashier.use(dialog.getByRole("button", { name, pressed: false }));
    await dialog.getByRole("button", { name, pressed: true }).waitFor();
    await cashier.press("Escape");
    await dialog.waitFor({ state: "detached" });
    await cashier.use(cashier.button(t.orderSaveGarment));
    // Each save adds a revision and keeps the earlier ones: after the first round the names are
    // Classic, Rhombs, and after the second Classic, Rhombs, Classic.
    await expect.poll(designs, WAIT).toEqual(["Classic", "Rhombs", "Classic"].slice(0, at + 2));
  }
  await shoot("amended");
  expect(till.pageErrors).toEqual([]);
});

test("an ordered garment keeps its drawing when its own design changes, until that is picked again", async () => {
  const { t, page } = cashier;
  const { archive } = till.office;
  const [newest] = archive.all("garment_designs").toSorted((a, b) => b.createdAt.localeCompare(a.createdAt));
  const design = archive.get("tappe_sets", newest?.setId ?? "");
  if (!newest || !design) throw new Error("No design was frozen.");
  const drawings = () => archive.all("garment_designs").filter(({ orderId }) => orderId === newest.orderId);
  const before = drawings().length;
  const centreOf = ({ state }: typeof newest) =>
    state.groupAssignments.find(({ groupId }) => groupId === "centre")?.tileId;
  // The strip must differ from the one in the saved drawing, or picking the design again would
  // change nothing that can be seen.
  const motif = archive.all("tappe_tiles").find(({ id, kind }) => kind === "strip" && id !== centreOf(newest))!;
  const groupBindings = design.groupBindings.map((binding) =>
    binding.groupId === "centre" ? { ...binding, tileId: motif.id } : binding,
  );
  archive.commit([["tappe_sets", { ...design, groupBindings, version: design.version + 1 }]]);

  await page.getByText(t.designChangedSince).first().waitFor();
  await shoot("changed since the order");
  // The arrow moves on from the choice that keeps the drawing as ordered, and Space picks the
  // design as it is now.
  await cashier.use(cashier.button(t.designAsOrdered), "ArrowRight");
  await cashier.press("Space");
  await cashier.use(cashier.button(t.orderSaveGarment));
  // Exactly one drawing is added, and it must hold the new strip.
  await expect.poll(() => drawings().length, WAIT).toBe(before + 1);
  expect(drawings().map(centreOf)).toContain(motif.id);
  await page.getByText(t.designChangedSince).first().waitFor({ state: "detached" });
  expect(till.pageErrors).toEqual([]);
});
