import * as fs from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { createSession } from "#main/auth/session.ts";
import { createTestClock } from "#main/testing/clock.ts";
import { pairedTerminal } from "#main/testing/session.ts";

let folder: string;
beforeEach(async () => {
  folder = await fs.mkdtemp(join(tmpdir(), "till-session-"));
});
afterEach(() => fs.rm(folder, { recursive: true, force: true }));

const TODAYS_HASH = "$argon2id$v=19$m=19456,t=2,p=1$";
/** Each start reads the files again. */
const start = (options: Partial<Parameters<typeof createSession>[0]> = {}) =>
  createSession({ ...pairedTerminal(folder), ...options });

const person = (username: string, more: { role?: string; storeIds?: string[] } = {}) => ({
  userId: `id-${username}`,
  storeIds: ["bazaar"],
  role: "cashier",
  name: username,
  username,
  ...more,
});
const request = (username: string, more: Parameters<typeof person>[1] = {}) => ({
  password: "right",
  passwordHash: TODAYS_HASH,
  user: person(username, more),
});

const filesLeft = async () => (await fs.readdir(folder)).filter((name) => name.startsWith("session"));

test("a session survives a restart, and signing out ends it permanently", async () => {
  const { session } = await start().signIn({ ...request("maryam"), activeStoreId: "bazaar", mustChangePassword: true });
  const restarted = start();
  expect(await restarted.readSession()).toEqual(session);
  expect(session).toMatchObject({ activeStoreId: "bazaar", mustChangePassword: true, user: person("maryam") });
  await restarted.signOut();
  expect(await restarted.readSession()).toBeNull();
  expect(await filesLeft()).toEqual([]);
  expect(await start().confirmSession()).toBeNull();
});

describe("a session file", () => {
  const file = () => join(folder, "session.json");

  test("that is damaged never restores the previous user", async () => {
    const session = start();
    await session.signIn(request("maryam"));
    await session.signIn(request("reza"));
    expect(await filesLeft()).toEqual(["session.json"]);
    await fs.writeFile(file(), (await fs.readFile(file(), "utf8")).slice(0, -9));
    expect(await start().readSession()).toBeNull();
  });

  test("that somebody wrote signs nobody in, nor does a copy from before a sign-out or another sign-in", async () => {
    const session = start();
    await session.signIn(request("owner"));
    const copy = await fs.readFile(file(), "utf8");
    expect(copy).not.toContain("owner");
    await session.signOut();
    await fs.writeFile(file(), copy);
    expect(await start().readSession()).toBeNull();
    await start().signIn(request("reza"));
    await fs.writeFile(file(), copy);
    expect(await start().readSession()).toBeNull();
    // The record can be read and edited.
    const record = join(folder, "terminal.json");
    const { openSession, ...rest } = JSON.parse(await fs.readFile(record, "utf8")) as Record<string, unknown>;
    expect(openSession).toBeTypeOf("string");
    await fs.writeFile(record, JSON.stringify(rest));
    expect(await start().readSession()).toBeNull();

    const user = person("owner", { role: "brand_admin" });
    await fs.writeFile(file(), JSON.stringify({ version: 1, user, signedInAt: "x", mustChangePassword: false }));
    expect(await start().readSession()).toBeNull();
  });
});

test("somebody who signed out while another program held the file stays signed out", async () => {
  const rm: typeof fs.rm = (file, options) =>
    String(file).endsWith("session.json")
      ? Promise.reject(Object.assign(new Error("in use"), { code: "EBUSY" }))
      : fs.rm(file, options);
  const session = start({ steps: { ...fs, rm } });
  await session.signIn(request("maryam"));
  await session.signOut();
  expect(await filesLeft()).toContain("session.json");
  const restarted = start();
  expect(await restarted.readSession()).toBeNull();
  await restarted.signIn(request("reza"));
  expect(await filesLeft()).toEqual(["session.json"]);
  expect(await start().readSession()).toMatchObject({ user: { username: "reza" } });
});

