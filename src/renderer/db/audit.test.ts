/*
 * Checks the order of generated ids and the stamps that `patchWithAudit` puts on a document, both
 * directly on a collection and as a step of a transaction.
 */
import { expect, test, vi } from "vitest";
import { amendedBy, patchWithAudit } from "#ui/db/audit.ts";
import { asUserId, mintTrackingToken, newClientId, newId } from "#ui/db/ids.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryPort } from "#ui/db/testing/memory-port.ts";
import { openTillDatabase } from "#ui/db/till-database.ts";

const actor = { userId: asUserId("u"), name: "Maryam" };

test("ids made in the same millisecond sort in the order of their creation", () => {
  // Faking `Date` alone holds the millisecond still.
  vi.useFakeTimers({ toFake: ["Date"] });
  const ids = [newId(), newClientId(), newId()];
  vi.useRealTimers();
  // The first ten characters carry the time. One distinct prefix proves that the ids share a
  // millisecond, so the sort below tests the remaining characters.
  expect(new Set(ids.map((id) => id.slice(0, 10))).size).toBe(1);
  expect(ids.toSorted()).toEqual(ids);
  expect(mintTrackingToken()).toMatch(/^[0-9A-HJKMNP-TV-Z]{26}$/);
});

test("concurrent patches apply one after another, each with its own stamp", async () => {
  const { order_details: garments } = await openTillDatabase(new MemoryPort());
  await garments.insert(documentFor("order_details", { id: "1", version: 7, shelfId: "A", trials: [] }));
  // The caller's `updatedAt` and `version` must lose, as `touchedBy` is spread last. The amendment
  // fields are not among its keys, so they survive.
  const stolen = { updatedAt: "2000-01-01T00:00:00.000Z", version: 1, ...amendedBy(actor) };
  // The first patch takes version 7 to 8. The second must see that result, so it notes 8 and
  // stores 9.
  const [cleared, noted] = await Promise.all([
    patchWithAudit(garments, "1", { shelfId: undefined, ...stolen }, actor),
    patchWithAudit(garments, "1", ({ version }) => ({ notes: `After ${version}` }), actor),
  ]);
  expect(cleared).toMatchObject({ version: 8, amendedByName: "Maryam", lastModifiedById: "u" });
  expect(cleared.updatedAt > stolen.updatedAt).toBe(true);
  expect(noted).toMatchObject({ version: 9, notes: "After 8" });
  expect(noted).not.toHaveProperty("shelfId");
  await expect(patchWithAudit(garments, "none", {}, actor)).rejects.toMatchObject({ code: "RECORD_NOT_FOUND" });
});

test("inside a transaction a patch is stamped too, and a refusal rolls everything back", async () => {
  const database = await openTillDatabase(new MemoryPort());
  await database.orders.insert(documentFor("orders", { id: "1", version: 1 }));
  const pay = (id: string) =>
    database.write(["orders", "payments"], function* ({ orders, payments }) {
      yield* payments.insert(documentFor("payments", { id }));
      // The first payment raises the version from 1 to 2, which makes the second call throw.
      const markPaid = ({ version }: { readonly version: number }) => {
        if (version > 1) throw new Error("Already paid.");
        return { paymentStatus: "paid" as const };
      };
      return yield* patchWithAudit(orders, "1", markPaid, actor);
    });
  expect(await pay("first")).toMatchObject({ paymentStatus: "paid", version: 2, lastModifiedById: "u" });
  await expect(pay("second")).rejects.toThrow("Already paid.");
  // The payment was inserted before the throw, so its absence shows the rollback.
  expect(await database.payments.get("second")).toBeUndefined();
});
