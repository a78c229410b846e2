import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { ORDER_DETAIL_STATUSES } from "#shared/constants/garment-statuses.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { businessLineLabel } from "#ui/strings/labels.ts";
import { garmentStatusLabel } from "#ui/strings/statuses.ts";
import { Cashier } from "../cashier.ts";
import { startStockedTill } from "../stocked-till.ts";
import { median, timeKey } from "./keys.ts";
import { goHome, inNewSessions } from "./sessions.ts";
import { recordWait } from "./waits.ts";

/** Medians in milliseconds, with the large shop. */
const STATION_BUDGET = 300;
const SCAN_BUDGET = 150;

const ROUNDS = 5;
const FRAME_MS = 17;

const RESULTS = `document.querySelector("[data-slot=screen-body] > [aria-busy=false]")`;
const IS_OPEN = `!!${RESULTS}`;
/** Its beginning only: the later rows of a list come in later frames. */
const FIRST_SCREENFUL = `${RESULTS}?.textContent.slice(0, 900)`;
/** Keeps its last value while the figures load. */
const FIGURES = `(window.figures = document.querySelector("#design-artisans tbody")?.textContent ?? window.figures)`;

type Times = Record<string, number[]>;

class Timer {
  readonly times: Times = {};
  readonly cashier: Cashier;

  constructor(cashier: Cashier) {
    this.cashier = cashier;
  }

  chip(name: string) {
    return this.cashier.page.getByRole("button", { name, exact: true });
  }

  async time(act: string, key: string, watched: string): Promise<void> {
    await this.#waitForStillness();
    (this.times[act] ??= []).push(await timeKey(this.cashier, key, watched));
  }

  async open(act: string, link: string): Promise<void> {
    await goHome(this.cashier);
    await this.#waitForStillness();
    await this.cashier.reach(this.cashier.page.getByRole("link", { name: link }).first());
    (this.times[act] ??= []).push(await timeKey(this.cashier, "Enter", IS_OPEN));
  }

  /** Switches a filter on, timed, and off again. */
  async toggle(act: string, name: string): Promise<void> {
    await this.chip(name).focus();
    await this.time(act, "Space", FIRST_SCREENFUL);
    await timeKey(this.cashier, "Space", FIRST_SCREENFUL);
  }

  async choosePreset(act: string, picker: Locator, preset: string, watched: string): Promise<void> {
    await this.cashier.use(picker);
    await this.cashier.reach(this.chip(preset));
    await this.time(act, "Enter", watched);
  }

  /** Typed at once, as by a scanner, into a box that a scan before it has left selected. */
  async search(act: string, term: string, watched: string): Promise<void> {
    await this.#waitForStillness();
    await this.cashier.page.getByRole("searchbox").first().fill(term);
    (this.times[act] ??= []).push(await timeKey(this.cashier, "Enter", watched));
  }

  /** So that the last list's later rows do not count against the next act. */
  async #waitForStillness(): Promise<void> {
    await this.cashier.page.evaluate(`new Promise((done) => {
      let last, still = 0;
      const look = () => {
        const now = document.querySelectorAll("tr").length;
        still = now === last ? still + 1 : 0;
        last = now;
        still < 5 ? requestAnimationFrame(look) : done();
      };
      look();
    })`);
  }
}

interface Scan {
  readonly tag: string;
  readonly phone: string;
}

const showsOnly = (tag: string) =>
  `[...document.querySelectorAll("tbody a[href*='/orders/']")].map((link) => link.textContent).join() === ${JSON.stringify(tag)}`;

async function timeDesignerStation(timer: Timer, { tag, phone }: Scan): Promise<void> {
  const { t, page } = timer.cashier;
  await timer.open("Designers: opens", t.navDesigners);
  await timer.toggle("Designers: filter overdue", t.shelvesOverdue);
  await timer.toggle("Designers: filter rush", t.orderTierRush);
  await timer.toggle("Designers: filter line", businessLineLabel("womens", t));
  const period = page.locator("#design-artisans button[aria-haspopup]");
  await timer.choosePreset("Designers: filter figures of last month", period, t.filterLastMonth, FIGURES);
  await page.getByRole("button", { name: t.designShowTheirWork }).first().focus();
  await timer.time("Designers: filter artisan", "Space", FIRST_SCREENFUL);
  for (const [path, label] of Object.entries({
    cutting: t.designPathCutting,
    digital: t.designPathDigital,
    hand: t.designPathHand,
  })) {
    await timer.chip(label).focus();
    await timer.time(`Designers: filter ${path} path`, "Space", `document.querySelector("#design-artisans a")?.href`);
  }
  await timer.search("Designers: a scanned ticket is shown", tag, showsOnly(tag));
  await timer.search("Designers: filter customer", phone, `!!document.querySelector("#design-artisans a")`);
}

