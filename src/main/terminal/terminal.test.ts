/*
 * Tests the terminal's record and the parts that store their state in it: issued numbers, the disk
 * encryption reading and the last server contact. Each test gets a new temporary folder, and the
 * record reads and writes a real file there. PowerShell and the push to the page are replaced by
 * functions that note what they were given. Many expectations read the file directly, so they show
 * what would survive a restart.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { isProvisioned, type TerminalConfig } from "#main/terminal/config.ts";
import { createDiskEncryptionCheck } from "#main/terminal/disk-encryption.ts";
import { createIssuedNumbers } from "#main/terminal/issued-numbers.ts";
import { createTerminalRecord, type TerminalRecord } from "#main/terminal/record.ts";
import { createServerContact } from "#main/terminal/server-contact.ts";
import { PAIRED } from "#main/testing/paired.ts";
import { MAX_COUNT } from "#shared/constants/field-limits.ts";

let folder: string;
let record: TerminalRecord;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "till-terminal-"));
  record = createTerminalRecord({ folder });
});
afterEach(() => {
  // The server contact test fakes the clock, and a failure halfway through it must not leave later
  // tests with a clock that stands still.
  vi.useRealTimers();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Goes around the record, so an expectation sees what was written and not what the schema makes of
 * it on reading.
 */
const onDisk = (): unknown => JSON.parse(readFileSync(record.terminalConfigPath(), "utf8"));
/**
 * Writes without the schema, which is how a test can store content that the record itself would
 * not write.
 */
const put = (config: object) => writeFileSync(record.terminalConfigPath(), JSON.stringify(config));

test("concurrent changes are all stored, and a refused one leaves the record unchanged", async () => {
  await expect(record.updateTerminalConfig({ printingHalted: true })).rejects.toThrow("before it has been created");
  await record.writeTerminalConfig(PAIRED);
  // All three are started before any has finished. The second fails validation before its write,
  // and the queue must still run the third on top of the first. The file therefore ends with both
  // the printer and the offset.
  const outcomes = await Promise.allSettled([
    record.updateTerminalConfig({ printers: { product_tag: "Zebra" } }),
    record.updateTerminalConfig({ identity: { ...PAIRED.identity, deviceCode: "TOOLONG" } }),
    record.setPromisedDeliveryOffset(0),
  ]);
  expect(outcomes.map(({ status }) => status)).toEqual(["fulfilled", "rejected", "fulfilled"]);
  expect(onDisk()).toEqual({ ...PAIRED, printers: { product_tag: "Zebra" }, promisedDeliveryOffsetDays: 0 });
  // Null removes the field altogether: the file equals the earlier one without the offset, not one
  // with an offset of null.
  expect(await record.setPromisedDeliveryOffset(null)).toBeNull();
  expect(onDisk()).toEqual({ ...PAIRED, printers: { product_tag: "Zebra" } });
});

test("invalid readings and unknown fields are dropped, and a terminal without its token is not paired", async () => {
  const { encryptedDeviceToken: _, ...withoutToken } = PAIRED;
  // A bad reading or an unknown field costs only itself, so one odd value does not make the whole
  // config unreadable.
  put({ ...withoutToken, diskEncryption: "maybe", lastServerContactAt: 5, colour: "red" });
  const config = await record.readTerminalConfig();
  expect(config).toEqual(withoutToken);
  expect(isProvisioned(config)).toBe(false);
  // A different version, in contrast, is refused as a whole instead of being trimmed to what is
  // understood.
  put({ ...PAIRED, version: 2 });
  await expect(record.readTerminalConfig()).rejects.toThrow("neither");
});

