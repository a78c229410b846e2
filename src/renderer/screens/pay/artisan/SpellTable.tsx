/*
 * Lists an artisan's past spells, one row each, with outcome, redos, earnings and corrections. The
 * page of shown spells is cut first, and its garments and redos are then looked up for those rows
 * alone. Corrections come from the record, and each action goes through `writes`: deducting,
 * correcting and withdrawing open a dialog, while keeping the pay is confirmed straight from the
 * row. The earnings and action columns exist only for artisans paid per garment.
 */
import { isLiveCorrection, mayCorrectStep, movesPay } from "#shared/business/pay/corrections.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { DesignerPayCorrection } from "#shared/collections/designer-pay-correction/designer-pay-correction.schema.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { LinkedRow } from "#ui/components/LinkedRow.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { TableCell, TableHead } from "#ui/components/Table.tsx";
import { spellSubjects$ } from "#ui/db/pay/artisan-work.ts";
import { stepRedos$ } from "#ui/db/pay/corrections.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";
import { GarmentName } from "#ui/features/workshop/GarmentName.tsx";
import { useStream } from "#ui/hooks/streams.ts";
import { PayTermsMark, ReasonPopover } from "#ui/screens/pay/artisan/PayTermsMark.tsx";
import { RedoStatus } from "#ui/screens/pay/artisan/RedoStatus.tsx";
import type { ArtisanRecord } from "#ui/screens/pay/artisan/useArtisanRecord.ts";
import type { ArtisanWrites } from "#ui/screens/pay/artisan/useArtisanWrites.ts";
import { PayTable, usePages } from "#ui/screens/pay/PayTable.tsx";
import { DASH, garmentNumberOf } from "#ui/screens/pay/pieces.tsx";
import type { PayDesk } from "#ui/screens/pay/usePayDesk.ts";
import { designerOutcomeLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayIn } from "#ui/utils/brand-dates.ts";

interface SpellTableContext {
  readonly desk: PayDesk;
  readonly record: ArtisanRecord;
  readonly writes: ArtisanWrites;
}

/**
 * What is left in `around` is handed to each row unchanged, so desk, record and writes are the
 * same objects throughout the table.
 */
export function SpellTable({
  spells,
  ...around
}: SpellTableContext & { readonly spells: readonly DesignerAssignment[] }) {
  const t = useStrings();
  const { brandId, storeId } = around.desk.context;
  // Paging comes before the lookups, so showing more rows widens both queries below.
  const { shown, showMore } = usePages(spells);
  const subjects = useStream(spellSubjects$, { brandId, storeId, garmentIds: garmentIdsOf(shown) });
  // Redos are asked for only where the spell was completed; other rows fall back to an empty list.
  const redos = useStream(stepRedos$, garmentIdsOf(shown.filter(({ outcome }) => outcome === "completed")));
  // The two extra heads depend on `isPerGarment`, and SpellRow adds its two extra cells on the
  // same condition. Changing one without the other shifts the columns.
  const heads = (
    <>
      <TableHead>{t.designColumnTaken}</TableHead>
      <TableHead>{t.garmentsColumnTicket}</TableHead>
      <TableHead className="@max-4xl:hidden">{t.garmentsColumnCustomer}</TableHead>
      <TableHead className="@max-4xl:hidden">{t.designColumnEnded}</TableHead>
      <TableHead>{t.designColumnOutcome}</TableHead>
      {around.record.isPerGarment && (
        <>
          <TableHead className="text-right">{t.designColumnEarned}</TableHead>
          <TableHead />
        </>
      )}
    </>
  );
  return (
    <PayTable heads={heads} onShowMore={showMore}>
      {shown.map((spell) => {
        // Undefined means that the garment has not arrived, while null is an answer: there is no
        // garment to show. Only the first holds the row back; the second shows a dash in its
        // place.
        const subject = subjects?.get(spell.orderDetailId);
        // A row waits for its garment, so that the columns do not jump when the numbers arrive.
        if (subject === undefined) return null;
        // The row does not wait for redos. It renders with none, and their status lines are added
        // once the stream delivers.
        return (
          <SpellRow key={spell.id} spell={spell} subject={subject} redos={redos?.get(spell.id) ?? []} {...around} />
        );
      })}
    </PayTable>
  );
}

/**
 * Several spells can be on one garment, so ids are made unique. Sorting makes the list depend on
 * the garments alone and not on row order: rows for b, a, b give ["a", "b"].
 */
const garmentIdsOf = (spells: readonly DesignerAssignment[]): string[] =>
  [...new Set(spells.map(({ orderDetailId }) => orderDetailId))].sort();

interface SpellRowProps extends SpellTableContext {
  readonly spell: DesignerAssignment;
  readonly subject: GarmentWithOrder | null;
  readonly redos: readonly DesignerAssignment[];
}

/**
 * Draws one spell from data its parent has already looked up. A null subject still gives a full
 * row, with a dash for the garment, an empty customer cell and a quantity of 1 for the price
 * breakdown.
 */
