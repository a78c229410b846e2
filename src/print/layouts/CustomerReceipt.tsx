import { FiscalBlock } from "#print/layouts/FiscalBlock.tsx";
import { FootReserve, PageFoot } from "#print/layouts/PageFoot.tsx";
import {
  BrandMark,
  Description,
  Notes,
  NumberBlock,
  PageField,
  RunOnRow,
  StoreName,
} from "#print/layouts/PagePieces.tsx";
import type { LayoutProps, PartProps } from "#print/layouts/props.ts";
import {
  includedTaxNotesOf,
  printsTaxInvoiceTitle,
  receiptSheetClass,
  taxRowsOf,
  withRate,
  type SalesTaxInvoice,
} from "#print/layouts/receipt-rules.ts";
import { CustomerFacts, InvoiceBuyer, TaxNumbers } from "#print/layouts/ReceiptPieces.tsx";
import { TotalsTable } from "#print/layouts/TotalsTable.tsx";
import { Amount, Ltr } from "#print/primitives/Bidi.tsx";
import { QrCode } from "#print/primitives/Symbols.tsx";
import { printStringsFor, type PrintStrings } from "#shared/printing/print-strings.ts";

type Props = PartProps<"customer_receipt">;
const COLUMNS = 5;

/** The receipt on sheet paper, and on whatever paper the printer has when none is named. */
export function CustomerReceipt({ document, language, direction }: LayoutProps<"customer_receipt">) {
  const t = printStringsFor(language, document.taxWording);
  const part = { document, t, direction };
  return (
    <section className={receiptSheetClass(document.taxWording)} data-paper={document.paper}>
      <ReceiptHead {...part} />
      <ReceiptLines {...part} />
      <PageFoot footer={document.footer} t={t} direction={direction} />
    </section>
  );
}

function ReceiptHead(props: Props) {
  const { document, t, direction } = props;
  const { heading } = document;
  return (
    <header className="head receipt-head">
      <div className="stack">
        <CustomerFacts {...props} />
        {heading.trackingCode && (
          <>
            <QrCode code={heading.trackingCode} />
            <div className="small-print">
              {t.trackingHint}
              {document.fiscal && ` ${t.fbrNotThisCode}`}
            </div>
          </>
        )}
      </div>
      <div className="stack">
        <BrandMark src={heading.logoDataUrl} />
        <StoreName name={heading.storeName} />
        <TaxNumbers {...props} />
        <PageField label={t.terminal} value={heading.terminalName} direction={direction} />
        <PageField label={t.takenBy} value={heading.takenBy} direction={direction} />
        <PageField label={t.takenAt} value={heading.takenAt} direction={direction} />
        <PageField label={t.editedBy} value={heading.editedBy} direction={direction} />
        <PageField label={t.promised} value={document.promisedDate} direction={direction} />
        <PageField label={t.trial} value={document.trialDate} direction={direction} />
      </div>
    </header>
  );
}

/** The table's header repeats on every page only while it takes at most a quarter of one, so keep it short. */
function ReceiptLines(props: Props) {
  const { document, t, direction } = props;
  const { salesTaxInvoice: invoice, notes, fiscal } = document;
  const isVat = document.taxWording === "vat";
  return (
    <table className="lines receipt-lines">
      <thead>
        <IdentityBand {...props} />
        {(invoice !== undefined || printsTaxInvoiceTitle(document)) && (
          <tr>
            <th className="tax-band" colSpan={COLUMNS}>
              <div className="boxed-title">{t.salesTaxInvoice}</div>
              {!isVat && <InvoiceBuyer {...props} />}
            </th>
          </tr>
        )}
        <ColumnHeadings {...props} />
      </thead>
      <tbody>
        {invoice && isVat && (
          <tr>
            <th className="tax-band" colSpan={COLUMNS}>
              <InvoiceBuyer {...props} />
            </th>
          </tr>
        )}
        {document.lines.map((line, place) => (
          <LineRow key={place} {...props} line={line} invoiceLine={invoice?.lines[place]} />
        ))}
        {invoice && <ColumnTotals invoice={invoice} t={t} />}
        <RunOnRow columns={COLUMNS}>
          <ReceiptTotals {...props} />
        </RunOnRow>
        {notes !== undefined && (
          <RunOnRow columns={COLUMNS}>
            <Notes label={t.notes} value={notes} direction={direction} />
          </RunOnRow>
        )}
        {fiscal && (
          <RunOnRow columns={COLUMNS}>
            <FiscalBlock fiscal={fiscal} />
          </RunOnRow>
        )}
        {document.notFbrInvoice && (
          <RunOnRow columns={COLUMNS}>
            <div className="not-fbr" dir="ltr">
              {t.fbrNotFbrInvoice}
            </div>
          </RunOnRow>
        )}
      </tbody>
      <FootReserve columns={COLUMNS} />
    </table>
  );
}

