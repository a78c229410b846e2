import { FiscalBlock } from "#print/layouts/FiscalBlock.tsx";
import { PageFoot } from "#print/layouts/PageFoot.tsx";
import { BrandMark, Description, Notes, PageField, PrintedNumber, StoreName } from "#print/layouts/PagePieces.tsx";
import type { LayoutProps, PartProps } from "#print/layouts/props.ts";
import { includedTaxNotesOf, printsTaxInvoiceTitle, taxRowsOf, withRate } from "#print/layouts/receipt-rules.ts";
import {
  CustomerFacts,
  InvoiceBuyer,
  OrderFacts,
  TaxNumbers,
  TotalLine,
  TotalLines,
  TotalNotes,
} from "#print/layouts/ReceiptPieces.tsx";
import { DOT, Ltr } from "#print/primitives/Bidi.tsx";
import { Barcode, QrCode } from "#print/primitives/Symbols.tsx";
import { printStringsFor } from "#shared/printing/print-strings.ts";

type Props = PartProps<"customer_receipt">;

/** The thermal receipt: one column on continuous stock. */
export function Roll80Receipt({ document, language, direction }: LayoutProps<"customer_receipt">) {
  const t = printStringsFor(language, document.taxWording);
  const part = { document, t, direction };
  return (
    <section className="sheet sheet-roll80">
      <Brand {...part} />
      <Identity {...part} />
      <Customer {...part} />
      <hr />
      <Roll80Lines {...part} />
      <Roll80Totals {...part} />
      <Notes label={t.notes} value={document.notes} direction={direction} />
      {document.fiscal && <FiscalBlock fiscal={document.fiscal} />}
      {document.notFbrInvoice && (
        <div className="not-fbr" dir="ltr">
          {t.fbrNotFbrInvoice}
        </div>
      )}
      <PageFoot footer={document.footer} t={t} direction={direction} />
    </section>
  );
}

function Brand(props: Props) {
  const { document, t, direction } = props;
  return (
    <header className="roll-brand">
      <BrandMark src={document.heading.logoDataUrl} />
      <StoreName name={document.heading.storeName} />
      <TaxNumbers {...props} />
      <PageField label={t.taxOffice} value={document.taxRegistration?.taxOffice} direction={direction} />
    </header>
  );
}

function Identity(props: Props) {
  const { document, t } = props;
  const { identity } = document.heading;
  if (!identity.registered) {
    return (
      <>
        <div className="reversed">{identity.notice}</div>
        {document.notTaxInvoice && <div className="reversed">{t.notTaxInvoice}</div>}
      </>
    );
  }
  return (
    <>
      <hr />
      <PrintedNumber number={identity.printedNumber} />
      {printsTaxInvoiceTitle(document) && <div className="roll-title">{t.salesTaxInvoice}</div>}
      <div className="roll-barcode">
        <Barcode code={identity.barcode} />
        <div className="roll-caption">{t.orderBarcode}</div>
      </div>
      <InvoiceBuyer {...props} />
    </>
  );
}

function Customer(props: Props) {
  const { document, t } = props;
  const { trackingCode } = document.heading;
  return (
    <div className="roll-customer">
      <div className="roll-facts">
        <CustomerFacts {...props} />
        <OrderFacts {...props} />
      </div>
      {trackingCode && (
        <div className="roll-tracking">
          <QrCode code={trackingCode} />
          <div className="roll-caption">{t.trackingHint}</div>
          {document.fiscal && <div className="roll-caption">{t.fbrNotThisCode}</div>}
        </div>
      )}
    </div>
  );
}

function Roll80Lines({ document: { lines, salesTaxInvoice: invoice }, t, direction }: Props) {
  return (
    <>
      <div className="roll-line roll-headings">
        <div>{t.columnPosition}</div>
        <div>{t.columnDescription}</div>
        <div className="figure">{t.columnLineTotal}</div>
      </div>
      {lines.map((line, place) => {
        const invoiceLine = invoice?.lines[place];
        return (
          <div key={place} className={line.cancelled ? "roll-line cancelled" : "roll-line"}>
            <div className="roll-position">
              <Ltr>{line.position}</Ltr>
            </div>
            <div className="description">
              <Description rows={line.description} direction={direction} />
              {line.cancelled && <div className="sub-line">{t.cancelled}</div>}
              {line.quantity !== "1" && (
                <div className="sub-line">
                  <Ltr>
                    <bdi>{line.quantity}</bdi> × {line.unitAmount}
                  </Ltr>
                </div>
              )}
              {invoice && invoiceLine && (
                <div className="sub-line">
                  {t.columnExcl} <Ltr>{invoiceLine.excl}</Ltr>
                  {DOT}
                  {withRate(t.columnTax, invoice.rate)} <Ltr>{invoiceLine.tax}</Ltr>
                </div>
              )}
            </div>
            <div className="figure">
              <Ltr>{invoiceLine?.total ?? line.lineTotal}</Ltr>
            </div>
          </div>
        );
      })}
    </>
  );
}

function Roll80Totals({ document, t }: Props) {
  const { lines, totals, taxSummary, taxIncluded = [], salesTaxInvoice: invoice } = document;
  const declared = invoice && { rate: invoice.rate, ...(invoice.afterDiscount ?? invoice) };
  const excl = taxSummary ? taxSummary.excl : declared?.excl;
  // With one rate on top, none included and nothing taken off, the gross is the value excluding tax.
  const holdsTax =
    taxIncluded.length > 0 || invoice?.lines.some((line, place) => line.excl !== lines[place]?.lineTotal);
  const isAllOnTop = taxSummary && !taxSummary.byRate && !holdsTax;
  const grossIsExcl = isAllOnTop && totals.discount === undefined && excl === undefined;
  return (
    <div className="roll-totals">
      {(!invoice || taxSummary) && (
        <TotalLine label={grossIsExcl ? t.taxValueExcl : t.grossTotal} value={totals.grossTotal} />
      )}
      <TotalLine label={t.discount} value={totals.discount} />
      <TotalLine label={t.taxValueExcl} value={excl} />
      <TotalLines rows={taxRowsOf(document, t, declared)} />
      <TotalLine label={t.payable} value={totals.payable} kind="bold" />
      <TotalNotes notes={includedTaxNotesOf(document, t)} />
      <TotalLine label={t.cashRounding} value={totals.cashRounding} />
      <TotalLine label={t.amountPaid} value={totals.amountPaid} />
      {totals.paidVia !== undefined && <div className="total-note">{totals.paidVia}</div>}
      <TotalLine label={t.balanceDue} value={totals.balanceDue} kind="owed" />
    </div>
  );
}
