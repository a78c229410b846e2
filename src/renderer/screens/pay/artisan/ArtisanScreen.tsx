/*
 * Lays out the pay page of one artisan: garments in hand, money owed, wage months, work history
 * and payouts. The outer component waits for the pay desk, and the inner one then loads the record
 * and sets up the write actions. Sections appear as the record supplies their data, and some stay
 * out when it does not. The history and payout tables open dialogs through one shared `writes`
 * object, which ArtisanDialogs reads at the bottom of the page.
 */
import ArrowRight from "lucide-react/icons/arrow-right";
import { useState } from "react";
import { usesHandRateCard } from "#shared/business/pay/artisan-pay.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { Money } from "#shared/utils/money.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Caption } from "#ui/components/Caption.tsx";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Below, Screen, ScreenBody, ScreenHeader } from "#ui/components/Screen.tsx";
import { Percent } from "#ui/features/workshop/Percent.tsx";
import { BackLink, ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { ROUTES } from "#ui/routes/route-table.ts";
import { ArtisanDialogs } from "#ui/screens/pay/artisan/ArtisanDialogs.tsx";
import { Holding } from "#ui/screens/pay/artisan/Holding.tsx";
import { useArtisanRecord } from "#ui/screens/pay/artisan/useArtisanRecord.ts";
import { useArtisanWrites } from "#ui/screens/pay/artisan/useArtisanWrites.ts";
import { WageSection } from "#ui/screens/pay/artisan/WageSection.tsx";
import { WorkHistory } from "#ui/screens/pay/artisan/WorkHistory.tsx";
import { LedgerProgress } from "#ui/screens/pay/LedgerProgress.tsx";
import { PayoutTable } from "#ui/screens/pay/PayoutTable.tsx";
import { Amount, Block, Count, DoneNotices, LoadingScreen, StillReceiving } from "#ui/screens/pay/pieces.tsx";
import { type PayDesk, usePayDesk } from "#ui/screens/pay/usePayDesk.ts";
import { roleLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * Split in two because hooks cannot be called conditionally: the record and write hooks need a
 * desk, so they live in a component that mounts only once there is one.
 */
export function ArtisanScreen({ designerId }: { readonly designerId: string }) {
  const t = useStrings();
  const desk = usePayDesk();
  if (!desk) return <LoadingScreen title={t.designArtisanTitle} />;
  // The key remounts the view when another artisan is chosen, so a success notice or an open
  // dialog does not carry over to the next person.
  return <ArtisanRecordView key={designerId} desk={desk} designerId={designerId} />;
}

function ArtisanRecordView({ desk, designerId }: { readonly desk: PayDesk; readonly designerId: string }) {
  const t = useStrings();
  // `hasArrived` is compared with `false` for the "still receiving" notice, so an undefined value
  // shows no notice. The wage section needs it to be true, which keeps wages off the page until
  // then.
  const record = useArtisanRecord(desk, designerId);
  // Set by the write actions and shown as the notice under the header.
  const [done, setDone] = useState<string>();
  const writes = useArtisanWrites(desk.context, setDone);
  // Missing values have their own meaning below. Without `artisan` the header uses a general
  // title, without `salaryTerms` there is no wage section, and without `payouts` there is no
  // payout block, whereas an empty `payouts` list shows a notice.
  const { artisan, holding, salaryTerms, payouts } = record;

  // The payout table is keyed by the chosen range, so a new range starts it afresh with no state
  // left from the old one. The range is turned into text because React compares keys as strings,
  // and equal ranges then keep the table mounted. Without `mayVoid` the table gets no `onVoid`
  // handler at all.
  return (
    <Screen>
      <ScreenHeader title={artisan ? <bdi>{artisan.name}</bdi> : t.designArtisanTitle}>
        {artisan && <PayTerms artisan={artisan} />}
      </ScreenHeader>
      <DoneNotices text={done} />
      <ScreenBody>
        <div className="mx-auto flex max-w-6xl flex-col gap-group">
          <BackLink to={ROUTES.design.path} className="-ms-field -mt-near self-start">
            {t.designArtisanBack}
          </BackLink>
          {record.hasArrived === false && <StillReceiving />}
          <div className="flex items-start gap-group *:first:min-w-0 *:first:flex-1 max-lg:flex-col max-lg:items-stretch">
            <Holding desk={desk} held={holding} />
            {record.showsMoney && <Owed desk={desk} owed={record.owed} />}
          </div>
          <Below isWaiting={!holding || artisan === undefined}>
            {salaryTerms && record.hasArrived && (
              <WageSection desk={desk} designerId={designerId} terms={salaryTerms} />
            )}
            <WorkHistory desk={desk} record={record} writes={writes} />
            {payouts && (
              <Block
                heading={
                  <>
                    {t.designArtisanPayouts} · <Count value={payouts.length} />
                  </>
                }
              >
                {payouts.length === 0 ? (
                  <EmptyNotice title={t.designArtisanPayoutsNone} />
                ) : (
                  <PayoutTable
                    key={JSON.stringify(record.chosenRange)}
                    entries={payouts}
                    desk={desk}
                    showsName={false}
                    onVoid={record.mayVoid ? (payout) => writes.open({ kind: "void", payout }) : undefined}
                  />
                )}
              </Block>
            )}
          </Below>
        </div>
      </ScreenBody>
      <ArtisanDialogs writes={writes} correctionsOf={record.correctionsOf} currencyCode={desk.context.currencyCode} />
    </Screen>
  );
}

/**
 * Joins the artisan's terms into one line with dots between them. An own rate of 0 is still shown,
 * because the check is against undefined, and so is a fixed rate whose amount is 0, because the
 * check is on the money object.
 */
function PayTerms({ artisan }: { readonly artisan: User }) {
  const t = useStrings();
  const { role, fixedRateAmount, commissionRate } = artisan;
  // For an artisan paid by card, the fixed rate is worded as the fallback instead of as the main
  // rate.
  const isByCard = usesHandRateCard(artisan);
  return (
    <p className="text-sm text-muted-foreground">
      {roleLabel(role, t)}
      {isByCard && ` · ${t.designPaidByCard}`}
      {fixedRateAmount && (
        <>
          {" · "}
          {isByCard && `${t.designCardFallbackWord} `}
          <MoneyText money={fixedRateAmount} /> {t.designPerPieceWord}
        </>
      )}
      {commissionRate !== undefined && (
        <>
          {" · "}
          <Percent rate={commissionRate} /> {t.designOwnRate}
        </>
      )}
      {!artisan.active && (
        <Badge variant="warning" className="ms-near">
          {t.designArtisanClosed}
        </Badge>
      )}
    </p>
  );
}

/**
 * An undefined `owed` means the sum is not known yet, so ledger progress is shown beneath it. A
 * known sum of 0 shows no progress and an outlined button; a sum above 0 makes the button the
 * prominent one.
 */
function Owed({ desk, owed }: { readonly desk: PayDesk; readonly owed: Money | undefined }) {
  const t = useStrings();
  return (
    <section data-slot="owed" className="flex flex-col gap-near rounded-card border bg-card p-group lg:w-80">
      <h2 className="text-sm font-title">{t.payoutsOwedNow}</h2>
      <p className="text-2xl">
        <Amount money={owed} />
      </p>
      {!owed && <LedgerProgress desk={desk} />}
      <ButtonLink
        to={ROUTES.payouts.path}
        variant={owed && owed.amount > 0 ? "default" : "outline"}
        className="self-start"
      >
        {t.payoutsTitle}
        <ArrowRight className="mirrored" />
      </ButtonLink>
      <Caption>{t.payoutsBranchOnly}</Caption>
    </section>
  );
}
