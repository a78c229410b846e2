import Repeat from "lucide-react/icons/repeat";
import { garmentsAsCounted } from "#shared/business/orders/order-totals.ts";
import { isInShop } from "#shared/business/workshop/garment-status.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import { Button } from "#ui/components/Button.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { GarmentsAwaited, linesHeading, Notice } from "#ui/features/order-actions/order-pieces.tsx";
import { useShelfRack } from "#ui/features/shelves/useShelfRack.ts";
import { GarmentRow, type GarmentRowProps } from "#ui/screens/orders/GarmentRow.tsx";
import { SummaryCard } from "#ui/screens/orders/SummaryCard.tsx";
import type { SummaryModel } from "#ui/screens/orders/useOrderSummary.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function GarmentsCard({ model }: { readonly model: SummaryModel }) {
  const t = useStrings();
  const { view, repeat } = model;
  const { order, garments } = view;
  return (
    <SummaryCard title={linesHeading(garments, t)}>
      {/* Hint and bar are equally high, so that the first tick does not move the rows. */}
      {garments.some(repeat.isOffered) && (
        <div className="flex min-h-control flex-wrap items-center gap-near">
          {repeat.chosen.length === 0 ? (
            <p className="text-xs text-muted-foreground">{t.orderGarmentsSelectHint}</p>
          ) : (
            <>
              <p className="me-auto font-label">
                <Latin>{repeat.chosen.length}</Latin> {t.orderGarmentsSelected}
              </p>
              <Button variant="ghost" size="sm" onClick={repeat.clear}>
                {t.cancel}
              </Button>
              <Button variant="secondary" size="sm" disabled={!repeat.canStart} onClick={repeat.start}>
                <Repeat />
                {t.orderStartFromGarments}
              </Button>
            </>
          )}
        </div>
      )}
      <ErrorRegion error={repeat.error} />
      <GarmentsAwaited view={view} wanted={model.mark.wanted} />
      {garments.some(({ status }) => isInShop(status) && status !== "ready_for_delivery") && <NoBins />}
      <ul className="grid grid-cols-[minmax(0,1fr)_auto] gap-near">
        {garmentsAsCounted(order, garments).map((garment) => (
          <GarmentRow key={garment.id} {...rowOf(model, garment)} />
        ))}
      </ul>
    </SummaryCard>
  );
}

/** Without a bin no garment can be finished. */
function NoBins() {
  const t = useStrings();
  return useShelfRack()?.activeBins === 0 && <Notice tone="warning">{t.shelvesNoBinsForOrder}</Notice>;
}

function rowOf(model: SummaryModel, garment: OrderDetail): GarmentRowProps {
  const { view, brand, repeat, printer } = model;
  const { order } = view;
  const { id } = garment;
  const latest = model.latestDesigns?.get(id);
  const offers = model.offersOf(garment);
  const trial = model.trialOffersOf(garment);
  const hasTicket = printer.ticketsAvailable(view) && !garment.cancelledAt;
  return {
    garment,
    order,
    brand,
    marked: id === model.mark.markedId,
    selected: repeat.chosen.some((chosen) => chosen.id === id),
    onToggleSelect: repeat.isOffered(garment) ? () => repeat.toggle(id) : undefined,
    trialReady: trial.isAwaiting,
    onRecordTrial: trial.record ? () => model.open({ trialOf: garment }) : undefined,
    onChangeTrialDate: trial.changeDate ? () => model.open({ trialDateOf: garment }) : undefined,
    shelfLabel: model.shelfLabelOf(garment),
    workNotes: model.workNotes.get(id),
    design: latest === undefined ? undefined : { latest, onOpen: () => model.open({ designOf: id }) },
    onPrintTicket: hasTicket ? () => void printer.printTicket(view, id) : undefined,
    haltedNoticeId: printer.halted ? model.haltedNoticeId : undefined,
    onHandOver: offers.handOver ? () => model.open({ handOver: { garmentId: id } }) : undefined,
    cancelOffer: offers.cancel,
    onCancel: () => model.open({ cancel: garment }),
  };
}
