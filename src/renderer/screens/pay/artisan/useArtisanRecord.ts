/*
 * Gathers what the screens show about one artisan: the person, their spells in a period, the
 * corrections on them, payouts and balance. The chosen range and outcomes are the state kept here;
 * the range steers the reads, while the outcomes filter in memory what was read. Money is read
 * only for a user who may record payments and an artisan who has pay terms. The spells are held
 * back until the ledger, the work, the corrections and the person are all in.
 */
import { useState } from "react";
import { earnsPerGarment } from "#shared/business/pay/artisan-pay.ts";
import { earnedBySpells } from "#shared/business/pay/corrections.ts";
import { salaryTermsOf } from "#shared/business/pay/salary-accrual.ts";
import { shiftBusinessDate } from "#shared/utils/business-date.ts";
import { artisanById$, artisanHolding$, artisanSpells$ } from "#ui/db/pay/artisan-work.ts";
import { artisanCorrections$ } from "#ui/db/pay/corrections.ts";
import { ledgerArrived$ } from "#ui/db/pay/ledger.ts";
import { branchPayouts$ } from "#ui/db/pay/payouts.ts";
import type { DayRange } from "#ui/db/workshop/garment-rows.ts";
import { useFreshStream, useStream } from "#ui/hooks/streams.ts";
import { type PayDesk, usePayoutLedger } from "#ui/screens/pay/usePayDesk.ts";
import { useSession } from "#ui/session/session-value.ts";

const DEFAULT_PERIOD_DAYS = 30;

export type ArtisanRecord = ReturnType<typeof useArtisanRecord>;

/** A figure is `undefined` while it loads, and when one of its reads was cut short. */
export function useArtisanRecord(desk: PayDesk, designerId: string) {
  const { can } = useSession();
  const { zone } = desk;
  const { brandId, storeId, currencyCode } = desk.context;
  const [chosenRange, setChosenRange] = useState<DayRange>();
  const [outcomes, setOutcomes] = useState<readonly string[]>([]);
  // Both ends count, so the shift is 1 - 30 = -29 days: with today at 2025-03-30 the period begins
  // on 2025-03-01. Until a range is chosen, it moves along with the desk's today.
  const range = chosenRange ?? { from: shiftBusinessDate(desk.today, 1 - DEFAULT_PERIOD_DAYS), to: desk.today };

  const artisan = useStream(artisanById$, designerId);
  const isPerGarment = Boolean(artisan && earnsPerGarment(artisan.compensationModel, artisan.role));
  const salaryTerms = artisan ? salaryTermsOf(artisan) : undefined;
  const showsMoney = can("designer_payment.record") && (isPerGarment || salaryTerms !== undefined);

  const subject = { brandId, storeId, designerId };
  const holding = useStream(artisanHolding$, { ...subject, today: desk.today });
  const hasArrived = useStream(ledgerArrived$, { brandId, storeId });
  const work = useFreshStream(artisanSpells$, { ...subject, zone, range });
  // Read even for somebody who is on a wage now, so that the decisions on their earlier work do not show as undecided.
  const corrections = useStream(artisanCorrections$, subject);
  // Without the right to see money, false goes in place of the query, and the ledger below is
  // disabled by the same flag.
  const payouts = useFreshStream(branchPayouts$, showsMoney && { ...subject, zone, range });
  const ledger = usePayoutLedger(desk, { enabled: showsMoney });

  // The fallback makes corrections that have not loaded look like none at all. That is why the
  // loading flag below also waits for them.
  const correctionsOf = (spellId: string) => corrections?.get(spellId) ?? [];
  const isLoading = !hasArrived || !work || !corrections || artisan === undefined;
  // A capped read gives no list at all, because counts and sums over a part of the work would look
  // complete. An empty choice of outcomes lets everything through.
  const spells =
    isLoading || work.capped
      ? undefined
      : work.spells.filter(({ outcome }) => outcomes.length === 0 || outcomes.includes(outcome));

  // The earned sum covers the filtered spells and so changes with the outcomes, while the owed
  // balance comes from the ledger and ignores both filters. It stays undefined when the ledger has
  // no row for this person.
  return {
    artisan,
    /** The garments that they have now. */
    holding,
    isPerGarment,
    salaryTerms,
    showsMoney,
    mayVoid: can("designer_payment.void"),
    mayCorrect: can("designer_pay.correct") && isPerGarment,
    range,
    chosenRange,
    setChosenRange,
    outcomes,
    setOutcomes,
    isLoading,
    spells,
    correctionsOf,
    earned: spells ? earnedBySpells(spells, correctionsOf, currencyCode) : undefined,
    payouts,
    hasArrived,
    owed: ledger?.balances.find(({ user }) => user.id === designerId)?.owed,
  };
}
