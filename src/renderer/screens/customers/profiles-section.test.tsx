import { expect, onTestFinished, test, vi } from "vitest";
import { typeInto } from "#ui/components/testing.tsx";
import {
  createCustomerProfile,
  profilesForCustomer$,
  updateCustomerProfile,
} from "#ui/db/customer-profiles/profiles.ts";
import { retireCustomer } from "#ui/db/customers/update-customer.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID, openTestTill } from "#ui/db/testing/till.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { CustomerRecordScreen } from "#ui/screens/customers/CustomerRecordScreen.tsx";
import { ProfilesSection } from "#ui/screens/customers/ProfilesSection.tsx";
import { pressButton, renderScreen, WORDS } from "#ui/screens/testing.tsx";

const customerId = "customer";

function Profiles() {
  const profiles = useStream(profilesForCustomer$, { brandId: BRAND_ID, customerId }) ?? [];
  return <ProfilesSection {...{ profiles, customerId }} enabledBusinessLines={[]} mayEdit dayText={undefined} />;
}

test("voids a measurement of a profile that another till renamed while the reason was typed", async () => {
  const { database, context } = await openTestTill();
  const draft = { customerId, businessLine: "mens", label: "Eid", values: [] } as const;
  const { id, version } = await createCustomerProfile(database, context, draft);
  onTestFinished(renderScreen(<Profiles />, { database }).remove);
  await vi.waitFor(() => expect(document.body.textContent).toContain("Eid"));
  await pressButton(WORDS.profileHistory);
  await pressButton(WORDS.profileVoid);

  await updateCustomerProfile(database, { id, expectedVersion: version, label: "Nowruz" }, context.actor);
  await vi.waitFor(() => expect(document.body.textContent).toContain("Nowruz"));
  typeInto(document.querySelector("[role=alertdialog] input") as HTMLInputElement, "wrong person");
  document.querySelector<HTMLFormElement>("[role=alertdialog] form")?.requestSubmit();
  await vi.waitFor(async () =>
    expect((await database.customer_profiles.get(id))?.measurements).toMatchObject([{ voidReason: "wrong person" }]),
  );
});

test("an archived customer's profiles are only shown until the customer is restored", async () => {
  const { database, context } = await openTestTill();
  await database.customers.insert(documentFor("customers", { id: customerId, brandId: BRAND_ID, deletedAt: "" }));
  await createCustomerProfile(database, context, { customerId, businessLine: "mens", label: "Eid", values: [] });
  await retireCustomer(database, customerId, context.actor);
  const screen = { database, terminal: { brandId: BRAND_ID } };
  onTestFinished(renderScreen(<CustomerRecordScreen customerId={customerId} />, screen).remove);
  await vi.waitFor(() => expect(document.body.textContent).toContain("Eid"));
  const offered = () =>
    [WORDS.profileNew, WORDS.profileDelete].filter((text) => document.body.textContent?.includes(text));
  expect(offered()).toEqual([]);
  await pressButton(WORDS.restoreCustomer);
  await vi.waitFor(() => expect(offered()).toHaveLength(2));
});
