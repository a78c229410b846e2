import { expect, test } from "vitest";
import { useBuilderPage } from "./builder-page.ts";

const builder = useBuilderPage();
const panel = (selector: string) => builder.page.locator(`.insp ${selector}`);
const press = (name: string | RegExp) => panel("").getByRole("button", { name }).first().click();
const field = (key: string) => panel(`[data-param="${key}"] input[inputmode]`);
const param = (key: string) => builder.run<number>(`store.state.params.${key}`);
const text = (selector: string) => expect.poll(() => builder.page.locator(selector).first().innerText());

test("typing is not interrupted by a change of structure, which shows once the field is left", async () => {
  await builder.open();
  await builder.run("store.selectFrame('jeeg')");
  await field("jeegWidth").fill("4");
  await builder.run("store.setParam('jeegLanes', 1)");
  await builder.run("store.fillEmpty()");
  await builder.page.keyboard.type("10");
  expect(await panel(".item-row canvas").count()).toBe(0);
  await builder.page.keyboard.press("Enter");
  expect(await param("jeegWidth")).toBe(410);
  await expect.poll(() => panel(".item-row canvas").count()).toBeGreaterThan(0);

  await field("jeegWidth").fill("");
  await builder.page.keyboard.press("Enter");
  expect(await field("jeegWidth").inputValue()).toBe("410");
});

test("a size is read as a Persian hand writes it, and one that cannot be read changes nothing", async () => {
  await builder.open("lang=fa");
  await builder.run("store.selectFrame('jeeg')");
  const type = async (text: string) => {
    await field("jeegWidth").fill("");
    await builder.page.keyboard.type(text);
    await builder.page.keyboard.press("Enter");
    return [await param("jeegWidth"), await field("jeegWidth").inputValue(), await panel("[role=alert]").count()];
  };
  expect(await type("۴۱۲/۵")).toEqual([412.5, "412.5", 0]);
  expect(await type("40-")).toEqual([412.5, "40-", 1]);
  await field("jeegWidth").press("Escape");
  expect([await field("jeegWidth").inputValue(), await panel("[role=alert]").count()]).toEqual(["412.5", 0]);
  await field("jeegWidth").press("ArrowUp");
  expect(await param("jeegWidth")).toBe(413.5);
  await panel('[data-param="jeegWidth"] label').click();
  await builder.page.keyboard.type("400\n");
  expect(await param("jeegWidth")).toBe(400);
});

test("the wheel scrolls past a field that has the focus, and leaves its size alone", async () => {
  await builder.open();
  // The till's window listens too. Without a listener the browser never shows the wheel to a field.
  await builder.page.evaluate("void window.addEventListener('wheel', () => {}, { passive: false })");
  await builder.run("store.selectFrame('jeeg')");
  await field("jeegWidth").click();
  await builder.page.mouse.wheel(0, 200);
  await expect
    .poll(() => panel("").evaluate((element) => "scrollTop" in element && element.scrollTop))
    .toBeGreaterThan(0);
  expect([await field("jeegWidth").inputValue(), await builder.run("store.canUndo")]).toEqual(["560", false]);
});

test("the fill button follows a piece's switch that still has the focus", async () => {
  await builder.open();
  await press(/Pieces in the set/);
  await panel("").getByLabel("Sleeves (aasteen)").uncheck();
  const empty = await builder.run<number>("store.emptyItems.length");
  await expect.poll(() => panel('[data-sec="quick"] .btn').first().innerText()).toBe(`Fill ${empty} empty places`);
});

test("the click that ends typing is not lost, and a lock makes the row read-only", async () => {
  await builder.open();
  await builder.run("store.selectFrame('jeeg')");
  await field("jeegWidth").fill("400");
  await panel(".lock-btn").hover();
  await builder.page.mouse.down();
  await builder.settle();
  await builder.page.mouse.up();
  expect(await builder.run("[store.state.params.jeegWidth, store.lockedIds]")).toEqual([400, ["jeeg"]]);
  expect(await field("jeegWidth").isEditable()).toBe(false);
  expect(await panel(".lock-btn:focus").count()).toBe(1);
});

