import { join } from "node:path";
import type { Page } from "playwright-core";
import { test } from "vitest";
import { changed } from "#dev/head-office/devices.ts";
import { Cashier } from "./cashier.ts";
import { startTill } from "./running-till.ts";
import { laterScenes } from "./screenshots/later-scenes.ts";
import { callForTrials, dialogScenes, recordsIn, routeScenes, show } from "./screenshots/scenes.ts";
import { findLayoutFaults, SMALL_WINDOWS, waitUntilStill } from "./screenshots/window.ts";

/** A screen with a fault leaves its picture here. */
const PICTURES = join(import.meta.dirname, "..", "artefacts", "small-windows");

/** Apart from the digits under a previewed barcode: their boxes are larger than what is drawn in them. */
const UNREACHABLE = /^(?:scrolls sideways|too low to scroll|cut off(?!: <\w+> \d$)|overlap|the whole window scrolls)/;

/** The larger dialogs, and the screens that are empty until something is chosen, with the scenes that lead to them. */
const FILLED =
  /^(?:garments-all|sizing|assign|trial|pay|collect|order-(?:cart|goods|garment|refused)|payment|goods-(?:variants|length)|return-reason)$/;

/** People come for their rows. */
const LISTS = /^(?:orders|garments-all|trials|payouts)$/;
const WHOLE_ROWS = 6;

/** Whether a list shows enough whole rows when it opens, and its head once it is scrolled. */
const listFaults = (page: Page): Promise<string[]> =>
  page.evaluate(`(async () => {
    const faults = [];
    const body = document.querySelector("[data-slot=screen-body]");
    const { top, bottom } = body.getBoundingClientRect();
    const { tHead, rows } = body.querySelector("table");
    const whole = [...rows].filter((row) => row !== tHead?.rows[0] && row.getBoundingClientRect().bottom <= bottom);
    if (whole.length < Math.min(${WHOLE_ROWS}, rows.length - 1)) faults.push("only " + whole.length + " whole rows");

    rows[rows.length - 1].scrollIntoView({ block: "end" });
    await new Promise(requestAnimationFrame);
    if (tHead?.getBoundingClientRect().top < top) faults.push("the head scrolls away");
    body.scrollTop = 0;
    return faults;
  })()`);

/** Some screens have no menu. */
const isMenuWhole = (page: Page): Promise<boolean> =>
  page.evaluate(`((menu) => !menu || menu.scrollHeight <= menu.clientHeight)(
    document.querySelector("[data-slot=sidebar-content]"),
  )`);

// The second reads Urdu, whose texts are long and run from right to left, and draws patterns.
test.concurrent.for(["US", "PK"] as const)(
  "in a small window every table and button is in sight, or one scroll down: %s",
  { timeout: 600_000 },
  async (country, { expect, onTestFinished }) => {
    const till = await startTill({ country });
    onTestFinished(() => till.stop());
    const { archive } = till.office;
    callForTrials(archive);
    // Sample goods have short names.
    const longer = archive.all("products").map((one) => changed(one, { title: `${one.title}, as in a price list` }));
    archive.commit(longer.map((product) => ["products", product]));
    const manager = await Cashier.pairAndSignIn(till, "store_manager");
    const { page } = manager;
    // The menu would leave such a window to the screen, unless somebody has closed it and wants it back.
    const menu = page.locator("[data-sidebar=trigger]");
    if (country === "PK") await menu.click().then(() => menu.click());
    const records = recordsIn(archive);
    const filled = [...dialogScenes(records), ...laterScenes(records)].filter(({ name }) => FILLED.test(name));

    const faults: string[] = [];
    const sizes = [...SMALL_WINDOWS];
    let current;
    for (const scene of [...routeScenes(records), ...filled]) {
      await show(scene, manager);
      for (const size of sizes) {
        if (size !== current) {
          await till.resize(size);
          current = size;
          await waitUntilStill(page);
        }
        const found = (await findLayoutFaults(page)).filter((fault) => UNREACHABLE.test(fault));
        if (LISTS.test(scene.name) && size === SMALL_WINDOWS[0] && country === "US")
          found.push(...(await listFaults(page)));
        if (!(await isMenuWhole(page))) found.push("the menu goes on below its edge");
        const picture = `${country}-${scene.name}-${size.width}.png`;
        if (found.length > 0) await till.saveScreenshot(join(PICTURES, picture));
        faults.push(...found.map((fault) => `${scene.name}, ${size.width} wide: ${fault}`));
      }
      // The next scene opens in the size that this one ended with.
      sizes.reverse();
    }
    expect(faults).toEqual([]);
  },
);