async function timeGarmentList(timer: Timer, { tag, phone }: Scan): Promise<void> {
  const { cashier } = timer;
  const { t } = cashier;
  await timer.open("Garments: opens", t.navGarments);
  await cashier.reach(timer.chip(t.filterClear).last());
  await timer.time("Garments: filter none", "Enter", FIRST_SCREENFUL);
  for (const status of keysOf(ORDER_DETAIL_STATUSES)) {
    await timer.toggle(`Garments: filter ${status}`, garmentStatusLabel(status, t));
  }
  await timer.toggle("Garments: filter held", t.garmentsHeld);
  await timer.toggle("Garments: filter sent", t.garmentsSent);
  await timer.toggle("Garments: filter rush", t.orderTierRush);
  await timer.toggle("Garments: filter line", businessLineLabel("womens", t));
  for (const [what, picker] of Object.entries({ taken: t.garmentsColumnTaken, due: t.garmentsColumnDue })) {
    await timer.choosePreset(
      `Garments: filter ${what} last month`,
      timer.chip(picker),
      t.filterLastMonth,
      FIRST_SCREENFUL,
    );
    await cashier.reach(timer.chip(t.filterClear).last());
    await timeKey(cashier, "Enter", FIRST_SCREENFUL);
  }
  await timer.search("Garments: filter customer", phone, FIRST_SCREENFUL);
  await timer.search("Garments: a scanned ticket is shown", tag, showsOnly(tag));
}

async function measure(size: "small" | "large"): Promise<Times> {
  const till = await startStockedTill(size);
  try {
    const cashier = await Cashier.signIn(till, "store_manager");
    const timer = new Timer(cashier);
    await inNewSessions(cashier, async () => {
      await timer.open("Designers: opens for the first time", cashier.t.navDesigners);
      await timer.open("Garments: opens for the first time", cashier.t.navGarments);
    });
    const { archive } = till.office;
    const storeId = archive.all("pairing_codes")[0]?.storeId;
    const garments = archive.all("order_details").filter((garment) => garment.storeId === storeId);
    const held = garments.filter(
      ({ status, designerRole }) => status === "with_designer" && designerRole === "hand_designer",
    );
    for (let round = 0; round < ROUNDS; round++) {
      const garment = held[Math.floor((held.length * round) / ROUNDS)];
      const order = garment && archive.get("orders", garment.orderId);
      if (!garment || !order) throw new Error("No artisan of the sample shop holds a garment.");
      // Of another order, so that the scan and the search for a customer show different rows.
      const other = garments.find(({ orderId, id }) => orderId !== order.id && id > garment.id) ?? garment;
      const phone = archive.get("orders", other.orderId)?.customerPhone ?? "";
      const scan = { tag: formatOrderNumber({ ...order, detailNumber: garment.detailNumber }), phone };
      await timeGarmentList(timer, scan);
      await timeDesignerStation(timer, scan);
    }
    return timer.times;
  } finally {
    await till.stop();
  }
}

test("the designer station and the garment list are as fast in a large shop as in a small one", async () => {
  const [small, large] = [await measure("small"), await measure("large")];
  const waits = Object.entries(large).map(([act, times]) => ({
    act,
    small: Math.round(median(small[act] ?? [])),
    large: Math.round(median(times)),
    budget: act.includes("scanned") ? SCAN_BUDGET : STATION_BUDGET,
  }));
  console.table(waits);
  for (const station of ["Designers", "Garments"]) {
    const own = waits.filter(({ act }) => act.startsWith(station));
    const filters = own.filter(({ act }) => act.includes("filter"));
    for (const { act, small, large, budget } of own.filter((wait) => !filters.includes(wait))) {
      recordWait(act, { small, large }, budget);
    }
    const slowest = (size: "small" | "large") => Math.max(...filters.map((wait) => wait[size]));
    recordWait(`${station}: the slowest filter`, { small: slowest("small"), large: slowest("large") }, STATION_BUDGET);
  }
  expect(waits.filter(({ small, large, budget }) => large > Math.min(budget, 1.5 * small + FRAME_MS))).toEqual([]);
}, 3_600_000);
