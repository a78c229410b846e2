import CalendarCheck from "lucide-react/icons/calendar-check";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { DayTakings } from "#shared/business/day-closing/closing-figures.ts";
import type { UnlinkedRefundRecord } from "#shared/business/returns/return-record.ts";
import type { DayClosing } from "#shared/collections/day-closing/day-closing.schema.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { BusinessDate } from "#shared/utils/business-date.ts";
import { money } from "#shared/utils/money.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { useReplication } from "#ui/boot/replication.ts";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import { booksNeedUpdate$, type ClosingScope, dayFigures$, hasOtherTill$ } from "#ui/db/day-closing/reads.ts";
import type { FilingInput } from "#ui/db/day-closing/writes.ts";
import { useStream } from "#ui/hooks/streams.ts";
import { MethodTable, Tile, Tiles, Warning } from "#ui/screens/day-closing/Figures.tsx";
import { FileDialog } from "#ui/screens/day-closing/FileDialog.tsx";
import {
  UNLINKED_WARNINGS,
  type UnlinkedRefundsState,
  useUnlinkedRefunds,
} from "#ui/screens/day-closing/useUnlinkedRefunds.ts";
import { useSession } from "#ui/session/session-value.ts";
import { fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { type BrandDateSettings, dayText } from "#ui/utils/brand-dates.ts";

interface OpenDayProps {
  readonly businessDate: BusinessDate;
  readonly today: BusinessDate;
  /** Yesterday, if it is not closed while today is shown. A shop that sells past midnight has begun today already. */
  readonly openEvening: BusinessDate | undefined;
  readonly wasRefused: boolean;
  readonly booksArrived: boolean;
  readonly scope: ClosingScope;
  readonly brand: BrandDateSettings;
  /** The day's close, if one appeared while the dialog is open. */
  readonly closing: DayClosing | null;
  readonly isFiling: boolean;
  readonly onOpenDialog: () => void;
  readonly onCloseDialog: () => void;
  readonly onFile: (input: FilingInput) => Promise<void>;
}

/** Give it the day as its `key`, or it shows the previous day's figures while it loads. */
export function OpenDay(props: OpenDayProps) {
  const { businessDate, openEvening, wasRefused, booksArrived, scope, brand, closing, isFiling } = props;
  const t = useStrings();
  const { can } = useSession();
  const isOnline = useReplication().connection.state === "online";
  const unlinked = useUnlinkedRefunds(businessDate);
  const unlinkedRefunds = unlinked.kind === "included" ? unlinked.refunds : [];
  const figures = useStream(dayFigures$, { ...scope, businessDate, unlinkedRefunds });
  const { brandId, storeId, currencyCode } = scope;
  const { deviceId } = useBoot().terminal;
  const hasOtherTill = useStream(hasOtherTill$, { brandId, storeId, deviceId });
  const needsUpdate = useStream(booksNeedUpdate$, { brandId, storeId });

  if (!figures) return <ScreenLoading />;

  return (
    <>
      {wasRefused && <Warning>{t.dayClosingWasRefused}</Warning>}
      {!booksArrived && <Warning>{needsUpdate ? t.dayClosingNeedsUpdate : t.dayClosingStillArriving}</Warning>}
      <div aria-live="polite" className="flex flex-col gap-field">
        <Tiles>
          <Tile label={t.dayClosingReceipts} money={money(figures.totalReceipts, currencyCode)} />
          <Tile label={t.dayClosingRefunds} money={money(figures.totalRefunds, currencyCode)} />
          <Tile label={t.dayClosingExpectedCash} money={money(figures.expectedCash, currencyCode)} />
        </Tiles>
        <UnlinkedNotice state={unlinked} />
        <MethodTable lines={figures.lines} />
        {figures.cashRefunds.noSale > 0 && (
          <CashBackCard refunds={unlinkedRefunds} figures={figures} currencyCode={currencyCode} />
        )}
      </div>
      {/* These warnings go when their day is chosen below, or with the connection. Here nothing moves with them. */}
      <div className="flex min-h-18 items-center justify-end gap-field">
        {openEvening && (
          <Warning>
            <p>{fillNodes(t.dayClosingEveningOpen, { day: <Latin>{dayText(openEvening, brand)}</Latin> })}</p>
          </Warning>
        )}
        {booksArrived && !isOnline && hasOtherTill && <Warning>{t.dayClosingOffline}</Warning>}
        {can("day_closing.file") && (
          <Button size="lg" disabled={!booksArrived} onClick={props.onOpenDialog}>
            <CalendarCheck />
            {t.dayClosingFile}
          </Button>
        )}
      </div>
      {isFiling && (
        <FileDialog
          scope={scope}
          businessDate={businessDate}
          today={props.today}
          figures={figures}
          brand={brand}
          closing={closing}
          onFile={props.onFile}
          onClose={props.onCloseDialog}
        />
      )}
    </>
  );
}

/** Keeps its line when there is nothing to say, or what is below would rise under the pointer. */
function UnlinkedNotice({ state: { kind } }: { readonly state: UnlinkedRefundsState }) {
  const t = useStrings();
  if (kind === "off") return null;
  const isMissing = kind === "offline" || kind === "unavailable";
  return (
    <p className={cn("text-xs", !isMissing && "text-muted-foreground", kind === "included" && "invisible")}>
      {isMissing && <TriangleAlert className="me-near inline size-3.5 text-warning" />}
      {isMissing ? t[UNLINKED_WARNINGS[kind]] : t.dcUnlinkedLoading}
    </p>
  );
}

interface CashBackCardProps {
  readonly refunds: readonly UnlinkedRefundRecord[];
  readonly figures: DayTakings;
  readonly currencyCode: CurrencyCode;
}

function CashBackCard({ refunds, figures: { cashRefunds }, currencyCode }: CashBackCardProps) {
  const t = useStrings();
  const amountOf = (amount: number) => <MoneyText money={money(amount, currencyCode)} />;
  const inCash = refunds.filter(({ method }) => method === "cash");
  return (
    <section className="grid gap-tight rounded-card border bg-card p-field">
      <h2 className="font-title">{t.dcCashBackIncludes}</h2>
      <p>{fillNodes(t.dcRefundsOnTickets, { amt: amountOf(cashRefunds.onTickets) })}</p>
      <p>{fillNodes(t.dcRefundsNoSale, { amt: amountOf(cashRefunds.noSale) })}</p>
      <ul className="ps-group text-muted-foreground">
        {inCash.map(({ referenceNumber, approverName, amount }) => (
          <li key={referenceNumber}>
            {fillNodes(t.dcNoSaleRow, { ref: <Latin>{referenceNumber}</Latin>, name: <bdi>{approverName}</bdi> })}
            {" · "}
            <MoneyText money={amount} />
          </li>
        ))}
      </ul>
    </section>
  );
}