test("a slider's drag is one undo step, and the inset's top means fully inside", async () => {
  await builder.open();
  await builder.run(
    "(store.setParams({ pocketInset: 0, pendulLength: 203, pocketCap: 200 }), store.selectFrame('pendul'))",
  );
  const slider = panel('[data-param="pocketInset"] input[type="range"]');
  await slider.hover();
  const box = (await slider.boundingBox())!;
  await builder.page.mouse.down();
  await builder.page.mouse.move(box.x + box.width + 5, box.y + box.height / 2, { steps: 6 });
  await builder.page.mouse.up();
  expect(await param("pocketInset")).toBe(260);
  await builder.run("store.undo()");
  expect(await param("pocketInset")).toBe(0);
});

test("lanes picked inside a piece are linked with the chosen strip", async () => {
  await builder.open("lang=en&filled");
  await builder.run("store.selectFrame('jeeg')");
  for (const row of [0, 2])
    await panel(".item-row")
      .nth(row)
      .click({ modifiers: ["Shift"] });
  await builder.settle();
  const [, second] = await builder.run<string[]>("store.pickedTiles()");
  await panel(".chip:has(canvas)").nth(1).click();
  await text(".toast").toMatch(/places are now linked/);
  expect(await builder.run("store.effective(store.item(store.selectedLaneId))")).toBe(second);
  await press("Unlink this lane");
  await text(".insp .sec-title").toBe("Unlinked");
});

test("the last piece stays, and a back that is switched on takes the set's size", async () => {
  await builder.open();
  const off = "includeBack: 0, includePendul: 0, includeDaaman: 0, includeAasteen: 0, includeShalwar: 0";
  await builder.run(`store.setParams({ wajab: 3, ${off} })`);
  const adultBack = await param("backWidth");
  await press(/^Pieces in the set/);
  await panel("").getByLabel("Yoke (jeeg)", { exact: true }).click();
  await text(".toast").toBe("A set needs at least one piece.");
  await panel("").getByLabel("Back (pusht)", { exact: true }).check();
  expect(await param("includeJeeg")).toBe(1);
  expect(await param("backWidth")).toBeLessThan(adultBack);
});

test("a starter offers Undo only when it changed something, and until the next step", async () => {
  await builder.open();
  const starter = builder.page.locator(".starters button").last();
  await starter.click();
  await text(".proj-toast").toMatch(/was applied[^]*Undo/);
  await expect.poll(() => starter.getAttribute("aria-pressed")).toBe("true");
  await starter.click();
  await text(".proj-toast").not.toMatch(/Undo/);
  await builder.page.locator(".starters button").first().click();
  await text(".proj-toast").toMatch(/Undo/);
  await builder.page.getByRole("button", { name: "Fill the whole set" }).click();
  await builder.page.locator(".proj-toast").waitFor({ state: "hidden" });
});

test("a viewer can select and hide, and change nothing", async () => {
  await builder.open("lang=en&filled&readOnly");
  expect(await panel(".sec").count()).toBe(1);
  await panel(".eye-btn").last().click();
  expect(await builder.run("store.hiddenFrames.length")).toBe(1);
  await panel(".frame-row > button").first().click();
  await panel('[data-param="jeegWidth"]').waitFor();
  expect(await panel(":is(input, .lock-btn, .choice)").count()).toBe(0);
});

test.each(["lang=en&theme=light", "lang=fa&theme=dark"])("every view fits its panel: %s", async (look) => {
  const name = `inspector-${look.slice(5, 7)}`;
  const check = async (view: string) => {
    await builder.settle();
    await builder.shoot(`${name}-${view}`);
    const element = "document.querySelector('main > div').shadowRoot.querySelector('.insp')";
    expect(await builder.run(`(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)(${element})`)).toBe(0);
    expect(await panel("").innerText()).not.toMatch(/\b[a-z]+\.[a-z]\w+|\{\w+\}/);
  };
  await builder.open(look);
  await panel('[data-sec="frames"] .sec-toggle').click();
  await check("start");
  await builder.run("store.fillEmpty()");
  await panel('[data-sec="style"] .sec-toggle').click();
  await panel(".tweaks summary").click();
  await check("style");
  await builder.run("store.selectFrame('pendul')");
  await panel(".crumb").scrollIntoViewIfNeeded();
  await check("sizes");
  await panel('[data-sec="frame.size"] .sec-toggle').click();
  await panel(".item-row").last().scrollIntoViewIfNeeded();
  await check("lanes");
  await panel('[data-sec="frame.style"] .sec-toggle').click();
  await check("frame");
  await panel(".item-row").first().click();
  await check("item");
  await builder.run("(store.startPick(store.items[0].id), store.toggleMulti(store.items[2].id))");
  await check("pick");
});