test("numbering continues from the higher of the local record and the device document", async () => {
  const numbers = createIssuedNumbers(record);
  const next = (floor: number, deviceCode = "A1") =>
    numbers.reserveIssuedNumber("lastIssuedOrderNumber", deviceCode, floor);
  await record.writeTerminalConfig({ version: 1, hardwareFingerprint: "0A1B2C3D", source: "hardware" });
  // Without an identity there is no brand to build the key from, so no number may be issued, not
  // even the first.
  await expect(next(0)).rejects.toMatchObject({ code: "DEVICE_NOT_REGISTERED" });
  await record.recordProvisioning(PAIRED.identity, "a", "b");

  // Nothing is recorded yet, so the floor decides: max(0, 84) + 1 = 85.
  expect(await next(84)).toEqual({ number: 85, recorded: 0 });
  // Now the record is ahead of the floor: max(85, 75) + 1 = 86, then max(86, 75) + 1 = 87. The two
  // calls run at once and differ only because each reads what the previous change stored.
  expect(await Promise.all([next(75), next(75)])).toEqual([
    { number: 86, recorded: 85 },
    { number: 87, recorded: 86 },
  ]);
  // Another device code has its own key and starts at 1. The same holds for another counter under
  // the same code, as the next line shows.
  expect(await next(0, "B2")).toEqual({ number: 1, recorded: 0 });
  expect(await numbers.reserveIssuedNumber("lastIssuedPaymentNumber", "A1", 0)).toMatchObject({ number: 1 });
  // The refusal is thrown before a changed config is returned, so nothing is stored. The next
  // reservation proves it by still reporting 87 as recorded.
  await expect(next(Number.MAX_SAFE_INTEGER - 1)).rejects.toMatchObject({ code: "VALIDATION_FAILED" });
  // The limit itself may be issued, but nothing above it. Once it is recorded, even a floor of 0
  // is refused, since MAX_COUNT + 1 would follow.
  expect(await next(MAX_COUNT - 1)).toEqual({ number: MAX_COUNT, recorded: 87 });
  await expect(next(0)).rejects.toMatchObject({ code: "VALIDATION_FAILED" });
  expect(onDisk()).toMatchObject({
    issuedNumbers: {
      "brand:A1": { lastIssuedOrderNumber: MAX_COUNT, lastIssuedPaymentNumber: 1 },
      "brand:B2": { lastIssuedOrderNumber: 1 },
    },
  });
});

test("a number is issued at once, even while other settings are being written", async () => {
  await record.writeTerminalConfig(PAIRED);
  const numbers = createIssuedNumbers(record);
  const times: number[] = [];
  for (let round = 0; round < 15; round++) {
    // Deliberately not awaited, so that the reservation has to queue behind this write and the
    // measured time includes both.
    const other = record.setPromisedDeliveryOffset(round);
    const start = performance.now();
    await numbers.reserveIssuedNumber("lastIssuedOrderNumber", "A1", 0);
    times.push(performance.now() - start);
    await other;
  }
  // Uses the fastest round: the others only measure how busy this machine is.
  expect(Math.min(...times)).toBeLessThan(50);
});

test.each([
  ["1\r\n", "on"],
  ["5", "off"],
  ["6", "unknown"],
  ["NULL", "unknown"],
])("Windows' answer %j about the drive means %s", async (output, state) => {
  await record.writeTerminalConfig(PAIRED);
  const { check, scripts, push } = windowsCheck("C:\\Users\\till", async () => output);
  await check.checkDiskEncryption();
  // The script must ask about the root of the drive that the folder resolves to, here C:\, and not
  // about the folder itself.
  expect(scripts).toEqual([expect.stringContaining(String.raw`NameSpace('C:\')`)]);
  expect(push).toHaveBeenCalledExactlyOnceWith("terminal:disk-encryption", state);
  expect(check.lastDiskEncryptionReading()).toBe(state);
  expect(onDisk()).toEqual({ ...PAIRED, diskEncryption: state });
});

