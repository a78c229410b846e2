import { BrandMark, ListField, PageField, StoreName } from "#print/layouts/PagePieces.tsx";
import type { LayoutProps } from "#print/layouts/props.ts";
import { printStringsFor } from "#shared/printing/print-strings.ts";

/** The sheet on which a customer approves an embroidery design. */
export function TappeDesign({ document, language, direction }: LayoutProps<"tappe_design">) {
  const t = printStringsFor(language);
  const { heading, codes } = document;
  return (
    <section className="sheet sheet-design" data-paper={document.paper}>
      <header className="stack centred-head">
        <BrandMark src={heading.logoDataUrl} />
        <StoreName name={heading.storeName} />
        <b>{t.designTitle}</b>
      </header>
      <div className="stack design-facts">
        <PageField label={t.customer} value={heading.customerName} direction={direction} />
        <PageField
          label={t.designGarment}
          value={heading.garmentNumber ?? t.ticketProvisional}
          direction={direction}
          code
        />
        <PageField label={t.takenAt} value={heading.printedOn} direction={direction} code />
      </div>
      <img className="design-picture" src={document.imageDataUrl} alt="" />
      {codes.length > 0 && (
        <ListField className="design-codes" label={t.designCodes} values={codes} direction={direction} />
      )}
      <div className="signature">
        <div className="signature-line" />
        <b>{t.designApproval}</b>
      </div>
    </section>
  );
}