function SpellRow({ spell, subject, redos, desk: { brand, zone }, record, writes }: SpellRowProps) {
  const t = useStrings();
  // Goes into the accessible names of the row's buttons, which would otherwise read the same in
  // each row.
  const garmentNumber = garmentNumberOf(subject);
  // RedoStatus gets the full list, because it has to find "kept" rows as well. The earnings cell
  // lists only the corrections that pass `movesPay`.
  const corrections = record.correctionsOf(spell.id);
  // Notes made of spaces only are treated as absent, so no empty popover appears.
  const notes = spell.notes?.trim();

  // The earnings cell shows the commission as stored, with corrections on lines beneath, and does
  // not show a corrected total: 500 with a deduction of 200 reads 500, then −200. The correct
  // button opens the dialog without a redo, so the form starts as an empty bonus; the deduct
  // button passes the redo, which prefills a deduction.
  return (
    <LinkedRow>
      <TableCell>
        <Latin>{dayIn(brand, zone, spell.assignedAt)}</Latin>
      </TableCell>
      <TableCell>{subject ? <GarmentName {...subject} /> : DASH}</TableCell>
      <TableCell className="max-w-40 @max-4xl:hidden">
        <bdi className="name-fit">{subject?.order.customerName}</bdi>
      </TableCell>
      <TableCell className="@max-4xl:hidden">
        {spell.endedAt && <Latin>{dayIn(brand, zone, spell.endedAt)}</Latin>}
      </TableCell>
      <TableCell>
        <div className="flex flex-wrap items-center gap-tight">
          <Badge variant={spell.outcome === "completed" ? "success" : "secondary"}>
            {designerOutcomeLabel(spell.outcome, t)}
          </Badge>
          {spell.redoOfAssignmentId && <Badge variant="info">{t.faultRedoBadge}</Badge>}
          {notes && <ReasonPopover label={t.designSpellReason} name={t.designSpellReasonShow} reason={notes} />}
        </div>
        {redos.map((redo) => (
          <RedoStatus
            key={redo.id}
            spell={spell}
            redo={redo}
            corrections={corrections}
            mayCorrect={record.mayCorrect}
            saving={writes.dialogProps.saving}
            onDeduct={() => writes.open({ kind: "correct", target: { spell, subject, redo } })}
            onKeep={() => void writes.confirmKeep(spell, redo)}
          />
        ))}
      </TableCell>
      {record.isPerGarment && (
        <>
          <TableCell className="text-right">
            <div className="flex items-center gap-near ltr:justify-end rtl:flex-row-reverse rtl:justify-end">
              <PayTermsMark spell={spell} quantity={subject?.garment.quantity ?? 1} />
              {spell.commissionAmount && <MoneyText money={spell.commissionAmount} />}
            </div>
            {corrections.filter(movesPay).map((correction) => (
              <CorrectionLine
                key={correction.id}
                correction={correction}
                garmentNumber={garmentNumber}
                onWithdraw={record.mayCorrect ? () => writes.open({ kind: "withdraw", correction }) : undefined}
              />
            ))}
          </TableCell>
          <TableCell className="text-end">
            {record.mayCorrect && mayCorrectStep(spell) && (
              <Button
                variant="outline"
                size="xs"
                aria-label={`${t.designCorrectPay} ${garmentNumber}`}
                onClick={() => writes.open({ kind: "correct", target: { spell, subject } })}
              >
                {t.designCorrectPay}
              </Button>
            )}
          </TableCell>
        </>
      )}
    </LinkedRow>
  );
}

interface CorrectionLineProps {
  readonly correction: DesignerPayCorrection;
  readonly garmentNumber: string;
  /**
   * Undefined when the viewer may not correct pay, which removes the withdraw button.
   */
  readonly onWithdraw: (() => void) | undefined;
}

function CorrectionLine({ correction, garmentNumber, onWithdraw }: CorrectionLineProps) {
  const t = useStrings();
  // The sign is taken from the type, not from the amount, so a deduction stored as 200 is shown as
  // −200.
  const isBonus = correction.type === "bonus";
  // A withdrawn correction stays in the list, struck through and with a badge, so the history
  // remains readable. It has no withdraw button, since it can't be withdrawn twice.
  const isLive = isLiveCorrection(correction);
  return (
    <p className="mt-tight ml-auto max-w-72 text-xs wrap-anywhere text-muted-foreground">
      <span className={cn(!isLive && "line-through")}>
        {isBonus ? t.designCorrectBonus : t.designCorrectDeduction} ·{" "}
        <MoneyText money={correction.amount} sign={isBonus ? "+" : "−"} /> · <bdi>{correction.reason}</bdi>
      </span>{" "}
      {!isLive && <Badge variant="secondary">{t.designCorrectionWithdrawn}</Badge>}
      {isLive && onWithdraw && (
        <Button
          variant="link"
          size="xs"
          aria-label={`${t.designCorrectionWithdraw} ${garmentNumber}`}
          onClick={onWithdraw}
        >
          {t.designCorrectionWithdraw}
        </Button>
      )}
    </p>
  );
}
