import { Fragment } from "react";
import type { PrintedCode, ReceiptFiscal } from "#bridge/print-job.ts";
import { Amount, DOT, Ltr } from "#print/primitives/Bidi.tsx";
import { FbrQrCode } from "#print/primitives/Symbols.tsx";
import { printStringsFor } from "#shared/printing/print-strings.ts";

/** Whoever the paper is for, an inspector must be able to read this block. */
const t = printStringsFor("en");

interface FiscalProps {
  readonly fiscal: ReceiptFiscal;
}

/** The FBR declaration block of a receipt or a return slip. */
export function FiscalBlock({ fiscal }: FiscalProps) {
  const { fee, refs = [], creditedBy = [], standing } = fiscal;
  return (
    <div className="fiscal" lang="en" dir="ltr">
      {fiscal.reprintedWithNumber && <div className="fiscal-reprint">{t.fbrReprintNote}</div>}
      <div>
        {t.fbrOurInvoiceNumber} <Reference number={fiscal.invoiceNumber} />
        {DOT}
        {t.fbrPaymentMode} {paymentModeLabel(fiscal)}
      </div>
      {fee && (
        <>
          <div>
            <div className="total-line">
              {t.fbrFee} <Amount>{fee.charged}</Amount>
            </div>
            <b className="total-line">
              {t.fbrPayToday} <Amount>{fee.payToday}</Amount>
            </b>
          </div>
          <div className="small-print">{t.fbrFeeChargedNote}</div>
        </>
      )}
      <References label={fiscal.kind === "credit" ? t.fbrRefsCredit : t.fbrRefsFinal} numbers={refs} />
      <References label={t.fbrCredited} numbers={creditedBy} />
      {standing.state === "accepted" ? (
        <AcceptedBox fiscal={fiscal} fbrNumber={standing.fbrNumber} />
      ) : (
        <OfflineBox fiscal={fiscal} />
      )}
    </div>
  );
}

function AcceptedBox({ fiscal, fbrNumber }: FiscalProps & { readonly fbrNumber: PrintedCode }) {
  return (
    <div className="fiscal-accepted">
      <div className="fiscal-mark">{t.fbrPosMark}</div>
      <div className="fiscal-number">
        <div className="small-print">{numberLabel(fiscal)}</div>
        <b>
          <Ltr>{fbrNumber.value}</Ltr>
        </b>
        {fiscal.softwareRegNo !== undefined && (
          <div className="small-print">
            {t.fbrSoftwareRegNo} <Ltr>{fiscal.softwareRegNo}</Ltr>
          </div>
        )}
      </div>
      <FbrQrCode code={fbrNumber} />
      <div className="fiscal-verify">{t.fbrVerify}</div>
    </div>
  );
}

function OfflineBox({ fiscal }: FiscalProps) {
  return (
    <div className="fiscal-offline">
      <b>{t.fbrOfflineTitle}</b>
      <div className="small-print">
        {t.fbrOfflineUsin}: <Ltr>{fiscal.usin}</Ltr>
        {DOT}
        {t.fbrOfflineWindow}
      </div>
    </div>
  );
}

const References = ({ label, numbers }: { readonly label: string; readonly numbers: readonly string[] }) =>
  numbers.length > 0 && (
    <div>
      <b>{label}:</b>
      {numbers.map((number, place) => (
        <Fragment key={place}>
          {" "}
          <Reference number={number} />
        </Fragment>
      ))}
    </div>
  );

const Reference = ({ number }: { readonly number: string }) => (
  <bdi dir="ltr" className="unbroken">
    {number}
  </bdi>
);

const numberLabel = ({ kind }: ReceiptFiscal): string =>
  ({ invoice: t.fbrInvoiceNumber, final: t.fbrFinalInvoiceNumber, credit: t.fbrCreditNoteNumber })[kind];

function paymentModeLabel({ methods = [], paymentMode }: ReceiptFiscal): string {
  if (methods.length > 0) return methods.map((method) => t.paymentMethods[method]).join(" + ");
  return paymentMode === "mixed" ? t.fbrPaymentMixed : t.paymentMethods[paymentMode];
}
