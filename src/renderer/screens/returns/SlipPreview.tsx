import { Fragment, type ReactNode } from "react";
import type { PrintDocumentOf } from "#bridge/print-job.ts";
import { printDirectionOf, type PrintLanguage, printStringsFor } from "#shared/printing/print-strings.ts";
import { isolateForDisplay } from "#shared/utils/bidi.ts";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { pieceLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

type Slip = PrintDocumentOf<"return_slip">;

/** The slip's words as they print, without logo, barcode or fiscal block. */
export function SlipPreview({ slip, language }: { readonly slip: Slip; readonly language: PrintLanguage }) {
  const words = printStringsFor(language, slip.taxWording);
  const direction = printDirectionOf(language);
  const { heading, ticketTotal, windowNote, code } = slip;
  const { originalSale, buyer } = heading;
  return (
    <section
      aria-label={useStrings().retSlipPreview}
      dir={direction}
      lang={language}
      className="grid gap-near rounded-card border bg-paper p-group text-xs text-ink"
    >
      <header className="text-center">
        <bdi className="text-sm font-title">{heading.storeName}</bdi>
        <p className="font-label">{slip.variant === "return" ? words.slipTitleReturn : words.slipTitleUnlinked}</p>
        <p>
          <Latin>{heading.reference}</Latin> · <Latin>{heading.recordedAt}</Latin>
        </p>
        {originalSale && (
          <p>
            {words.slipOriginalSale}: <Latin>{originalSale.number}</Latin> · <Latin>{originalSale.date}</Latin>
          </p>
        )}
        {heading.customerName && <DotSeparated parts={[heading.customerName, heading.customerPhone]} />}
        {buyer && (
          <p>
            {words.taxBuyer}:{" "}
            <DotSeparated
              parts={[buyer.name, buyer.strn && `${words.taxStrn} ${isolateForDisplay(buyer.strn)}`, buyer.address]}
            />
          </p>
        )}
      </header>
      <Pieces title={words.slipComingBack} pieces={slip.comingBack} />
      <Pieces title={words.slipGoingOut} pieces={slip.goingOut} />
      <div className="grid gap-tight border-t border-dashed pt-near">
        {ticketTotal && (
          <Line label={words.slipTicketTotal}>
            <bdi>{ticketTotal.before}</bdi> {direction === "rtl" ? "←" : "→"} <bdi>{ticketTotal.after}</bdi>
          </Line>
        )}
        {slip.money.map(({ label, value, strong, note }, place) => (
          <Line key={place} label={label} strong={strong} details={note}>
            <bdi>{value}</bdi>
          </Line>
        ))}
      </div>
      <p className="border-t border-dashed pt-near">
        {words.takenBy}: <bdi>{heading.recordedBy}</bdi>
      </p>
      {windowNote && <p className="rounded-chip border p-near">{windowNote}</p>}
      {code && <Latin className="text-center! tracking-[0.3em]">{code.value}</Latin>}
    </section>
  );
}

function Pieces({ title, pieces }: { readonly title: string; readonly pieces: Slip["comingBack"] }) {
  if (pieces.length === 0) return null;
  return (
    <div className="grid gap-tight border-t border-dashed pt-near">
      <h3 className="font-title">{title}</h3>
      {pieces.map(({ name, variantLabel, amount, details }, place) => (
        <Line key={place} label={pieceLabel({ title: name, variantLabel })} details={details}>
          <Latin>{amount}</Latin>
        </Line>
      ))}
    </div>
  );
}

interface LineProps {
  readonly label: string;
  readonly strong?: boolean | undefined;
  readonly details?: readonly string[] | undefined;
  /** The figure. */
  readonly children: ReactNode;
}

const Line = ({ label, strong, details = [], children }: LineProps) => (
  <div>
    <p className={cn("flex justify-between gap-near", strong && "font-title")}>
      <bdi>{label}</bdi>
      <span className="whitespace-nowrap">{children}</span>
    </p>
    {details.length > 0 && (
      <p className="text-ink/75">
        <DotSeparated parts={details} />
      </p>
    )}
  </div>
);

const DotSeparated = ({ parts }: { readonly parts: readonly (string | undefined)[] }) =>
  parts.filter(Boolean).map((part, place) => (
    <Fragment key={place}>
      {place > 0 && " · "}
      <bdi>{part}</bdi>
    </Fragment>
  ));
