/*
 * Runs the real services and handlers against a test shell and talks to them as a page would,
 * through channels and the wrapper that guards them. A host can be started several times on one
 * user data folder, which is how the cases show what survives a restart. The bundled worker is
 * shared by the whole run, while the user data folder is new for each case.
 */
import { existsSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import type { InvokeChannel } from "#bridge/channels.ts";
import type { AnswerOf, IpcResult, RequestOf } from "#bridge/contract.ts";
import { createEndpoints } from "#main/config/endpoints.ts";
import { buildModeOf } from "#main/dev/build-mode.ts";
import { createHandlers } from "#main/ipc/handlers.ts";
import { wrapHandler } from "#main/ipc/register.ts";
import { createServices } from "#main/services.ts";
import type { MessageSender, Shell } from "#main/shell/shell.ts";
import { bundle } from "#main/testing/bundle.ts";
import { protectingShell } from "#main/testing/shell.ts";
import { toAppError } from "#shared/errors.ts";

/**
 * Holds the bundled key derivation worker, which `createServices` looks up by the name
 * `argon2-worker.cjs` in the program folder.
 */
let programFolder: string;
let userData: string;
/**
 * Collects what has to be removed at the end, because `userData` is overwritten before each case.
 */
const folders: string[] = [];
beforeAll(async () => {
  programFolder = dirname(await bundle("src/main/auth/argon2-worker.ts", "argon2-worker.cjs"));
  folders.push(programFolder);
});
beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), "till-services-"));
  folders.push(userData);
});
afterAll(() => {
  // `force` keeps a folder that is already gone from failing the clean-up.
  for (const folder of folders) rmSync(folder, { recursive: true, force: true });
});

/** Starts the host on the same user data each time, and returns a function that sends it requests. */
async function startHost(env: NodeJS.ProcessEnv = {}, isPackaged = false, dialogs: object = {}) {
  // The spread copies keep the test shell's own behaviour and replace just the folders, the
  // packaged flag and the dialogs. `folder` ignores the name it is asked for, so all the data of a
  // host lands in `userData`.
  const shell = protectingShell();
  const app = { ...shell.app, isPackaged, programFolder, folder: () => userData };
  const whole = { ...shell, app, dialogs } as unknown as Shell;
  const mode = buildModeOf(whole, undefined, env);
  const services = createServices({ shell: whole, mode, endpoints: createEndpoints(mode) });
  const handlers = createHandlers(whole, services);
  await app.whenReady();
  await services.terminal.resumeTime();
  return async <C extends InvokeChannel>(channel: C, request?: RequestOf<C>): Promise<AnswerOf<C>> => {
    const handler = handlers[channel] as Parameters<typeof wrapHandler>[1];
    const options = { origins: ["app://-"], includeStack: false };
    const result = await wrapHandler(channel, handler, options)({ frameUrl: "app://-/" } as MessageSender, request);
    // The wrapper answers with a result object instead of throwing. Turning a failed one back into
    // an error lets the cases use `rejects` and look at its `code`.
    if (result.ok) return (result as IpcResult<AnswerOf<C>> & { ok: true }).value;
    throw toAppError(result.error);
  };
}
/**
 * Exactly this value switches self-pairing on, as the table of near misses further down shows.
 */
const PROVISION = { KORVANEST_DEV_PROVISION: "1" };

test("a new terminal is unpaired, and every caller gets the same identity", async () => {
  const ask = await startHost();
  // Both requests are sent before either is answered, so two identities made in a race would
  // differ here.
  const [info, again] = await Promise.all([ask("terminal:get-info"), ask("terminal:get-info")]);
  expect(again).toEqual(info);
  expect(info).toEqual({
    fingerprint: expect.stringMatching(/^[0-9A-F]{8}$/),
    source: expect.any(String),
    deviceCode: info.fingerprint.slice(0, 4),
    provisioned: false,
    secretsAvailable: true,
    configPath: join(userData, "terminal.json"),
    printingHalted: false,
    diskEncryption: "unknown",
    serverContact: { contact: { exempt: true } },
  });
  // A second host on the same folder must read the stored identity rather than make a new one.
  expect(await (await startHost())("terminal:get-info")).toEqual(info);
});

test("a developer's terminal pairs itself once, signs somebody in and remembers them", async () => {
  const ask = await startHost(PROVISION);
  const info = await ask("terminal:get-info");
  expect(info).toMatchObject({ deviceCode: "DEV1", brandId: "dev-brand", storeId: "dev-store", provisioned: true });
  expect(info.dashboardOrigin).toBe("https://dashboard.korvanest.example");

  // The hash comes from the running till because it depends on the till's own pepper, so a fixed
  // hash in the test would not verify.
  const { passwordHash } = await ask("auth:dev-hash-password", { password: "1234" });
  const user = { userId: "u1", storeIds: ["dev-store"], role: "cashier", name: "Maryam", username: "maryam" };
  await expect(ask("auth:sign-in", { password: "4321", passwordHash, user })).rejects.toMatchObject({
    code: "NOT_AUTHENTICATED",
  });
  const { session } = await ask("auth:sign-in", { password: "1234", passwordHash, user });
  expect(await ask("terminal:set-delivery-offset", { days: 3 })).toBe(3);

  const restarted = await startHost(PROVISION);
  // Compared loosely, since the restarted host may report further details of its contact with the
  // server.
  const serverContact = expect.objectContaining(info.serverContact);
  expect(await restarted("terminal:get-info")).toEqual({ ...info, serverContact, promisedDeliveryOffsetDays: 3 });
  expect(await restarted("auth:confirm-session")).toEqual(session);
  // The pepper is still the one that the hash was made with.
  expect(await restarted("auth:verify-approver", { password: "1234", passwordHash })).toEqual({ ok: true });
  // Signing out has to remove the stored session as well, or the next start would bring the user
  // back.
  await restarted("auth:sign-out");
  expect(existsSync(join(userData, "session.json"))).toBe(false);
});

test.each([
  [{ KORVANEST_DEV_PROVISION: "true" }, false],
  [{ KORVANEST_DEV_PROVISION: "1 " }, false],
  [PROVISION, true],
])("with %j and installed: %s a terminal does not pair itself", async (env, isPackaged) => {
  // The first two rows fail on the value, which is neither trimmed nor read as a boolean. The
  // third has the right value but an installed till, where it has no effect.
  const ask = await startHost(env, isPackaged);
  const { provisioned, dashboardOrigin } = await ask("terminal:get-info");
  expect([provisioned, dashboardOrigin]).toEqual([false, undefined]);
  await expect(ask("auth:dev-hash-password", { password: "1234" })).rejects.toMatchObject({
    code: "NOT_AUTHENTICATED",
  });
});

test("a page that was reloaded during a backup does not keep the till from quitting", async () => {
  // Lies inside `userData`, so the final clean-up removes it too.
  const backupFolder = join(userData, "backups");
  const ask = await startHost(PROVISION, false, { chooseFolder: async () => backupFolder });
  await ask("terminal:get-info");
  await ask("backup:choose-folder");
  await ask("backup:set-passphrase", { passphrase: "six pairs of old shears" });
  const { transferId } = await ask("backup:begin");
  // A page asks for this when it loads, so asking in the middle of a transfer plays the part of a
  // reload. The transfer begun by the earlier page is then over, and its next chunk is turned
  // away.
  await ask("app:get-info");
  await expect(ask("backup:append", { transferId, bytes: new Uint8Array(1) })).rejects.toThrow("interrupted");
});
