/*
 * Renders the sign-in, store choice and password screens against a database in memory and checks
 * what the user reads, what is sent to the host and what ends up stored. The tests share one
 * `database` variable, which is filled anew before each test and removed after it. Session
 * functions and host channels are replaced by doubles, so a test decides what they answer or how
 * they fail. Documents are often inserted after rendering, because the screens have to react to
 * what arrives later.
 */
import { act } from "react";
import { toast } from "sonner";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { BackupState, SnapshotEntry } from "#bridge/backup.ts";
import type { SessionInfo } from "#bridge/contract.ts";
import { appError, type ErrorCode } from "#shared/errors.ts";
import { typeInto } from "#ui/components/testing.tsx";
import { dataLoss } from "#ui/db/open/data-loss.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";
import { ChangePasswordScreen } from "#ui/screens/sign-in/ChangePasswordScreen.tsx";
import { SelectStoreScreen } from "#ui/screens/sign-in/SelectStoreScreen.tsx";
import { SignInScreen } from "#ui/screens/sign-in/SignInScreen.tsx";
import { renderScreen, PERSON, WORDS } from "#ui/screens/testing.tsx";
import { standInForHost } from "#ui/testing/host.ts";

/**
 * The hash stored before a change. It differs from `NEW_HASH` only in its last part, which is
 * enough for the tests to tell which of the two was sent or stored.
 */
const HASH = "$argon2id$v=19$m=1,t=1,p=1$c2FsdA$aGFzaA";
const NEW_HASH = "$argon2id$v=19$m=1,t=1,p=1$c2FsdA$bmV3";

let database: TillDatabase;
// Each test starts with a host double that has no answers of its own and with an empty database. A
// test that needs answers calls `standInForHost` again.
beforeEach(async () => {
  standInForHost({});
  database = await openTillDatabase(new MemoryPort());
});
afterEach(() => database.remove());

/**
 * Returns the inputs in document order, and the tests rely on that order: name and password on one
 * screen, current, new and repeated password on the other.
 */
const boxesOf = (container: HTMLElement) => [...container.querySelectorAll("input")];
/**
 * `requestSubmit` fires the form's submit event as a button would, which `form.submit()` does not.
 * The async `act` lets React apply the updates that follow before the test goes on.
 */
const submit = (container: HTMLElement) => act(async () => container.querySelector("form")?.requestSubmit());
const errorOf = (container: HTMLElement) => container.querySelector("[role=alert]")?.textContent;
/**
 * Fields that are passed in come last and replace the defaults, as with `{ mustChangePassword:
 * true }`. The user id "u" returns below as the expected `lastModifiedById`.
 */
const credential = (fields = {}) =>
  database.user_credentials.insert(
    documentFor("user_credentials", { id: "c", userId: "u", passwordHash: HASH, deletedAt: "", ...fields }),
  );
const person = () => database.users.insert(PERSON);

describe("signing in", () => {
  // The two documents are inserted one at a time, so that the state between them can be checked: a
  // password whose user is still missing must not open the form.
  test("waits until both a password and its user have arrived", async () => {
    const onShown = vi.fn<() => void>();
    const { container } = renderScreen(<SignInScreen onShown={onShown} />, { database });
    const title = () => container.querySelector("h1")?.textContent;
    await vi.waitFor(() => expect(title()).toBe(WORDS.syncPreparingTitle));
    await act(() => credential());
    expect(title()).toBe(WORDS.syncPreparingTitle);
    // `onShown` belongs to the form and not to the waiting screen, so it must not have been called
    // yet.
    expect(onShown).not.toHaveBeenCalled();
    await act(person);
    await vi.waitFor(() => expect(title()).toBe(WORDS.signInTitle));
    expect(onShown).toHaveBeenCalledOnce();
  });

  // The first two codes share one sentence, so a malformed entry reads like a wrong password. The
  // last row stands for a code without a sentence of its own: the general one is shown, with the
  // code in brackets.
  test.each<readonly [ErrorCode, string]>([
    ["NOT_AUTHENTICATED", WORDS.signInFailed],
    ["VALIDATION_FAILED", WORDS.signInFailed],
    ["STORE_OUT_OF_SCOPE", WORDS.signInWrongBranch],
    ["DEVICE_NOT_REGISTERED", WORDS.errorDeviceNotRegistered],
    ["INTERNAL_ERROR", `${WORDS.errorUnexpected} (INTERNAL_ERROR)`],
  ])("refused with %s says so, keeps the name and asks for the password again", async (code, sentence) => {
    await credential();
    await person();
    // The message of the error is in English for the log. The expected sentence comes from the
    // code, so this text must not reach the screen.
    const signIn = async () => Promise.reject(appError(code, "In English, for the log."));
    const { container } = renderScreen(<SignInScreen />, { database, session: { signIn } });
    // The form appears only once the accounts have been read from the database, so the boxes have
    // to be waited for.
    await vi.waitFor(() => expect(boxesOf(container)).toHaveLength(2));
    const [username, password] = boxesOf(container);
    if (!username || !password) throw new Error("There are no boxes.");
    typeInto(username, "ali");
    typeInto(password, "secret");
    await submit(container);
    expect([errorOf(container), username.value, password.value]).toEqual([sentence, "ali", ""]);
    // The focus has to move back to the emptied box, so that the user can type again at once.
    expect(document.activeElement).toBe(password);
  });
});

