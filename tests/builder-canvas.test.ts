import { expect, onTestFinished, test } from "vitest";
import { canvasOf } from "./builder-canvas.ts";
import { useBuilderPage } from "./builder-page.ts";

const builder = useBuilderPage();
const canvas = canvasOf(builder);

const param = (key: string) => builder.run<number>(`store.state.params.${key}`);
const card = (index: number) => builder.page.locator("[data-section=b] .tile-card").nth(index);

test("a dragged knob changes the sheet on its way, and is one undo step", async () => {
  await builder.open("lang=en&filled");
  const { mouse, keyboard } = builder.page;
  await canvas.rest();
  await canvas.click("laneOf('daaman')");
  expect(await builder.run("store.selectedFrameId")).toBe("daaman");
  await keyboard.press("1");
  const before = await param("jeegHeight");
  const ink = await canvas.ink();

  const knob = await canvas.pointAt("knob('jeeg.h')");
  await mouse.move(knob.x, knob.y);
  await mouse.down();
  await mouse.move(knob.x, knob.y + 30, { steps: 6 });
  await builder.settle();
  const followed = await canvas.pointAt("knob('jeeg.h')");
  expect(Math.abs(followed.y - knob.y - 30)).toBeLessThan(1);
  expect(await canvas.ink()).not.toBe(ink);
  expect(await builder.run("store.canUndo")).toBe(false);
  const field = builder.page.locator("[data-param=jeegHeight] input[inputmode]");
  await expect.poll(async () => Number(await field.inputValue())).toBe(await param("jeegHeight"));
  await builder.shoot("canvas-knob-drag");
  await mouse.up();

  await keyboard.press("Control+z");
  expect([await param("jeegHeight"), await builder.run("store.canUndo")]).toEqual([before, false]);
  await keyboard.press("ArrowDown");
  expect(await param("jeegHeight")).toBe(before + 1);
});

test.each([1, 1.25, 2])("a draft has its ink where the sharp artwork has it, at a pixel ratio of %d", async (ratio) => {
  const devtools = await builder.page.context().newCDPSession(builder.page);
  const screen = { width: 1366, height: 768, mobile: false };
  await devtools.send("Emulation.setDeviceMetricsOverride", { ...screen, deviceScaleFactor: ratio });
  onTestFinished(() => devtools.detach());
  await builder.open("lang=en&filled");
  await canvas.rest();
  await builder.page.mouse.move(600, 300);
  await builder.page.mouse.wheel(0, -400);
  await canvas.rest();
  const shades = `(() => {
    const { canvas } = window.sheetView;
    const { data, width } = canvas.getContext("2d").getImageData(0, 0, 720 * ${ratio}, 560 * ${ratio});
    const squares = new Array((720 / 8) * (560 / 8)).fill(0);
    for (let at = 0; at < data.length / 4; at++) {
      squares[(at / width / ${ratio} >> 3) * 90 + (at % width / ${ratio} >> 3)] += data[at * 4] / 64 / ${ratio ** 2};
    }
    return squares;
  })()`;
  const frames = (count: number) => "await new Promise(requestAnimationFrame);".repeat(count);
  const changes = {
    typed: `store.setParam("jeegHeight", 500);`,
    "dragged, which only moves most parts": `store.setParam("jeegWidth", 580, false); ${frames(2)} store.setParam("jeegWidth", 620, false);`,
    "dragged, with halves that differ": `store.assignOnly("jeeg.R.field", null); store.setParam("jeegWidth", 600, false);`,
  };
  for (const change of Object.values(changes)) {
    const draft = await builder.run<number[]>(`(async () => { ${change} ${frames(3)} return ${shades}; })()`);
    await canvas.rest();
    const sharp = await builder.run<number[]>(shades);
    expect(sharp.filter((shade) => shade < 160).length).toBeGreaterThan(500);
    expect(Math.max(...sharp.map((shade, index) => Math.abs(shade - draft[index]!)))).toBeLessThan(40);
  }
  expect(await builder.run("sheetView.canvas.width / sheetView.canvas.clientWidth")).toBeCloseTo(ratio);
});

test("the padlock on the canvas holds a piece against knobs, arrow keys and dragging its body", async () => {
  await builder.open("lang=en&filled");
  const { keyboard } = builder.page;
  await canvas.rest();
  await canvas.click("middleOf('pendul')");
  await canvas.clickPadlock();
  const locked = await builder.run("JSON.stringify(store.state)");
  expect(await builder.run("store.lockedIds")).toEqual(["pendul"]);

  await keyboard.press("ArrowRight");
  await canvas.drag("middleOf('pendul')", 0, 40);
  await canvas.drag("knob('pendul.h')", 0, 40);
  expect(await builder.run("JSON.stringify(store.state)")).toBe(locked);
  await builder.shoot("canvas-locked");
});

test("a strip dropped on a lane fills its group, and with Alt the lane alone", async () => {
  await builder.open("lang=en");
  const { page } = builder;
  await page.getByRole("button", { name: "I'll do it by hand" }).click();
  await canvas.rest();
  const lane = await canvas.pointAt("laneOf('daaman')");
  const dragCard = async (index: number) => {
    await card(index).hover();
    await page.mouse.down();
    await page.mouse.move(lane.x, lane.y, { steps: 4 });
    await page.mouse.move(lane.x + 1, lane.y);
    await builder.settle();
    await builder.shoot(`canvas-drop-${index}`);
    await page.mouse.up();
    return builder.run<number>(`store.usage(${JSON.stringify(await card(index).getAttribute("data-tile"))})`);
  };
  const group = await dragCard(0);
  expect(group).toBe((await builder.run<number>("store.linkedOthers(store.selectedLaneId).length")) + 1);
  expect(group).toBeGreaterThan(1);
  await page.keyboard.down("Alt");
  expect(await dragCard(1)).toBe(1);
  await page.keyboard.up("Alt");

  const sizes = await builder.run("store.state.params");
  await card(2).press("ArrowDown");
  expect(await builder.run("store.state.params"), "an arrow key in the list resizes nothing").toEqual(sizes);
  await card(2).press("Enter");
  await expect.poll(() => card(2).getAttribute("aria-pressed")).toBe("true");
  await page.keyboard.press("Control+z");
  await expect.poll(() => card(1).getAttribute("aria-pressed")).toBe("true");
});

