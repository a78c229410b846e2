import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { PaymentMethod } from "#shared/constants/payments.ts";
import { money } from "#shared/utils/money.ts";
import type { Acting } from "#ui/db/acting.ts";
import { findOrderRecords } from "#ui/db/fiscal/records.ts";
import { newId } from "#ui/db/ids.ts";
import { readLedger } from "#ui/db/payments/ledger.ts";
import type { TenderRow } from "#ui/db/payments/outcome.ts";
import { recordPayments } from "#ui/db/payments/record-payments.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { finishFirstPull } from "#ui/db/testing/first-pull.ts";
import { issueNumbers, openTestTill } from "#ui/db/testing/till.ts";
import { type HostAnswers, standInForHost } from "#ui/testing/host.ts";

export const INTEGRATED = { countryCode: "PK", currencyCode: "PKR", fbrTier: 3 } as const;

export const tender = (method: PaymentMethod, amount: number, cashRounding?: number): TenderRow => ({
  clientPaymentId: newId(),
  method,
  amount,
  cashRounding,
});

/**
 * A test till with a manager at it, and one order, "order", of one garment, "garment", that costs `total`. Its first pull
 * has ended, unless `isPulled` is false.
 */
export async function openCashDesk(
  total: number,
  brand: Partial<Brand> & Pick<Brand, "currencyCode"> = INTEGRATED,
  answers: HostAnswers = {},
  { isPulled = true } = {},
) {
  const host = standInForHost({ ...issueNumbers(), ...answers });
  const { database, context: till } = await openTestTill();
  const { brandId, storeId, deviceId } = till;
  const { currencyCode } = brand;
  const context: Acting = {
    ...till,
    currencyCode,
    user: { role: "store_manager", active: true, storeIds: [storeId] },
    roleConfigs: [],
  };
  if (isPulled) await finishFirstPull(database, till);
  await database.brands.remove(brandId);
  await database.brands.insert(documentFor("brands", { id: brandId, ...brand }));
  await database.devices.modify(deviceId, (device) => ({ ...device, fbrPosId: "4711", lastIssuedPaymentNumber: 0 }));
  await database.orders.insert(
    documentFor("orders", { id: "order", brandId, storeId, businessLine: "mens", paymentStatus: "unpaid" }),
  );
  await database.order_details.insert(
    documentFor("order_details", {
      id: "garment",
      brandId,
      storeId,
      orderId: "order",
      status: "ready_for_delivery",
      quantity: 1,
      unitAmount: money(total, currencyCode),
    }),
  );
  return {
    database,
    context,
    host,
    pay: (...rows: TenderRow[]) => recordPayments(database, "order", rows, context),
    ledger: () => readLedger(database, "order", currencyCode),
    deliver: () => database.order_details.modify("garment", (garment) => ({ ...garment, status: "delivered" })),
    /** The oldest first. */
    records: async () =>
      (await findOrderRecords(database, brandId, "order")).toSorted((a, b) => a.id.localeCompare(b.id)),
  };
}
