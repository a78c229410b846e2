/*
 * Holds the shared pieces with which the day-closing screens show money, warnings and the cash
 * difference. Amount is the base of the tiles, MethodTable lists takings by payment method, and
 * OtherTakings puts a warning above such a table. The difference goes through varianceDirectionOf
 * to a label in DIRECTION_LABELS, which VarianceBadge colours and VarianceLine sets in a larger
 * row. Nothing here keeps state or reads the books; callers pass in finished figures.
 */
import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { ReactNode } from "react";
import { type DayClosingLines, varianceDirectionOf } from "#shared/business/day-closing/closing-figures.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import type { Money } from "#shared/utils/money.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Badge } from "#ui/components/Badge.tsx";
import { Fact } from "#ui/components/Fact.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/components/Table.tsx";
import { paymentMethodLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { formatAmount, formatMoney } from "#ui/utils/amounts.ts";

/**
 * A dash stands for an amount that was not given. Zero is not that case: Money is an object, so an
 * amount of 0 is truthy and is printed.
 */
export const Amount = ({ money }: { readonly money: Money | undefined }) => (money ? <MoneyText money={money} /> : "—");

export const Tiles = ({ children }: { readonly children: ReactNode }) => (
  <div className="grid grid-cols-[repeat(auto-fit,minmax(12rem,1fr))] gap-field">{children}</div>
);

export const Tile = ({ label, money }: { readonly label: string; readonly money: Money | undefined }) => (
  <Fact label={label} value={<Amount money={money} />} />
);

/**
 * The id lets a control point here with aria-describedby, as the locked correction button in
 * FiledClose does.
 */
export const Warning = ({ id, children }: { readonly id?: string; readonly children: ReactNode }) => (
  <Alert id={id} variant="warning" role="status">
    <TriangleAlert />
    {children}
  </Alert>
);

/**
 * Rows are keyed by method, so a method may appear just once in lines.
 */
export function MethodTable({ lines }: { readonly lines: DayClosingLines }) {
  const t = useStrings();
  return (
    <div className="overflow-clip rounded-card border bg-card *:overflow-clip">
      <Table className="table-fixed">
        <TableHeader className="static">
          <TableRow>
            <TableHead>{t.dayClosingMethod}</TableHead>
            <TableHead className="text-right">{t.dayClosingReceipts}</TableHead>
            <TableHead className="text-right">{t.dayClosingRefunds}</TableHead>
          </TableRow>
        </TableHeader>
        <TableBody>
          {lines.map(({ method, receiptsAmount, refundsAmount }) => (
            <TableRow key={method}>
              <TableCell>{paymentMethodLabel(method, t)}</TableCell>
              <AmountCell money={receiptsAmount} />
              <AmountCell money={refundsAmount} />
            </TableRow>
          ))}
        </TableBody>
      </Table>
    </div>
  );
}

/** Money that the day's own figures do not have as it is in the drawer. */
export const OtherTakings = ({ text, lines }: { readonly text: string; readonly lines: DayClosingLines }) =>
  lines.length > 0 && (
    <>
      <Warning>{text}</Warning>
      <MethodTable lines={lines} />
    </>
  );

const AmountCell = ({ money }: { readonly money: Money }) => (
  <TableCell className="text-right font-label">
    <Latin>{formatMoney(money, { symbol: false })}</Latin>
  </TableCell>
);

/**
 * The values are names of strings, not the strings themselves, so the text follows the current
 * language. "as const" keeps them as literal types, which lets t[...] be checked. A new direction
 * needs an entry here before VarianceBadge and the history filter can label it.
 */
export const DIRECTION_LABELS = {
  short: "dayClosingShort",
  over: "dayClosingOver",
  exact: "dayClosingExact",
  not_counted: "dayClosingNotCounted",
} as const;

/**
 * Undefined means that no cash was counted, which differs from a variance of 0, where the count
 * matched.
 */
interface VarianceProps {
  readonly variance: number | undefined;
  readonly currencyCode: CurrencyCode;
}

/**
 * The sign is conveyed by the label and the amount is printed without it: -500 and 500 show the
 * same figure under different labels. Undefined has to leave first, because Math.abs would turn it
 * into NaN.
 */
export function VarianceBadge({ variance, currencyCode }: VarianceProps) {
  const label = useStrings()[DIRECTION_LABELS[varianceDirectionOf(variance)]];
  if (variance === undefined) return <span className="text-muted-foreground">{label}</span>;
  if (variance === 0) return <Badge variant="success">{label}</Badge>;
  return (
    <Badge variant="warning">
      {label} <Latin>{formatAmount(Math.abs(variance), currencyCode, { symbol: false })}</Latin>
    </Badge>
  );
}

/**
 * Enlarges the badge from outside through its data-slot, so the same VarianceBadge stays small in
 * the history table.
 */
export function VarianceLine(props: VarianceProps) {
  const t = useStrings();
  return (
    <p className="flex items-center gap-field rounded-card border bg-card px-field py-near *:data-[slot=badge]:h-7 *:data-[slot=badge]:text-base">
      <span className="font-label">{t.dayClosingVariance}</span>
      <VarianceBadge {...props} />
    </p>
  );
}
