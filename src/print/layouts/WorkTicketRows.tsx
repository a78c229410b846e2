import { Fragment } from "react";
import type { DescriptionRow, ReceiptTotals } from "#bridge/print-job.ts";
import { Notes, RunOnRow } from "#print/layouts/PagePieces.tsx";
import type { PartProps } from "#print/layouts/props.ts";
import { isMeasured } from "#print/layouts/work-ticket-rules.ts";
import { Amount, BidiRow, BidiValue } from "#print/primitives/Bidi.tsx";
import type { PrintDirection, PrintStrings } from "#shared/printing/print-strings.ts";

interface WorkTicketRowsProps extends PartProps<"designer_ticket"> {
  /** How a measured row is drawn: across the table under a heading, or beside its label with wide or narrow cells. */
  readonly grids: "block" | "row" | "compact";
}

/** The body of a work ticket's two-column table: what to put right, what was chosen, the money, the note. */
export function WorkTicketRows({ document, t, direction, grids }: WorkTicketRowsProps) {
  const { corrections = [], rows, orderTotals, garmentPrice, notes } = document;
  return (
    <>
      {corrections.map(({ heading, text }) => (
        <RunOnRow key={heading} columns={2}>
          <div className="correction">
            <Notes label={heading} value={text} direction={direction} />
          </div>
        </RunOnRow>
      ))}
      {rows.length === 0 && (
        <RunOnRow columns={2}>
          <div className="no-specification">
            <b>{t.ticketSpecification}: </b>
            {t.ticketNoSpecification}
          </div>
        </RunOnRow>
      )}
      {rows.map((row, place) =>
        grids === "block" && isMeasured(row) ? (
          <MeasurementBlock key={place} row={row} direction={direction} />
        ) : (
          <SpecRow key={place} row={row} direction={direction} compact={grids === "compact"} />
        ),
      )}
      {orderTotals && <TicketMoney totals={orderTotals} garmentPrice={garmentPrice} t={t} />}
      {notes !== undefined && (
        <RunOnRow columns={2}>
          <Notes label={t.notes} value={notes} direction={direction} />
        </RunOnRow>
      )}
    </>
  );
}

interface RowProps {
  readonly row: DescriptionRow;
  readonly direction: PrintDirection;
}

function SpecRow({ row, direction, compact }: RowProps & { readonly compact: boolean }) {
  return (
    <tr>
      <th className="spec-label">
        <div>
          <bdi>{row.label}</bdi>
        </div>
      </th>
      <td className={compact ? "spec-value compact" : "spec-value"}>
        {isMeasured(row) ? (
          <Grid row={row} direction={direction} />
        ) : (
          <BidiRow values={row.values} direction={direction} />
        )}
      </td>
    </tr>
  );
}

function MeasurementBlock({ row, direction }: RowProps) {
  return (
    <RunOnRow columns={2}>
      <div className="measurements">
        {row.label && (
          <div className="measurements-heading">
            <bdi>{row.label}</bdi>
          </div>
        )}
        <Grid row={row} direction={direction} />
      </div>
    </RunOnRow>
  );
}

function Grid({ row: { grid = [] }, direction }: RowProps) {
  return (
    <div className="grid">
      {grid.map(({ label, value }, place) => (
        <div key={place} className="grid-cell">
          <div className="grid-label">
            <bdi>{label}</bdi>
          </div>
          <div className="grid-value">
            <BidiValue value={value} direction={direction} />
          </div>
        </div>
      ))}
    </div>
  );
}

interface TicketMoneyProps {
  readonly totals: ReceiptTotals;
  readonly garmentPrice: string | undefined;
  readonly t: PrintStrings;
}

function TicketMoney({ totals, garmentPrice, t }: TicketMoneyProps) {
  const isGrid = garmentPrice !== undefined;
  const figures: readonly (readonly [string, string | undefined])[] = [
    [t.grossTotal, isGrid ? undefined : totals.grossTotal],
    [t.discount, isGrid ? undefined : totals.discount],
    [t.payable, totals.payable],
    [t.ticketPrice, garmentPrice],
    [t.amountPaid, totals.amountPaidIncludingRounding ?? totals.amountPaid],
    [t.balanceDue, totals.balanceDue],
  ];
  const Pair = isGrid ? Fragment : "span";
  return (
    <tr>
      <td className="work-ticket-money" colSpan={2}>
        <div className={isGrid ? "money-grid" : "money-flow"}>
          {figures
            .filter(([, value]) => value !== undefined)
            .map(([label, value]) => (
              <Pair key={label}>
                <span className="money-label">{label}</span>{" "}
                <span className="money-value">
                  <Amount>{value}</Amount>
                </span>
              </Pair>
            ))}
        </div>
      </td>
    </tr>
  );
}
