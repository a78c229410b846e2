import type { CashRoundingMode } from "#shared/constants/countries.ts";
import type { Documents } from "#shared/registry/schemas.ts";
import type { Acting } from "#ui/db/acting.ts";
import { viewOf } from "#ui/db/orders/order-view.ts";
import { ledgerOf } from "#ui/db/payments/ledger.ts";
import type { PaymentOutcome, TenderRow } from "#ui/db/payments/outcome.ts";
import { preparePayments } from "#ui/db/payments/record-payments.ts";
import type { SaveRows } from "#ui/db/payments/write-rows.ts";
import type { SagaPlan } from "#ui/db/sagas/plan.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

interface FirstPayments {
  /** Absent if they were refused. */
  readonly save?: SaveRows<TenderRow>;
  /** The outcome if they are not saved. */
  readonly unsaved: PaymentOutcome;
}

/**
 * Prepares the payments that are written in one transaction with the order of `plan`. Never rejects: an order whose
 * payment is refused is still taken.
 */
export async function prepareFirstPayments(
  database: TillDatabase,
  plan: SagaPlan,
  tenders: readonly TenderRow[],
  { cashRounding, ...context }: Acting & { readonly cashRounding: CashRoundingMode | undefined },
): Promise<FirstPayments> {
  const unsaved = (failure?: unknown) => ({ written: [], failed: tenders.map((row) => ({ row, failure })) });
  const [order] = documentsOf(plan, "orders");
  if (!order || tenders.length === 0) return { unsaved: unsaved() };
  const { currencyCode } = context;
  const view = viewOf(order, documentsOf(plan, "order_details"), [], currencyCode);
  try {
    const save = await preparePayments(database, ledgerOf(view, cashRounding, currencyCode), tenders, context);
    return { save, unsaved: unsaved() };
  } catch (failure) {
    return { unsaved: unsaved(failure) };
  }
}

const documentsOf = <C extends "orders" | "order_details">({ steps }: SagaPlan, name: C): readonly Documents[C][] =>
  steps.flatMap(({ collection, write }) =>
    collection === name && write.kind === "insert" ? [write.document as unknown as Documents[C]] : [],
  );
