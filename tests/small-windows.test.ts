import { join } from "node:path";
import { test } from "vitest";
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

// The second reads Urdu, whose texts are long and run from right to left, and draws patterns.
test.concurrent.for(["US", "PK"] as const)(
  "in a small window every table and button is in sight, or one scroll down: %s",
  { timeout: 600_000 },
  async (country, { expect, onTestFinished }) => {
    const till = await startTill({ country });
    onTestFinished(() => till.stop());
    const { archive } = till.office;
    callForTrials(archive);
    const manager = await Cashier.pairAndSignIn(till, "store_manager");
    const { page } = manager;
    // The menu would leave such a window to the screen, unless somebody has closed it and wants it back.
    const menu = page.locator("[data-sidebar=trigger]");
    if (country === "PK") await menu.click().then(() => menu.click());
    const records = recordsIn(archive);
    const filled = [...dialogScenes(records), ...laterScenes(records)].filter(({ name }) => FILLED.test(name));

    const faults: string[] = [];
    const sizes = [...SMALL_WINDOWS];
    for (const scene of [...routeScenes(records), ...filled]) {
      await show(scene, manager);
      for (const size of sizes) {
        if (size.width !== page.viewportSize()?.width) {
          await page.setViewportSize(size);
          await waitUntilStill(page);
        }
        const found = (await findLayoutFaults(page)).filter((fault) => UNREACHABLE.test(fault));
        const picture = `${country}-${scene.name}-${size.width}.png`;
        if (found.length > 0) await page.screenshot({ path: join(PICTURES, picture), animations: "disabled" });
        faults.push(...found.map((fault) => `${scene.name}, ${size.width} wide: ${fault}`));
      }
      // The next scene opens in the size that this one ended with.
      sizes.reverse();
    }
    expect(faults).toEqual([]);
  },
);
