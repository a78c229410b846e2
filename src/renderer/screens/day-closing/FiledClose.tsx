/*
 * Shows a filed close: its figures, what has changed in the books since, who filed it and its
 * corrections. The filed figures are derived from the closing record, while changesSinceClosing$
 * supplies payments that were missing or voided, and the two are shown side by side so that the
 * filed difference stays readable. Warnings come first, and some of them also lock the correction
 * button. The parent owns the dialog's open state and the write; this component passes AmendDialog
 * the closing and the cash change.
 */
import Info from "lucide-react/icons/info";
import Pencil from "lucide-react/icons/pencil";
import { useId } from "react";
import { deriveDayClosingFigures, isAmended } from "#shared/business/day-closing/closing-figures.ts";
import type { DayClosing } from "#shared/collections/day-closing/day-closing.schema.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { money } from "#shared/utils/money.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { TypedText } from "#ui/components/TypedText.tsx";
import { type ClosingScope, changesSinceClosing$ } from "#ui/db/day-closing/reads.ts";
import type { AmendmentInput } from "#ui/db/day-closing/writes.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { AmendDialog } from "#ui/screens/day-closing/AmendDialog.tsx";
import {
  Amount,
  MethodTable,
  OtherTakings,
  Tile,
  Tiles,
  VarianceLine,
  Warning,
} from "#ui/screens/day-closing/Figures.tsx";
import { useUnlinkedRefunds } from "#ui/screens/day-closing/useUnlinkedRefunds.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { type BrandDateSettings, instantText } from "#ui/utils/brand-dates.ts";

interface FiledCloseProps {
  readonly closing: DayClosing;
  /**
   * This and the three flags below it shape the warnings. ambiguous and isDuplicate also lock the
   * correction; lostHere and correctionRefused leave it open.
   */
  readonly lostHere: boolean;
  readonly ambiguous: boolean;
  readonly isDuplicate: boolean;
  readonly correctionRefused: boolean;
  readonly scope: ClosingScope;
  readonly today: BusinessDate;
  readonly brand: BrandDateSettings;
  /** The screen says so already. */
  readonly isJustDone: boolean;
  /**
   * Held by the parent, so an open dialog does not depend on state in this component. onOpenDialog
   * tells the parent which closing is meant.
   */
  readonly isAmending: boolean;
  readonly onOpenDialog: (closingId: string) => void;
  readonly onCloseDialog: () => void;
  readonly onAmend: (input: AmendmentInput) => Promise<void>;
}

