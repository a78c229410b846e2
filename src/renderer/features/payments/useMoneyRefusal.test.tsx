/*
 * Checks which reason `useMoneyRefusal` gives for recording, refunding and voiding a payment. A
 * small component prints the three answers as JSON, and the test reads them back from the page.
 * Each case first sets up the brand, the branch and the till's POS id and expects the same answer
 * for all three actions, then takes away two of the rights and expects those answers to change.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { Store } from "#shared/collections/store/store.schema.ts";
import { INTEGRATED, openCashDesk } from "#ui/db/testing/cash-desk.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { useMoneyRefusal } from "#ui/features/payments/useMoneyRefusal.ts";
import { useActiveStore } from "#ui/hooks/frame.ts";
import { renderScreen, WORDS as t } from "#ui/screens/testing.tsx";
import type { SessionValue } from "#ui/session/session-value.ts";

/**
 * An absent refusal is written as an empty string, because JSON would turn `undefined` in a list
 * into null. Nothing is printed until the active store is there.
 */
function Refusals() {
  const refusals = [
    useMoneyRefusal("payment.record"),
    useMoneyRefusal("payment.refund"),
    useMoneyRefusal("payment.void"),
  ];
  return useActiveStore() && <output>{JSON.stringify(refusals.map((refusal) => refusal ?? ""))}</output>;
}

const NOTHING = ["", "", ""];
const NO_POS_ID = [t.fbrNoPosId, t.fbrNoPosId, t.fbrNoPosId];

// Each row holds the title, the brand's fields, the branch's fields, the till's POS id and the
// refusals expected for record, refund and void, in that order.
test.each<
  readonly [string, Partial<Brand> & Pick<Brand, "currencyCode">, Partial<Store>, string | undefined, readonly string[]]
>([
  ["an integrated branch", INTEGRATED, {}, undefined, NO_POS_ID],
  ["an integrated branch, with its POS id", INTEGRATED, {}, "4711", NOTHING],
  ["a branch that is not integrated", INTEGRATED, { fbrTier: 2 }, undefined, NOTHING],
  ["another country", { countryCode: "US", currencyCode: "USD", fbrTier: 3 }, {}, undefined, NOTHING],
])("a till moves no money that it could not declare: %s", async (_, brand, branch, fbrPosId, expected) => {
  const { database, context } = await openCashDesk(1000, brand);
  const { brandId, storeId, deviceId } = context;
  await database.devices.modify(deviceId ?? "", (device) => ({ ...device, fbrPosId }));
  // The ids follow the spread, so that the branch is the one the session and the terminal point
  // to, whatever the row sets.
  await database.stores.upsert(documentFor("stores", { ...branch, id: storeId, brandId, deletedAt: "" }));
  const session = { user: { userId: "u", name: "Ali" }, activeStoreId: storeId } as SessionValue["session"];
  const rendered = renderScreen(<Refusals />, {
    database,
    terminal: { brandId, storeId, deviceId },
    session: { session },
  });
  onTestFinished(() => rendered.remove());
  // Without an output element this gives null, which equals no expected list, so `waitFor` keeps
  // trying until the store has loaded.
  const refusals = () => JSON.parse(rendered.container.querySelector("output")?.textContent ?? "null") as unknown;
  await vi.waitFor(() => expect(refusals()).toEqual(expected));

  // A missing right comes before the till's own reason. For the branch without a POS id, recording
  // still names the POS id, while refund and void now name the right.
  rendered.change({ session: { session, can: (capability) => capability === "payment.record" } });
  expect(refusals()).toEqual([expected[0], t.paymentRefundNoCapability, t.paymentVoidNoCapability]);
});
