/*
 * Follows a user's work in the stand-alone builder: frames, design files, saved designs, pictures,
 * feedback and the motif cutter. `open` loads the page with storage kept, so a second call within
 * a test acts as a restart that finds what the first session stored. Input goes through real keys,
 * file choosers, downloads and drags, while the store is used to set up states and to read
 * results. Much of the work ends at a moment the test cannot know, so visible text is polled
 * through `text`. After each test the builder is disposed and local storage cleared.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { afterEach, expect, onTestFinished, test } from "vitest";
import type { EngineTile } from "#pattern/render/tile.ts";
import { isMotif } from "#ui/builder/tile-kind.ts";
import { useBuilderPage } from "./builder-page.ts";

const builder = useBuilderPage();
const at = (selector: string) => builder.page.locator(selector);
/**
 * Takes a button's name, not a key. The match is exact because "Delete" would otherwise also find
 * "Press again to delete", and the first is taken because every saved design has its own buttons.
 */
const press = (name: string) => builder.page.getByRole("button", { name, exact: true }).first().click();
const keys = (key: string) => builder.page.keyboard.press(key);
/**
 * Returns an unfinished assertion: the matcher called on it must be awaited, and it reads the text
 * again until it matches or ten seconds have passed.
 */
const text = (selector: string) => expect.poll(() => at(selector).first().innerText(), { timeout: 10_000 });
const lanes = () => builder.run("store.state.params.jeegLanes");

/**
 * The stand-alone features are fetched separately from the builder, so having tiles is not enough.
 * Waiting for the frames keeps later keys from arriving before there is anything to handle them.
 */
async function open(query = "lang=en"): Promise<void> {
  await builder.open(`${query}&standalone&keep`);
  await at(".frames-top").waitFor();
}

async function choose(opener: () => Promise<void>, name: string, buffer: Buffer): Promise<void> {
  const opened = builder.page.waitForEvent("filechooser");
  // The browser starts to report choosers a moment later, and a key press could get there first.
  await builder.page.evaluate("new Promise(requestAnimationFrame)");
  const [chooser] = await Promise.all([opened, opener()]);
  // Designs and pictures get the same general type, so the builder must tell them apart by name or
  // content.
  await chooser.setFiles({ name, mimeType: "application/octet-stream", buffer });
}

/** A PNG of a strip that repeats `count` times. */
async function beads(count: number): Promise<Buffer> {
  // The braces form a block whose last expression is the result. Circles are 60 pixels apart,
  // starting at 30: a count of 6 gives a canvas 360 wide with centres from 30 to 330.
  const url = await builder.page.evaluate<string>(`{
    const canvas = Object.assign(document.createElement("canvas"), { width: ${60 * count}, height: 60 });
    const pen = canvas.getContext("2d");
    for (let x = 30; x < canvas.width; x += 60) pen.arc(x, 30, 20, 0, 2 * Math.PI);
    pen.fill();
    canvas.toDataURL();
  }`);
  return Buffer.from(url.slice(url.indexOf(",") + 1), "base64");
}

/**
 * Works on the first row of the switcher only.
 */
async function rowMenu(item: string): Promise<void> {
  await at(".sw-more").first().click();
  await builder.page.getByRole("menuitem", { name: item }).click();
}

// Disposing comes first, since a builder that is still alive could write to the storage after it
// was cleared.
afterEach(() => builder.page.evaluate("showBuilder(false), localStorage.clear()"));

test("the till's builder fetches none of the stand-alone features", async () => {
  const urls: string[] = [];
  builder.page.on("request", (request) => urls.push(request.url()));
  await builder.open();
  // Sorted because the order in which the files arrive is not fixed. A feature requested twice
  // would appear twice and fail the comparison.
  const features = () => urls.flatMap((url) => /frames-feature|project-menu|autosave|controls/.exec(url) ?? []).sort();
  expect(features()).toEqual([]);
  await open();
  expect(features()).toEqual(["autosave", "controls", "frames-feature", "project-menu"]);
});

