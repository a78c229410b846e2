import { createHash, generateKeyPairSync, sign } from "node:crypto";
import { mkdtemp, readFile, truncate, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { UpdateStatus } from "#bridge/contract.ts";
import { installerOf } from "#dev/head-office/updates.ts";
import type { ShellUpdater } from "#main/shell/shell.ts";
import { createTestClock, eventually } from "#main/testing/clock.ts";
import { startTestServer } from "#main/testing/server.ts";
import { createUpdates } from "#main/updates/updates.ts";
import { appError, toAppError } from "#shared/errors.ts";

const { publicKey, privateKey } = generateKeyPairSync("ed25519");
const INSTALLER = installerOf("2.0.0");
const sha512 = (bytes: Buffer) => createHash("sha512").update(bytes).digest();
const signatureOf = (bytes: Buffer, key = privateKey) => `${sign(null, sha512(bytes), key).toString("base64")}\n`;

interface Feed {
  installer?: Buffer;
  signature?: string;
  version?: string;
}

/** A till and its feed: a folder with a release, its installer and the signature. */
async function startTill(
  { installer = INSTALLER, signature = signatureOf(INSTALLER), version = "2.0.0" }: Feed,
  finishWork = async () => {},
) {
  const files: Record<string, string | Buffer> = {
    "/till/latest": version,
    "/till/Setup%202.0.exe": installer,
    "/till/Setup%202.0.exe.sig": signature,
  };
  const server = await startTestServer((request, response) => {
    const file = files[request.url ?? ""];
    if (file === undefined || file === "") response.writeHead(404).end();
    else response.end(file);
  });
  const folder = await mkdtemp(join(tmpdir(), "till-update-"));
  const feedUrl = `${server.origin}/till/`;
  const path = join(folder, "Setup 2.0.EXE");
  const ran: Buffer[] = [];
  const updater: ShellUpdater = {
    async check(url) {
      const found = await (await fetch(`${url}latest`)).text();
      const files = [
        { url: "Setup 2.0-arm64.exe", sha512: "" },
        { url: "Setup 2.0.exe", sha512: sha512(installer).toString("base64") },
      ];
      return { version: found, isNewer: found !== "1.0.0", files };
    },
    async download(onProgress) {
      onProgress(41.7);
      onProgress(41.9);
      await writeFile(path, Buffer.from(await (await fetch(`${feedUrl}Setup%202.0.exe`)).arrayBuffer()));
      return [join(folder, "notes.txt"), path];
    },
    async install(file) {
      ran.push(await readFile(file));
      return new Promise<never>(() => {});
    },
  };
  const statuses: UpdateStatus[] = [];
  const clock = createTestClock();
  const updates = createUpdates({
    netFetch: (url, init) => fetch(url, init),
    clock,
    updater,
    resolveFeed: async () => feedUrl,
    finishWork,
    publicKeySpkiBase64: publicKey.export({ type: "spki", format: "der" }).toString("base64"),
    appVersion: "1.0.0",
    push: (_, payload) => void statuses.push(payload as UpdateStatus),
  });
  onTestFinished(() => updates.stopUpdateChecker());
  return { ...updates, updater, path, ran, statuses, server, clock };
}

const refusalOf = (promise: Promise<unknown>) =>
  promise.then(
    () => "none",
    (error: unknown) => `${toAppError(error).code}: ${toAppError(error).message}`,
  );

test("a signed installer is offered, and runs when a person asks for it", async () => {
  const till = await startTill({});
  expect(await till.checkForUpdate()).toMatchObject({ state: "ready", availableVersion: "2.0.0" });
  expect(till.statuses.map(({ state, progressPercent }) => [state, progressPercent])).toEqual([
    ["checking", undefined],
    ["downloading", 0],
    ["downloading", 41],
    ["verifying", undefined],
    ["ready", undefined],
  ]);
  expect(till.ran).toEqual([]);
  void till.installUpdate();
  await eventually(() => expect(till.ran).toEqual([INSTALLER]));
});

test("the installer starts only after the work under way, and is verified after that wait", async () => {
  const finishWork = vi.fn<() => Promise<void>>();
  const till = await startTill({}, finishWork);
  finishWork.mockImplementation(() => writeFile(till.path, "MZ swapped while a backup was being written"));
  await till.checkForUpdate();
  expect(await refusalOf(till.installUpdate())).toMatch(/^UPDATE_VERIFICATION_FAILED/);
  expect(till.ran).toEqual([]);
});

test.each<[string, Feed]>([
  ["is another one", { installer: Buffer.from("MZ another till") }],
  ...["0.9.0", "1.0.0"].map((version): [string, Feed] => {
    const old = installerOf(version);
    return [`is rightly signed, but contains ${version}`, { installer: old, signature: signatureOf(old) }];
  }),
  ["was cut on its way", { installer: INSTALLER.subarray(0, -1) }],
  ["has no signature", { signature: "" }],
  ["has a signature that is none", { signature: "<html>" }],
  ["is signed by somebody else", { signature: signatureOf(INSTALLER, generateKeyPairSync("ed25519").privateKey) }],
  ["is signed itself, not its digest", { signature: sign(null, INSTALLER, privateKey).toString("base64") }],
])("an installer that %s never runs", async (_, feed) => {
  const till = await startTill(feed);
  expect(await till.checkForUpdate()).toMatchObject({
    state: "failed",
    failureCode: "UPDATE_VERIFICATION_FAILED",
    availableVersion: "2.0.0",
  });
  expect(await refusalOf(till.installUpdate())).toBe(
    "STATE_CONFLICT: There is no verified update to install (state: failed).",
  );
  expect(till.ran).toEqual([]);
});

test.each<[string, (path: string) => Promise<void>]>([
  ["swapped", (path) => writeFile(path, "MZ another till")],
  ["cut", (path) => truncate(path, 3)],
])("an installer that was %s after it was verified never runs", async (_, change) => {
  const till = await startTill({});
  await till.checkForUpdate();
  await change(till.path);
  expect(await refusalOf(till.installUpdate())).toMatch(/^UPDATE_VERIFICATION_FAILED/);
  expect(till.ran).toEqual([]);
  expect(till.currentUpdateStatus()).toMatchObject({ state: "failed", failureCode: "UPDATE_VERIFICATION_FAILED" });
});

test("an installer that cannot be started is reported, and can be tried again after a check", async () => {
  const till = await startTill({});
  await till.checkForUpdate();
  const install = vi.spyOn(till.updater, "install").mockRejectedValueOnce(new Error("spawn EACCES"));
  expect(await refusalOf(till.installUpdate())).toBe("INTERNAL_ERROR: spawn EACCES");
  install.mockRestore();
  expect(await till.checkForUpdate()).toMatchObject({ state: "ready" });
});

test("one check runs at a time, and a later failed check withdraws the offer", async () => {
  const till = await startTill({});
  const [first, second] = await Promise.all([till.checkForUpdate(), till.checkForUpdate()]);
  expect([first.state, second.state]).toEqual(["ready", "idle"]);
  expect(till.server.asked.filter((line) => line.endsWith("latest"))).toHaveLength(1);

  vi.spyOn(till.updater, "check").mockRejectedValueOnce(new Error("net::ERR_NAME_NOT_RESOLVED"));
  expect(await till.checkForUpdate()).toMatchObject({ state: "failed", failureCode: "NETWORK_UNAVAILABLE" });
  expect(await refusalOf(till.installUpdate())).toMatch(/^STATE_CONFLICT/);
});

test("checks repeat automatically, even after a failure", async () => {
  const till = await startTill({ version: "1.0.0" });
  vi.spyOn(till.updater, "check").mockRejectedValueOnce(new Error("down"));
  till.startUpdateChecker();
  till.clock.pass(30_000);
  await till.clock.untilAwaited(21_600_000);
  till.clock.pass(21_600_000);
  await eventually(() => expect(till.statuses.at(-1)?.state).toBe("unavailable"));
  expect(till.statuses.map(({ state }) => state)).toEqual(["checking", "failed", "checking", "unavailable"]);
});

test.each([
  ["a run from the sources", undefined, undefined],
  ["a terminal that is not paired", {} as ShellUpdater, "DEVICE_NOT_REGISTERED" as const],
])("%s says that updates are not configured", async (_, updater, failureCode) => {
  const updates = createUpdates({
    netFetch: () => Promise.reject(new Error("asked")),
    clock: createTestClock(),
    finishWork: async () => {},
    updater,
    resolveFeed: () => Promise.reject(appError("DEVICE_NOT_REGISTERED", "Pair me.")),
    publicKeySpkiBase64: "",
    appVersion: "1.0.0",
    push: () => {},
  });
  const { state, failureCode: told } = await updates.checkForUpdate();
  expect([state, told]).toEqual(["unconfigured", failureCode]);
});
