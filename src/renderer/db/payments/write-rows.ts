import { paymentFbrSnapshot, type TaxStanding } from "#shared/business/tax/standing.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import type { Payment } from "#shared/collections/payment/payment.schema.ts";
import { appError } from "#shared/errors.ts";
import { createPaymentSchema } from "#shared/inputs/payments.ts";
import { money } from "#shared/utils/money.ts";
import type { Acting } from "#ui/db/acting.ts";
import { createdBy } from "#ui/db/audit.ts";
import { checkedInput } from "#ui/db/checked-input.ts";
import { type DeviceNumber, reserveDeviceNumber } from "#ui/db/device-numbers.ts";
import { nowAsDateString } from "#ui/db/ids.ts";
import { BOOKS, type Books } from "#ui/db/payments/books.ts";
import type { MoneyRow, PaymentOutcome } from "#ui/db/payments/outcome.ts";
import { mirrorPaymentStatus } from "#ui/db/payments/payment-status.ts";
import type { Steps } from "#ui/db/store/port.ts";
import { readBusinessBuyer } from "#ui/db/tax/standing.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

type OwnFields = Pick<Payment, "type"> & {
  readonly [Field in "reference" | "cashRounding" | "posFee" | "refundsPaymentId" | "notes"]?:
    | Payment[Field]
    | undefined;
};

export interface Visit<Row extends MoneyRow> {
  readonly order: Order;
  readonly rows: readonly Row[];
  readonly standing: TaxStanding;
  readonly context: Acting;
  /** The fields that differ between a receipt and a refund. `written` are this visit's rows saved before this one. */
  readonly fieldsOf: (row: Row, written: readonly Payment[]) => OwnFields;
  /** Writes the fiscal records of the saved rows. Must not throw. */
  readonly declare: (books: Books, written: readonly Payment[]) => Steps<void>;
}

type NumberedRow<Row> = { readonly row: Row } & ({ readonly number: DeviceNumber } | { readonly failure: unknown });

/** Saves rows, as a step of a transaction over the books. */
export type SaveRows<Row extends MoneyRow> = (books: Books) => Steps<PaymentOutcome<Row>>;

export async function writeRows<Row extends MoneyRow>(
  database: TillDatabase,
  visit: Visit<Row>,
): Promise<PaymentOutcome<Row>> {
  const save = await numberedRows(database, visit);
  return database
    .write(BOOKS, save)
    .catch((failure: unknown) => ({ written: [], failed: visit.rows.map((row) => ({ row, failure })) }));
}

/**
 * Numbers the rows of one visit. What is returned saves them together with their fiscal records and the order's payment
 * status. A row that fails does not stop the others.
 */
export async function numberedRows<Row extends MoneyRow>(
  database: TillDatabase,
  visit: Visit<Row>,
): Promise<SaveRows<Row>> {
  const { order, context } = visit;
  const fbrStanding = paymentFbrSnapshot(visit.standing, await readBusinessBuyer(database, order));
  const paidAt = nowAsDateString();
  const numbered = await numberRows(database, visit);

  return function* save(books) {
    const written: Payment[] = [];
    const failed: { row: Row; failure: unknown }[] = [];
    for (const entry of numbered) {
      const { row } = entry;
      try {
        if ("failure" in entry) throw entry.failure;
        const fields = { ...visit.fieldsOf(row, written), fbrStanding, paidAt };
        written.push(yield* insertOnce(books, paymentOf(row, fields, entry.number, order, context)));
      } catch (failure) {
        failed.push({ row, failure });
      }
    }
    if (written.length > 0) {
      yield* visit.declare(books, written);
      yield* mirrorPaymentStatus(books, order.id, context);
    }
    return { written, failed };
  };
}

async function numberRows<Row extends MoneyRow>(database: TillDatabase, { rows, context }: Visit<Row>) {
  const numbered: NumberedRow<Row>[] = [];
  for (const row of rows) {
    try {
      const number = await reserveDeviceNumber(database, context.deviceId, "lastIssuedPaymentNumber", context.actor);
      numbered.push({ row, number });
    } catch (failure) {
      numbered.push({ row, failure });
    }
  }
  return numbered;
}

function paymentOf(
  { clientPaymentId, method, amount }: MoneyRow,
  fields: OwnFields & { readonly paidAt: string; readonly fbrStanding: Payment["fbrStanding"] },
  { number, deviceCode }: DeviceNumber,
  order: Order,
  { actor, brandId, storeId, deviceId = "", currencyCode }: Acting,
): Payment {
  const input = checkedInput(createPaymentSchema, {
    clientPaymentId,
    brandId,
    storeId,
    deviceId,
    orderId: order.id,
    customerId: order.customerId,
    method,
    amount: money(amount, currencyCode),
    ...fields,
  });
  return {
    ...createdBy(actor, fields.paidAt),
    ...input,
    paidAt: fields.paidAt,
    paymentNumber: number,
    deviceCode,
    customerName: order.customerName,
    receivedById: actor.userId,
    receivedByName: actor.name,
  };
}

/** Head office would refuse a second row under one key, and this till would go on counting it. */
function* insertOnce({ payments }: Books, payment: Payment): Steps<Payment> {
  const { clientPaymentId } = payment;
  const earlier = yield* payments.find({ selector: { clientPaymentId }, index: ["clientPaymentId"] });
  if (earlier.length > 0) {
    const params = { collection: "payments", field: "clientPaymentId" };
    throw appError("DUPLICATE", "This payment has already been recorded.", params);
  }
  return yield* payments.insert(payment);
}
