import { firstValueFrom } from "rxjs";
import { beforeEach, expect, test, vi } from "vitest";
import {
  garmentTermSelector$,
  orderOfReceipt$,
  type TicketLookup,
  ticketLookup$,
} from "#ui/db/orders/ticket-lookup.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID as brandId, openTestTill } from "#ui/db/testing/till.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

let database: TillDatabase;
const addOrder = (deviceCode: string, orderNumber: number, storeId = "store") =>
  database.orders.insert(
    documentFor("orders", {
      id: `${deviceCode}/${orderNumber}`,
      brandId,
      storeId,
      deviceCode,
      orderNumber,
    }),
  );

beforeEach(async () => {
  ({ database } = await openTestTill());
  const tills = ["77 bazaar", "T2 store", "B1 bazaar", "B2 blank", "X1 store", "X1 bazaar", "X2 bazaar", "X2 blank"];
  for (const id of tills) {
    const [deviceCode, storeId] = id.split(" ");
    const deletedAt = id === "X1 bazaar" ? "2026-01-01T00:00:00.000Z" : "";
    await database.devices.insert(documentFor("devices", { id, brandId, deviceCode, storeId, deletedAt }));
  }
  await database.stores.insert(documentFor("stores", { id: "bazaar", name: " Bazaar " }));
  await database.stores.insert(documentFor("stores", { id: "blank", name: " " }));
  await addOrder("T1", 12);
  await addOrder("T2", 5, "bazaar");
  await database.order_details.insert(documentFor("order_details", { id: "shirt", orderId: "T1/12" }));
});

const lookUp = (term: string) => ticketLookup$(database, { brandId, storeId: "store", thisDeviceId: "T1", term });

test.each<[string, TicketLookup]>([
  [" ", { kind: "not_a_ticket" }],
  ["Omid", { kind: "not_a_ticket" }],
  [" toolong1-4 ", { kind: "no_such_ticket", label: "toolong1-4", ownCode: false }],
  ["t1-99", { kind: "no_such_ticket", label: "T1-0099", ownCode: true }],
  ["Z9-1", { kind: "no_such_ticket", label: "Z9-0001", ownCode: false }],
  [`T1-${"9".repeat(22)}`, { kind: "not_a_ticket" }],
  ["555-0127", { kind: "not_a_ticket" }],
  ["77-5", { kind: "other_branch", label: "77-0005", storeName: "Bazaar" }],
  ["T2-5", { kind: "other_branch", label: "T2-0005", storeName: "Bazaar" }],
  ["B1-1", { kind: "other_branch", label: "B1-0001", storeName: "Bazaar" }],
  ["B2-1", { kind: "other_branch", label: "B2-0001" }],
  ["X2-1", { kind: "other_branch", label: "X2-0001" }],
  ["X1-1", { kind: "unsure", label: "X1-0001" }],
  ["شال-0012", { kind: "not_a_ticket" }],
])("the ticket %j is not on this till, and the verdict says why", async (term, verdict) => {
  expect(await firstValueFrom(lookUp(term))).toEqual(verdict);
});

test("a garment's number is found when it was copied out of one of our own sentences", async () => {
  expect(await firstValueFrom(lookUp("\u2066T1-0012-1\u2069\u200F"))).toMatchObject({
    kind: "here",
    label: "T1-0012",
    garmentLabel: "T1-0012-1",
    detailNumber: 1,
    garments: [{ id: "shirt" }],
  });
});

test("a number that was typed with a Persian or Urdu keyboard is found by its till, or else by the order that is here", async () => {
  await addOrder("POS7", 4);
  const labelOf = async (term: string) => {
    const found = await firstValueFrom(lookUp(term));
    return found.kind === "here" && (found.garmentLabel ?? found.label);
  };
  expect(await Promise.all(["حخس7-4", "ٹ۱-۰۰۱۲", "ف1-12-1"].map(labelOf))).toEqual([
    "POS7-0004",
    "T1-0012",
    "T1-0012-1",
  ]);
  await addOrder("B1", 12);
  expect(await labelOf("ٹ۱-۰۰۱۲")).toBe(false);
});

test("the number of a receipt leads to its order, unless that order has the same number", async () => {
  const payment = { brandId, orderId: "T1/12", deviceCode: "T1" } as const;
  await database.payments.bulkInsert([
    documentFor("payments", { ...payment, id: "p7", paymentNumber: 7, type: "payment" }),
    documentFor("payments", { ...payment, id: "p9", paymentNumber: 9, type: "refund" }),
    documentFor("payments", { ...payment, id: "p12", paymentNumber: 12, type: "payment" }),
  ]);
  const found = (term: string) => firstValueFrom(orderOfReceipt$(database, { brandId, term }));
  expect(await found("t1-7")).toMatchObject({ receipt: "T1-0007", isRefund: false, order: { id: "T1/12" } });
  expect(await found("T1-9")).toMatchObject({ receipt: "T1-0009", isRefund: true, order: { id: "T1/12" } });
  expect(await Promise.all(["T1-12", "T1-7-1", "T1-8", "7", "Omid"].map(found))).toEqual(Array(5).fill(undefined));
});

test("another till's ticket is here as soon as its order arrives", async () => {
  const seen: string[] = [];
  const narrowings: unknown[] = [];
  lookUp("T2-7").subscribe(({ kind }) => seen.push(kind));
  garmentTermSelector$(database, { brandId, term: "T2-7" }).subscribe((narrowing) => narrowings.push(narrowing));
  await vi.waitFor(() =>
    expect([seen, narrowings]).toEqual([["this_branch_other_till"], [{ kind: "ticket", orderIds: [] }]]),
  );
  await addOrder("T2", 7);
  await vi.waitFor(() => expect(seen).toEqual(["this_branch_other_till", "here"]));
  await database.orders.modify("T2/7", (order) => ({ ...order, notes: "Soon" }));
  await vi.waitFor(() => expect(narrowings).toHaveLength(2));
  expect(narrowings[1]).toEqual({ kind: "ticket", orderIds: ["T2/7"] });
});

test.each([
  ["", { kind: "all" }],
  ["T1-12-2", { kind: "ticket", orderIds: ["T1/12"], detailNumber: 2 }],
  ["T1-13", { kind: "ticket", orderIds: [] }],
  ["\u2068۱۲\u2069", { kind: "text", orderIds: ["GONE/12", "T1/12"], customerIds: ["omid"] }],
  ["omid", { kind: "text", orderIds: [], customerIds: ["omid"] }],
  ["550-0012", { kind: "text", orderIds: [], customerIds: ["omid"] }],
  ["nobody", { kind: "text", orderIds: [], customerIds: [] }],
])("the term %j narrows a list of garments", async (term, narrowing) => {
  const omid = { id: "omid", brandId, deletedAt: "", name: "Omid", nameTokens: ["omid"] };
  await database.customers.insert(documentFor("customers", { ...omid, phoneNormalized: "09155500012" }));
  await addOrder("GONE", 12);
  expect(await firstValueFrom(garmentTermSelector$(database, { brandId, term }))).toMatchObject(narrowing);
});
