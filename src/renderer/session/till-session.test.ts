import "fake-indexeddb/auto";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { SessionInfo, TerminalInfo } from "#bridge/contract.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { appError } from "#shared/errors.ts";
import { IndexedDbPort } from "#ui/db/store/indexed-db-port.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";
import { TillSession } from "#ui/session/till-session.ts";
import { standInForHost } from "#ui/testing/host.ts";

const HASH = "$argon2id$v=19$m=1,t=1,p=1$c2FsdA$aGFzaA";
const STRONGER_HASH = "$argon2id$v=19$m=9,t=9,p=1$c2FsdA$aGFzaA";
const TERMINAL = { provisioned: true, deviceCode: "A1", brandId: "b", storeId: "s" } as TerminalInfo;

let database: TillDatabase;
let end = () => {};
/** The session that the host keeps across a page reload. */
let kept: SessionInfo | null;
/** Runs between the sign-in request and the host's reply. */
let meanwhile = async () => {};
let log: readonly { readonly message: string }[];

beforeEach(async () => {
  database = await openTillDatabase(new IndexedDbPort("session"));
  kept = null;
  ({ logged: log } = standInForHost({
    "auth:get-session": () => kept,
    "auth:confirm-session": (request) => (kept = kept && { ...kept, ...request }),
    "auth:sign-out": () => void (kept = null),
    // The session is kept before meanwhile runs, so during that gap the host already has the new
    // person while the page still shows the earlier one. An accepted sign-in also offers the
    // stronger hash.
    async "auth:sign-in"({ password, user, activeStoreId, mustChangePassword = false }) {
      if (password !== "right") throw appError("NOT_AUTHENTICATED", "That username or password is not correct.");
      const signedInAt = new Date().toISOString();
      kept = { user, signedInAt, mustChangePassword, ...(activeStoreId && { activeStoreId }) };
      const session = kept;
      await meanwhile();
      return { session, rehashedPassword: STRONGER_HASH };
    },
    "auth:set-active-store": ({ storeId }) => {
      if (!kept) return null;
      // The former store is taken out first, so a request without a store id leaves the session
      // with none.
      const { activeStoreId: _before, ...rest } = kept;
      return (kept = { ...rest, ...(storeId && { activeStoreId: storeId }) });
    },
  }));
  await database.brands.insert(documentFor("brands", { id: "b", quickSwitchEnabled: true }));
  await database.stores.insert(documentFor("stores", { id: "s", brandId: "b" }));
  await person("ali", {});
  await person("Sara", { role: "brand_admin", storeIds: [] });
});

afterEach(async () => {
  end();
  await database.remove();
});

/**
 * The given fields come last and replace the defaults of a cashier in store s. They reach only the
 * user document; the credential is not marked as deleted even if the person is.
 */
async function person(id: string, fields: Partial<User>, passwordHash = HASH) {
  const live = { brandId: "b", deletedAt: "" };
  const member = { ...live, storeIds: ["s"], role: "cashier", name: id, username: id, active: true } as const;
  await database.users.insert(documentFor("users", { id, ...member, ...fields }));
  await database.user_credentials.insert(
    documentFor("user_credentials", { ...live, id: `${id}-key`, userId: id, passwordHash }),
  );
}

/**
 * Hands the stop function to end, which afterEach calls, and waits because start returns before
 * the kept session has been looked up.
 */
async function start(terminal = TERMINAL): Promise<TillSession> {
  const session = new TillSession(database, terminal);
  end = session.start();
  await vi.waitFor(() => expect(session.current().status).not.toBe("restoring"));
  return session;
}

/**
 * The sign-in itself chooses no store, so the store is set in a second step.
 */
async function signedIn(username = "ali") {
  const session = await start();
  await session.signIn(username, "right");
  await session.setActiveStore("s");
  return session;
}

// The lookup evens out only the letter case, so the spaces must be gone before it. The update
// returns nothing but the hash, so the password date stays while the version rises by one.
test("signs in by a name typed in other letters, with the renewed hash stored beside the unchanged password date", async () => {
  const before = await database.user_credentials.get("ali-key");
  const session = await signedIn("  ALI ");
  expect(session.current()).toMatchObject({
    status: "signed-in",
    user: { id: "ali" },
    session: { activeStoreId: "s" },
  });
  expect(await database.user_credentials.get("ali-key")).toMatchObject({
    passwordHash: STRONGER_HASH,
    passwordUpdatedAt: before?.passwordUpdatedAt,
    version: (before?.version ?? 0) + 1,
  });
});

// This person is a brand_admin. For roles with access to the whole brand the renewed hash is not
// stored, although the host offers one.
test("keeps to the old hash of accounts whose password head office takes from no till", async () => {
  await signedIn("sara");
  expect(await database.user_credentials.get("Sara-key")).toMatchObject({ passwordHash: HASH });
});

test("a renewed hash that cannot be stored is logged as a warning, and the sign-in succeeds", async () => {
  vi.spyOn(database.user_credentials, "modify").mockRejectedValue(new Error("the disk is full"));
  const session = await signedIn();
  expect(session.current().status).toBe("signed-in");
  expect(log).toContainEqual(
    expect.objectContaining({ level: "warn", message: "could not store a re-hashed credential" }),
  );
});

