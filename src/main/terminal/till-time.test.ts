/*
 * Checks which time the till believes when its computer's clock, head office and a person
 * disagree. A simulated shop keeps the real time beside the faked clock, and each step moves one
 * or both of them, restarts the till or lets somebody state the time. Each row of the table runs
 * its steps on a freshly paired till. It then compares the till's time with the real one and looks
 * at whether the page is being told that the time is lost.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ServerContact } from "#bridge/contract.ts";
import type { TerminalConfig } from "#main/terminal/config.ts";
import type { createServerContact } from "#main/terminal/server-contact.ts";
import { HOUR_MS } from "#shared/constants/durations.ts";

const MORNING = Date.parse("2026-03-08T09:00:00Z");
/**
 * More than eleven years before MORNING, so a clock that began anew lies far behind any time the
 * till has saved.
 */
const FIRST_DAY_OF_CHIP = Date.parse("2015-01-01T00:01:00Z");

beforeEach(() => void vi.useFakeTimers({ toFake: ["Date", "performance", "setInterval"], now: MORNING }));
afterEach(() => void vi.useRealTimers());

/** A till and the real time, which its computer's clock may not show. */
class Shop {
  /**
   * Outlives the restarts in place of the file, so whatever a new start knows about the past has
   * to come from here.
   */
  #config = {} as TerminalConfig;
  #real = MORNING;
  #host!: ReturnType<typeof createServerContact>;
  #currentTime!: () => number;
  #contact: ServerContact | undefined;

  async pair(): Promise<void> {
    await this.start();
    this.office();
  }

