import { expect, test, vi } from "vitest";
import { appError } from "#shared/errors.ts";
import { createCustomer } from "#ui/db/customers/create-customer.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { findForReturn } from "#ui/screens/returns/find-sale.ts";
import { returnRefusal } from "#ui/screens/returns/refusals.ts";
import { barcodeOf, openSale } from "#ui/screens/returns/testing.ts";
import { fill } from "#ui/strings/fill.ts";
import { stringsFor } from "#ui/strings/string-table.ts";

const t = stringsFor("en");

async function openFinder() {
  const sale = await openSale();
  return { ...sale, find: (term: string) => findForReturn({ ...sale, deviceId: "T1", online: false }, term, t) };
}

test.each([
  ["t1-7-2", { kind: "open" }],
  ["T9-7", { tone: "destructive", text: fill(t.retNotFound, { code: "T9-0007" }) }],
  [barcodeOf("retired"), { kind: "tag", piece: "retired · SKURETIRED1", read: { status: "offline" } }],
  ["skulace۱", { kind: "tag", unit: "m" }],
  ["123456", { text: t.retCodeNotGoods }],
  ["09121110000", { text: t.retNoPhone }],
  ["0912-111-0000", { text: t.retNoPhone }],
  ["۴006381333931", { text: t.retUnknownCode }],
])("the term %s opens a sale or gives the right message", async (term, answer) => {
  expect(await (await openFinder()).find(term)).toMatchObject(answer);
});

test.each([
  [["north"], fill(t.retOtherBranch, { code: "T5-0001", branch: "North" })],
  [["north", "south"], fill(t.retOtherBranchUnnamed, { code: "T5-0001" })],
  [["here"], fill(t.retOtherTill, { code: "T5-0001" })],
  [["here", "north"], fill(t.retUnsure, { code: "T5-0001" })],
])("the message for a missing ticket depends on where its till code was used: %j", async (places, text) => {
  const { database, branch, find } = await openFinder();
  const { brandId } = branch;
  await database.stores.insert(documentFor("stores", { id: "north", brandId, name: "North" }));
  for (const place of places) {
    const storeId = place === "here" ? branch.storeId : place;
    await database.devices.insert(documentFor("devices", { id: place, brandId, storeId, deviceCode: "T5" }));
  }
  expect(await find("T5-1")).toEqual({ kind: "message", tone: "warning", text });
});

test("a failed read is not reported as an unknown code", async () => {
  const { database, find } = await openFinder();
  vi.spyOn(database.orders, "find").mockImplementation(() => {
    throw new Error("The disk is gone.");
  });
  expect(await find("T1-7")).toMatchObject({ text: expect.stringContaining(t.errorUnexpected) as string });
});

test("a ticket can be opened until everything on it has been returned", async () => {
  const { find, bringBack } = await openFinder();
  await bringBack("shirt", 2);
  await bringBack("lace", 0.1);
  expect(await find("T1-7")).toMatchObject({ kind: "open" });
  await bringBack("lace", 0.7);
  expect(await find("T1-7")).toMatchObject({ text: fill(t.retNothingLeft, { code: "T1-0007" }) });
});

test("a phone lists the newest twenty sales of goods at this branch", async () => {
  const { database, order, find, context } = await openFinder();
  const { id: customerId } = await createCustomer(database, context, { name: "Omid", phone: "09121234567" });
  const sell = (orderNumber: number, fields = {}) => {
    const createdAt = new Date(Date.UTC(2026, 0, orderNumber - 100)).toISOString();
    return database.orders.insert({ ...order, id: `o${orderNumber}`, customerId, orderNumber, createdAt, ...fields });
  };
  for (let number = 101; number <= 120; number++) await sell(number);
  await sell(130, { businessLine: "mens" });
  await sell(131, { storeId: "elsewhere" });
  expect(await find("+989121234567")).toMatchObject({ result: { capped: false, orders: { length: 20 } } });
  await sell(121);
  expect(await find("09121234567")).toMatchObject({
    result: { capped: true, orders: { length: 20, 0: { orderNumber: 121 }, 19: { orderNumber: 102 } } },
  });
});

test.each([
  ["return", "INVARIANT_VIOLATED", { invariant: "REFUND_WITHIN_RECEIPTS" }, t.retRefusedSettle, true],
  ["return", "VALIDATION_FAILED", { constraint: "quantity_shape", field: "exchangeLines.0" }, t.retRefusedPiece, false],
  ["return", "VALIDATION_FAILED", { constraint: "quantity_shape", field: "lines.0" }, t.retRefusedLine, true],
  ["return", "VALIDATION_FAILED", { constraint: "not_on_sale" }, t.retRefusedPiece, false],
  ["unlinked", "VALIDATION_FAILED", { constraint: "not_on_sale" }, t.urNotOnSale, false],
  ["return", "STATE_CONFLICT", { constraint: "new" }, t.retRefusedSettle, true],
  ["unlinked", "STATE_CONFLICT", { constraint: "new" }, `${t.errorUnexpected} (STATE_CONFLICT)`, false],
] as const)("a refused %s with %s %j gets its message", (kind, code, params, message, reload) => {
  expect(returnRefusal(appError(code, "No.", params), t, kind)).toEqual({ message, reload });
});
