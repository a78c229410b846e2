/*
 * Follows one customer by id and chooses between the loading, not-found and record screens.
 */
import type { Customer } from "#shared/collections/customer/customer.schema.ts";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import { customerById$ } from "#ui/db/customers/read-customer.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { CustomerNotFound } from "#ui/screens/customers/CustomerNotFound.tsx";
import { CustomerRecordView } from "#ui/screens/customers/CustomerRecordView.tsx";
import { useCustomerRecord } from "#ui/screens/customers/useCustomerRecord.ts";

export function CustomerRecordScreen({ customerId }: { readonly customerId: string }) {
  const customer = useStream(customerById$, customerId);
  // `undefined` means no answer yet, and must be told apart from the empty answer below.
  if (customer === undefined) return <ScreenLoading />;
  // The key remounts the record for another id, so an open confirmation cannot carry over.
  return customer ? <CustomerRecord key={customer.id} customer={customer} /> : <CustomerNotFound />;
}

/**
 * A component of its own, because its hook needs a customer that has been read.
 */
const CustomerRecord = ({ customer }: { readonly customer: Customer }) => (
  <CustomerRecordView {...useCustomerRecord(customer)} />
);