function IdentityBand({ document: { heading, notTaxInvoice }, t }: Props) {
  return (
    <tr>
      <th className="identity-band" colSpan={COLUMNS}>
        <div className="codes">
          <NumberBlock identity={heading.identity} />
          {!heading.identity.registered && notTaxInvoice && <div className="tax-stamp">{t.notTaxInvoice}</div>}
        </div>
      </th>
    </tr>
  );
}

function ColumnHeadings({ document: { salesTaxInvoice: invoice, taxWording }, t }: Props) {
  const gap = taxWording === "vat" ? "\u00A0" : " ";
  return (
    <tr className="headings">
      <th className="wide-only">{t.columnPosition}</th>
      <th className="description">{t.columnDescription}</th>
      <th>{invoice ? t.columnExcl : t.columnQuantity}</th>
      <th className="wide-only">{invoice ? withRate(t.columnTax, invoice.rate, gap) : t.columnUnitAmount}</th>
      <th>{t.columnLineTotal}</th>
    </tr>
  );
}

interface LineRowProps extends Props {
  readonly line: Props["document"]["lines"][number];
  readonly invoiceLine: SalesTaxInvoice["lines"][number] | undefined;
}

function LineRow({ document, line, invoiceLine, t, direction }: LineRowProps) {
  const isInvoice = document.salesTaxInvoice !== undefined;
  return (
    <tr className={line.cancelled ? "cancelled" : undefined}>
      <Figure className="centred wide-only" value={String(line.position)} />
      <td className="description">
        <Description rows={line.description} direction={direction} />
        {line.cancelled && <div>{` — ${t.cancelled}`}</div>}
        {isInvoice && line.quantity !== "1" && (
          <div>
            <Ltr>
              × <bdi>{line.quantity}</bdi> @ {line.unitAmount}
            </Ltr>
          </div>
        )}
      </td>
      <Figure className="centred" value={isInvoice ? invoiceLine?.excl : line.quantity} />
      <Figure className="wide-only" value={isInvoice ? invoiceLine?.tax : line.unitAmount} />
      <Figure value={invoiceLine?.total ?? line.lineTotal} />
    </tr>
  );
}

function ColumnTotals({ invoice, t }: { readonly invoice: SalesTaxInvoice; readonly t: PrintStrings }) {
  return (
    <tr className="column-totals">
      {/* Narrow paper has no position column to span, and a stylesheet cannot change a span. */}
      <td className="wide-only" colSpan={2}>
        {t.grossTotal}
      </td>
      <td className="narrow-only">{t.grossTotal}</td>
      <Figure className="centred" value={invoice.excl} />
      <Figure className="wide-only" value={invoice.tax} />
      <Figure value={invoice.total} />
    </tr>
  );
}

function Figure({ value, className = "" }: { readonly value: string | undefined; readonly className?: string }) {
  return (
    <td className={`figure ${className}`}>
      <Amount>{value}</Amount>
    </td>
  );
}

function ReceiptTotals({ document, t }: Props) {
  const { totals, taxSummary, salesTaxInvoice: invoice } = document;
  const declaredTax = invoice?.afterDiscount && { rate: invoice.rate, tax: invoice.afterDiscount.tax };
  return (
    <TotalsTable
      totals={totals}
      t={t}
      // The invoice's column totals already state the gross.
      hideGross={invoice !== undefined && !taxSummary}
      excl={taxSummary ? taxSummary.excl : invoice?.afterDiscount?.excl}
      taxRows={taxRowsOf(document, t, declaredTax)}
      payableNotes={includedTaxNotesOf(document, t)}
    />
  );
}