// The unknown name, the closed account and the artisan are stopped before the host is asked, while
// the wrong password is turned down by the host itself. The text must be the same for both.
test.each([
  ["an unknown name", "nobody", "right"],
  ["a wrong password", "ali", "wrong"],
  ["a closed account", "gone", "right"],
  ["a revoked password", "revoked", "right"],
  ["an artisan, who has an application of their own", "tailor", "right"],
])("%s gets the same generic error", async (_what, username, password) => {
  await person("gone", { active: false });
  await person("revoked", {}, "");
  await person("tailor", { role: "hand_designer" });
  const session = await start();
  await expect(session.signIn(username, password)).rejects.toThrow("That username or password is not correct.");
  expect(session.current().status).toBe("signed-out");
});

// Without a brandId the sign-in stops before it looks anybody up.
test("an unpaired terminal signs nobody in", async () => {
  const session = await start({ provisioned: false, deviceCode: "A1" } as TerminalInfo);
  await expect(session.signIn("ali", "right")).rejects.toMatchObject({ code: "DEVICE_NOT_REGISTERED" });
});

// The watch is ended before the row is removed. A running session would treat the missing record
// as a dismissal and show the name from its session, whereas a restore finds no person and so has
// no name to give.
test("nobody is said to be dismissed because the till has lost its data", async () => {
  await signedIn();
  end();
  await database.users.remove("ali");
  const { status, dismissed } = (await start()).current();
  expect([status, dismissed]).toEqual(["signed-out", undefined]);
});

/**
 * Each change breaks one condition of #mayWorkHere. The terminal is paired with store s, so a
 * person who has only another store fails there.
 */
const REMOVALS: readonly (readonly [string, Partial<User>])[] = [
  ["closes the account", { active: false }],
  ["removes the person", { deletedAt: "2026-01-01T00:00:00.000Z" }],
  ["takes the person off this branch", { storeIds: ["another"] }],
  ["makes the person an artisan", { role: "master" }],
];

describe.each(REMOVALS)("when head office %s", (_what, change) => {
  const apply = () => database.users.modify("ali", (user) => ({ ...user, ...change }));

  // The next sign-in clears the name, because #setSession resets it whenever there is a session.
  test("the till signs them out at once, and tells why until somebody signs in", async () => {
    const session = await signedIn();
    await apply();
    await vi.waitFor(() => expect(session.current()).toMatchObject({ status: "signed-out", dismissed: "ali" }));
    expect(kept).toBeNull();
    await session.signIn("Sara", "right");
    expect(session.current().dismissed).toBeUndefined();
  });

  // Here the change comes after the end, so no watch sees it and the next start has to find it
  // while restoring.
  test("a till that was off meanwhile does not restore their session", async () => {
    await signedIn();
    end();
    await apply();
    expect((await start()).current()).toMatchObject({ status: "signed-out", dismissed: "ali" });
    expect(kept).toBeNull();
  });
});

test("a session from an earlier run is restored, and follows head office's changes to the user", async () => {
  await signedIn();
  end();
  const session = await start();
  expect(session.current()).toMatchObject({ status: "signed-in", session: { activeStoreId: "s" } });
  await database.users.modify("ali", (user) => ({ ...user, role: "store_manager" }));
  await vi.waitFor(() => expect(session.current().user?.role).toBe("store_manager"));
  // The page follows the document first. The host learns of the role through a separate queued
  // request, so it needs a wait of its own.
  await vi.waitFor(() => expect(kept?.user.role).toBe("store_manager"));
  end();
  // Changed while nothing is watching. The restore tells the host of the new role before the page
  // leaves "restoring", so the check needs no further wait.
  await database.users.modify("ali", (user) => ({ ...user, role: "cashier" }));
  await start();
  expect(kept?.user.role).toBe("cashier");
});

describe("another member of staff", () => {
  // The store goes along with the sign-in request, so the new person does not pass through a
  // session without a store.
  test("takes over in the same store", async () => {
    await person("reza", {});
    const session = await signedIn();
    expect(await session.switchStaff("reza", "right")).toBe("ok");
    expect(session.current()).toMatchObject({ user: { id: "reza" }, session: { activeStoreId: "s" } });
  });

  // Only the wrong password gets as far as the host; the other three are refused by the checks
  // before it. Either way the session is not replaced.
  test.each([
    ["with a wrong password", {}, "wrong"],
    ["of another branch", { storeIds: ["another"] }, "right"],
    ["who works at a table, not at the counter", { role: "master" }, "right"],
    ["who was removed", { deletedAt: "2026-01-01T00:00:00.000Z" }, "right"],
  ] as const)("%s is refused, and the first goes on", async (_who, fields, password) => {
    await person("reza", fields);
    const session = await signedIn();
    expect(await session.switchStaff("reza", password)).toBe("credentials");
    expect(session.current().user?.id).toBe("ali");
  });

  test("stays signed in when the first person's account is deactivated during the switch", async () => {
    await person("reza", {});
    const session = await signedIn();
    meanwhile = async () => {
      // Put back at once, so that later sign-ins, also in other tests, run without it.
      meanwhile = async () => {};
      await database.users.modify("ali", (user) => ({ ...user, active: false }));
      // Gives the live read time to report the closed account while the second person's sign-in
      // still holds the queue. The sign-out of the first then waits its turn, finds another user's
      // session and does nothing.
      await new Promise((done) => setTimeout(done, 20));
    };
    expect(await session.switchStaff("reza", "right")).toBe("ok");
    // Queued behind that sign-out, so the checks below see the state after it.
    await session.setActiveStore("s");
    expect(session.current()).toMatchObject({ user: { id: "reza" }, session: kept });
    expect(kept?.user.userId).toBe("reza");
  });
});
