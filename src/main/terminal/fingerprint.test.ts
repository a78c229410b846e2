/*
 * Checks the path from the raw JSON a machine reports to its eight-character fingerprint. Parsing
 * trims values and turns placeholders into null; deriving hashes what remains, or a random id when
 * nothing distinguishing is left. The reader gets a stubbed answer, so no real hardware is
 * queried.
 */
import { createHash } from "node:crypto";
import { expect, test } from "vitest";
import { deriveFingerprint } from "#main/terminal/fingerprint.ts";
import { parseHardwareIdentifiers, readHardwareIdentifiers } from "#main/terminal/hardware.ts";

const NOTHING = { cpuId: null, biosSerial: null, diskSerial: null, machineGuid: null };
const OUTPUT = `{"cpu":"BFEBFBFF000906EA","bios":"PF2XK9QT","disk":"  S4EVNX0R512377K ","guid":"7f2c1f0e-5a0b-4c55-9d5e-0b6d2f1f3a11"}\r\n`;

test("the hardware identifiers that Windows reports always give the same fingerprint", () => {
  const found = parseHardwareIdentifiers(OUTPUT);
  expect(found.diskSerial).toBe("S4EVNX0R512377K");
  // Spelled out by hand, so that a changed key order or separator, which would alter existing
  // fingerprints, fails here.
  const text = "BFEBFBFF000906EA|PF2XK9QT|S4EVNX0R512377K|7f2c1f0e-5a0b-4c55-9d5e-0b6d2f1f3a11";
  const fingerprint = createHash("sha256").update(text).digest("hex").slice(0, 8).toUpperCase();
  expect(deriveFingerprint(found)).toEqual({
    fingerprint,
    source: "hardware",
    contributingKeys: ["cpuId", "biosSerial", "diskSerial", "machineGuid"],
  });
});

// "0000-0000-0000" counts as one repeated character once its dashes are removed; "A12" is under
// the four-character minimum.
test.each(["To Be Filled By O.E.M.", " Default   string ", "N/A", "0000-0000-0000", "FFFFFFFF", "A12", "", null, 42])(
  "%j in place of a serial number is dropped",
  (bios) => {
    // "S4EV" has exactly four characters, the shortest length kept.
    expect(parseHardwareIdentifiers(JSON.stringify({ bios, disk: "S4EV" }))).toEqual({
      ...NOTHING,
      diskSerial: "S4EV",
    });
  },
);

test("a processor id alone does not identify a machine, so the random identity is used", () => {
  const first = deriveFingerprint({ ...NOTHING, cpuId: "BFEBFBFF000906EA" });
  expect(first).toMatchObject({ source: "random", contributingKeys: [], fallbackId: expect.any(String) });
  // Each call draws a new UUID, so a caller must store the result to keep its identity.
  expect(first.fingerprint).not.toBe(deriveFingerprint(NOTHING).fingerprint);
  expect(deriveFingerprint({ ...NOTHING, machineGuid: "7f2c1f0e" }).source).toBe("hardware");
});

// JSON without an object, JSON cut short, and a good answer on another platform.
test.each([
  ["null", "win32"],
  ['{"cpu":"BFEB', "win32"],
  [OUTPUT, "linux"],
] as const)("the answer %j on %s gives no identifiers", async (output, platform) => {
  expect(await readHardwareIdentifiers(async () => output, platform)).toEqual(NOTHING);
});
