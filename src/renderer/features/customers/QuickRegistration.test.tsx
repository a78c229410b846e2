import { act } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { SCAN_BOX } from "#ui/components/scans.ts";
import { pressKeys, typeInto, untilShown } from "#ui/components/testing.tsx";
import { createCustomer } from "#ui/db/customers/create-customer.ts";
import { retireCustomer } from "#ui/db/customers/update-customer.ts";
import { openTestCounter } from "#ui/db/testing/counter.ts";
import { QuickRegistration } from "#ui/features/customers/QuickRegistration.tsx";
import { pressButton, renderScreen, WORDS } from "#ui/screens/testing.tsx";

test.each([
  ["name", ["W".repeat(300), "09121234567"], 0],
  ["phone", ["Sara", "9".repeat(300)], 1],
])("a refused %s is marked and gets the focus", async (_field, texts, refused) => {
  const { database, context } = await openTestCounter();
  const { brandId, storeId, deviceId } = context;
  const { container, remove } = renderScreen(
    <QuickRegistration searched="" storeId={storeId} showEmail={false} onPick={() => {}} onClose={() => {}} />,
    { database, terminal: { brandId, storeId, deviceId } },
  );
  onTestFinished(remove);
  const boxes = [...container.querySelectorAll("input")];
  for (const [at, box] of boxes.entries()) typeInto(box, texts[at] ?? "");
  container.querySelector("form")?.requestSubmit();

  await vi.waitFor(() => {
    expect(boxes.map((box) => box.getAttribute("aria-invalid") === "true")).toEqual([refused === 0, refused === 1]);
    expect(document.activeElement).toBe(boxes[refused]);
  });
});

test("a phone number of an archived customer, whom the search does not find, leads to their record", async () => {
  const { database, context } = await openTestCounter();
  const { brandId, storeId, deviceId, actor } = context;
  const { id } = await createCustomer(database, context, { name: "Omid", phone: "0912 348 7716" });
  await retireCustomer(database, id, actor);
  const { container, remove } = renderScreen(
    <QuickRegistration
      searched="09123487716"
      storeId={storeId}
      showEmail={false}
      onPick={() => {}}
      onClose={() => {}}
    />,
    { database, terminal: { brandId, storeId, deviceId } },
  );
  onTestFinished(remove);
  typeInto(container.querySelector("input") as HTMLInputElement, "Omid");
  container.querySelector("form")?.requestSubmit();

  await vi.waitFor(() => expect(container.textContent).toContain(WORDS.customerRetiredWarning));
  expect(container.querySelector("a")?.getAttribute("href")).toBe(`/customers/${id}`);
  expect(container.textContent).not.toContain(WORDS.errorDuplicate);
});

test("a phone number that is registered offers its customer, whom the next Enter chooses", async () => {
  const { database, context } = await openTestCounter();
  const { brandId, storeId, deviceId } = context;
  const omid = await createCustomer(database, context, { name: "Omid", phone: "0912 348 7716" });
  const onPick = vi.fn<(customer: Customer) => void>();
  const { container, remove } = renderScreen(
    <QuickRegistration searched="Omid R" storeId={storeId} showEmail={false} onPick={onPick} onClose={() => {}} />,
    { database, terminal: { brandId, storeId, deviceId } },
  );
  onTestFinished(remove);
  const phone = container.querySelector("input[type=tel]") as HTMLInputElement;
  typeInto(phone, "none");
  container.querySelector("form")?.requestSubmit();
  await vi.waitFor(() => expect(container.textContent).toContain(WORDS.customerPhoneInvalid));
  typeInto(phone, "+98 912 3487716");
  container.querySelector("form")?.requestSubmit();
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe(WORDS.customerChooseHolder));
  act(() => (document.activeElement as HTMLElement).click());
  expect(onPick.mock.calls).toEqual([[omid]]);
});

test.each([
  ["(312) 555-0187", ["", "(312) 555-0187"]],
  ["سارا ۲", ["سارا 2", ""]],
])("the search for %s that found nobody is in the right box", async (searched, texts) => {
  const { database, context } = await openTestCounter();
  const { container, remove } = renderScreen(
    <QuickRegistration
      {...{ searched }}
      storeId={context.storeId}
      showEmail={false}
      onPick={() => {}}
      onClose={() => {}}
    />,
    { database },
  );
  onTestFinished(remove);
  expect([...container.querySelectorAll("input")].map(({ value }) => value)).toEqual(texts);
});

test("a product scanned into the name goes to the order, and does not become the customer's name", async () => {
  const { database, context } = await openTestCounter();
  const { container, remove } = renderScreen(
    <>
      <QuickRegistration
        searched="0912 348 7716"
        storeId={context.storeId}
        showEmail={false}
        onPick={() => {}}
        onClose={() => {}}
      />
      <input id="scan" {...SCAN_BOX} />
    </>,
    { database },
  );
  onTestFinished(remove);
  const name = container.querySelector("input") as HTMLInputElement;
  act(() => name.focus());
  typeInto(name, "Omid");
  pressKeys("6260000000019");
  expect([name.value, container.querySelector<HTMLInputElement>("#scan")?.value]).toEqual(["Omid", "6260000000019"]);
});

test("neither Escape nor going back throws a typed name and number away without a question", async () => {
  const { database, context } = await openTestCounter();
  const onClose = vi.fn<() => void>();
  const { container, remove, goBack } = renderScreen(
    <QuickRegistration searched="" storeId={context.storeId} showEmail={false} onPick={() => {}} onClose={onClose} />,
    { database },
  );
  onTestFinished(remove);
  const [name, phone] = container.querySelectorAll("input");
  const leave = () =>
    act(() => void name?.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true })));
  if (name) typeInto(name, "Omid");
  if (phone) typeInto(phone, "0912 348 7716");
  for (const close of [leave, goBack]) {
    close();
    await untilShown(WORDS.orderDiscardChangesTitle);
    await pressButton(WORDS.orderKeepEditing);
    await vi.waitFor(() => expect(document.body.textContent).not.toContain(WORDS.orderDiscardChangesTitle));
  }
  expect([name?.value, onClose.mock.calls]).toEqual(["Omid", []]);

  leave();
  await pressButton(WORDS.orderDiscardChanges);
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce());
});
