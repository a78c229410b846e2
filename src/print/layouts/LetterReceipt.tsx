import { FiscalBlock } from "#print/layouts/FiscalBlock.tsx";
import { InstagramHandle } from "#print/layouts/PageFoot.tsx";
import { BrandMark, Description, Notes, NumberBlock, PageField, StoreName } from "#print/layouts/PagePieces.tsx";
import type { LayoutProps, PartProps } from "#print/layouts/props.ts";
import { includedTaxNotesOf, printsTaxInvoiceTitle, taxRowsOf } from "#print/layouts/receipt-rules.ts";
import { CustomerFacts, OrderFacts, TotalLine, TotalLines, TotalNotes } from "#print/layouts/ReceiptPieces.tsx";
import { Amount, BidiValue, DOT, Ltr } from "#print/primitives/Bidi.tsx";
import { QrCode } from "#print/primitives/Symbols.tsx";
import { printStringsFor } from "#shared/printing/print-strings.ts";

type Props = PartProps<"customer_receipt">;

/** The receipt on US Letter, set out like a business letter. */
export function LetterReceipt({ document, language, direction }: LayoutProps<"customer_receipt">) {
  const t = printStringsFor(language, document.taxWording);
  const part = { document, t, direction };
  return (
    <section className="sheet sheet-letter">
      <div className="letter">
        <Letterhead {...part} />
        <Facts {...part} />
        <LetterLines {...part} />
        <LetterTotals {...part} />
        <Notes label={t.notes} value={document.notes} direction={direction} />
        {document.fiscal && <FiscalBlock fiscal={document.fiscal} />}
        <LetterFoot {...part} />
      </div>
    </section>
  );
}

function Letterhead(props: Props) {
  const { document, t, direction } = props;
  const { heading } = document;
  return (
    <header className="letterhead">
      <div>
        <BrandMark src={heading.logoDataUrl} />
        <StoreName name={heading.storeName} />
        <ShopContact {...props} />
        <PageField label={t.taxStrn} value={document.taxRegistration?.strn} direction={direction} code />
      </div>
      <div className="letter-identity">
        <NumberBlock identity={heading.identity} />
        {document.taxWording && printsTaxInvoiceTitle(document) && (
          <div className="letter-title">{t.salesTaxInvoice}</div>
        )}
        {document.notTaxInvoice && <div className="reversed">{t.notTaxInvoice}</div>}
      </div>
    </header>
  );
}

function ShopContact({ document: { footer }, direction }: Props) {
  return (
    <>
      {footer.address !== undefined && (
        <div>
          <BidiValue value={footer.address} direction={direction} />
        </div>
      )}
      {footer.phone !== undefined && (
        <div>
          <Ltr>{footer.phone}</Ltr>
        </div>
      )}
    </>
  );
}

function Facts(props: Props) {
  return (
    <div className="letter-facts">
      <div>
        <div className="letter-heading">{props.t.letterCustomerHeading}</div>
        <CustomerFacts {...props} />
      </div>
      <div>
        <div className="letter-heading">{props.t.letterTicketHeading}</div>
        <OrderFacts {...props} />
      </div>
    </div>
  );
}

function LetterLines({ document, t, direction }: Props) {
  return (
    <table className="letter-lines">
      <thead>
        <tr className="letter-heading">
          <th className="description">{t.columnDescription}</th>
          <th className="figure">{t.columnQuantity}</th>
          <th className="figure">{t.columnUnitAmount}</th>
          <th className="figure">{t.columnLineTotal}</th>
        </tr>
      </thead>
      <tbody>
        {document.lines.map((line, place) => (
          <tr key={place} className={line.cancelled ? "cancelled" : undefined}>
            <td className="description">
              <Description rows={line.description} direction={direction} />
              {line.cancelled && <div className="sub-line">{t.cancelled}</div>}
            </td>
            {[line.quantity, line.unitAmount, line.lineTotal].map((figure, column) => (
              <td key={column} className="figure">
                <Amount>{figure}</Amount>
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}

function LetterTotals({ document, t }: Props) {
  const { totals } = document;
  const paidLabel = totals.paidVia === undefined ? t.amountPaid : t.amountPaid + DOT + totals.paidVia;
  return (
    <div className="letter-totals">
      <TotalLine label={t.grossTotal} value={totals.grossTotal} />
      <TotalLine label={t.discount} value={totals.discount} />
      <TotalLines rows={taxRowsOf(document, t)} />
      <TotalLine label={t.payable} value={totals.payable} kind="bold" />
      <TotalNotes notes={includedTaxNotesOf(document, t)} />
      <TotalLine label={t.cashRounding} value={totals.cashRounding} />
      <TotalLine label={paidLabel} value={totals.amountPaid} />
      <TotalLine label={t.balanceDue} value={totals.balanceDue} kind="bold" />
    </div>
  );
}

function LetterFoot(props: Props) {
  const { heading, footer } = props.document;
  return (
    <footer className="letter-foot">
      <div className="letter-tracking">
        {heading.trackingCode && (
          <>
            <QrCode code={heading.trackingCode} />
            {props.t.trackingHint}
          </>
        )}
      </div>
      <div className="letter-shop">
        <bdi>{heading.storeName}</bdi>
        <ShopContact {...props} />
        <InstagramHandle handle={footer.instagramHandle} />
      </div>
    </footer>
  );
}
