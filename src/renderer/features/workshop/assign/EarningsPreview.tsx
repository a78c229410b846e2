/*
 * Shows what the artisan would earn from each garment of a hand-over, with the total below. While
 * new terms are being worked out, the earlier lines stay on screen, dimmed and marked busy,
 * instead of vanishing. Each row's label gets its wording from TermsText, which turns the pay
 * terms into a rate or a tag.
 */
import type { SpellPayTerms } from "#shared/business/pay/pay-terms.ts";
import type { CurrencyCode } from "#shared/constants/currencies.ts";
import { sumMoney } from "#shared/utils/money.ts";
import { Caption } from "#ui/components/Caption.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Row, Rows } from "#ui/components/Row.tsx";
import type { PayTerms } from "#ui/features/workshop/assign/usePayTerms.ts";
import { Percent } from "#ui/features/workshop/Percent.tsx";
import { Times } from "#ui/features/workshop/PieceRateBreakdown.tsx";
import { useStrings } from "#ui/strings/language.tsx";

export function EarningsPreview({
  pay,
  currencyCode,
}: {
  readonly pay: PayTerms;
  readonly currencyCode: CurrencyCode;
}) {
  const t = useStrings();
  const { lines, fresh, garments } = pay;
  // Without lines, fresh terms mean that there is nothing to show; only terms still on their way
  // get the loading text.
  if (!lines) return fresh ? null : <Caption>{t.loading}</Caption>;
  // A line without an earning adds nothing here, so the total below can check that no earning is
  // outstanding before it appears. With three lines, one held, one priced and one not yet priced,
  // 1 differs from 2 and the total stays out, as a partial sum would mislead.
  const earnings = lines.flatMap(({ earning }) => earning ?? []);
  return (
    <div aria-busy={!fresh} className={cn("border-t pt-near", !fresh && "opacity-62")}>
      <Rows>
        {lines.map(({ garmentId, isHeld, terms, quantity, earning }, at) => (
          <Row
            key={garmentId}
            label={
              <>
                <Latin className="text-foreground">{garments[at]?.number}</Latin>
                {isHeld && ` · ${t.designHeldTag}`}
                {terms && " · "}
                {terms && <TermsText terms={terms} quantity={quantity} />}
              </>
            }
            value={earning && <MoneyText money={earning} />}
          />
        ))}
        {earnings.length === lines.filter(({ isHeld }) => !isHeld).length && (
          <Row strong label={t.designTotalCommission} value={<MoneyText money={sumMoney(earnings, currencyCode)} />} />
        )}
      </Rows>
    </div>
  );
}

function TermsText({ terms, quantity }: { readonly terms: SpellPayTerms; readonly quantity: number }) {
  const t = useStrings();
  // The order decides the wording: a fault fix or a trial change is named as such even if the
  // terms also carry a rate.
  if (terms.faultFix) return t.designFaultFixTag;
  if (terms.trialChange) return t.trialChangeTag;
  const oneOff = terms.rateIsOneOff && ` · ${t.designOneOffTag}`;
  // Compared with undefined, so that a rate of 0 still shows as a percentage.
  if (terms.commissionRate !== undefined) {
    return (
      <>
        {t.designRateLabel} <Percent rate={terms.commissionRate} className="font-title" />
        {oneOff}
      </>
    );
  }
  if (!terms.pieceRate) return terms.agreedAmount && t.designAgreedTag;
  return (
    <>
      <MoneyText money={terms.pieceRate} /> {t.designPerPieceWord}
      <Times quantity={quantity} />
      {oneOff}
    </>
  );
}