test("frames are saved, renamed, deleted and brought back, and applied by keyboard after a restart", async () => {
  await open();
  await builder.run("store.setParam('jeegLanes', 1)");
  await keys("Control+k");
  await at(".switcher").getByRole("button", { name: "Save as new" }).click();
  await builder.page.keyboard.type("Narrow");
  await keys("Enter");
  await text(".frames-top").toContain("Narrow");
  await rowMenu("Rename");
  // Escape must drop this name but leave the switcher open, as the next step uses its row menu
  // again.
  await builder.page.keyboard.type("Never");
  await keys("Escape");
  await rowMenu("Rename");
  await builder.page.keyboard.type("Slim");
  await keys("Enter");
  await text(".sw-row").toMatch(/Slim\s+In use/);
  await text(".stage-preview").toContain("Slim");
  await rowMenu("Delete");
  await at(".proj-toast").getByRole("button", { name: "Undo" }).click();
  await text(".sw-row").toContain("Slim");
  await keys("Escape");
  expect(await at(".switcher, .stage-preview, .setups-menu").count()).toBe(0);
  // Moves away from the saved frame's single lane, so that applying it after the restart makes a
  // difference that can be measured.
  await builder.run("store.setParam('jeegLanes', 2)");

  await open();
  await keys("Control+k");
  await keys("ArrowUp");
  await text(".stage-preview").toContain("Minimal");
  await keys("1");
  // One lane comes from the applied frame. The null shows that the switcher kept the digit to
  // itself and did not also let it select a frame in the builder.
  expect([await lanes(), await builder.run("store.selectedFrameId")]).toEqual([1, null]);
  await at(".proj-toast").getByRole("button", { name: "Undo" }).click();
  expect(await lanes()).toBe(2);
});

test("a design goes into a file and comes back; absurd values in it do no harm", async () => {
  await open();
  await builder.run("(store.fillEmpty(), store.setOptions({ orderNo: 'A/17' }))");
  const [download] = await Promise.all([builder.page.waitForEvent("download"), keys("Control+s")]);
  expect(download.suggestedFilename()).toBe("A-17.tappe");
  const file = JSON.parse(await readFile(await download.path(), "utf8"));
  // Empties the design first, so that the lanes found filled below can only have come from the
  // file.
  await builder.run("store.clearAll()");
  await choose(() => keys("Control+o"), "a.tappe", Buffer.from(JSON.stringify(file)));
  await text(".proj-toast").toContain("A/17 was opened");
  expect(await builder.run("[store.emptyItems.length, store.uploads.length]")).toEqual([0, 0]);

  // There is no assertion on the resulting values. What counts is that the file still opens and
  // that drawing it logs no error, which the shared page checks after the test.
  for (const key of ["pocketCount", "jeegLanes", "jeegWidth", "yokeField", "wajab"]) file.state.params[key] = 1e9;
  file.note = "<b>hello</b>";
  await choose(() => keys("Control+o"), "a.tappe", Buffer.from(JSON.stringify(file)));
  // `innerText` would read just "hello" if the note had been taken as markup.
  await text(".proj-note").toBe("<b>hello</b>");
  await builder.settle();
});

test("a new design keeps the old one in My designs, from where it opens again", async () => {
  await open();
  await builder.run("store.fillEmpty()");
  await press("New design");
  await text(".proj-toast").toContain("previous design");
  await press("My designs");
  await press("Rename");
  await builder.page.keyboard.type("Bridal");
  await keys("Enter");
  await text(".saved-design").toContain("Bridal");
  await press("Duplicate");
  await text(".saved-design").toContain("Bridal (copy)");
  await builder.shoot("my-designs");
  await press("Delete");
  await press("Press again to delete");
  // Nobody has read that yet.
  await builder.page.waitForTimeout(1100);
  // Still two, so the immediate second press did not count. The pause gives a mistaken deletion
  // time to show, and makes the next press late enough to be accepted.
  expect(await at(".saved-design").count()).toBe(2);
  await press("Press again to delete");
  await expect.poll(() => at(".saved-design").count()).toBe(1);
  // The new design was empty, so no empty lanes means that the filled one is back.
  await press("Open");
  expect(await builder.run("store.emptyItems.length")).toBe(0);
  await open();
  await text(".proj-toast").toContain("put back");
});