test("the wheel zooms about the pointer or pans as its menu says; Space pans; F fits", async () => {
  await builder.open("lang=en&filled");
  const { page } = builder;
  await canvas.rest();
  const where = () => canvas.pointAt("knob('jeeg.neckd')");
  const distanceTo = async ({ x, y }: { x: number; y: number }) => {
    const now = await where();
    return Math.round(Math.hypot(now.x - x, now.y - y));
  };
  const fitted = await where();
  const zoom = () => page.locator(".zoom-label").innerText();
  const fittedZoom = await zoom();
  await page.mouse.move(Math.round(fitted.x), Math.round(fitted.y));
  await page.mouse.wheel(0, -500);
  await expect.poll(zoom).not.toBe(fittedZoom);
  expect(await distanceTo(fitted)).toBeLessThan(2);

  await page.locator("[data-ref=wheelBtn]").press("ArrowDown");
  await builder.shoot("canvas-wheel-menu");
  await page.keyboard.press("End");
  await page.keyboard.press("Enter");
  const zoomed = await where();
  await page.mouse.move(zoomed.x, zoomed.y);
  await page.mouse.wheel(0, -100);
  await expect.poll(() => distanceTo({ x: zoomed.x, y: zoomed.y + 100 })).toBe(0);

  await canvas.element.focus();
  await page.keyboard.down("Space");
  await canvas.drag("knob('jeeg.neckd')", 50, 0);
  await page.keyboard.up("Space");
  expect(await distanceTo({ x: zoomed.x + 50, y: zoomed.y + 100 })).toBe(0);

  await page.keyboard.press("f");
  await expect.poll(() => distanceTo(fitted)).toBe(0);
});

test("Escape closes a menu and leaves the selection alone", async () => {
  await builder.open("lang=en&filled");
  const { page } = builder;
  await page.getByRole("button", { name: "Yoke", exact: true }).click();
  await page.locator("[data-ref=wheelBtn]").click();
  await page.keyboard.press("Escape");
  expect([await page.getByRole("menu").count(), await builder.run("store.selectedFrameId")]).toEqual([0, "jeeg"]);
  await page.keyboard.press("0");
  expect(await builder.run("store.selectedFrameId")).toBeNull();
});

test("panels fold by width until the user decides, and a folded one gives up the focus", async () => {
  await builder.open("lang=fa&filled");
  const { page } = builder;
  const folds = () =>
    page.evaluate<string>(
      `[...document.querySelector("main > *").shadowRoot.querySelectorAll(".panel")].map((panel) => +panel.inert).join("")`,
    );
  const foldsAt = async (width: number) => {
    await page.setViewportSize({ width, height: 768 });
    await builder.settle();
    return folds();
  };
  expect([await foldsAt(700), await foldsAt(1000), await foldsAt(1366)]).toEqual(["11", "10", "00"]);
  await page.locator(".strips-search").press("Control+[");
  expect(await page.locator(".fold-btn:focus").getAttribute("aria-expanded")).toBe("false");
  await page.keyboard.press("Control+\\");
  await page.keyboard.press("2");
  await expect
    .poll(() => page.locator("[data-side=insp] .fold-rail").innerText())
    .toBe(await builder.run("store.frames[1].label"));
  await builder.shoot("canvas-folded");
  await page.keyboard.press("Control+\\");
  expect([await foldsAt(700), await foldsAt(1366)]).toEqual(["00", "00"]);
});

test("of 2,000 tiles the strips panel makes only the cards near what is seen", async () => {
  await builder.open("lang=en&filled&tiles=2000");
  const cards = builder.page.locator(".tile-card");
  await cards.first().waitFor();
  expect(await cards.count()).toBeLessThan(30);
  await builder.page.locator(".tile-block").last().scrollIntoViewIfNeeded();
  await builder.page.locator(".motif canvas[width='72']").last().waitFor();
  expect(await cards.count()).toBeLessThan(100);
});

test.each([
  ["en", "light"],
  ["fa", "dark"],
])("takes screenshots of the canvas in %s and %s", async (lang, theme) => {
  await builder.open(`lang=${lang}&theme=${theme}&filled`);
  const { page } = builder;
  const shoot = async (name: string) => {
    await canvas.rest();
    await builder.shoot(`canvas-${lang}-${theme}-${name}`);
  };
  await shoot("whole");
  await canvas.click("middleOf('jeeg')");
  await page.keyboard.press("1");
  await page.mouse.wheel(0, -500);
  await shoot("piece");
  await page.keyboard.press("Enter");
  await page.keyboard.press("l");
  await shoot("lane");
  await page.keyboard.press("0");
  await page.keyboard.press("l");
  await page.keyboard.press("f");
  await canvas.rest();
  await canvas.drag("({ x: store.built.sheet.width, y: store.built.sheet.height })", -80, -80);
  expect(await builder.run("store.built.sheet.width < store.built.content.width")).toBe(true);
  await shoot("too-small");
});