// Goes through a loss in two renderings. The first begins without accounts, offers the copy and
// keeps offering it when the accounts arrive meanwhile; the second begins with the accounts
// present and shows only the notice.
test("when the till has lost its database, anybody may restore the copy, but only while nobody could sign in", async () => {
  const restored: unknown[] = [];
  // Gives two copies: "since" without unsent work and "before" with it. The test expects "before"
  // to be restored although it is second in the list, so taking simply the first copy would fail.
  const snapshots = [false, true].map((holdsUnsentWork) => ({
    id: holdsUnsentWork ? "before" : "since",
    createdAt: "2026-03-10T09:00:00.000Z",
    holdsUnsentWork,
  }));
  standInForHost({
    "backup:get-state": () => ({ snapshots: snapshots as readonly Partial<SnapshotEntry>[] }) as BackupState,
    "backup:restore-snapshot": ({ id, replacesDamage }) => void restored.push([id, replacesDamage]),
  });
  // The last issued number 12 is what the screen shows as "T1-0012". This value lives outside the
  // database, so `afterEach` does not reset it.
  dataLoss.set({ lastIssuedOrderNumber: 12 });
  const { container } = renderScreen(<SignInScreen />, { database });
  const button = (name: string) => [...container.querySelectorAll("button")].find((one) => one.textContent === name);
  const press = (name: string) => act(async () => button(name)?.click());
  await vi.waitFor(() => expect(button(WORDS.snapshotRestore)).toBeDefined());
  expect(container.textContent).toContain("T1-0012");
  // Nobody could sign in yet, so there is no way past the restore screen.
  expect(button(WORDS.signIn)).toBeUndefined();
  // Head office can be reached after all.
  await act(() => Promise.all([credential(), person()]));
  await press(WORDS.snapshotRestore);
  // The second value is `replacesDamage`, which must be true here. Comparing the whole list also
  // proves that the copy was asked for only once.
  await vi.waitFor(() => expect(restored).toEqual([["before", true]]));
  // The button for signing in becomes usable because the accounts have arrived; pressing it leads
  // to the form with its two boxes.
  await vi.waitFor(() => expect(button(WORDS.signIn)?.disabled).toBe(false));
  await press(WORDS.signIn);
  expect(boxesOf(container)).toHaveLength(2);

  // The loss is still set and the accounts are in the database from the start. The number is still
  // mentioned, but restoring is no longer offered.
  const later = renderScreen(<SignInScreen />, { database });
  await vi.waitFor(() => expect(boxesOf(later.container)).toHaveLength(2));
  expect(later.container.textContent).toContain("T1-0012");
  expect(later.container.textContent).not.toContain(WORDS.snapshotRestore);
  // Puts the shared value back, so that tests after this one do not begin with a loss.
  dataLoss.set(null);
});