test("a network share is not checked, and a failed check changes nothing", async () => {
  const known: TerminalConfig = { ...PAIRED, diskEncryption: "on" };
  await record.writeTerminalConfig(known);
  // The stored reading is "on" beforehand, so the test would notice a failed check that replaced
  // it with "unknown".
  const failed = windowsCheck("C:\\Users\\till", () => Promise.reject(new Error("too late")));
  await failed.check.checkDiskEncryption();
  expect(failed.push).not.toHaveBeenCalled();
  expect(failed.check.lastDiskEncryptionReading()).toBeNull();
  expect(onDisk()).toEqual(known);

  const share = windowsCheck("\\\\server\\tills\\", async () => "1");
  await share.check.checkDiskEncryption();
  // No script is run for a share, and the answer "1", which means "on" for a drive, is never asked
  // for. The page is still told "unknown".
  expect(share.scripts).toEqual([]);
  expect(share.push).toHaveBeenCalledWith("terminal:disk-encryption", "unknown");
});

/**
 * Builds the check as if on Windows, whatever system runs the tests. The first argument is the
 * path that the real folder resolves to, and the returned scripts list shows whether PowerShell
 * was asked and what.
 */
function windowsCheck(folderThere: string, answer: () => Promise<string>) {
  const scripts: string[] = [];
  const push = vi.fn<(channel: string, payload: unknown) => void>();
  const check = createDiskEncryptionCheck({
    folder,
    record,
    initialiseTerminal: async () => {},
    push,
    platform: "win32",
    resolve: async () => folderThere,
    run: (script) => {
      scripts.push(script);
      return answer();
    },
  });
  return { check, scripts, push };
}

test("server contact is pushed at once, saved once a minute, and known after a restart", async () => {
  await record.writeTerminalConfig(PAIRED);
  // Saving is spaced by performance.now() and contacts are dated by Date, so both must move
  // together. Timers not listed here stay real.
  vi.useFakeTimers({ toFake: ["Date", "performance", "setInterval"], now: Date.parse("2026-03-01T08:00:00Z") });
  const push = vi.fn<(channel: string, payload: unknown) => void>();
  const start = () => createServerContact({ record, push });
  const at = (time: string) => ({ contact: { exempt: false, lastServerContactAt: `2026-03-01T${time}.000Z` } });
  // Changes of the record take turns.
  const saved = async () => (await record.updateTerminalConfig({})).lastServerContactAt;

  const contact = start();
  expect(contact.serverContactOf(null)).toEqual({ contact: { exempt: true } });
  // No contact is known yet, so asking for one sets it to now. As nothing was saved before, it is
  // also written at once.
  expect(contact.serverContactOf(PAIRED)).toEqual(at("08:00:00"));
  expect(await saved()).toBe("2026-03-01T08:00:00.000Z");
  // At 59 seconds after the first save, the page is told of the new contact but the file is left
  // alone. One second later the interval of 60 seconds is reached, and the next contact is
  // written.
  vi.advanceTimersByTime(59_000);
  contact.noteServerContact();
  expect(push).toHaveBeenLastCalledWith("terminal:server-contact", at("08:00:59"));
  vi.advanceTimersByTime(1000);
  contact.noteServerContact();
  expect(await saved()).toBe("2026-03-01T08:01:00.000Z");
  contact.noteServerContact("Sun, 01 Mar 2026 08:01:00 GMT");
  vi.advanceTimersByTime(60_000);
  // One of the two has a wrong date.
  contact.noteServerContact("Sat, 28 Feb 2026 08:02:00 GMT");
  // A minute has passed, so this contact would have been saved had the dates agreed. Head office's
  // date is a day behind, and the record keeps 08:01:00.
  expect(await saved()).toBe("2026-03-01T08:01:00.000Z");
  vi.advanceTimersByTime(3_600_000);
  const next = start();
  // The new instance shares no memory with the first, so the contact it reports an hour later can
  // only come from the file.
  await next.resumeTime();
  expect(next.serverContactOf(PAIRED)).toMatchObject(at("08:01:00"));
});
