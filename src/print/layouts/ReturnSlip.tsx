import { FiscalBlock } from "#print/layouts/FiscalBlock.tsx";
import { FootReserve, PageFoot } from "#print/layouts/PageFoot.tsx";
import { BrandMark, ListField, PageField, PrintedNumber, RunOnRow, StoreName } from "#print/layouts/PagePieces.tsx";
import type { LayoutProps, PartProps } from "#print/layouts/props.ts";
import { buyerFactsOf } from "#print/layouts/receipt-rules.ts";
import { CustomerFacts, TaxNumbers } from "#print/layouts/ReceiptPieces.tsx";
import { TotalNoteRow, TotalRow } from "#print/layouts/TotalsTable.tsx";
import { BidiRow, DOT, Ltr } from "#print/primitives/Bidi.tsx";
import { Barcode } from "#print/primitives/Symbols.tsx";
import { printStringsFor, type PrintDirection } from "#shared/printing/print-strings.ts";

type Props = PartProps<"return_slip">;
type Slip = Props["document"];
const COLUMNS = 2;

/** The customer's copy of a return, an exchange, or a refund without a receipt. */
export function ReturnSlip({ document, language, direction }: LayoutProps<"return_slip">) {
  const t = printStringsFor(language, document.taxWording);
  const { heading, fiscal, windowNote, code } = document;
  return (
    <section className="sheet sheet-slip" data-paper={document.paper}>
      <SlipHead document={document} t={t} direction={direction} />
      <table className="lines">
        <tbody>
          <PieceRows title={t.slipComingBack} pieces={document.comingBack} direction={direction} />
          <PieceRows title={t.slipGoingOut} pieces={document.goingOut} direction={direction} />
          <RunOnRow columns={COLUMNS}>
            <SlipMoney document={document} t={t} direction={direction} />
          </RunOnRow>
          {fiscal && (
            <RunOnRow columns={COLUMNS}>
              <FiscalBlock fiscal={fiscal} />
            </RunOnRow>
          )}
          <RunOnRow columns={COLUMNS}>
            <div className="stack slip-block">
              <PageField label={t.takenBy} value={heading.recordedBy} direction={direction} />
              <PageField label={t.slipApprovedBy} value={heading.approvedBy} direction={direction} />
            </div>
          </RunOnRow>
          {windowNote !== undefined && (
            <RunOnRow columns={COLUMNS}>
              <div className="slip-block slip-window">
                <bdi>{windowNote}</bdi>
              </div>
            </RunOnRow>
          )}
          {code && (
            <RunOnRow columns={COLUMNS}>
              <div className="codes slip-block">
                <Barcode code={code} />
              </div>
            </RunOnRow>
          )}
        </tbody>
        <FootReserve columns={COLUMNS} />
      </table>
      <PageFoot footer={document.footer} t={t} direction={direction} />
    </section>
  );
}

function SlipHead(props: Props) {
  const { document, t, direction } = props;
  const { heading } = document;
  const { originalSale: sale, buyer } = heading;
  return (
    <header className="stack centred-head">
      <BrandMark src={heading.logoDataUrl} />
      <StoreName name={heading.storeName} />
      <TaxNumbers {...props} />
      <div className="slip-title">{document.variant === "return" ? t.slipTitleReturn : t.slipTitleUnlinked}</div>
      {document.creditNote && <div className="boxed-title">{t.creditNoteTitle}</div>}
      <PrintedNumber number={heading.reference} />
      <PageField label={t.takenAt} value={heading.recordedAt} direction={direction} code />
      {sale && <ListField label={t.slipOriginalSale} values={[sale.number, sale.date]} direction={direction} />}
      <CustomerFacts {...props} />
      {buyer && <ListField label={t.taxBuyer} values={buyerFactsOf(buyer, t)} direction={direction} />}
    </header>
  );
}

interface PieceRowsProps {
  readonly title: string;
  readonly pieces: Slip["comingBack"];
  readonly direction: PrintDirection;
}

function PieceRows({ title, pieces, direction }: PieceRowsProps) {
  if (pieces.length === 0) return null;
  return (
    <>
      <tr className="slip-heading">
        <th colSpan={COLUMNS}>{title}</th>
      </tr>
      {pieces.map(({ name, variantLabel, details, amount }, place) => (
        <tr key={place}>
          <td className="description">
            <BidiRow values={variantLabel ? [name, variantLabel] : [name]} direction={direction} separator={DOT} />
            {details.length > 0 && (
              <div className="muted">
                <BidiRow values={details} direction={direction} separator={DOT} />
              </div>
            )}
          </td>
          <td className="figure">
            <Ltr>{amount}</Ltr>
          </td>
        </tr>
      ))}
    </>
  );
}

function SlipMoney({ document: { creditNote, ticketTotal, money }, t, direction }: Props) {
  return (
    <table className="totals">
      <tbody>
        <TotalRow label={t.taxValueExcl} value={creditNote?.excl} />
        <TotalRow label={t.creditTaxReversed} value={creditNote?.taxReversed} />
        {ticketTotal && (
          <tr>
            <th>{t.slipTicketTotal}</th>
            <td className="slip-change">
              <BidiRow
                values={[ticketTotal.before, ticketTotal.after]}
                direction={direction}
                separator={direction === "rtl" ? " ← " : " → "}
              />
            </td>
          </tr>
        )}
        {money.map((row, place) => (
          <MoneyRow key={place} row={row} direction={direction} />
        ))}
      </tbody>
    </table>
  );
}

function MoneyRow({ row, direction }: { readonly row: Slip["money"][number]; readonly direction: PrintDirection }) {
  const { label, value, strong, note = [] } = row;
  return (
    <>
      <TotalRow label={label} value={value} strong={strong} />
      {note.length > 0 && (
        <TotalNoteRow>
          <BidiRow values={note} direction={direction} separator={DOT} />
        </TotalNoteRow>
      )}
    </>
  );
}