describe("choosing a store", () => {
  const setActiveStore = vi.fn<(id?: string) => Promise<void>>(async () => {});
  // This session has no `activeStoreId`, which is what lets the screen choose by itself.
  const noStoreYet = { setActiveStore, session: { mustChangePassword: false } as SessionInfo };
  // The id also serves as the name, so a test can look for "s" in the list.
  const openStore = (id: string) =>
    database.stores.insert(documentFor("stores", { id, name: id, brandId: "b", deletedAt: "" }));
  // The double is shared by the tests of this group. Clearing forgets its calls but keeps its
  // implementation.
  beforeEach(() => void setActiveStore.mockClear());

  test("does not ask when there is only one, even if it arrives after the user", async () => {
    // A store in the database is not enough: with "elsewhere" alone the screen goes on waiting,
    // and only the arrival of "s" ends it.
    await openStore("elsewhere");
    const { container, pathname } = renderScreen(<SelectStoreScreen />, { database, session: noStoreYet });
    await vi.waitFor(() => expect(container.textContent).toContain(WORDS.syncPreparingOffline));
    await act(() => openStore("s"));
    await vi.waitFor(() => expect(pathname()).toBe("/"));
    // Comparing all calls shows that the store was set exactly once, and that it was "s".
    expect(setActiveStore.mock.calls).toEqual([["s"]]);
  });

  test("leaves the choice to somebody who came to choose again", async () => {
    await openStore("s");
    // The session keeps its defaults here, apart from the double. One store is listed and would be
    // the only choice, yet it must not be set without a click.
    const { container } = renderScreen(<SelectStoreScreen />, { database, session: { setActiveStore } });
    await vi.waitFor(() => expect(container.querySelector("li")?.textContent).toContain("s"));
    expect(setActiveStore).not.toHaveBeenCalled();
  });
});

describe("changing one's password", () => {
  // Stands for the host's answer to an accepted change: the hash that the till has to store.
  const change = vi.fn<(request: object) => Promise<{ passwordHash: string }>>(async () => ({
    passwordHash: NEW_HASH,
  }));
  // `beforeEach` clears only `change`, so the test that expects no call of this double clears it
  // first.
  const markPasswordChanged = vi.fn<() => Promise<void>>(async () => {});
  // Installs the host double, renders the screen, types the passwords into the boxes in order and
  // submits. A box without a password gets an empty text.
  async function fillIn(...passwords: readonly string[]) {
    standInForHost({ "auth:change-password": change });
    const view = renderScreen(<ChangePasswordScreen />, { database, session: { markPasswordChanged } });
    for (const [at, box] of boxesOf(view.container).entries()) typeInto(box, passwords[at] ?? "");
    await submit(view.container);
    return view;
  }
  beforeEach(() => void change.mockClear());

  test("sends nothing while the two new passwords differ", async () => {
    await credential();
    const { container } = await fillIn("old", "new", "nwe");
    expect(errorOf(container)).toBe(WORDS.passwordsDoNotMatch);
    // A mismatch is found before anything is sent, so all three boxes keep their text and the user
    // can correct the slip.
    expect(boxesOf(container).map(({ value }) => value)).toEqual(["old", "new", "nwe"]);
    expect(change).not.toHaveBeenCalled();
  });

  test("stores the new one for head office, says so and continues", async () => {
    const report = vi.spyOn(toast, "success");
    await credential({ mustChangePassword: true });
    const { pathname } = await fillIn("old", "new", "new");
    await vi.waitFor(() => expect(pathname()).toBe("/"));
    // The request carries the stored hash beside the two passwords, which is why a credential has
    // to be in the database first.
    expect(change.mock.calls).toEqual([[{ currentPassword: "old", newPassword: "new", passwordHash: HASH }]]);
    // The stored document must take the hash from the answer, drop the duty to change it and name
    // the user as the one who modified it.
    expect(await database.user_credentials.get("c")).toMatchObject({
      passwordHash: NEW_HASH,
      mustChangePassword: false,
      lastModifiedById: "u",
    });
    expect(markPasswordChanged).toHaveBeenCalledOnce();
    expect(report.mock.calls).toEqual([[WORDS.passwordChanged]]);
  });

  test("does not count as done when the password was withdrawn meanwhile", async () => {
    await credential();
    markPasswordChanged.mockClear();
    // Removes the credential while the request is under way, so the host accepts the change but
    // there is nothing left to update. `Once` gives later calls the usual answer again.
    change.mockImplementationOnce(async () => {
      await database.user_credentials.remove("c");
      return { passwordHash: NEW_HASH };
    });
    const { container } = await fillIn("old", "new", "new");
    await vi.waitFor(() => expect(errorOf(container)).toBeTruthy());
    // The removed document must not come back through the update.
    expect(await database.user_credentials.get("c")).toBeUndefined();
    expect(markPasswordChanged).not.toHaveBeenCalled();
  });

  // The role decides this, so no credential is needed: the form is missing and an explanation
  // stands in its place.
  test("is not offered to accounts whose password can be changed only in the dashboard", () => {
    const user = documentFor("users", { id: "u", role: "brand_admin" });
    const { container } = renderScreen(<ChangePasswordScreen />, { database, session: { user } });
    expect(container.querySelector("input")).toBeNull();
    expect(container.textContent).toContain(WORDS.passwordManagedInDashboardBody);
  });
});
