import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import { Cashier } from "./cashier.ts";
import { startReturn } from "./returns-desk.ts";
import { startTill } from "./running-till.ts";
import { findLayoutFaults, goTo, SMALL_WINDOWS, waitUntilStill } from "./screenshots/window.ts";

/** Apart from the digits under a previewed barcode: their boxes are larger than what is drawn in them. */
const UNREACHABLE = /^(?:scrolls sideways|too low to scroll|cut off(?!: <\w+> \d$)|overlap|the whole window scrolls)/;

test("in a small window every table and button is in sight, or one scroll down", async () => {
  const till = await startTill({ country: "US" });
  onTestFinished(() => till.stop());
  const manager = await Cashier.pairAndSignIn(till, "store_manager");
  const { page } = manager;
  const [piece] = manager.piecesForSale();
  const ticket = formatOrderNumber(await manager.takeOrder("retail"));

  const screens = {
    cart: async () => {
      await manager.openNewOrder();
      await manager.chooseLine("retail");
      await manager.scan(piece?.barcode ?? "");
    },
    tags: () => goTo(page, ROUTES.printTags.path),
    payouts: () => goTo(page, ROUTES.payouts.path),
    orders: () => goTo(page, ROUTES.orders.path),
    artisans: () => goTo(page, ROUTES.design.path),
    shelves: () => goTo(page, ROUTES.shelves.path),
    return: () => startReturn(manager, ticket, piece?.barcode ?? ""),
  };
  const faults: string[] = [];
  for (const [name, open] of Object.entries(screens)) {
    await open();
    for (const size of SMALL_WINDOWS) {
      await page.setViewportSize(size);
      await waitUntilStill(page);
      const picture = join(import.meta.dirname, "..", "artefacts", "small-windows", `${name}-${size.width}.png`);
      await page.screenshot({ path: picture, animations: "disabled" });
      const found = (await findLayoutFaults(page)).filter((fault) => UNREACHABLE.test(fault));
      faults.push(...found.map((fault) => `${name}, ${size.width} wide: ${fault}`));
    }
  }
  expect(faults).toEqual([]);
}, 180_000);
