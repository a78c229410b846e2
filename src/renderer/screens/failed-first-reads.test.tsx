import type { ReactNode } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { typeInto, untilShown } from "#ui/components/testing.tsx";
import { documentFor } from "#ui/db/testing/documents.ts";
import { openTestTill } from "#ui/db/testing/till.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { CustomerPicker } from "#ui/features/customers/CustomerPicker.tsx";
import { SwitchStaffDialog } from "#ui/features/staff-switch/SwitchStaffDialog.tsx";
import { PreviewPane } from "#ui/features/tappe/preview/PreviewPane.tsx";
import { CustomerRecordScreen } from "#ui/screens/customers/CustomerRecordScreen.tsx";
import { renderScreen, sessionOf, PERSON, WORDS } from "#ui/screens/testing.tsx";
import { standInForHost } from "#ui/testing/host.ts";

const failingRead = () => {
  throw new Error("disk");
};

async function openBranch(): Promise<TillDatabase> {
  standInForHost({});
  const { database, context } = await openTestTill();
  await database.stores.insert(documentFor("stores", { id: context.storeId, brandId: context.brandId }));
  await database.customers.insert(documentFor("customers", { id: "c", brandId: context.brandId, name: "Mina" }));
  return database;
}

function show(screen: ReactNode, database: TillDatabase) {
  const { container, remove } = renderScreen(screen, {
    database,
    terminal: { brandId: "brand", storeId: "store" },
    session: sessionOf(PERSON, "store"),
  });
  onTestFinished(remove);
  return container;
}

test("the staff switch says that its people could not be read", async () => {
  const database = await openBranch();
  vi.spyOn(database.users, "find").mockImplementation(failingRead);
  show(<SwitchStaffDialog onClose={() => {}} />, database);
  await untilShown(WORDS.errorUnexpected);
  expect(document.querySelector("[role=dialog] [role=alert]")?.textContent).toContain(WORDS.errorUnexpected);
});

test("a customer's record says that the orders could not be read, instead of loading for ever", async () => {
  const database = await openBranch();
  vi.spyOn(database.payments, "find").mockImplementation(failingRead);
  const container = show(<CustomerRecordScreen customerId="c" />, database);
  await untilShown(WORDS.errorUnexpected);
  expect(container.textContent).not.toContain(WORDS.loading);
});

test("a failed customer search is not shown as no customer found", async () => {
  const database = await openBranch();
  vi.spyOn(database.brands, "get$").mockImplementation(failingRead);
  const container = show(
    <CustomerPicker onPick={() => {}} disabled={false} storeId="store" currencyCode="IRT" />,
    database,
  );
  typeInto(container.querySelector("input") as HTMLInputElement, "Mina");
  await untilShown(WORDS.errorUnexpected);
  expect(container.textContent).not.toContain(WORDS.customerSearchNoResults);
});

test("an order can be taken when the pictures of its garments could not be read", async () => {
  const database = await openBranch();
  standInForHost({ "library:get": () => ({}) });
  vi.spyOn(database.design_layers, "find").mockImplementation(failingRead);
  const chain = { groups: [], fields: [], options: [], storePrices: [] };
  const container = show(
    <>
      <PreviewPane
        garment={{ businessLine: "mens", chain, entries: [] }}
        answering={undefined}
        exportName={undefined}
        preview={{ isOpen: true, liesOverForm: false }}
      />
      The order
    </>,
    database,
  );
  await untilShown(WORDS.errorUnexpected);
  expect(container.textContent).toContain("The order");
  expect(container.textContent).not.toContain(WORDS.previewLoading);
});
