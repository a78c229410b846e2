import { expect, test } from "vitest";
import { Cashier } from "../cashier.ts";
import { startStockedTill } from "../stocked-till.ts";

/** Medians in milliseconds, with the large shop. */
const BUDGETS = { open: 300, scan: 100, key: 50, confirm: 500 };
type Act = keyof typeof BUDGETS;

const ROUNDS = 9;
/** Times are taken at frames, so two equal ones may differ by a frame. */
const FRAME_MS = 17;

const textOf = (selector: string) => `document.querySelector(${JSON.stringify(selector)})?.textContent`;
const PAYABLE = textOf("[data-slot=payable]");

/** From the key to the end of the first frame in which `watched`, an expression in the page, has another value. */
async function timeKey({ page }: Cashier, key: string, watched: string): Promise<number> {
  await page.evaluate(`{
    const before = ${watched};
    window.timed = new Promise((done) => addEventListener("keydown", ({ timeStamp }) => {
      const look = () => (${watched}) === before ? requestAnimationFrame(look) : setTimeout(() => done(performance.now() - timeStamp));
      requestAnimationFrame(look);
    }, { capture: true, once: true }));
    undefined;
  }`);
  await page.keyboard.press(key);
  return page.evaluate<number>("window.timed");
}

async function measure(size: "small" | "large"): Promise<Record<Act, number>> {
  const till = await startStockedTill(size);
  try {
    const cashier = await Cashier.signIn(till);
    const { t } = cashier;
    const times: Record<Act, number[]> = { open: [], scan: [], key: [], confirm: [] };
    const phone = cashier.customers()[0]?.phone ?? "";
    const pieces = cashier.piecesForSale().filter(({ onHand }) => onHand >= 5);
    await cashier.takeOrder("retail");

    for (let round = 0; round < ROUNDS; round++) {
      await cashier.press("F8");
      await cashier.button(t.orderTake).waitFor({ state: "detached" });
      times.open.push(await timeKey(cashier, "F1", PAYABLE));
      await cashier.findCustomer(phone);
      await cashier.enter(cashier.scanBox, pieces[round % pieces.length]?.barcode ?? "");
      times.scan.push(await timeKey(cashier, "Enter", PAYABLE));
      await cashier.openPayment();
      times.confirm.push(await timeKey(cashier, "Enter", textOf("[data-slot=taken-number]")));
    }

    await cashier.chooseLine("mens");
    await cashier.findCustomer(phone);
    await cashier.addGarment();
    await cashier.openPayment();
    await cashier.press("Escape");
    await cashier.reach(till.page.getByRole("textbox", { name: t.orderGarmentQuantity }).first());
    for (let round = 0; round < ROUNDS; round++) times.key.push(await timeKey(cashier, "ArrowUp", PAYABLE));
    return {
      open: median(times.open),
      scan: median(times.scan),
      key: median(times.key),
      confirm: median(times.confirm),
    };
  } finally {
    await till.stop();
  }
}

const median = (times: readonly number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? NaN;

test("the counter is as fast in a large shop as in a small one", async () => {
  const small = await measure("small");
  console.log("small shop", small);
  const large = await measure("large");
  console.log("large shop", large);
  const acts = Object.keys(BUDGETS) as Act[];
  expect(acts.filter((act) => large[act] > Math.min(BUDGETS[act], 1.5 * small[act] + FRAME_MS))).toEqual([]);
}, 3_600_000);
