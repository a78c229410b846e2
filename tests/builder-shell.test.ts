/*
 * Drives the pattern builder in a browser with keys, clicks and expressions run against its store,
 * then compares the store and the page with what is expected. The tests share one builder page,
 * and each opens it anew with a query that picks language, theme or mode. Most steps go through
 * `run` or `press`, which wait for the refresh before anything is asserted. Errors that the page
 * collects fail the test that caused them. The leak test also replaces browser functions with
 * counting ones, so it has to install them at the right moment.
 */
import { readFileSync } from "node:fs";
import { expect, it } from "vitest";
import { useBuilderPage } from "./builder-page.ts";

/** The pattern builder as a whole: its life, its keys, its dialogs and its look. */
const builder = useBuilderPage();

const ref = (name: string) => builder.page.locator(`[data-ref=${name}]`);

/**
 * Waits only once, after the last key. Keys given together therefore arrive without a pause for a
 * redraw, and each must work on the state that the one before it left.
 */
async function press(...keys: string[]): Promise<void> {
  for (const key of keys) await builder.page.keyboard.press(key);
  await builder.settle();
}

it("is filled, undone, locked and emptied by keys, also after the focused button has gone", async () => {
  await builder.open();
  // Pressing on the locator focuses the button first. Once the card is hidden that focus is gone,
  // yet the Control+z below must still reach the builder.
  await ref("startFill").press("Enter");
  await ref("startCard").waitFor({ state: "hidden" });
  expect(await builder.run("store.emptyItems.length")).toBe(0);
  await press("Control+z");
  await ref("startCard").waitFor();
  await press("Control+Shift+z");
  // Undoes the fill by button this time, so that Control+y in the next press has something to
  // redo.
  await ref("undo").click();
  await builder.settle();
  await press("Control+y", "Digit1", "Control+Shift+l", "l");
  // `selectDown()` is called for its effect as well as its result: it leaves a lane selected, and
  // that is the lane Delete empties next.
  expect(await builder.run("[store.lockedIds, store.showLinks, store.selectDown()]")).toEqual([["jeeg"], true, true]);
  await press("Delete");
  expect(await builder.run("store.effective(store.item(store.selectedLaneId))")).toBeNull();
  await press("Escape", "Escape");
  expect(await builder.run("store.activeLockId")).toBe("sheet");

  // The lock set by key above is still on. The toast's button takes it off, and the width then
  // reads 560: unlocking does not bring the attempted 700 in afterwards.
  await builder.run("store.setParam('jeegWidth', 700)");
  await builder.page.locator(".toast button").click();
  expect(await builder.run("[store.lockedIds, store.state.params.jeegWidth]")).toEqual([[], 560]);
});

it("takes the keys of a Persian layout, and none but ? while a dialog is open", async () => {
  await builder.open("lang=fa");
  await builder.run("store.fillEmpty()");
  // Built by hand because Playwright's keyboard knows a US layout only. `key` carries the Persian
  // character and `code` the physical key.
  const type = (init: object) => builder.page.locator(".tp").dispatchEvent("keydown", init);
  await type({ key: "؟", code: "Slash" });
  expect(await builder.page.locator("dialog dt").count()).toBe(28);
  await builder.shoot("shortcuts-fa");
  // The dialog is still open, so this must do nothing: the fill stays undoable.
  await press("Control+z");
  expect(await builder.run("store.canUndo")).toBe(true);
  await press("?");
  // `key` is not "z" here, so only `code` can identify the shortcut. The fill was the sole change,
  // hence `canUndo` turns false after one undo.
  await type({ key: "ظ", code: "KeyZ", ctrlKey: true });
  expect([await builder.page.locator("dialog").count(), await builder.run("store.canUndo")]).toEqual([0, false]);
});

