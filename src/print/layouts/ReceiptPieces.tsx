import { ListField, PageField } from "#print/layouts/PagePieces.tsx";
import type { LabelledValue, PartProps } from "#print/layouts/props.ts";
import { buyerFactsOf } from "#print/layouts/receipt-rules.ts";
import { Amount } from "#print/primitives/Bidi.tsx";

type Props = PartProps<"customer_receipt">;
type CustomerProps = PartProps<"customer_receipt" | "designer_ticket" | "return_slip">;

export function CustomerFacts({ document: { heading }, t, direction }: CustomerProps) {
  return (
    <>
      <PageField label={t.customer} value={heading.customerName} direction={direction} />
      <PageField label={t.phone} value={heading.customerPhone} direction={direction} code />
    </>
  );
}

/** The seller's own tax numbers. */
export function TaxNumbers({
  document: { taxRegistration },
  t,
  direction,
}: PartProps<"customer_receipt" | "return_slip">) {
  return (
    <>
      <PageField label={t.taxStrn} value={taxRegistration?.strn} direction={direction} code />
      <PageField label={t.taxNtn} value={taxRegistration?.ntn} direction={direction} code />
    </>
  );
}

/** In the order of the roll and the letter. */
export function OrderFacts({ document: { heading, trialDate, promisedDate }, t, direction }: Props) {
  return (
    <>
      <PageField label={t.takenAt} value={heading.takenAt} direction={direction} code />
      <PageField label={t.takenBy} value={heading.takenBy} direction={direction} />
      <PageField label={t.editedBy} value={heading.editedBy} direction={direction} />
      <PageField label={t.terminal} value={heading.terminalName} direction={direction} />
      <PageField label={t.trial} value={trialDate} direction={direction} />
      <PageField label={t.promised} value={promisedDate} direction={direction} />
    </>
  );
}

export function InvoiceBuyer({ document: { salesTaxInvoice: invoice }, t, direction }: Props) {
  if (!invoice) return null;
  const { buyerName: name, buyerNtn: ntn, buyerStrn: strn, buyerAddress: address } = invoice;
  const facts = buyerFactsOf({ name, ntn, strn, address }, t);
  return <ListField className="buyer" label={t.taxBuyer} values={facts} direction={direction} />;
}

interface TotalLineProps {
  readonly label: string;
  /** Without a value there is no line. */
  readonly value: string | undefined;
  readonly kind?: "plain" | "bold" | "owed";
}

/** A total of the roll or the letter: its label and its value at the two ends of a line. */
export function TotalLine({ label, value, kind = "plain" }: TotalLineProps) {
  if (value === undefined) return null;
  return (
    <div className={`total-line total-${kind}`}>
      <span>{label}</span>
      <Amount>{value}</Amount>
    </div>
  );
}

export function TotalLines({ rows }: { readonly rows: readonly LabelledValue[] }) {
  return rows.map((row, place) => <TotalLine key={place} {...row} />);
}

export function TotalNotes({ notes }: { readonly notes: readonly LabelledValue[] }) {
  return notes.map(({ label, value }, place) => (
    <div key={place} className="total-note">
      {label}: <Amount>{value}</Amount>
    </div>
  ));
}
