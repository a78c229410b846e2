import { afterEach, beforeEach, expect, test } from "vitest";
import { type FiscalFault, type FiscalProgram, startFiscalProgram } from "#dev/fiscal/program.ts";
import { createImsClient } from "#main/fiscal/ims-client.ts";
import { buildFbrPayload } from "#shared/business/fiscal/fbr-payload.ts";
import type { FiscalInvoice } from "#shared/collections/fiscal-invoice/fiscal-invoice.schema.ts";
import { money } from "#shared/utils/money.ts";
import { documentFor } from "#ui/db/testing/documents.ts";

const rupees = (amount: number) => money(amount, "PKR");
const line = (key: string, quantity: number) =>
  ({
    key,
    name: "Lawn",
    quantity,
    ratePercent: 15,
    authority: "fbr",
    excl: rupees(500),
    tax: rupees(75),
    total: rupees(575),
  }) as const;
const payloadOf = (fields: Partial<FiscalInvoice> = {}) =>
  buildFbrPayload(
    documentFor("fiscal_invoices", {
      id: "usin",
      kind: "advance",
      posId: "4711",
      issuedAt: "2026-03-01T19:30:05.920Z",
      paymentMode: "bank_transfer",
      posFeeDeclared: rupees(1),
      lines: [line("a", 1.1), line("b", 2.2)],
      ...fields,
    }),
  );

let program: FiscalProgram;
beforeEach(async () => {
  program = await startFiscalProgram();
});
afterEach(() => program.stop());

test("an invoice arrives with Pakistan's time, its sums and the fee, and gets a number", async () => {
  const client = createImsClient(program);
  expect(await client.imsHealth()).toBe(true);
  const verdict = await client.imsPost(payloadOf({ buyer: { name: "Textiles Ltd", strn: "1" } }));
  expect(verdict).toEqual({ outcome: "accepted", fbrCode: "100", fbrInvoiceNumber: program.accepted[0]?.fbrNumber });
  expect(program.accepted).toMatchObject([
    {
      DateTime: "2026-03-02 00:30:05",
      TotalBillAmount: 1151,
      TotalQuantity: 3.3,
      PaymentMode: 6,
      BuyerName: "Textiles Ltd",
    },
  ]);
  const wrongSum = { ...payloadOf(), TotalBillAmount: 1150 };
  expect(await client.imsPost(wrongSum)).toMatchObject({ outcome: "rejected" });
});

test("a credit refers to the invoice it corrects, and a final invoice to its oldest advance", () => {
  const credit = { InvoiceType: 3, RefUSIN: "first" };
  expect(payloadOf({ kind: "credit", refUsin: "first" })).toMatchObject({ ...credit, Items: [credit, credit] });
  expect(payloadOf({ kind: "final", advanceUsins: ["first", "second"] })).toMatchObject({
    InvoiceType: 1,
    RefUSIN: "first",
  });
  expect(payloadOf({ kind: "final", advanceUsins: [] })).not.toHaveProperty("RefUSIN");
});

const answer = (body: unknown): FiscalFault => ({ kind: "garbled", text: JSON.stringify(body) });
const NO_ANSWER = { outcome: "unknown", message: "No answer from the FBR program: check before resending." };

test.each<[FiscalFault, object]>([
  [
    answer({ Code: 100, InvoiceNumber: " 123456 " }),
    { outcome: "accepted", fbrInvoiceNumber: "123456", fbrCode: "100" },
  ],
  [answer({ Code: "100", InvoiceNumber: "Not Available" }), { outcome: "rejected", fbrCode: "100" }],
  [answer({ Code: "401", Response: null, Errors: "No." }), { outcome: "rejected", fbrCode: "401", message: "No." }],
  [answer(null), { outcome: "rejected", message: "FBR returned no readable answer." }],
  [
    { kind: "garbled", text: "<html>" },
    { outcome: "unknown", message: expect.stringContaining("no readable answer") },
  ],
  [{ kind: "answer-lost" }, NO_ANSWER],
])("the fault %j gives the verdict %j", async (fault, verdict) => {
  program.setFaults([fault]);
  expect(await createImsClient(program).imsPost(payloadOf())).toEqual(verdict);
});

test("no response means unknown; only a closed port means unreachable", async () => {
  program.setFaults([{ kind: "slow", ms: 60_000 }]);
  expect(await createImsClient({ ...program, postTimeoutMs: 50 }).imsPost(payloadOf())).toEqual(NO_ANSWER);

  const client = createImsClient(program);
  await program.stop();
  expect(await client.imsHealth()).toBe(false);
  expect(await client.imsPost(payloadOf())).toMatchObject({ outcome: "unreachable" });
});
