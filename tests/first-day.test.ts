/*
 * Drives one running till through a working day, mainly by keyboard. The tests share that till and
 * must run in this order: each starts on the screen and with the focus that the one before it
 * left. The last one closes the window, so nothing can follow it. Helpers wait for headings,
 * alerts and the focused element, which makes every step wait for the page instead of for a fixed
 * time.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { STAFF_PASSWORD } from "#dev/head-office/start.ts";
import { type RunningTill, startTill } from "./running-till.ts";

/** The first day of a till in Zahedan, from pairing to the second cashier. Only one test uses the mouse. */
let till: RunningTill;
beforeAll(async () => {
  till = await startTill({ country: "IR" });
});
// If the start failed, there is no till to stop, and the optional call keeps the first error
// visible.
afterAll(() => till?.stop());

/**
 * Keys go one after another, because a later key may depend on the focus that an earlier one
 * moved.
 */
const press = async (...keys: string[]) => {
  for (const key of keys) await till.page.keyboard.press(key);
};
const type = (text: string) => till.page.keyboard.type(text);
const title = (text: string) => till.page.getByRole("heading", { level: 1, name: text }).waitFor();
const refusal = (text: string) => till.page.getByRole("alert").filter({ hasText: text }).waitFor();
const focused = () => till.page.locator(":focus");

const nameOf = (role: string, at = 0) => {
  const person = till.office.signIns.filter((one) => one.role === role)[at];
  if (!person) throw new Error(`The sample shop has no ${role}.`);
  return person;
};

test("is paired, on the second try after a typo", async () => {
  await title("This till is not registered");
  await type("k7k2m");
  await press("Enter");
  await refusal("pairing code");
  expect(await focused().inputValue()).toBe("k7k2m");

  // The refused code is still in the field, so it is selected first; otherwise the right code
  // would be appended to it. Lower case is typed on purpose.
  await press("Control+A");
  await type(till.office.pairingCodes[0]?.code.toLowerCase() ?? "");
  await press("Enter");
  await title("ورود");
});

test("lets a cashier in at once, and keeps the name when the password was wrong", async () => {
  const { username, name } = nameOf("cashier");
  await type(username.toUpperCase());
  await press("Tab");
  await type("wrong");
  await press("Enter");
  await refusal("درست نیست");
  expect(await till.page.getByLabel("نام کاربری").inputValue()).toBe(username.toUpperCase());
  // Nothing clears or focuses the field here. This passes only if the refusal leaves the focus on
  // the password, with the wrong text gone or selected.
  await type(STAFF_PASSWORD);
  await press("Enter");
  await title("روز به‌خیر");
  await till.page.locator("[data-slot=screen-header]", { hasText: name }).waitFor();
});

test("is handed to a colleague without signing out", async () => {
  await press("Control+U");
  const dialog = till.page.getByRole("dialog");
  await dialog.waitFor();
  // The name is read from the entry that has the focus, so the test does not depend on which
  // colleague the dialog offers first.
  const colleague = (await focused().locator("bdi").textContent()) ?? "";
  expect(colleague).not.toBe(nameOf("cashier").name);
  await press("Enter");
  await type("wrong");
  await press("Enter");
  await refusal("درست نیست");
  await type(STAFF_PASSWORD);
  await press("Enter");
  await dialog.waitFor({ state: "detached" });
  await till.page.locator("[data-slot=screen-header]", { hasText: colleague }).waitFor();
});

test("opens the chosen screen with one key", async () => {
  await till.page.getByRole("link", { name: "همگام‌سازی", exact: true }).focus();
  await press("Enter");
  await title("همگام‌سازی");
  await press("Tab");
  expect(await focused().textContent()).toBe("آزمایش اتصال");
});

test("reaches every screen from the collapsed menu too, with the mouse", async () => {
  await till.page.locator("header").getByRole("button", { name: "جمع کردن فهرست" }).click();
  // A locator is looked up anew at each use, so the same constant finds the link again after the
  // screen has changed.
  const customers = till.page.getByRole("link", { name: "مشتریان" });
  await customers.click({ timeout: 5000 });
  await title("مشتریان");
  expect(await customers.getAttribute("aria-current")).toBe("page");
});

test("says when head office is unreachable, and keeps working", async () => {
  const { page, office, pageErrors } = till;
  const connection = (text: string) => page.locator("header [data-slot=badge]", { hasText: text }).waitFor();
  await connection("وصل");
  // The fault stays until the empty list below replaces it, so the dialog has to open while the
  // badge says that the connection is gone.
  office.setFaults([{ kind: "gone" }]);
  await connection("قطع");
  await press("F9");
  await page.getByRole("dialog").waitFor();
  await press("Escape");
  office.setFaults([]);
  await connection("وصل");
  expect(pageErrors).toEqual([]);
});

test("asks before it is closed with typed work, and then closes", async () => {
  const { page, office } = till;
  // The till answers the browser's own question.
  page.on("dialog", () => {});
  // With runBeforeUnload the page may refuse to close, and the call does not wait for the outcome.
  // The tests below therefore wait for the question or for the close event.
  const closeWindow = () => page.close({ runBeforeUnload: true });
  await page.locator("nav a[href='/customers']").press("Enter");
  await page.locator("a[href='/customers/new']").first().press("Enter");
  const name = page.locator("form input").first();
  await name.focus();
  await type("نرگس");
  const question = page.getByRole("alertdialog", { name: "تغییرات کنار گذاشته شود؟" });

  await closeWindow();
  await question.waitFor();
  await press("Escape");
  await question.waitFor({ state: "detached" });
  expect(await name.inputValue()).toBe("نرگس");

  // Listening starts before the window is asked to close, so the event cannot be missed.
  const closed = page.waitForEvent("close");
  await closeWindow();
  // The window may be gone before the key is up again.
  await question
    .getByRole("button", { name: "کنار گذاشتن تغییرات" })
    .press("Enter")
    .catch(() => {});
  await closed;
  // The log is polled because the program may still be ending after its window has closed.
  await expect.poll(() => till.log(), { timeout: 10_000 }).toContain("shutting down");
  expect(office.archive.all("customers").some((customer) => customer.name === "نرگس")).toBe(false);
});