  async start(): Promise<void> {
    // Gives each start new copies of the modules, as a new process would have. The current time
    // must be imported after this, or it would come from a copy that the new host does not
    // correct.
    vi.resetModules();
    const host = await import("#main/terminal/server-contact.ts");
    ({ currentTime: this.#currentTime } = await import("#shared/utils/current-time.ts"));
    const push = (_: string, contact: unknown) => void (this.#contact = contact as ServerContact);
    const record = {
      readTerminalConfig: async () => this.#config,
      updateTerminalConfig: async (change: Partial<TerminalConfig>) => (this.#config = { ...this.#config, ...change }),
    };
    this.#host = host.createServerContact({ record, push });
    await this.#host.resumeTime();
    // Lets the host's one-minute interval fire once, so that a start has saved the time and, if a
    // contact is known, told the page.
    this.pass(1 / 60);
  }

  pass(hours: number): void {
    this.#real += hours * HOUR_MS;
    // Moves Date and performance.now() alike and fires the interval, as on a computer that is
    // awake.
    vi.advanceTimersByTime(hours * HOUR_MS);
  }

  /** Of this computer only the clock runs on. */
  sleep(hours: number): void {
    this.#real += hours * HOUR_MS;
    // Changes Date but not performance.now(), so the till sees its clock jump ahead of the time it
    // measured itself.
    vi.setSystemTime(Date.now() + hours * HOUR_MS);
  }

  /** Quits, and starts again after these hours, unless with a clock that began anew or was set wrong meanwhile. */
  async off(hours: number, clock: "runs on" | "flat battery" | { readonly errorHours: number } = "runs on") {
    await this.#host.saveTime();
    const ranOn = Date.now() + hours * HOUR_MS;
    // Without this the interval of the host that has quit would go on writing into the config of
    // the next one.
    vi.clearAllTimers();
    this.#real += hours * HOUR_MS;
    if (clock === "runs on") vi.setSystemTime(ranOn);
    else if (clock === "flat battery") vi.setSystemTime(FIRST_DAY_OF_CHIP);
    else this.setClock(clock.errorHours);
    await this.start();
  }

  /** Somebody sets the computer's clock, so many hours wrong. */
  setClock(errorHours: number): void {
    // Relative to the real time and not to what the clock showed, so an error of 0 puts the clock
    // right.
    vi.setSystemTime(this.#real + errorHours * HOUR_MS);
  }

  /** Head office answers for some minutes. Its clock may be wrong too. */
  office(errorHours = 0, minutes = 0): void {
    // Counts from 0 inclusive, so there is one more answer than there are minutes: the default
    // gives one, and 6 minutes give seven.
    for (let minute = 0; minute <= minutes; minute++) {
      if (minute > 0) this.pass(1 / 60);
      this.#host.noteServerContact(new Date(this.#real + errorHours * HOUR_MS).toUTCString());
    }
  }

  confirm = (errorHours = 0): void => this.#host.confirmTime(this.#real + errorHours * HOUR_MS);

  /**
   * Reads what the page was last told, so a change shows only after the host has pushed again.
   */
  isAsking = (): boolean => this.#contact?.isTimeLost === true;
  /**
   * Rounding hides differences of minutes. Adding 0 turns the -0 that Math.round gives for a small
   * negative difference into 0, which toEqual would otherwise tell apart.
   */
  hoursWrong = (): number => Math.round((this.#currentTime() - this.#real) / HOUR_MS) + 0;
}

type Step = (shop: Shop) => unknown;

const YEAR = 365 * 24;
/**
 * Also the expected error after a night that the clock did not count: the till continues from its
 * saved time and ends up 13 hours behind.
 */
const NIGHT = 13;
const night: Step = (shop) => shop.off(NIGHT);
const pause: Step = (shop) => shop.off(1);
const flatBattery: Step = (shop) => shop.off(NIGHT, "flat battery");
const restart: Step = (shop) => shop.off(0);
const sleep: Step = (shop) => shop.sleep(NIGHT);
const workDay: Step = (shop) => shop.pass(8);
const confirm: Step = (shop) => shop.confirm();
const confirmYesterday: Step = (shop) => shop.confirm(-24);
const setClock =
  (errorHours: number): Step =>
  (shop) =>
    shop.setClock(errorHours);
/**
 * The error applies to the time after the night. With -13 the clock shows the very hour at which
 * the till was quit, as if it had stood still.
 */
const nightAndWrongClock =
  (errorHours: number): Step =>
  (shop) =>
    shop.off(NIGHT, { errorHours });
const office =
  (errorHours = 0, minutes = 0): Step =>
  (shop) =>
    shop.office(errorHours, minutes);

/** What happened, by how many hours the till's time is wrong afterwards, and whether it asks. */
test.each<[string, Step[], number, "asks"?]>([
  ["days without a network", [night, workDay, night], 0],
  ["a computer that sleeps", [sleep], 0],

  ["a flat battery", [flatBattery], -NIGHT, "asks"],
  ["and another start before anybody answers", [flatBattery, restart], -NIGHT, "asks"],
  ["and head office answers", [flatBattery, office()], 0],
  ["and somebody sets the computer's clock", [flatBattery, setClock(0)], 0],
  ["and somebody tells the till", [flatBattery, confirm], 0],
  ["which holds after a restart", [flatBattery, confirm, workDay, restart], 0],
  ["and while the computer sleeps", [flatBattery, confirm, workDay, sleep], 0],
  ["and once the clock is set", [flatBattery, confirm, workDay, setClock(0)], 0],
  ["until the next morning", [flatBattery, confirm, workDay, flatBattery], -NIGHT, "asks"],
  ["a clock with a year too many", [nightAndWrongClock(YEAR)], -NIGHT, "asks"],

  ["one wrong answer of head office", [office(10)], 0],
  ["an hour of them", [office(10, 60)], 10],
  ["and a right one", [office(10, 60), office()], 0],
  ["one wrong answer after a start", [night, office(10)], 0],
  ["one that is hours old, and a right one", [night, office(-5), office()], 0],
  ["a wrong answer while the clock is an hour behind", [setClock(-1), office(), workDay, office(10)], 0],
  ["a right answer after a person's wrong one", [flatBattery, confirmYesterday, office()], 0],
  ["a clock and a head office with the same wrong year", [setClock(-YEAR), office(-YEAR)], -YEAR],
  ["and head office is corrected", [setClock(-YEAR), office(-YEAR), office(0, 6)], 0],

  ["a clock set back for the winter by hand", [setClock(-1), workDay, night], 0],
  ["and a pause of an hour", [setClock(-1), workDay, pause], 0],
  ["and the computer sleeps", [setClock(-1), workDay, sleep], 0],
  ["a clock set ahead on a journey", [setClock(9)], 9],
  ["and head office answers", [setClock(9), office()], 0],
  ["or it is set back", [setClock(9), workDay, setClock(0)], 0],
  ["a clock set ahead while the till was off", [nightAndWrongClock(9)], 9],
  ["and head office answers once", [nightAndWrongClock(9), office()], 0],
  ["and put right without a network", [nightAndWrongClock(9), workDay, setClock(0), night], 0],
  ["and head office insists", [nightAndWrongClock(9), office(0, 6)], 0],
  ["and the next day has no network", [nightAndWrongClock(9), office(0, 6), workDay, night], 0],
  ["a clock that stood still while the till was off", [nightAndWrongClock(-NIGHT), office()], -NIGHT],
  ["and head office answers twice", [nightAndWrongClock(-NIGHT), office(0, 1)], 0],
])("%s", async (_, steps, hoursWrong, asks) => {
  const shop = new Shop();
  await shop.pair();
  // Steps run strictly in order. Those that restart the till are asynchronous, and the next must
  // not touch the old host.
  for (const step of steps) await step(shop);
  // One more minute fires the interval, so the page hears of the state after the last step even if
  // that step pushed nothing.
  shop.pass(1 / 60);
  expect([shop.hoursWrong(), shop.isAsking()]).toEqual([hoursWrong, asks !== undefined]);
});
