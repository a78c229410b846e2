import { FootReserve, PageFoot } from "#print/layouts/PageFoot.tsx";
import { BrandMark, NumberBlock, PageField, RunOnRow, StoreName } from "#print/layouts/PagePieces.tsx";
import type { LayoutProps, PartProps } from "#print/layouts/props.ts";
import { CustomerFacts } from "#print/layouts/ReceiptPieces.tsx";
import { arrangementOf, ticketGridsAsRows } from "#print/layouts/work-ticket-rules.ts";
import { WorkTicketRows } from "#print/layouts/WorkTicketRows.tsx";
import { Ltr } from "#print/primitives/Bidi.tsx";
import { printStringsFor } from "#shared/printing/print-strings.ts";

type Props = PartProps<"designer_ticket">;

/** The work ticket: the paper that goes with one garment to its artisans. */
export function DesignerTicket({ document, language, direction }: LayoutProps<"designer_ticket">) {
  const arrangement = arrangementOf(document.businessLine);
  if (typeof arrangement === "object") throw new Error(arrangement.refusal);
  const part = { document, t: printStringsFor(language), direction };
  return arrangement === "sheet" ? <SheetTicket {...part} /> : <LabelTicket {...part} />;
}

function SheetTicket(props: Props) {
  const { document, t, direction } = props;
  const { identity } = document.heading;
  return (
    <section className="sheet" data-paper={document.paper}>
      <TicketHead {...props} />
      <table className="spec">
        <tbody>
          <WorkTicketRows {...props} grids={ticketGridsAsRows(document.businessLine) ? "compact" : "block"} />
        </tbody>
        <FootReserve columns={2}>
          {identity.registered && (
            <div className="page-number">
              <Ltr>{identity.printedNumber}</Ltr>
            </div>
          )}
        </FootReserve>
      </table>
      {/* On labels it could only follow the table, on one more label without the garment's number. */}
      {document.paper !== "label50" && <PageFoot footer={document.footer} t={t} direction={direction} />}
    </section>
  );
}

function TicketHead(props: Props) {
  const { document, t, direction } = props;
  const { heading } = document;
  return (
    <header className="head work-ticket-head">
      <div className="stack">
        <RushStamp word={heading.rush} />
        <CustomerFacts {...props} />
        <PageField label={t.trial} value={heading.trialDate} direction={direction} />
      </div>
      <div className="codes">
        <BrandMark src={heading.logoDataUrl} />
        <NumberBlock identity={heading.identity} />
      </div>
      <div className="stack">
        <StoreName name={heading.storeName} />
        <PageField label={t.takenBy} value={heading.takenBy} direction={direction} />
        <PageField label={t.editedBy} value={heading.editedBy} direction={direction} />
        <PageField label={t.takenAt} value={heading.takenAt} direction={direction} />
        <PageField label={t.promised} value={heading.promisedDate} direction={direction} />
      </div>
    </header>
  );
}

/** One table, so that the number and its barcode lead every label that it runs onto. */
function LabelTicket(props: Props) {
  const { heading } = props.document;
  return (
    <section className="sheet sheet-label">
      <header className="label-brand">
        {heading.logoDataUrl ? <BrandMark src={heading.logoDataUrl} /> : <bdi>{heading.brandName}</bdi>}
      </header>
      <table className="spec">
        <thead>
          <tr>
            <th className="label-identity" colSpan={2}>
              <NumberBlock identity={heading.identity} />
            </th>
          </tr>
        </thead>
        <tbody>
          <RunOnRow columns={2}>
            <RushStamp word={heading.rush} />
            <TicketFacts {...props} />
          </RunOnRow>
          <WorkTicketRows {...props} grids="row" />
        </tbody>
      </table>
    </section>
  );
}

function TicketFacts({ document: { heading }, t, direction }: Props) {
  return (
    <div className="label-facts">
      <PageField className="first" label={t.customer} value={heading.customerName} direction={direction} />
      <PageField className="second" label={t.phone} value={heading.customerPhone} direction={direction} code />
      <PageField className="first" label={t.takenBy} value={heading.takenBy} direction={direction} />
      <PageField className="second" label={t.takenAt} value={heading.takenAt} direction={direction} code />
      <PageField label={t.editedBy} value={heading.editedBy} direction={direction} />
      <PageField label={t.promised} value={heading.promisedDate} direction={direction} code />
    </div>
  );
}

function RushStamp({ word }: { readonly word: string | undefined }) {
  return word === undefined ? null : <div className="rush">{word}</div>;
}