it("leaves the function keys to the till except behind its own dialog, and keeps an Escape that it handled", async () => {
  await builder.open();
  const { page } = builder;
  const tillPresses = () => page.locator("main").getAttribute("data-f1-presses");
  // Listens on the window, so it counts just the Escapes that the builder lets through. Adding a
  // boolean adds 1 for Escape and 0 for other keys.
  await page.evaluate("window.escapes = 0; addEventListener('keydown', ({ key }) => (escapes += key === 'Escape'))");
  await press("F1");
  await expect.poll(tillPresses).toBe("1");
  await ref("help").click();
  await press("F1", "Escape");
  expect(await tillPresses()).toBe("1");
  // With the dialog closed F1 counts again, giving 2. Digit2 gives the following Escape something
  // to leave, so that one is handled too and the count stays 0.
  await press("F1", "Digit2", "Escape");
  await expect.poll(tillPresses).toBe("2");
  expect(await page.evaluate("escapes")).toBe(0);
  await press("Escape");
  expect(await page.evaluate("escapes")).toBe(1);
});

it("explains once that one drop filled several lanes", async () => {
  await builder.open();
  await builder.run("store.assign(store.items[0].id, '101')");
  await builder.page.getByText("One drop filled 4 places").waitFor();
  // The second notice replaces the explanation. If redoing the drop explained it again, "later"
  // would no longer be the text of the toast.
  await builder.run("[store.undo(), store.notify('later')]");
  await builder.run("store.redo()");
  expect(await builder.page.locator(".toast").textContent()).toBe("later");
});

it("shows a viewer nothing to edit with", async () => {
  await builder.open("lang=en&readOnly");
  await builder.page.getByText("View only").first().waitFor();
  // `count()` does not wait. Without the wait for "View only" above, zero could simply mean that
  // nothing was drawn yet.
  for (const name of ["undo", "strips", "startCard", "export"]) expect(await ref(name).count()).toBe(0);
});

it("falls back to two sample strips when the library fails, and follows a change of language", async () => {
  await builder.open();
  await builder.run("window.builder.setLibrary(Promise.reject(new Error('gone')))");
  expect(await builder.run("store.lib.tiles.map(({ id }) => id)")).toEqual(["demo-zigzag", "demo-dots"]);
  expect(await builder.page.locator(".toast").textContent()).toMatch(/could not be loaded/);
  await builder.run("window.builder.setLang('fa')");
  expect(await builder.page.locator(".tp").getAttribute("dir")).toBe("rtl");
  expect(await builder.page.locator(".tp").innerText()).not.toMatch(/Sheet|Outlines|Build/);
});

it("exports the three kinds of file, and loads that code only when it is asked for", async () => {
  await builder.open("lang=en&filled&standalone");
  const { page } = builder;
  const loaded = () =>
    page.evaluate("performance.getEntriesByType('resource').some(({ name }) => /export-dialog/.test(name))");
  // Prepares two things for the export dialog to report: an empty lane, which the chip at the end
  // selects, and a sheet too small for its parts.
  await builder.run("[store.assign(store.items[0].id, null), store.setSheetSize(1120, 1300)]");
  expect(await loaded()).toBe(false);
  await press("Control+e");
  await page.getByLabel("Order number", { exact: true }).fill(" AB 12/3 ");
  expect(await loaded()).toBe(true);
  await builder.shoot("export-en");
  await page.locator("dialog").getByText("Enlarge the sheet").click();
  await page.getByText("Parts will be cut off").waitFor({ state: "hidden" });
  for (const [kind, start] of Object.entries({ ai: "%PDF", svg: "<svg", png: "PNG" })) {
    // The wait has to start before the click, or a quick download could be missed.
    const [download] = await Promise.all([
      page.waitForEvent("download"),
      page.locator(`[data-kind=${kind}] button`).click(),
    ]);
    expect(download.suggestedFilename()).toBe(`tappe-set-AB-12-3.${kind}`);
    // Latin-1 turns each byte into one character, so binary files can be searched as text. A PNG
    // has a byte before its letters, hence `toContain`.
    expect(readFileSync(await download.path(), "latin1").slice(0, 100)).toContain(start);
  }
  await page.locator("dialog summary").first().click();
  await page.locator("dialog .chip").first().click();
  expect(await builder.run("store.selectedLaneId === store.items[0].id")).toBe(true);
});