test("a picture becomes a tile, which outlives a restart and can be traced again", async () => {
  await open();
  const picture = await beads(6);
  await choose(() => press("Add pictures"), "rose.png", picture);
  await text(".toast").toBe("1 added");
  // The picture is stored after the toast has appeared. Reopening before it is in the cache could
  // lose it, and the second half of the test with it.
  await expect.poll(() => builder.page.evaluate("caches.match('upload-1').then(Boolean)")).toBe(true);
  await open();
  await at(".strips-search").fill("rose");
  await at('[data-tile="upload-1"]').hover();
  await at(".tile-actions button").first().click();
  await text(".toast").toBe("rose is now a motif.");
});

test("without storage, My designs says so where it can be read", async () => {
  // Leaves out `keep`, which the local `open` would add, so this builder has no storage to use.
  await builder.open("lang=en&standalone");
  await press("My designs");
  await keys("Enter");
  // Looks inside the dialog on purpose: a toast behind it would exist but could not be read.
  await text("dialog .proj-toast").toContain("cannot be stored");
  expect(await at(".saved-design").count()).toBe(0);
});

test("dropped files go to whoever can use them", async () => {
  await open();
  const drop = async (name: string, content: string) => {
    // The file is made inside the page from source text, so `JSON.stringify` is needed to quote
    // the content. The transfer stays there too, and both events receive the same handle.
    const file = `new File([${JSON.stringify(content)}], "${name}")`;
    const dataTransfer = await builder.page.evaluateHandle(`((d) => (d.items.add(${file}), d))(new DataTransfer())`);
    for (const type of ["dragenter", "drop"]) await at(".stage").dispatchEvent(type, { dataTransfer });
  };
  // The capital extension must still be recognised as a design. The content names the format but
  // has no state, hence the message.
  await drop("a.TAPPE", '{"format":"tappe-design"}');
  await text(".proj-toast").toContain("holds no design");
  await drop("a.gif", "");
  await text(".lib-notice").toContain("0 added · 1 skipped");
  expect(await at(".drop-zone:visible").count()).toBe(0);
});

test("a dropped folder gives each picture its own folder as group, and says what it could not use", async () => {
  await open();
  const folder = await mkdtemp(join(tmpdir(), "till-pictures-"));
  // Registered before anything is written, so the folder is also removed when a later step fails.
  onTestFinished(() => rm(folder, { recursive: true }));
  await mkdir(join(folder, "Small"));
  await writeFile(join(folder, "vine.png"), await beads(6));
  await writeFile(join(folder, "Small", "bud.png"), await beads(5));
  // A proper PNG that gives no tile and is reported by name. The hidden file below is merely
  // skipped, which makes two added, one skipped and one failed.
  await builder.page.screenshot({ path: join(folder, "blank.png"), clip: { x: 500, y: 1, width: 20, height: 2 } });
  await writeFile(join(folder, ".hidden.png"), "");

  // Only the browser's own drag can carry a folder.
  const browser = await builder.page.context().newCDPSession(builder.page);
  const drag = { x: 680, y: 300, data: { items: [], files: [folder], dragOperationsMask: 1 } };
  // The browser must see the drag enter and move before it accepts a drop, and the drop zone is
  // checked in between.
  for (const type of ["dragEnter", "dragOver"] as const)
    await browser.send("Input.dispatchDragEvent", { type, ...drag });
  await expect.poll(() => at(".drop-zone:visible").allInnerTexts()).toEqual(["Drop pictures or folders here"]);
  await browser.send("Input.dispatchDragEvent", { type: "drop", ...drag });
  await text(".lib-notice span").toBe("2 added · 1 skipped · 1 failed (blank.png)");
  const groups = await builder.run("Object.fromEntries(store.uploads.map(({ name, group }) => [name, group]))");
  // The group is the nearest folder: `vine` lies directly in the dropped one, whose name ends in
  // random characters, and `bud` in "Small".
  expect(groups).toEqual({ vine: basename(folder), bud: "Small" });
  await at(".strips-search").fill("bud");
  await at('[data-tile^="upload-"]').hover();
  await builder.shoot("uploads");
});

