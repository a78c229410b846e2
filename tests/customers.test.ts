/*
 * Drives the customer screens of a served till in a real browser, mostly by the keyboard:
 * searching, registering, correcting and archiving, and the way to a new order and back. One till
 * serves the whole file. The search cases share a single page with thirty thousand customers,
 * while each later test opens a page of its own. Steps wait for an element or for the focus before
 * the next key, except where a test is about keys that come too early.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { openList, openListOfThousands, typeAndWatch } from "./customer-list.ts";
import { tabTo, TillPages } from "./till-page.ts";

let till: TillPages;
beforeAll(async () => {
  till = await TillPages.serve();
});
// If serving failed, the variable is still unset, and the optional call keeps this hook from
// adding an error of its own.
afterAll(() => till?.close());

describe("with thirty thousand customers", () => {
  let page: Page;
  // The list is read once for all cases here. They can follow each other on one page because
  // typeAndWatch selects the old text before it types.
  beforeAll(async () => {
    page = await openListOfThousands(till);
  });

  // The cases cover words in another order, a part from inside a word, Arabic forms of Persian
  // letters, Persian digits, spaces in a number, and +98 in place of the leading 0.
  it.each([
    ["haddad ahm", "Ahmed Haddad"],
    ["ظمی نرگس", "نرگس کاظمی"],
    ["كاظمي بلال", "بلال کاظمی"],
    ["0912 765 4321", "حسین احمدزاده"],
    ["۰۹۱۲۷۶۵۴۳۲۱", "حسین احمدزاده"],
    ["+98912 7654321", "حسین احمدزاده"],
  ])("shows the matches of %s in the same frame as the typed letter", async (text, found) => {
    const painted = await typeAndWatch(page, text);
    // No letter is lost, and every frame has results. A busy computer may paint two letters at once.
    expect(painted.at(-1)?.typed).toBe(text);
    // A lone plus sign, the first frame of the last case, is allowed to find nothing. Comparing
    // with an empty list makes a failure print the frames that had no names.
    expect(painted.filter(({ typed, names }) => names.length === 0 && typed !== "+")).toEqual([]);
    // Compares sets because several rows may carry the same name. It fails as soon as a different
    // name is left in the list.
    expect(new Set(painted.at(-1)?.names)).toEqual(new Set([found]));
  });

  it("goes on typing from a row, and opens the only one found at Enter", async () => {
    // This is the number without its last digit. The 1 that is typed on the row below completes it
    // to 09127654321.
    await typeAndWatch(page, "0912765432");
    await page.keyboard.press("ArrowDown");
    expect(await page.locator("li a:focus").count()).toBe(1);
    // The focus is on a row, not in the box, so the page itself has to bring the digit and the
    // focus back to the search.
    await page.keyboard.type("1");
    expect(await page.locator("input[type=search]:focus").inputValue()).toBe("09127654321");
    await page.keyboard.press("Enter");
    await page.getByRole("heading", { level: 1, name: "حسین احمدزاده" }).waitFor();
  });
});

it.each([
  ["fa", "۰۹۳۵ ۱۱۱ ۲۲۳۳"],
  ["en", "0935 111 2233"],
])("registers, finds and corrects a customer by the keyboard alone: %s", async (lang, phone) => {
  const page = await till.open({ lang });
  const press = (key: string) => page.keyboard.press(key);
  const type = (text: string) => page.keyboard.type(text);
  const title = (name: string) => page.getByRole("heading", { level: 1, name }).waitFor();
  await openList(page);

  // Nobody has the number yet, so it goes into the form.
  await type(phone);
  await tabTo(page, "[data-slot=empty] a[href='/customers/new']");
  await press("Enter");
  await page.locator("form input:focus").waitFor();
  // Only the name is typed here. The number was carried over from the search, which is why Enter
  // is enough to register the customer.
  await type("Sara Haddad");
  await press("Enter");
  await title("Sara Haddad");
  await page.getByText("T1-1", { exact: true }).waitFor();

  await tabTo(page, "a[href$='/edit']");
  await press("Enter");
  await page.locator("form input:focus").waitFor();
  await tabTo(page, "textarea");
  await type("Calls after lunch");
  await tabTo(page, "[type=submit]");
  await press("Enter");
  await page.locator("[role=status] [data-slot=alert]").waitFor();
  // The focus has not moved.
  await page.locator("[type=submit]:focus").waitFor();
  // This relies on the focus still being on the submit button: a single Tab from there must reach
  // the control that leads back to the customer's page.
  await press("Tab");
  await press("Enter");
  await page.locator("a[href$='/edit']").waitFor();
  await page.getByText("Calls after lunch").waitFor();

  // The same number, written in another way, is noticed while it is typed.
  await tabTo(page, "a[href='/customers']:not(nav a)");
  await press("Enter");
  await tabTo(page, "header a[href='/customers/new']");
  await press("Enter");
  await page.locator("form input:focus").waitFor();
  await type("Another");
  await press("Tab");
  // In Latin digits this is +989351112233, which is 0935 111 2233 with the country code in place
  // of the leading 0.
  await type("+۹۸۹۳۵۱۱۱۲۲۳۳");
  await page.locator("form a", { hasText: "Sara Haddad" }).waitFor();
  // A number that is taken blocks the form, and the link to its owner is the way on.
  expect(await page.locator("[type=submit]").isDisabled()).toBe(true);
  await tabTo(page, "form a");
  await press("Enter");
  await title("Sara Haddad");
});

it("says what is missing at Enter, and moves no field for it", async () => {
  const page = await till.open({ lang: "en" });
  await openList(page);
  await page.locator("header a[href='/customers/new']").click();
  await page.locator("form input:focus").waitFor();
  // Measured before any message shows. Two different messages follow, and the notes box must be in
  // exactly the same place after both.
  const before = await page.locator("textarea").boundingBox();
  await page.keyboard.type("Sara");
  await page.keyboard.press("Enter");
  await page.getByText("Enter a phone number.").waitFor();
  await page.locator("[type=tel]:focus").waitFor();
  // The word holds no digit, so the message about a missing number has to give way to another one.
  await page.keyboard.type("none");
  await page.getByText("at least one digit").waitFor();
  expect(await page.locator("textarea").boundingBox()).toEqual(before);
});

it("asks again when somebody stays and presses F1 once more, and keeps what is typed right after the answer", async () => {
  const page = await till.open({ lang: "en" });
  await openList(page);
  await page.locator("header a[href='/customers/new']").click();
  await page.locator("form input:focus").waitFor();
  await page.keyboard.type("Sara Haddad");
  // A locator looks afresh at each wait, so this one serves for both times the question appears.
  const question = page.locator("[role=alertdialog] button:focus");
  await page.keyboard.press("F1");
  await question.waitFor();
  await page.keyboard.press("Escape");
  await page.keyboard.press("F1");
  await question.waitFor();
  expect(await page.locator("form input").first().inputValue()).toBe("Sara Haddad");
  // Tab goes from the focused button to the one that leaves the form. The digits follow without a
  // wait, so they may come before the new page is ready.
  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  await page.keyboard.type("0912345");
  await vi.waitFor(async () => expect(await page.locator("#customer-picker-box").inputValue()).toBe("0912345"));
});

it("types into the page that was opened last, although New order is still preparing its order", async () => {
  const page = await till.open({ lang: "en" });
  await openList(page);
  // There is deliberately no wait between the two keys: F4 must come while the new order is still
  // being prepared.
  await page.keyboard.press("F1");
  await page.keyboard.press("F4");
  await page.keyboard.type("0912345");
  const box = page.locator("[data-slot=screen-body] input").first();
  await vi.waitFor(async () => expect(await box.inputValue()).toBe("0912345"));
  // The path shows that the order, once ready, did not pull the till back to its own page.
  expect(new URL(page.url()).pathname).toBe("/shelves");
  await page.locator("a[href='/orders/new']").first().click();
  await page.keyboard.type("0912345");
  await vi.waitFor(async () => expect(await page.locator("#customer-picker-box").inputValue()).toBe("0912345"));
});

it("shows an order as it was left to whoever comes back, with the focus away from the button that removes its customer", async () => {
  const page = await till.open({ lang: "en", customers: 2 });
  const parkedOrders = (isShown: boolean) => page.locator(`[aria-keyshortcuts=F7][aria-pressed=${isShown}]`).waitFor();
  // Switches the parked orders on and off again, so that their hidden state is a choice that was
  // made, which must still hold after coming back.
  await page.keyboard.press("F7");
  await parkedOrders(true);
  await page.keyboard.press("F7");
  await parkedOrders(false);
  await page.locator("#customer-picker-box").fill("0912 765 4321");
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "Change the customer" }).waitFor();
  await page.keyboard.press("F4");
  await page.getByRole("heading", { name: "Shelves" }).waitFor();
  await page.goBack();
  await page.locator("#order-business-line:focus").waitFor();
  await parkedOrders(false);
  expect(await page.getByRole("button", { name: "Change the customer" }).count()).toBe(1);
});

it("takes no press on what a notice has just moved or covered, and every other one", async () => {
  const page = await till.open({ lang: "en", customers: 100 });
  // The low window makes a hundred customers overflow the list, so that it can be scrolled to its
  // end below.
  await page.setViewportSize({ width: 1366, height: 400 });
  await openList(page);
  await page.keyboard.type("0");
  const row = "[data-slot=screen-body] li a";
  await page.locator(row).first().waitFor();
  // Counts how many of the four events of a press reach the control: 4 means that it works, 0 that
  // the press is held back. The listener prevents the default, so a link that is hit does not
  // open. A detail of 1 marks the click as a pointer's, since a click from the keyboard has 0.
  const eventsOfPress = `(selector) => ["pointerdown", "mousedown", "mouseup", "click"].filter((type) => {
    let hasArrived = false;
    const control = document.querySelector(selector);
    const note = (event) => {
      event.preventDefault();
      hasArrived = true;
    };
    control.addEventListener(type, note);
    control.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, detail: 1 }));
    control.removeEventListener(type, note);
    return hasArrived;
  }).length`;
  // Writes the notice straight into its place in the shell, and lets two frames pass after each
  // change so that the page can lay itself out and react. The list is scrolled to its end while
  // the notice shows, before the notice goes.
  const arrived = await page.evaluate<number[]>(`(async () => {
    const notices = document.querySelector("[data-slot=shell-notices] > div");
    const list = document.querySelector("[data-slot=screen-body] ul");
    const show = async (text) => {
      notices.textContent = text;
      for (let frames = 0; frames < 2; frames++) await new Promise(requestAnimationFrame);
    };
    await show("An alert");
    list.scrollTop = list.scrollHeight;
    await show("");
    return ["header a", "${row}"].map(${eventsOfPress});
  })()`);
  // The link in the header receives all four events, and the row that has just moved receives
  // none.
  expect(arrived).toEqual([4, 0]);
  expect(await page.locator("input:focus").count()).toBe(0);
  // The row is held back for a short time only, so this asks again until all four events arrive.
  await vi.waitFor(async () => expect(await page.evaluate<number>(`(${eventsOfPress})("${row}")`)).toBe(4));

  // On an order they lie over the form, which doesn't move.
  await page.keyboard.press("F1");
  await page.locator("[data-order-rail]").waitFor();
  // Finds what lies where the notice was, and presses that same element at two points: 5 pixels
  // inside the former notice and 5 pixels above it. The results say whether the element belongs to
  // the notices, and whether each press arrived. Only the place differs, so the second press must
  // pass.
  const isPressed = `(async () => {
    const notices = document.querySelector("[data-slot=shell-notices] > div");
    notices.textContent = "An alert";
    for (let frames = 0; frames < 2; frames++) await new Promise(requestAnimationFrame);
    const { left, top } = notices.getBoundingClientRect();
    notices.textContent = "";
    for (let frames = 0; frames < 2; frames++) await new Promise(requestAnimationFrame);
    const beneath = document.elementFromPoint(left + 5, top + 5);
    const press = (clientX, clientY) => {
      let hasArrived = false;
      beneath.addEventListener("mousedown", () => (hasArrived = true), { once: true });
      for (const type of ["pointerdown", "mousedown"])
        beneath.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, detail: 1, clientX, clientY }));
      return hasArrived;
    };
    return [notices.contains(beneath), press(left + 5, top + 5), press(left + 5, top - 5)];
  })()`;
  expect(await page.evaluate<boolean[]>(isPressed)).toEqual([false, false, true]);
});

it("never loses the focus, and acts once on three presses", async () => {
  const page = await till.open({ lang: "en", customers: 2 });
  const focused = (text: string) => page.locator(":focus", { hasText: text }).waitFor();
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  // Until it has faded out, Enter counts as the second one of a double press.
  const questionHasGone = () => page.getByRole("alertdialog").waitFor({ state: "detached" });
  await openList(page);
  await page.keyboard.type("S");
  await tabTo(page, "[data-slot=filter-bar] button:last-child");
  await press("Enter");
  await page.locator("input[type=search]:focus").waitFor();
  await page.keyboard.type("0912 765 4321");
  await press("Enter");

  // The question opens with the focus on Cancel. A double press of Enter therefore ends where it
  // began, and archives nobody.
  await page.getByRole("button", { name: "Archive customer" }).press("Enter");
  await focused("Cancel");
  await press("Enter");
  await focused("Archive customer");
  await questionHasGone();
  await press("Enter");
  await focused("Cancel");
  await press("Escape");
  await focused("Archive customer");

  await page.getByLabel("New tag").focus();
  // The second tag is typed without going back to the box, so the focus must have stayed there
  // after the first.
  for (const tag of ["Gold", "Silk"]) {
    await page.keyboard.type(tag);
    await press("Enter");
    await page.getByRole("button", { name: `Remove tag ${tag}` }).waitFor();
    await page.getByLabel("New tag").and(page.locator(":focus")).waitFor();
  }
  await page.getByRole("button", { name: "Remove tag Gold" }).focus();
  // The key is held down, not pressed. Removing the first tag takes its button away, and the focus
  // passes to the next one while Enter is still down.
  await page.keyboard.down("Enter");
  await page.getByRole("button", { name: "Remove tag Silk" }).and(page.locator(":focus")).waitFor();
  // Still held, it repeats itself.
  await page.keyboard.down("Enter");
  // Playwright sends a second down of a held key as a repeat, and a repeat must not remove the
  // other tag.
  await page.keyboard.up("Enter");
  expect(await page.getByRole("button", { name: "Remove tag Silk" }).isEnabled()).toBe(true);

  await page.getByRole("button", { name: "The customer agreed…" }).press("Enter");
  await focused("Leave it as it is");
  // Tab leads from the button that changes nothing to the one that records the consent. The first
  // Enter answers, and the other two must do nothing.
  await press("Tab", "Enter", "Enter", "Enter");
  await focused("The customer asked to stop");
  // The screen could not show a second answer, so the stored document is read.
  expect(await answersOf(page, "customer-000001")).toEqual(["granted"]);

  await questionHasGone();
  // The button that opened the question is gone afterwards.
  await page.getByRole("button", { name: "Archive customer" }).press("Enter");
  await focused("Cancel");
  await press("Tab", "Enter");
  await focused("Edit details");
});

/** The customer's answers as the database keeps them: the screen shows the last one only. */
const answersOf = (page: Page, id: string) =>
  page.evaluate<string[]>(`new Promise(async (resolve) => {
    const [{ name }] = await indexedDB.databases();
    indexedDB.open(name).onsuccess = ({ target: { result: database } }) => {
      database.transaction("customers").objectStore("customers").get("${id}").onsuccess = ({ target }) => {
        resolve(JSON.stringify(target.result).match(/(?<="state":")\\w+/g));
        database.close();
      };
    };
  })`);