/** Counts the timers, frames, observers and object addresses that are started from now on and not ended. */
const WATCH = `(() => {
  const live = (window.live = new Set());
  const watchTimer = (start, stop) => {
    const [begin, end] = [window[start], window[stop]];
    window[start] = (callback, ...rest) => {
      const id = begin((...args) => (start === "setInterval" || live.delete(start + id), callback(...args)), ...rest);
      live.add(start + id);
      return id;
    };
    window[stop] = (id) => (live.delete(start + id), end(id));
  };
  watchTimer("setTimeout", "clearTimeout");
  watchTimer("setInterval", "clearInterval");
  watchTimer("requestAnimationFrame", "cancelAnimationFrame");
  const { createObjectURL, revokeObjectURL } = URL;
  URL.createObjectURL = (blob) => { const url = createObjectURL(blob); live.add(url); return url; };
  URL.revokeObjectURL = (url) => (live.delete(url), revokeObjectURL(url));
  for (const { prototype } of [ResizeObserver, IntersectionObserver, MutationObserver]) {
    const { observe, disconnect } = prototype;
    prototype.observe = function (...args) { live.add(this); observe.apply(this, args); };
    prototype.disconnect = function () { live.delete(this); disconnect.call(this); };
  }
})()`;

/** Disposes at different moments: before the tiles have arrived, and with a toast, a dialog and a refresh pending. */
const mountAndDispose = (times: number) => `(async () => {
  window.stores = [];
  for (let round = 0; round < ${times}; round++) {
    showBuilder(true);
    stores.push(new WeakRef(builder.store));
    if (round % 3 > 0) await new Promise(requestAnimationFrame);
    if (round % 3 > 1) {
      builder.store.toggleLock("jeeg");
      builder.notify("notice");
      (document.querySelector("[data-owns-keys]") ?? root).shadowRoot.querySelector("[data-ref=help]").click();
    }
    showBuilder(false);
  }
})()`;

it.each(["", "&standalone"])("leaves nothing behind after fifty mounts%s", async (option) => {
  await builder.open(`lang=en${option}`);
  const { page } = builder;
  const devtools = await page.context().newCDPSession(page);
  // Collects garbage before counting, so that listeners on unreachable nodes do not count.
  const listeners = async () => {
    await builder.settle();
    await devtools.send("HeapProfiler.collectGarbage");
    return (await devtools.send("Memory.getDOMCounters")).jsEventListeners;
  };
  await page.evaluate("showBuilder(false)");
  // Three rounds pass once through each moment of disposal. What is loaded or cached on first use
  // is thus part of the baseline.
  await page.evaluate(mountAndDispose(3));
  const before = await listeners();
  // Installed after the warm-up, so `live` holds only what the fifty rounds start.
  await page.evaluate(WATCH);
  expect(await page.evaluate(`${mountAndDispose(50)}.then(() => [...live].map(String))`)).toEqual([]);
  // Collection may take several passes, so the count is polled until it is back at the baseline or
  // below.
  await expect.poll(listeners, { timeout: 20_000 }).toBeLessThanOrEqual(before);
  expect(await page.evaluate("[live.size, stores.filter((store) => store.deref()).length]")).toEqual([0, 0]);
});

it.each([
  ["fa", "light"],
  ["fa", "dark"],
  ["en", "light"],
  ["en", "dark"],
])("takes its colours and type from the till in %s, %s", async (lang, theme) => {
  await builder.open(`lang=${lang}&theme=${theme}${theme === "dark" ? "&filled" : ""}`);
  const [ofBuilder, ofPage] = await builder.run<string[][]>(
    `[document.querySelector("[data-owns-keys]").shadowRoot.querySelector(".tp"), document.body]
      .map((element) => getComputedStyle(element))
      .map(({ color, backgroundColor, fontFamily, fontSize, direction }) => [color, backgroundColor, fontFamily, fontSize, direction])`,
  );
  // Rounds decimals to three places, so 0.12345 and 0.12349 both become 0.123 and tiny differences
  // in computed colours do not fail the comparison.
  const numbers = (values: string[] = []) =>
    values.map((value) => value.replace(/\d+\.\d+/g, (text) => Number(text).toFixed(3)));
  expect(numbers(ofBuilder)).toEqual(numbers(ofPage));
  await builder.shoot(`${lang}-${theme}`);
});
