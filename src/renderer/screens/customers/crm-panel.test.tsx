/*
 * Renders the CRM panel against an in-memory database and checks the consent sentence for three
 * countries and the tracking of a half-typed tag.
 */
import { expect, it, vi } from "vitest";
import { typeInto } from "#ui/components/testing.tsx";
import { isTypedOnPage } from "#ui/components/typed-work.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";
import { CustomerCrmPanel } from "#ui/screens/customers/CustomerCrmPanel.tsx";
import { renderScreen, WORDS } from "#ui/screens/testing.tsx";

it.each([
  ["PK", WORDS.crmConsentStateYes],
  ["US", WORDS.crmConsentEmailStateYes],
  ["AE", WORDS.crmConsentEmailStateYes],
] as const)("says what a customer in %s was asked to agree to", async (countryCode, sentence) => {
  const database = await openTillDatabase(new MemoryPort());
  // The brand carries the country, and it is stored before rendering. The customer is the same in
  // each case, so only the country can change the sentence.
  await database.brands.restore([documentFor("brands", { id: "b", countryCode, deletedAt: "" })]);
  const customer = documentFor("customers", {
    id: "c",
    marketingConsent: [{ id: "1", state: "granted", at: "2026-03-01T12:00:00.000Z", source: "counter" }],
  });
  const { container, remove } = renderScreen(<CustomerCrmPanel customer={customer} mayEdit />, { database });
  await vi.waitFor(() => expect(container.textContent).toContain(sentence));
  remove();
});

it("asks before a typed tag is lost", async () => {
  const database = await openTillDatabase(new MemoryPort());
  const customer = documentFor("customers", { id: "c" });
  const { container, remove } = renderScreen(<CustomerCrmPanel customer={customer} mayEdit />, { database });
  // The box is not assumed to be there right after rendering, so the test waits for it.
  const box = await vi.waitUntil(() => container.querySelector("input"));
  typeInto(box, "VIP");
  expect(isTypedOnPage()).toBe(true);
  // A box with only a space in it holds nothing worth a warning, so the page no longer counts as
  // typed on.
  typeInto(box, " ");
  expect(isTypedOnPage()).toBe(false);
  remove();
});