test("feedback needs a note and leaves the design out when asked; the licences can be read", async () => {
  await open("lang=en&filled");
  await press("Feedback");
  // Without a note this only shows the message. The typing below has no click before it, so the
  // note field must have the focus by then.
  await press("Download the feedback file");
  await text("dialog").toContain("Write a note first.");
  await builder.page.keyboard.type("Too slow");
  await at("dialog input").uncheck();
  const [download] = await Promise.all([builder.page.waitForEvent("download"), press("Download the feedback file")]);
  const file = JSON.parse(await readFile(await download.path(), "utf8"));
  // The unchecked box leaves `state` out of the file altogether, so it reads as undefined.
  expect([file.kind, file.note, file.state]).toEqual(["feedback", "Too slow", undefined]);
  await builder.shoot("feedback");
  await keys("Escape");
  await press("About");
  const href = await at("dialog a").getAttribute("href");
  // Resolves the link against the page's address, so a relative one can be fetched as well.
  expect(await (await builder.page.request.get(new URL(href!, builder.page.url()).href)).text()).toContain("License");
});

test.each(["lang=en&theme=dark", "lang=fa&theme=light"])("the switcher stays on the screen: %s", async (look) => {
  await open(look);
  await keys("Control+k");
  await at(".sw-row .btn").nth(1).click();
  await at(".sw-row input").press("Enter");
  await builder.run("store.setParam('jeegLanes', 1)");
  await at(".stage-preview").waitFor();
  // Characters 5 and 6 of the query are the language: "lang=en&theme=dark" gives "en".
  await builder.shoot(`switcher-${look.slice(5, 7)}`);
  const { x, y, width, height } = (await at(".switcher").boundingBox())!;
  expect([x >= 0, x + width <= 1366, y + height <= 768]).toEqual([true, true, true]);
  // Finds message keys shown raw, such as `set.title`, and placeholders left unfilled, such as
  // `{count}`.
  expect(await at(".tp").innerText()).not.toMatch(/\b(set|proj|lib)\.\w|\{\w+\}/);
  await keys("Escape");
  await at('[data-sec="set"] .sec-toggle').click();
  await builder.shoot(`standalone-${look.slice(5, 7)}`);
});

test("the cutter hands back what is selected on its current strip, as motifs", async () => {
  const { page } = builder;
  await open();
  const cutter = page.getByRole("dialog", { name: "Motif cutter" });
  const keep = cutter.getByRole("button", { name: "Keep this cut" });
  async function cutWholeStrip() {
    // The mouse works in window coordinates, so the strip has to be in view before its box is
    // measured.
    await at(".md-stage").scrollIntoViewIfNeeded();
    const { x = 0, y = 0, width = 0, height = 0 } = (await at(".md-stage svg").boundingBox()) ?? {};
    // Drags backwards, from one pixel inside the bottom right corner to five beyond the top left.
    // For a strip from 100 to 400 that is from 399 to 95, so the selection has to stop at the
    // edge.
    await page.mouse.move(x + width - 1, y + height - 1);
    await page.mouse.down();
    // Pressing without moving selects nothing yet, so there is nothing to keep.
    expect(await keep.isDisabled()).toBe(true);
    await page.mouse.move(x - 5, y - 5);
    await page.mouse.up();
    await keep.click();
  }

  await builder.run("store.selectLane(store.items[0].id)");
  await press("Cut a motif");
  await cutter.waitFor();
  await keys("Escape");
  await cutter.waitFor({ state: "detached" });
  // Escape closed the cutter alone; the same key did not also clear the selected lane behind it.
  expect(await builder.run("store.selectedLaneId")).not.toBeNull();

  await press("Cut a motif");
  await cutWholeStrip();
  await cutter.getByRole("combobox").selectOption({ index: 1 });
  await cutter.getByText("Nothing selected").waitFor();
  // Index 1 again, so this is the name of the strip just chosen in the list.
  const strip = await builder.run<string>("store.baseTiles[1].name");
  await cutWholeStrip();
  await cutter.getByRole("button", { name: "Motif 1" }).click();
  await builder.shoot("cutter");
  await press("Add to the library");
  await page.getByText("2 motifs were added.").waitFor();
  const uploads = await builder.run<EngineTile[]>("store.uploads");
  // Both names carry the second strip: one motif that the cutter offered and one cut by hand. The
  // cut kept on the first strip is not handed back, because another strip was current at the end.
  expect(uploads.map((tile) => [tile.id, tile.name, isMotif(tile)])).toEqual([
    ["upload-1", `${strip} motif 1`, true],
    ["upload-2", `${strip} cut 1`, true],
  ]);
});