export function FiledClose(props: FiledCloseProps) {
  const { closing, lostHere, ambiguous, isDuplicate, correctionRefused, scope, brand } = props;
  const t = useStrings();
  const { can } = useSession();
  const warningId = useId();
  const { currencyCode, zone } = scope;
  // Worked out from the closing as stored, corrections included, and not from today's books. Later
  // payments come in through changes below.
  const figures = deriveDayClosingFigures(closing, currencyCode);
  const { businessDate, lines, closedAt, amendments, openingFloat, deviceId } = closing;
  // The close of a single counter leaves out the others' payments on purpose.
  // A day that was closed offline lacks these.
  const unlinked = useUnlinkedRefunds(businessDate);
  // Passed on only when the hook reports them as included; in its other states the stream gets
  // undefined.
  const unlinkedRefunds = unlinked.kind === "included" ? unlinked.refunds : undefined;
  // The input takes just the closing's fields that the comparison needs. For a close with a
  // deviceId it is false, so no comparison is asked for.
  const changes = useStream(
    changesSinceClosing$,
    !deviceId && { ...scope, unlinkedRefunds, closing: { businessDate, lines, closedAt, amendments } },
  );
  // Both default to 0, so the figures below equal the filed ones until changes arrive. They are
  // kept apart because cash from before the count alters the difference, while cash from after it
  // does not.
  const { cashAtCount = 0, cashAfterCount = 0 } = changes ?? {};
  // The sum goes to the correction dialog and into the expected cash. The markup tests the two
  // parts instead: 50 at the count and -50 after it add up to 0, yet both need to be shown.
  const cashChange = cashAtCount + cashAfterCount;
  // With 900 expected at filing, 50 that was missing at the count and 30 that came in later, 980
  // is expected now. A filed variance of 20 becomes -30 in the second line, because only the 50 is
  // subtracted there.
  const expectedNow = figures.computedExpectedCash.amount + cashChange;
  // Undefined if no cash was counted. The second difference and the tile for cash after the count
  // are then left out, as there is no count to relate them to.
  const variance = figures.computedVariance?.amount;
  // Two closes on this till take precedence over a duplicate if both hold. A reason here disables
  // the correction button, which points to the warning by warningId.
  const whyLocked = (ambiguous && t.dayClosingTwoOnThisTill) || (isDuplicate && t.dayClosingDuplicate);
  // One warning is shown at most from these three, with the locking reasons first. That order
  // guarantees that the text the disabled button refers to is the reason it is locked.
  const warning = whyLocked || (lostHere && t.dayClosingKeptElsewhere);

  return (
    <>
      {warning ? (
        <Warning id={warningId}>{warning}</Warning>
      ) : (
        !props.isJustDone && (
          <Alert role="status">
            <Info />
            {t.dayClosingAlreadyFiled}
          </Alert>
        )
      )}
      {correctionRefused && <Warning>{t.dayClosingCorrectionRefused}</Warning>}
      <Tiles>
        <Tile label={t.dayClosingReceipts} money={figures.computedTotalReceipts} />
        <Tile label={t.dayClosingRefunds} money={figures.computedTotalRefunds} />
        {openingFloat && <Tile label={t.dayClosingOpeningFloat} money={openingFloat} />}
        <Tile label={t.dayClosingExpectedCash} money={figures.computedExpectedCash} />
        <Tile label={t.dayClosingCountedCash} money={figures.computedEffectiveCountedCash} />
      </Tiles>
      <VarianceLine variance={variance} currencyCode={currencyCode} />
      <MethodTable lines={lines} />
      {changes && <OtherTakings text={t.dayClosingMissingTakings} lines={changes.missing} />}
      {changes && <OtherTakings text={t.dayClosingVoidedTakings} lines={changes.voided} />}
      {(cashAtCount !== 0 || cashAfterCount !== 0) && (
        <Tiles>
          {variance !== undefined && cashAfterCount !== 0 && (
            <Tile label={t.dayClosingCashAfterCount} money={money(cashAfterCount, currencyCode)} />
          )}
          <Tile label={t.dayClosingExpectedNow} money={money(expectedNow, currencyCode)} />
        </Tiles>
      )}
      {/* The difference above stays as it was filed. */}
      {variance !== undefined && cashAtCount !== 0 && (
        <VarianceLine variance={variance - cashAtCount} currencyCode={currencyCode} />
      )}
      {closing.notes && <TypedText text={closing.notes} />}
      <dl className="flex flex-wrap gap-x-near [&>dd]:me-group [&>dt]:text-muted-foreground">
        <dt>{t.dayClosingFiledBy}</dt>
        <dd>
          <bdi>{closing.closedByName}</bdi>
        </dd>
        <dt>{t.dayClosingFiledAt}</dt>
        <dd>
          <Latin>{instantText(closing.closedAt, brand, zone)}</Latin>
        </dd>
      </dl>
      {isAmended(closing) && <AmendmentLog closing={closing} />}
      {can("day_closing.amend") && (
        <Button
          variant="outline"
          className="self-end"
          disabled={Boolean(whyLocked)}
          aria-describedby={whyLocked ? warningId : undefined}
          onClick={() => props.onOpenDialog(closing.id)}
        >
          <Pencil />
          {t.dayClosingAmend}
        </Button>
      )}
      {props.isAmending && (
        <AmendDialog
          scope={scope}
          today={props.today}
          closing={closing}
          cashChange={cashChange}
          brand={brand}
          onAmend={props.onAmend}
          onClose={props.onCloseDialog}
        />
      )}
    </>
  );
}

/**
 * Starts with the count as first filed and then lists the corrections in their stored order, so
 * the original stays visible. The first count may be absent and is then a dash. Shown only for an
 * amended closing; the empty default covers a record without the list.
 */
function AmendmentLog({ closing: { countedCash, amendments = [] } }: { readonly closing: DayClosing }) {
  const t = useStrings();
  return (
    <section className="grid gap-near rounded-card border bg-card p-field">
      <h2 className="font-title">{t.dayClosingAmendmentLog}</h2>
      <p className="text-muted-foreground">
        {t.dayClosingAsFiled} · <Amount money={countedCash} />
      </p>
      <ol className="grid grid-cols-1 gap-near">
        {amendments.map((amendment) => (
          <li key={`${amendment.amendedAt} ${amendment.amendedById}`} className="border-t pt-near">
            <p className="flex flex-wrap gap-x-field">
              <Amount money={amendment.countedCash} />
              <span className="text-muted-foreground">
                {t.dayClosingAmendedBy} · <bdi>{amendment.amendedByName}</bdi>
              </span>
            </p>
            <TypedText text={amendment.reason} />
          </li>
        ))}
      </ol>
    </section>
  );
}
