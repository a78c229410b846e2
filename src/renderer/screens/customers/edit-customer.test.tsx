import { expect, it, vi } from "vitest";
import { typeInto, untilShown } from "#ui/components/testing.tsx";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID, openTestTill } from "#ui/db/testing/till.ts";
import { EditCustomerScreen } from "#ui/screens/customers/EditCustomerScreen.tsx";
import { pressButton, renderScreen, WORDS } from "#ui/screens/testing.tsx";

it("keeps a customer from being saved until a number that two tills gave out twice is changed", async () => {
  const { database } = await openTestTill();
  const both = ["Sara", "Zahra"].map((name) =>
    documentFor("customers", {
      id: name,
      name,
      brandId: BRAND_ID,
      deletedAt: "",
      phone: "0912",
      phoneNormalized: "0912",
    }),
  );
  await database.customers.restore(both);
  const screen = <EditCustomerScreen customerId="Sara" />;
  const { container, remove } = renderScreen(screen, { database, terminal: { brandId: BRAND_ID } });

  await vi.waitFor(() => expect(container.textContent).toContain(WORDS.customerDuplicateWarning));
  const save = container.querySelector<HTMLButtonElement>("[type=submit]");
  expect(save?.disabled).toBe(true);
  const phone = container.querySelector<HTMLInputElement>("[type=tel]");
  if (phone) typeInto(phone, "0913");
  await vi.waitFor(() => expect(save?.disabled).toBe(false));
  remove();
});

it("says that the details were saved until something newer is typed", async () => {
  const { database } = await openTestTill();
  const live = { brandId: BRAND_ID, deletedAt: "", phone: "0912", phoneNormalized: "0912" };
  await database.customers.restore([documentFor("customers", { id: "Sara", name: "Sara", ...live })]);
  const screen = <EditCustomerScreen customerId="Sara" />;
  const { container, remove } = renderScreen(screen, { database, terminal: { brandId: BRAND_ID } });
  const notes = await vi.waitUntil(() => container.querySelector("textarea"));
  typeInto(notes, "Tall");
  await pressButton(WORDS.saveCustomer);
  await untilShown(WORDS.customerSaved);
  typeInto(notes, "Tall, left-handed");
  expect(container.textContent).not.toContain(WORDS.customerSaved);
  remove();
});
