import { Fragment } from "react";
import type { PieceRateLine } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { Money } from "#shared/utils/money.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Row, Rows } from "#ui/components/Row.tsx";
import { useStrings } from "#ui/strings/language.tsx";

interface BreakdownProps {
  readonly lines: readonly PieceRateLine[];
  /** What one piece pays. */
  readonly pieceRate: Money | undefined;
  readonly quantity: number;
}

/** How the rate card made up a piece rate, as one sum. */
export function PieceRateBreakdown({ lines, pieceRate, quantity }: BreakdownProps) {
  if (lines.length === 0) return null;
  return (
    <p className="text-xs text-muted-foreground">
      {lines.map(({ optionId, label, amount }, at) => (
        <Fragment key={optionId}>
          {at > 0 && " + "}
          <bdi>{label}</bdi> {amount ? <MoneyText money={amount} /> : <NoRate />}
        </Fragment>
      ))}
      {pieceRate && (
        <>
          {" = "}
          <MoneyText money={pieceRate} />
          {quantity > 1 && <Times quantity={quantity} />}
        </>
      )}
    </p>
  );
}

const SOURCE_LABELS = {
  artisan: "designSourceArtisan",
  branch: "designSourceBranch",
  brand: "designSourceBrand",
} as const;
const PAID_LABELS = { one_off: "designPaidSetByHand", flat: "designPaidFlatRate", card: "designPaidByCard" } as const;

/** The same, item by item, with where each figure came from. */
export function PieceRateBreakdownList({
  lines,
  pieceRate,
  quantity,
  setBy,
}: BreakdownProps & { readonly setBy: keyof typeof PAID_LABELS }) {
  const t = useStrings();
  return (
    <Rows>
      {lines.map((line) => (
        <Row
          key={line.optionId}
          label={
            <>
              <bdi>{line.label}</bdi>
              {line.source && ` · ${t[SOURCE_LABELS[line.source]]}`}
            </>
          }
          value={<LineAmount line={line} />}
        />
      ))}
      {pieceRate && (
        <Row
          label={<span className="font-title text-foreground">{t[PAID_LABELS[setBy]]}</span>}
          value={
            <>
              <MoneyText money={pieceRate} />
              {quantity > 1 && <Times quantity={quantity} />}
            </>
          }
        />
      )}
    </Rows>
  );
}

export const Times = ({ quantity }: { readonly quantity: number }) => (
  <>
    {" × "}
    <Latin>{formatNumber(quantity)}</Latin>
  </>
);

function LineAmount({ line: { amount, unitRate, quantity } }: { readonly line: PieceRateLine }) {
  if (!amount) return <NoRate />;
  if (!unitRate || quantity === 1) return <MoneyText money={amount} />;
  return (
    <>
      <MoneyText money={unitRate} />
      <Times quantity={quantity} />
      {" = "}
      <MoneyText money={amount} />
    </>
  );
}

/** Arabic script is never slanted. */
const NoRate = () => <span className="ltr:italic">{useStrings().designCardNoRate}</span>;
