/*
 * Pairs a till with a local test server and a terminal record in a temporary folder. `startTill`
 * wires them together and collects the request bodies. Each test chooses the server's answer,
 * redeems a code, and then reads the record and the secrets to see what was kept. An empty
 * `bodies` shows that a code was turned down before any request was made.
 */
import { mkdtemp, readFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { createPairing, productFromPairingCode } from "#main/pairing/pairing.ts";
import { createSecrets } from "#main/secrets/secrets.ts";
import type { ShellSecrets } from "#main/shell/shell.ts";
import { createTerminalRecord } from "#main/terminal/record.ts";
import { createTestClock } from "#main/testing/clock.ts";
import { bodyOfRequest, startTestServer } from "#main/testing/server.ts";
import { protectingShell } from "#main/testing/shell.ts";
import { AppError, errorItem } from "#shared/errors.ts";

const CODE = "R123456789";
/**
 * A complete answer to a good code. The failing cases further down replace single fields of it.
 */
const REGISTRATION = {
  deviceId: "device-1",
  brandId: "brand-1",
  storeId: "store-1",
  deviceCode: "A1",
  countryCode: "IR",
  pepper: "the pepper",
  deviceToken: "the token",
};

/**
 * The answer is looked up at each request, so a test can change the object between two pairings. A
 * string is sent as it is, anything else as JSON.
 */
async function startTill(
  answer: { status?: number; body?: unknown; cut?: boolean },
  protection: ReturnType<ShellSecrets["protection"]> = "real",
) {
  const bodies: string[] = [];
  const server = await startTestServer(async (request, response) => {
    bodies.push(await bodyOfRequest(request));
    const text = typeof answer.body === "string" ? answer.body : JSON.stringify(answer.body ?? REGISTRATION);
    response.writeHead(answer.status ?? 200, { "content-length": Buffer.byteLength(text) });
    // The header has promised the full length, so closing after nine characters makes the answer
    // broken and not merely short.
    if (answer.cut) response.write(text.slice(0, 9), () => response.destroy());
    else response.end(text);
  });
  const folder = await mkdtemp(join(tmpdir(), "till-pairing-"));
  const record = createTerminalRecord({ folder });
  // The pairing request has to carry this fingerprint, so the record must hold it before a code is
  // redeemed.
  await record.writeTerminalConfig({ version: 1, hardwareFingerprint: "0011AABB", source: "hardware" });
  const secrets = createSecrets({ shell: protectingShell({ protection: () => protection }), record });
  const invalidateTerminalStatus = vi.fn<() => void>();
  const pairing = createPairing({
    netFetch: (url, init) => fetch(url, init),
    clock: createTestClock(),
    record,
    secrets,
    endpoints: { syncOriginFor: () => server.origin },
    appVersion: "1.2.3",
    invalidateTerminalStatus,
    noteServerContact: () => {},
  });
  return { ...pairing, record, secrets, folder, bodies, invalidateTerminalStatus };
}

test("a code as people type it pairs the till, and its secrets are stored encrypted", async () => {
  const till = await startTill({});
  // Spaces, a hyphen, a small letter and a Persian digit one: all of it must have become
  // `R123456789` by the time it is sent.
  const identity = await till.redeemPairingCode(" r۱23-456 789");
  expect(identity).toMatchObject({ deviceId: "device-1", deviceCode: "A1", countryCode: "IR" });
  expect(till.bodies).toEqual([JSON.stringify({ code: CODE, hardwareFingerprint: "0011AABB" })]);
  expect((await till.record.readTerminalConfig())?.identity).toEqual(identity);
  expect(await till.secrets.getBrandPepper()).toBe("the pepper");
  expect(await till.secrets.getDeviceToken()).toBe("the token");
  expect(till.invalidateTerminalStatus).toHaveBeenCalledOnce();
  // Reads the raw file, because the getters above return the secrets decrypted and would not show
  // how they are stored.
  const file = await readFile(join(till.folder, "terminal.json"), "utf8");
  expect(file).not.toMatch(/the (pepper|token)/);
});

test("a till that is paired again keeps its earlier ids, but not those in a copy of another computer's file", async () => {
  const answer = { body: REGISTRATION };
  const till = await startTill(answer);
  const pairAs = async (deviceId: string) => {
    answer.body = { ...REGISTRATION, deviceId };
    await till.redeemPairingCode(CODE);
    return (await till.record.readTerminalConfig())?.formerDeviceIds;
  };
  expect(await pairAs("first")).toEqual([]);
  expect(await pairAs("second")).toEqual(["first"]);
  // The current id is not listed among the former ones: going back to `first` takes it out and
  // adds `second`. Pairing as `first` once more changes nothing.
  expect(await pairAs("first")).toEqual(["second"]);
  expect(await pairAs("first")).toEqual(["second"]);

  // A token that was not encrypted here stands for a file copied from another computer. Its ids
  // belong to that till, so the list starts empty instead of holding `second` and `first`.
  await till.record.updateTerminalConfig({ encryptedDeviceToken: "from elsewhere" });
  expect(await pairAs("third")).toEqual([]);
});

// One digit too few, one too many, a letter among the digits, a first letter that is neither R nor
// P, and a code of the other edition, `virno`.
test.each(["R12345678", "R1234567890", "R12345678U", "X123456789", "P123456789"])(
  "%s is refused without asking the server",
  async (code) => {
    const till = await startTill({});
    await expect(till.redeemPairingCode(code)).rejects.toMatchObject({ code: "VALIDATION_FAILED" });
    expect(till.bodies).toEqual([]);
  },
);

test("a machine that cannot keep secrets does not use up the code", async () => {
  const till = await startTill({}, "none");
  await expect(till.redeemPairingCode(CODE)).rejects.toThrow("This machine has no OS-backed secure storage");
  // Storage has to be checked before the request, since a code that the server has accepted is
  // spent even if its secrets cannot be kept.
  expect(till.bodies).toEqual([]);
});

const refusal = (code: "INVALID_PAIRING_CODE" | "STATE_CONFLICT") =>
  new AppError([errorItem(code, "Used already.")]).toPayload();

// Each row holds the end of the test's name, the answer and the expected failure. Only a refused
// code keeps its own error code; another refusal becomes an internal error with the server's
// message. A page or a status in place of a registration counts as a network failure, even when it
// comes with status 200.
test.each([
  [
    "refuses the code",
    { status: 401, body: refusal("INVALID_PAIRING_CODE") },
    { code: "INVALID_PAIRING_CODE", message: "Used already.", params: { status: "401" } },
  ],
  [
    "refuses for another reason",
    { status: 409, body: refusal("STATE_CONFLICT") },
    { code: "INTERNAL_ERROR", message: "Used already." },
  ],
  ["is behind a failing proxy", { status: 502, body: "<html>" }, { code: "NETWORK_UNAVAILABLE" }],
  ["is behind a login page", { body: "<html>" }, { code: "NETWORK_UNAVAILABLE" }],
  ["is under maintenance", { body: { status: "maintenance" } }, { code: "NETWORK_UNAVAILABLE" }],
  [
    "forgets the secrets",
    { body: { ...REGISTRATION, pepper: "", deviceToken: undefined } },
    { code: "INTERNAL_ERROR", params: { missing: "pepper, deviceToken" } },
  ],
  [
    "belongs to another edition",
    { body: { ...REGISTRATION, countryCode: "PK" } },
    { code: "INTERNAL_ERROR", params: { fromCode: "korvanest", fromServer: "PK" } },
  ],
  ["answers half", { cut: true }, { code: "NETWORK_UNAVAILABLE" }],
  ["gives an id that is too long", { body: { ...REGISTRATION, deviceId: "x".repeat(41) } }, { name: "ZodError" }],
])("a server that %s leaves the till as it was", async (_, answer, failure) => {
  const till = await startTill(answer);
  const before = await till.record.readTerminalConfig();
  await expect(till.redeemPairingCode(CODE)).rejects.toMatchObject(failure);
  // The record is compared whole, because an answer that fails must not leave even its valid
  // fields behind.
  expect(await till.record.readTerminalConfig()).toEqual(before);
  await expect(till.secrets.getDeviceToken()).rejects.toMatchObject({ code: "DEVICE_NOT_REGISTERED" });
});

test("the first letter names the edition", () => {
  // A small letter counts as well, and text that is no code gives null instead of an error.
  expect([CODE, "p123456789", "nonsense"].map(productFromPairingCode)).toEqual(["korvanest", "virno", null]);
});