test("if a new session cannot be written, the previous one stays active", async () => {
  let isDiskFull = false;
  const rename: typeof fs.rename = (from, to) =>
    isDiskFull ? Promise.reject(new Error("the disk is full")) : fs.rename(from, to);
  const session = start({ steps: { ...fs, rename } });
  await session.signIn(request("maryam"));
  isDiskFull = true;
  await expect(session.signIn(request("reza"))).rejects.toThrow("the disk is full");
  expect(await session.readSession()).toMatchObject({ user: { username: "maryam" } });
  expect(await start().readSession()).toMatchObject({ user: { username: "maryam" } });
});

test("a restored session ends by itself unless it is confirmed", async () => {
  await start().signIn(request("maryam"));
  const clock = createTestClock();
  const confirmed = start({ clock });
  expect(await confirmed.confirmSession()).not.toBeNull();
  clock.pass(30_000);
  expect(await confirmed.readSession()).not.toBeNull();

  const forgotten = start({ clock });
  expect(await forgotten.readSession()).not.toBeNull();
  clock.pass(30_000);
  expect(await forgotten.confirmSession()).toBeNull();
  expect(await filesLeft()).toEqual([]);
});

const REFUSED = "This terminal belongs to a branch you are not assigned to.";
test.each([
  ["a cashier of another branch", { storeIds: ["north"] }, REFUSED],
  ["an unknown role of another branch", { role: "owner", storeIds: [] }, REFUSED],
  ["a brand administrator", { role: "brand_admin", storeIds: [] }, "signed in"],
])("%s at this terminal", async (_, more, outcome) => {
  const signIn = (session: ReturnType<typeof start>) =>
    session.signIn(request("maryam", more)).then(
      () => "signed in",
      (error: Error) => error.message,
    );
  expect(await signIn(start())).toBe(outcome);
  expect(await signIn(start({ initialiseTerminal: async () => ({ deviceCode: "0A1B" }) }))).toBe("signed in");
});

test("changing the store or the password flag keeps the rest of the session", async () => {
  const session = start();
  expect(await session.setActiveStore("bazaar")).toBeNull();
  const { session: begun } = await session.signIn({ ...request("maryam"), mustChangePassword: true });
  expect(await session.setActiveStore("bazaar")).toEqual({ ...begun, activeStoreId: "bazaar" });
  await expect(session.setActiveStore("north")).rejects.toThrow("You are not assigned to that store.");
  const cleared = await session.clearMustChangePassword();
  expect(cleared).toEqual({ ...begun, activeStoreId: "bazaar", mustChangePassword: false });
  expect(await session.setActiveStore()).toEqual({ ...begun, mustChangePassword: false });
  expect(await start().readSession()).not.toHaveProperty("activeStoreId");
});

test("passwords are checked for the right user, and only a signed-in user can create hashes", async () => {
  const session = start();
  const change = { currentPassword: "right", newPassword: "next", passwordHash: TODAYS_HASH };
  await expect(session.signIn({ ...request("maryam"), password: "wrong" })).rejects.toThrow(
    "That username or password is not correct.",
  );
  await expect(session.changeOwnPassword(change)).rejects.toThrow("Sign in before changing your password.");
  await expect(session.hashPasswordForStorage("next")).rejects.toThrow("Sign in before setting a password.");
  await expect(session.hashPasswordForBootstrap("next")).rejects.toMatchObject({ code: "NOT_AUTHENTICATED" });
  expect(await session.verifyApprover("right", TODAYS_HASH)).toBe(true);
  expect(await session.verifyApprover("wrong", TODAYS_HASH)).toBe(false);
  expect(await session.readSession()).toBeNull();

  const older = TODAYS_HASH.replace("t=2", "t=1");
  expect(await session.signIn({ ...request("maryam"), passwordHash: older })).toHaveProperty(
    "rehashedPassword",
    "new hash",
  );
  expect(await session.signIn(request("maryam"))).not.toHaveProperty("rehashedPassword");
  await expect(session.changeOwnPassword({ ...change, currentPassword: "wrong" })).rejects.toThrow(
    "Your current password is not correct.",
  );
  expect(await session.changeOwnPassword(change)).toBe("new hash");
});

test("a failed re-hash does not undo the sign-in", async () => {
  const rehashPassword = () => Promise.reject(new Error("no memory"));
  const session = start({ passwords: { ...pairedTerminal(folder).passwords, rehashPassword } });
  const answer = await session.signIn({ ...request("maryam"), passwordHash: "$argon2i$" });
  expect(answer).toEqual({ session: await session.readSession() });
});
