/*
 * Tests the secrets against a real record file, in a new temporary folder for each test, with a
 * fake shell whose protection functions can be replaced. `open` acts like a fresh start of the
 * program, because each call gets its own empty cache over the shared record. `pair` encrypts both
 * secrets but leaves the recording to its caller, so a test can look at the state in between.
 */
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createSecrets } from "#main/secrets/secrets.ts";
import type { ShellSecrets } from "#main/shell/shell.ts";
import { createTerminalRecord, type TerminalRecord } from "#main/terminal/record.ts";
import { PAIRED } from "#main/testing/paired.ts";
import { protectingShell } from "#main/testing/shell.ts";

let folder: string;
let record: TerminalRecord;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "till-secrets-"));
  record = createTerminalRecord({ folder });
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

async function open(protection: Partial<ShellSecrets> = {}) {
  const secrets = createSecrets({ shell: protectingShell(protection), record });
  // `createSecrets` notes readiness in a promise callback. Yielding once lets that callback run;
  // without it the first use would be refused.
  await Promise.resolve();
  return secrets;
}

async function pair(secrets: Awaited<ReturnType<typeof open>>, pepper: string, token: string) {
  const protectedForms = [await secrets.storeBrandPepper(pepper), await secrets.storeDeviceToken(token)] as const;
  // Nothing reaches the record until the returned function is called.
  return () => record.recordProvisioning(PAIRED.identity, ...protectedForms);
}

test("only the secrets in the record are used, never those of a pairing that was not recorded", async () => {
  // This config has neither secrets nor an identity, which leads to the "(unregistered)" fallback.
  await record.writeTerminalConfig({ version: 1, hardwareFingerprint: "0A1B2C3D", source: "hardware" });
  const secrets = await open();
  await expect(secrets.getBrandPepper()).rejects.toMatchObject({
    code: "DEVICE_NOT_REGISTERED",
    params: { deviceId: "(unregistered)" },
  });
  await (
    await pair(secrets, "first pepper", "first token")
  )();
  const recordSecond = await pair(secrets, "second pepper", "second token");
  expect([await secrets.getBrandPepper(), await secrets.getDeviceToken()]).toEqual(["first pepper", "first token"]);
  await recordSecond();
  // The first texts are still cached here, but their encrypted forms no longer match the record,
  // so both secrets are decrypted anew.
  expect([await secrets.getBrandPepper(), await secrets.getDeviceToken()]).toEqual(["second pepper", "second token"]);
  expect(await (await open()).getBrandPepper()).toBe("second pepper");
  expect(readFileSync(record.terminalConfigPath(), "utf8")).not.toMatch(/first|second/);
});

test.each([
  ["unknown", "Storing the brand pepper is not supported on Linux"],
  ["none", "This machine has no OS-backed secure storage"],
] as const)("where the protection is %s, nothing is stored or read", async (protection, message) => {
  // The record must already hold a token: a missing one is reported before the protection is
  // checked, and would give a different error.
  await record.writeTerminalConfig(PAIRED);
  const secrets = await open({ protection: () => protection });
  expect(secrets.canStoreSecrets()).toBe(false);
  await expect(secrets.storeBrandPepper("pepper")).rejects.toThrow(message);
  await expect(secrets.getDeviceToken()).rejects.toThrow(message);
});

test("secrets count as unavailable until the shell is ready", async () => {
  // There must be no await between this and the first check, or the shell would already count as
  // ready.
  const secrets = createSecrets({ shell: protectingShell(), record });
  expect(secrets.canStoreSecrets()).toBe(false);
  await Promise.resolve();
  expect(secrets.canStoreSecrets()).toBe(true);
});

test("a record from another computer says why it cannot be read", async () => {
  await record.writeTerminalConfig(PAIRED);
  const secrets = await open({ reveal: () => Promise.reject(new Error("x".repeat(300))) });
  // The system's 300-character message is expected to be cut to 200 in the error's params.
  const refusal = { code: "INTERNAL_ERROR", params: { reason: "x".repeat(200) } };
  await expect(secrets.getBrandPepper()).rejects.toMatchObject(refusal);
  // The format check comes before `reveal`, so the rejecting fake is not reached.
  await expect(secrets.decryptSecret("not base64")).rejects.toThrow("The stored secret is not valid base64.");
});

test("a secret is encrypted again when the system asks, and can still be read if that fails", async () => {
  const system = protectingShell().secrets;
  const reveal: ShellSecrets["reveal"] = async (bytes) => ({ ...(await system.reveal(bytes)), renew: true });
  await record.writeTerminalConfig(PAIRED);
  await (
    await pair(await open(), "pepper", "token")
  )();
  const before = await record.readTerminalConfig();

  const failing = await open({ reveal, protect: () => Promise.reject(new Error("the key store is busy")) });
  expect(await failing.getBrandPepper()).toBe("pepper");
  expect(await record.readTerminalConfig()).toEqual(before);

  const renewing = await open({
    reveal,
    // Changing the first byte makes the renewed form differ from the old one. The last assertion
    // shows that the ordinary shell can still read it.
    protect: async (text) => Buffer.from([9, ...(await system.protect(text)).slice(1)]),
  });
  expect(await renewing.getBrandPepper()).toBe("pepper");
  const after = await record.readTerminalConfig();
  expect(after?.encryptedPepper).not.toBe(before?.encryptedPepper);
  // Only the pepper was read, so only its field may change; the token keeps its old form.
  expect(after).toEqual({ ...before, encryptedPepper: after?.encryptedPepper });
  expect(await (await open()).getBrandPepper()).toBe("pepper");
});
