import Shirt from "lucide-react/icons/shirt";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { formatNumber } from "#shared/utils/numbers.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import { Button } from "#ui/components/Button.tsx";
import { EmptyNotice } from "#ui/components/Empty.tsx";
import { Figure, Figures } from "#ui/components/FilterBar.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { ScreenLoading } from "#ui/components/Screen.tsx";
import type { GarmentListResult, TicketReason } from "#ui/db/workshop/garment-list.ts";
import { TicketLookupNotice } from "#ui/features/ticket-lookup/TicketLookupNotice.tsx";
import { ClearFilters } from "#ui/features/workshop/ClearFilters.tsx";
import { PieceCountText } from "#ui/features/workshop/lane-pieces.tsx";
import { isRushPossible } from "#ui/features/workshop/LineAndTierChips.tsx";
import { joinsBatch } from "#ui/screens/garments/garment-offers.ts";
import { GarmentTable } from "#ui/screens/garments/GarmentTable.tsx";
import type { GarmentActions } from "#ui/screens/garments/useGarmentActions.ts";
import type { GarmentsModel } from "#ui/screens/garments/useGarmentsScreen.ts";
import { businessLineLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";
import { dayIn } from "#ui/utils/brand-dates.ts";

interface GarmentResultsProps {
  readonly model: GarmentsModel;
  readonly actions: GarmentActions;
}

interface Listed {
  readonly list: GarmentListResult;
  readonly brand: Brand;
}

export function GarmentResults({ model, actions }: GarmentResultsProps) {
  const t = useStrings();
  const { list, brand, zone } = model;
  if (!list || !brand) return <ScreenLoading />;
  const truncated = list.capped && <p className="text-center text-xs text-muted-foreground">{t.garmentsTruncated}</p>;
  if (list.rows.length === 0) {
    return (
      <>
        <NoGarments {...{ model, list, brand }} />
        {truncated}
      </>
    );
  }
  return (
    <>
      <Summary list={list} brand={brand} />
      <GarmentTable
        rows={list.rows}
        declines={model.quarantine?.facts}
        isPoolUnattended={model.quarantine?.isUnattended ?? false}
        selection={actions.selection}
        isPulling={actions.isPulling}
        actions={actions.ofRows}
        {...{ brand, zone }}
      />
      {truncated}
    </>
  );
}

function Summary({ list: { summary, capped }, brand }: Listed) {
  const t = useStrings();
  const { garmentCount, pieceCount, rushCount, total } = summary;
  return (
    <Figures note={capped && t.garmentsSummaryCapped}>
      <Figure label={t.garmentsSummaryGarments} value={formatNumber(garmentCount)} />
      {pieceCount !== garmentCount && <Figure label={t.garmentsSummaryPieces} value={formatNumber(pieceCount)} />}
      {isRushPossible(brand) && <Figure label={t.orderTierRush} value={formatNumber(rushCount)} />}
      <Figure label={t.garmentsSummaryPrices} value={<MoneyText money={total} />} />
    </Figures>
  );
}

/** For the screen's header, because the list is ticked while it scrolls. */
export function SelectionButtons({ model: { list, brand }, actions }: GarmentResultsProps) {
  const t = useStrings();
  if (!list || !brand) return null;
  const selected = list.rows.filter((row) => actions.selection.has(row.id) && joinsBatch(row, brand));
  if (selected.length === 0) return null;
  return (
    <>
      <Button size="sm" className="gap-tight" onClick={() => actions.ofRows.give(selected)}>
        <PieceCountText rows={selected} /> · {t.designGiveAll}
      </Button>
      <Button variant="ghost" size="sm" onClick={() => actions.clearSelection()}>
        {t.designClearSelection}
      </Button>
    </>
  );
}

function NoGarments({ model, list: { ticket, ticketReasons }, brand }: Listed & Pick<GarmentResultsProps, "model">) {
  const t = useStrings();
  if (ticket.kind === "not_a_ticket") {
    return model.isNarrowed ? (
      <EmptyNotice
        icon={Shirt}
        title={t.garmentsNoMatch}
        hint={t.garmentsNoMatchHint}
        action={<ClearFilters list={model.clearing} />}
      />
    ) : (
      <EmptyNotice icon={Shirt} title={t.garmentsNothingHeld} hint={t.garmentsNothingHeldHint} />
    );
  }
  return (
    <TicketLookupNotice
      lookup={ticket}
      level="garment"
      icon={Shirt}
      framed={false}
      // No filter hides a garment of a line without an artisan step.
      filtered={model.hasOtherFilters && !ticketReasons.some(({ kind }) => kind === "not_design_line")}
      onClearOtherFilters={model.clearOthers}
      reasons={ticketReasons.map((reason) => reasonText(reason, brand, model.zone, t))}
      openTicket={{}}
    />
  );
}

function reasonText(reason: TicketReason, brand: Brand, zone: TradingZone | undefined, t: Strings): string {
  if (reason.kind === "not_design_line") return `${t.garmentsTicketNotDesignLine} ${businessLineLabel(reason.line, t)}`;
  if (reason.kind === "taken_other_day")
    return `${t.garmentsTicketTakenOtherDay} ${dayIn(brand, zone, reason.createdAt)}`;
  return reason.kind === "in_pool" ? t.garmentsTicketInPool : t.garmentsTicketWithDesigner;
}
