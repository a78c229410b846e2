import type { ReactNode } from "react";
import type { ReceiptTotals } from "#bridge/print-job.ts";
import type { LabelledValue } from "#print/layouts/props.ts";
import { Amount } from "#print/primitives/Bidi.tsx";
import type { PrintStrings } from "#shared/printing/print-strings.ts";

interface TotalsTableProps {
  readonly totals: ReceiptTotals;
  readonly t: PrintStrings;
  readonly hideGross: boolean;
  /** The value excluding tax. */
  readonly excl: string | undefined;
  readonly taxRows: readonly LabelledValue[];
  readonly payableNotes: readonly LabelledValue[];
}

export function TotalsTable({ totals, t, hideGross, excl, taxRows, payableNotes }: TotalsTableProps) {
  return (
    <table className="totals">
      <tbody>
        {!hideGross && <TotalRow label={t.grossTotal} value={totals.grossTotal} />}
        <TotalRow label={t.discount} value={totals.discount} />
        <TotalRow label={t.taxValueExcl} value={excl} />
        {taxRows.map((row, place) => (
          <TotalRow key={place} {...row} />
        ))}
        <TotalRow label={t.payable} value={totals.payable} />
        {payableNotes.map(({ label, value }, place) => (
          <TotalNoteRow key={place}>
            {label}: <Amount>{value}</Amount>
          </TotalNoteRow>
        ))}
        <TotalRow label={t.cashRounding} value={totals.cashRounding} />
        <TotalRow label={t.amountPaid} value={totals.amountPaid} />
        <TotalRow label={t.balanceDue} value={totals.balanceDue} strong />
      </tbody>
    </table>
  );
}

interface TotalRowProps {
  readonly label: string;
  /** Without a value there is no row. */
  readonly value: string | undefined;
  readonly strong?: boolean | undefined;
}

export function TotalRow({ label, value, strong = false }: TotalRowProps) {
  if (value === undefined) return null;
  return (
    <tr className={strong ? "strong" : undefined}>
      <th>{label}</th>
      <td>
        <Amount>{value}</Amount>
      </td>
    </tr>
  );
}

/** A remark on the row above it. */
export function TotalNoteRow({ children }: { readonly children: ReactNode }) {
  return (
    <tr>
      <td className="total-note" colSpan={2}>
        {children}
      </td>
    </tr>
  );
}
