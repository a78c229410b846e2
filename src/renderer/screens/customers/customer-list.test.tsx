/*
 * Drives the search box of the customers screen: what Enter does with one result or none, and how
 * often orders are read during typing. Both tests use a test till with stored customers and set
 * the terminal to the same brand as those customers.
 */
import { act } from "react";
import { expect, it, vi } from "vitest";
import { typeInto } from "#ui/components/testing.tsx";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID, openTestTill } from "#ui/db/testing/till.ts";
import { CustomersScreen } from "#ui/screens/customers/CustomersScreen.tsx";
import { renderScreen, WORDS } from "#ui/screens/testing.tsx";

it("opens the only customer found at Enter, but no registration for a code that was scanned here", async () => {
  const { database } = await openTestTill();
  await database.customers.restore([
    documentFor("customers", { id: "sara", name: "Sara", nameTokens: ["sara"], brandId: BRAND_ID, deletedAt: "" }),
  ]);
  const { container, pathname, remove } = renderScreen(<CustomersScreen />, {
    database,
    terminal: { brandId: BRAND_ID },
  });
  const box = container.querySelector<HTMLInputElement>("[type=search]") as HTMLInputElement;
  // Waits for the expected link, in the empty notice or in the list, before pressing Enter.
  // Otherwise the key could act on the results of the previous search.
  async function search(text: string, link: string) {
    typeInto(box, text);
    await vi.waitUntil(() => container.querySelector(`[data-slot=empty] ${link}, li ${link}`));
    // The event has to bubble, because React listens at the root and not on the box itself.
    act(() => void box.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true })));
  }

  await search("6260000000019", "a[href='/customers/new']");
  // Enter leaves the page where it is and only moves the focus to the registration link, so
  // registering takes a further, deliberate step.
  expect(pathname()).toBe("/here");
  expect(document.activeElement?.getAttribute("href")).toBe("/customers/new");
  // A function, so that each check reads the status text of that moment.
  const said = () => container.querySelector("[data-slot=screen-body] > [role=status]")?.textContent;
  expect(said()).toBe(WORDS.customerSearchNoResults);
  await search("sara", "a[href='/customers/sara']");
  expect(said()).toBe("Sara");
  expect(pathname()).toBe("/customers/sara");
  remove();
});

it("reads the orders of the customers found once, when the typing pauses", async () => {
  const { database } = await openTestTill();
  // Both customers match "s" and "sara", but only one matches "sarah", so the last input narrows
  // the list to one.
  const people = ["Sara", "Sarah"].map((name) =>
    documentFor("customers", {
      id: name,
      name,
      nameTokens: [name.toLowerCase()],
      phoneNormalized: name,
      brandId: BRAND_ID,
      deletedAt: "",
    }),
  );
  await database.customers.restore(people);
  const find = vi.spyOn(database.orders, "find");
  // Counts only the order queries that select by customer. Other reads of orders by the screen do
  // not disturb the number.
  const readsOfCustomers = () => find.mock.calls.filter(([query]) => query?.selector?.customerId !== undefined).length;
  const { container, remove } = renderScreen(<CustomersScreen />, { database, terminal: { brandId: BRAND_ID } });
  const box = container.querySelector<HTMLInputElement>("[type=search]") as HTMLInputElement;
  // A first search without results lets the screen finish loading while the timers are still real.
  typeInto(box, "nobody");
  await vi.waitFor(() => expect(container.textContent).toContain(WORDS.customerSearchNoResults));

  // Only these two timers are faked, so the pause after typing ends when the test says so.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  for (const typed of ["s", "sara", "sarah"]) typeInto(box, typed);
  expect(container.querySelectorAll("li a")).toHaveLength(1);
  // The list has already followed the typing, while the orders wait for the pause. Three inputs
  // then lead to one read, not three.
  expect(readsOfCustomers()).toBe(0);
  act(() => void vi.runAllTimers());
  vi.useRealTimers();
  expect(readsOfCustomers()).toBe(1);
  remove();
});
