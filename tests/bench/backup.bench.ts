/*
 * Times backup, verification and restore in a large sample shop, and checks that the morning's
 * snapshot is taken after the window is shown. One till serves all the tests, which must run in
 * order: the first makes the backup that the second verifies and the third restores by name.
 * `measured` wraps the timed work, samples each process's memory from Linux's /proc meanwhile,
 * then prints and checks the peaks. The line goes down during the setup, so that no syncing
 * disturbs the figures.
 */
import { readdirSync, readFileSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import { backupDesk } from "../backup-desk.ts";
import type { RunningTill } from "../running-till.ts";
import { startStockedTill } from "../stocked-till.ts";
import { recordWait } from "./waits.ts";

const MEMORY_LIMIT_MB = 500;
/**
 * The run at rest is only a yardstick: `measured` prints its figures but does not record them as a
 * wait.
 */
const AT_REST = "at rest";
const LONG = { timeout: 3_600_000 };

let till: RunningTill;
let desk: ReturnType<typeof backupDesk>;
let file: string;

beforeAll(async () => {
  till = await startStockedTill("large");
  desk = backupDesk(till);
  await desk.signIn();
  till.office.setFaults([{ kind: "gone" }]);
  await till.page.locator("header [data-slot=badge]", { hasText: desk.t.syncOffline }).waitFor();
  await desk.setUp();
});
// `till` is still unset if the start itself failed.
afterAll(() => till?.stop());

test("the large shop is backed up while orders are written", LONG, async () => {
  const { deviceCode } = await till.invoke("terminal:get-info");
  // Writes one order after another for as long as `goesOn` agrees, which is told how many were
  // written so far.
  async function timeOrders(goesOn: (count: number) => boolean) {
    const times: number[] = [];
    while (goesOn(times.length)) {
      times.push(await till.page.evaluate<number>(writeOrder(deviceCode)));
      await pause(200);
    }
    // Compared as numbers, since the default sort would put 10 before 9. Of 60 times the median is
    // then at index 60 >> 1 = 30, the upper of the two in the middle.
    times.sort((a, b) => a - b);
    return { median: times[times.length >> 1] ?? 0, slowest: times.at(-1) ?? 0 };
  }

  const usual = await measured(AT_REST, () => timeOrders((count) => count < 60));
  // Orders go on until the folder shows its first file, so no backup may have been made there
  // before.
  const [during, name] = await measured("back up", () =>
    Promise.all([timeOrders(() => desk.files().length === 0), desk.backUp()]),
  );
  file = name;
  console.log(`the file has ${(statSync(join(desk.folder, file)).size / 1e6).toFixed(0)} MB`);
  for (const [when, { median, slowest }] of Object.entries({ usual, during })) {
    console.log(`an order's writes, ${when}: median ${median.toFixed(1)} ms, slowest ${slowest.toFixed(1)} ms`);
  }
  expect(during.median / usual.median).toBeLessThan(2);
});

test("its file is verified", LONG, async () => {
  const id = (await till.invoke("backup:get-state")).backups[0]?.id ?? "";
  expect(await measured("verify", () => till.invoke("backup:validate", { id }))).toEqual({ ok: true });
});

test("it is restored, and every document is as it was", LONG, async () => {
  // Read before the extra customer is added, so the comparison below fails if the restore leaves
  // that customer in place.
  const contents = await desk.contents();
  await desk.registerCustomer("After the backup", "09351112233");
  // Restarted, so that the memory used for reading everything does not count against the restore.
  await till.quit();
  await till.start();
  await desk.openScreen();
  await desk.prepareRestore(file);
  await measured("restore", () => desk.restore());
  // The till keeps its own device document.
  expect(await desk.contents()).toEqual({ ...contents, devices: expect.any(String) });
});

test("the morning's snapshot shows the waiting page", LONG, async () => {
  await till.quit();
  desk.changeSettings({ lastSnapshotDate: "2020-01-01" });
  await till.start();
  await desk.openScreen();
  console.log(
    till
      .log()
      .match(/snapshot taken.*/g)
      ?.at(-1),
  );
  // The log covers earlier starts too, and only the text after the last shutdown belongs to this
  // one. `[^]*` also spans line breaks, so the match requires the window to come before the
  // snapshot.
  expect(till.log().split("shutting down").at(-1)).toMatch(/main window shown[^]*snapshot taken/);
});

/**
 * What taking an order asks of the host and the store: a number, then five writes with their outbox rows. The page
 * keeps its database to itself, so it is taken from the React tree.
 */
const writeOrder = (deviceCode: string) => `(async () => {
  let fiber = Object.entries(document.querySelector("nav")).find(([key]) => key.startsWith("__reactFiber"))[1];
  while (!fiber.memoizedProps?.value?.database) fiber = fiber.return;
  const { database } = fiber.memoizedProps.value;
  const names = ["customers", "orders", "order_details", "stock_movements", "payments"];
  globalThis.ids ??= await new Promise((done) => {
    indexedDB.open("korvanest_pos").onsuccess = ({ target: { result } }) => {
      const transaction = result.transaction(names);
      const requests = names.map((name) => transaction.objectStore(name).getAllKeys(null, 1));
      transaction.oncomplete = () => done(requests.map((request) => request.result[0]));
      result.close();
    };
  });
  const startedAt = performance.now();
  const request = { counter: "lastIssuedOrderNumber", deviceCode: "${deviceCode}", floor: 0 };
  if (!(await korvanest.invoke("terminal:reserve-number", request)).ok) throw new Error("No number was issued.");
  for (const [at, name] of names.entries()) await database[name].modify(ids[at], (document) => ({ ...document }));
  return performance.now() - startedAt;
})()`;

/** Prints how long the work took and the most memory that each process held meanwhile. */
async function measured<T>(what: string, work: () => Promise<T>): Promise<T> {
  const peaks = { host: 0, page: 0, browser: 0 };
  // A peak between two samples goes unseen. Where several processes are of one kind, the largest
  // counts, not their sum.
  const sampler = setInterval(() => {
    for (const { kind, megabytes } of processesOfTill()) peaks[kind] = Math.max(peaks[kind], megabytes);
  }, 250);
  const startedAt = performance.now();
  // The timer is stopped when the work fails too, or it would go on sampling during the next test.
  const result = await work().finally(() => clearInterval(sampler));
  const ms = performance.now() - startedAt;
  const seconds = (ms / 1000).toFixed(0);
  if (what !== AT_REST) recordWait(`Backup: ${what}`, { large: ms });
  console.log(`${what}: ${seconds} s; host ${peaks.host} MB, page ${peaks.page} MB, browser ${peaks.browser} MB`);
  // Shows that both processes were found at least once. Otherwise a peak of 0 would pass the limit
  // below. Being soft, a failure here still lets the result be returned.
  expect.soft(Math.min(peaks.host, peaks.page)).toBeGreaterThan(0);
  expect.soft(Math.max(peaks.host, peaks.page)).toBeLessThan(MEMORY_LIMIT_MB);
  return result;
}

/** Their own memory as Linux reports it, without the program's code, which all of them share. */
function processesOfTill() {
  return readdirSync("/proc").flatMap((id) => {
    try {
      const isHost = id === String(till.processId);
      const command = readFileSync(`/proc/${id}/cmdline`, "utf8");
      // The browser's processes are known by the parent folder of `userData` in their command
      // line, the host by its process id.
      if (!isHost && !command.includes(`--user-data-dir=${dirname(till.userData)}`)) return [];
      // Linux gives the figure in kilobytes: 307200 becomes 300 MB. A process without this entry
      // counts as 0.
      const kilobytes = Number(/RssAnon:\s*(\d+)/.exec(readFileSync(`/proc/${id}/status`, "utf8"))?.[1] ?? 0);
      const kind = isHost ? "host" : command.includes("--type=renderer") ? "page" : "browser";
      return [{ kind, megabytes: Math.round(kilobytes / 1024) } as const];
    } catch {
      // No process, or one that has just ended.
      return [];
    }
  });
}
