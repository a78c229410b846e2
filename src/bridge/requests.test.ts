/*
 * Runs requests through `REQUEST_SCHEMAS` alone, so no handler or host takes part. One table holds
 * requests that must pass and another pairs each bad request with the start of the problem it must
 * raise. Two last tests look at what parsing returns, because some schemas drop unknown fields and
 * others keep them. The rows spread small shared fixtures and add or override a field, so a change
 * to a fixture reaches many rows.
 */
import { expect, test } from "vitest";
import type { InvokeChannel } from "#bridge/channels.ts";
import { REQUEST_SCHEMAS, TAPPE_IMPORT_MAX_BYTES } from "#bridge/requests.ts";

/**
 * Joins each issue's path with dots, as in `rows.0.newDocumentState: `. An issue on the whole
 * request has an empty path, so its text starts with a colon. An accepted request gives an empty
 * list.
 */
function problemsOf(channel: InvokeChannel, request: unknown): string[] {
  const { error } = REQUEST_SCHEMAS[channel].safeParse(request);
  return error?.issues.map(({ path, message }) => `${path.join(".")}: ${message}`) ?? [];
}

const person = { userId: "u1" };
const set = { name: "Yoke", businessLine: "tappe", templateId: "yoke", templateVersion: 1 };
const rows = (count: number) => Array.from({ length: count }, () => ({ newDocumentState: { id: "a" } }));
const footer = {};
const totals = { grossTotal: "1", payable: "1", amountPaid: "0", balanceDue: "1" };
const line = {
  position: 1,
  detailNumber: "A1-1-1",
  description: [],
  quantity: "1",
  unitAmount: "1",
  lineTotal: "1",
  cancelled: false,
};
/**
 * An unregistered identity needs only its notice, which spares the fixture a number and a barcode.
 */
const receipt = {
  kind: "customer_receipt",
  heading: { storeName: "Shop", identity: { registered: false, notice: "Not a receipt" } },
  lines: [line],
  totals,
  footer,
};
const print = (document: object, count = 1) => ({
  job: { language: "fa", direction: "rtl", documents: Array.from({ length: count }, () => document) },
});

// The sizes sit exactly on their limits. The passphrase is 13 ASCII characters and an emoji of two
// UTF-16 code units, so it reaches the minimum of 15 only when code units are counted.
test.each<[string, InvokeChannel, unknown]>([
  ["the first page has no checkpoint", "sync:pull", { collection: "brands", checkpoint: null, limit: 100 }],
  ["the server's largest batch", "sync:push", { collection: "orders", rows: rows(100) }],
  ["a passphrase that the dialog takes", "backup:set-passphrase", { passphrase: "needle+thread🧵" }],
  ["an old backup's short passphrase", "backup:read", { id: "0123456789abcdef", passphrase: "x" }],
  ["a paper of each garment and the receipt", "print:document", print(receipt, 501)],
  ["null forgets a printer", "print:set-routing", { documentType: "customer_receipt", deviceName: null }],
  ["a tile batch of the largest size", "tappe:import-tiles", importOf(TAPPE_IMPORT_MAX_BYTES)],
  ["a default set", "tappe:create-set", { ...person, ...set, makeDefault: true }],
  ["a person alone", "tappe:retire-tile", { id: "t1", body: person }],
])("%s is accepted on %s", (_, channel, request) => {
  expect(problemsOf(channel, request)).toEqual([]);
});

// The third column is a prefix. It stops after the path where the wording is not pinned, and goes
// on into the message where the schema sets its own. `brandId: null` is refused because the key's
// presence counts, not its value.
test.each<[InvokeChannel, unknown, string]>([
  ["sync:pull", { collection: "brands", limit: 50 }, "checkpoint: "],
  ["sync:pull", { collection: "sync_state", checkpoint: null, limit: 50 }, "collection: "],
  ["sync:push", { collection: "orders", rows: [] }, "rows: "],
  ["sync:push", { collection: "orders", rows: rows(101) }, "rows: "],
  ["sync:push", { collection: "orders", rows: [{ newDocumentState: [] }] }, "rows.0.newDocumentState: "],
  ["library:codes", { library: "../photos" }, "library: "],
  ["backup:set-passphrase", { passphrase: "fourteen chars" }, "passphrase: "],
  ["backup:set-schedule", { enabled: true, times: ["24:00"] }, "times.0: "],
  ["backup:restore-snapshot", { id: "../2026-01-01T00-00-00-000Z" }, "id: "],
  ["print:document", print(receipt, 502), "job.documents: "],
  ["print:document", print({ ...receipt, notTaxInvoice: false }), "job.documents.0.notTaxInvoice: "],
  ["print:document", print({ ...receipt, kind: "invoice" }), "job.documents.0.kind: "],
  [
    "print-request:finish",
    { id: "p", result: { outcome: "failed" } },
    "result.failureCode: A failed print names its code; a printed one names none.",
  ],
  ["print-request:finish", { id: "p", result: { outcome: "printed", printer: "x" } }, "result: "],
  ["tappe:import-tiles", importOf(TAPPE_IMPORT_MAX_BYTES + 1), ": This batch is too large to send in one call."],
  ["tappe:create-set", { ...person, ...set, templateVersion: 0 }, "templateVersion: "],
  ["tappe:create-set", { ...person, ...set, brandId: null }, "brandId: The brand is the device's"],
  ["tappe:update-set", { id: "../x", body: person }, "id: A bad id."],
  ["tappe:update-set", { id: "s1", body: { name: "No person" } }, "userId: The signed-in person is required."],
  ["tappe:update-tile", { id: "t1", body: person }, "expectedVersion: "],
  ["tappe:set-default", { id: "s1", body: { ...person, name: "x" } }, ": Nothing but the person is sent."],
  ["returns:create", {}, "orderId: "],
  ["fbr:post", { payload: { USIN: "1", POSID: 0, Items: [{}] } }, "payload.POSID: "],
  ["export:save-file", { kind: "svg", suggestedName: "a", bytes: new Uint8Array() }, "bytes: "],
])("%s refuses %o", (channel, request, problem) => {
  // One match is enough, since a request may raise several problems.
  expect(problemsOf(channel, request).some((found) => found.startsWith(problem))).toBe(true);
});

test("unknown fields are dropped from a print document", () => {
  const accepted = REQUEST_SCHEMAS["print:document"].parse(print({ ...receipt, printer: "X", footer: { fax: "1" } }));
  expect(accepted.job.documents).toEqual([receipt]);
});

test("a body that head office validates is forwarded unchanged", () => {
  const payload = { USIN: "1", POSID: 1, Items: [{ Rate: 5 }], Extra: true };
  expect(REQUEST_SCHEMAS["fbr:post"].parse({ payload })).toEqual({ payload });
  // The spaces around the name, `makeDefault` and the unknown field must all come back as sent.
  const body = { ...person, ...set, name: " Yoke ", makeDefault: true, unknown: 1 };
  expect(REQUEST_SCHEMAS["tappe:create-set"].parse(body)).toEqual(body);
});

function importOf(characters: number) {
  const body = { ...person, tiles: [{ pad: "" }] };
  // The length is taken while `pad` is still empty, and each "x" then adds one character of JSON.
  // The empty body is 36 characters, so a target of 1,500,000 gets 1,499,964 of them. A target
  // below 36 would make `repeat` throw.
  body.tiles[0]!.pad = "x".repeat(characters - JSON.stringify(body).length);
  return body;
}
