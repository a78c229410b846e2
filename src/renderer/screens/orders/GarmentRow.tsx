import Printer from "lucide-react/icons/printer";
import { Fragment } from "react";
import { measurementStyleFor } from "#shared/business/customers/measurements.ts";
import { formatGarmentNumber } from "#shared/business/orders/order-number.ts";
import { expectedTrialDay } from "#shared/business/workshop/trials.ts";
import { trialNoteOf, type WorkNote } from "#shared/business/workshop/work-notes.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { isolateForDisplay } from "#shared/utils/bidi.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Checkbox } from "#ui/components/Checkbox.tsx";
import { cn } from "#ui/components/cn.ts";
import { IconAction } from "#ui/components/IconAction.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { TypedText } from "#ui/components/TypedText.tsx";
import { GoodsLineIdentity } from "#ui/features/goods/QuantityText.tsx";
import { CancelButton } from "#ui/features/order-actions/CancelButton.tsx";
import { NumberTakenBadge } from "#ui/features/order-actions/NumberTakenBadge.tsx";
import type { CancelOffer } from "#ui/features/order-actions/offers.ts";
import {
  GarmentCloth,
  GarmentStateBadge,
  GarmentValue,
  OrderNumber,
  PricedLine,
  ShelfBadge,
} from "#ui/features/order-actions/order-pieces.tsx";
import { HandOverButton } from "#ui/features/shelves/HandOverButton.tsx";
import { garmentAnchorId } from "#ui/features/ticket-lookup/garment-mark.ts";
import { WorkNotes } from "#ui/features/workshop/WorkNotes.tsx";
import { GoodsLineReturns } from "#ui/screens/orders/GoodsLineReturns.tsx";
import { PRINT_TINT } from "#ui/shortcuts/tints.ts";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayText } from "#ui/utils/brand-dates.ts";
import { fieldValues } from "#ui/utils/garment-description.ts";

/** A row decides nothing: it shows an action exactly when it is given one. */
export interface GarmentRowProps {
  readonly garment: OrderDetail;
  readonly order: Order;
  readonly brand: Brand;
  /** This garment was named in the URL. */
  readonly marked: boolean;
  readonly selected: boolean;
  readonly onToggleSelect: (() => void) | undefined;
  readonly trialReady: boolean;
  readonly onRecordTrial: (() => void) | undefined;
  readonly onChangeTrialDate: (() => void) | undefined;
  readonly shelfLabel: string | undefined;
  /** What the artisan is to put right. */
  readonly workNotes: readonly WorkNote[] | undefined;
  readonly design: { readonly latest: number; readonly onOpen: () => void } | undefined;
  readonly onPrintTicket: (() => void) | undefined;
  /** Given only while printing is halted. */
  readonly haltedNoticeId: string | undefined;
  readonly onHandOver: (() => void) | undefined;
  readonly cancelOffer: CancelOffer | undefined;
  readonly onCancel: () => void;
}

export function GarmentRow(props: GarmentRowProps) {
  const t = useStrings();
  const { garment, order, brand, marked, selected, onToggleSelect } = props;
  const { goodsLine } = garment;
  const trialDay = expectedTrialDay(garment);
  const isCancelled = garment.status === "cancelled";
  const number = formatGarmentNumber({ order, garment });
  return (
    <li
      id={garmentAnchorId(garment.id)}
      aria-current={marked || undefined}
      className={cn(
        "col-span-2 grid grid-cols-subgrid gap-y-tight rounded-card border px-field pt-tight pb-field *:col-span-2",
        isCancelled && "border-dashed",
        selected && "bg-selected",
        marked && "border-primary ring-1 ring-primary",
      )}
    >
      <PricedLine amount={<GarmentValue garment={garment} />}>
        <div className="flex min-h-target flex-wrap items-center gap-x-near gap-y-tight">
          {marked && <Badge>{t.ticketThisGarment}</Badge>}
          {onToggleSelect && (
            <label className="flex min-h-target items-center gap-near pe-tight text-xs">
              <Checkbox checked={selected} onCheckedChange={() => onToggleSelect()} />
              <span aria-hidden>{t.orderGarmentsRepeatShort}</span>
              <span className="sr-only">{`${t.orderGarmentsSelect} ${number}`}</span>
            </label>
          )}
          <OrderNumber order={order} garment={garment} className="text-xs text-muted-foreground" />
          {(!goodsLine || isCancelled) && <GarmentStateBadge garment={garment} />}
          <NumberTakenBadge garmentId={garment.id} />
          {props.trialReady && <Badge variant="info">{t.trialReadyChip}</Badge>}
          {trialDay && !isCancelled && (
            <span className="text-xs">
              {fillNodes(t.trialOnDate, { date: <Latin>{dayText(trialDay, brand)}</Latin> })}
            </span>
          )}
          <ShelfBadge label={props.shelfLabel} />
        </div>
      </PricedLine>
      <GarmentCloth garment={garment} />
      <Description garment={garment} brand={brand} workNotes={props.workNotes} />
      <div className="flex flex-wrap items-center justify-end gap-near empty:hidden">
        <Actions {...props} number={number} />
      </div>
    </li>
  );
}

function Actions({
  number,
  design,
  onPrintTicket,
  haltedNoticeId,
  garment,
  onChangeTrialDate,
  onRecordTrial,
  onHandOver,
  cancelOffer,
  onCancel,
}: GarmentRowProps & { readonly number: string }) {
  const t = useStrings();
  const trialDateLabel = expectedTrialDay(garment) ? t.trialsChangeDate : t.trialGarmentLabel;
  return (
    <>
      {design && (
        <Button
          variant="outline"
          size="sm"
          // Voice control finds a button by what it shows, so the name begins with that.
          aria-label={`${t.gdButton} v${design.latest}: ${fill(t.gdButtonLabel, { garment: number, n: design.latest })}`}
          onClick={design.onOpen}
        >
          {t.gdButton}{" "}
          <Badge variant="secondary">
            <Latin>v{design.latest}</Latin>
          </Badge>
        </Button>
      )}
      {onPrintTicket && (
        <IconAction
          icon={Printer}
          label={`${t.orderPrintTicket} ${isolateForDisplay(number)}`}
          className={PRINT_TINT}
          disabled={haltedNoticeId !== undefined}
          describedBy={haltedNoticeId}
          onClick={onPrintTicket}
        />
      )}
      {onChangeTrialDate && (
        <Button variant="ghost" size="sm" aria-label={`${trialDateLabel} ${number}`} onClick={onChangeTrialDate}>
          {trialDateLabel}
        </Button>
      )}
      {onRecordTrial && (
        <Button variant="secondary" size="sm" aria-label={`${t.trialRecord} ${number}`} onClick={onRecordTrial}>
          {t.trialRecord}
        </Button>
      )}
      {onHandOver && <HandOverButton garmentNumber={number} variant="outline" size="sm" onClick={onHandOver} />}
      <CancelButton offer={cancelOffer} label={t.orderCancelGarment} garmentNumber={number} onClick={onCancel} />
    </>
  );
}

function Description({ garment, brand, workNotes = [] }: Pick<GarmentRowProps, "garment" | "brand" | "workNotes">) {
  const t = useStrings();
  const { sourceProfileLabel, goodsLine, appliedAttributes, notes, cancellationReason } = garment;
  // The latest trial is shown here also when its changes are done.
  const trial = trialNoteOf(garment);
  const faults = workNotes.filter(({ kind }) => kind === "fault");
  const measurementStyle = measurementStyleFor(brand.countryCode);
  return (
    <>
      {sourceProfileLabel && (
        <p className="text-muted-foreground">
          {t.profileFrom} <bdi className="font-title text-foreground">{sourceProfileLabel}</bdi>
        </p>
      )}
      {goodsLine && <GoodsLineIdentity goodsLine={goodsLine} />}
      <GoodsLineReturns garment={garment} brand={brand} />
      {appliedAttributes.map(({ groupId, groupLabel, fields }) => (
        <p key={groupId} className="wrap-anywhere">
          <span className="text-muted-foreground">
            <bdi>{groupLabel}</bdi>:{" "}
          </span>
          {fields.map((field, at) => (
            <Fragment key={field.fieldId}>
              {at > 0 && " + "}
              {/* Kept together, so that a measurement is never read with its neighbour's label. */}
              <bdi className="inline-block">
                {[field.fieldLabel, fieldValues(field, measurementStyle).join(" + ")].filter(Boolean).join(" ")}
              </bdi>
            </Fragment>
          ))}
        </p>
      ))}
      <WorkNotes notes={[...faults, ...(trial ? [trial] : [])]} brand={brand} />
      {notes && <TypedText text={notes} className="text-muted-foreground" />}
      {garment.status === "cancelled" && cancellationReason && (
        <p className="text-destructive wrap-anywhere">
          {t.orderCancelReason}: <bdi className="font-title">{cancellationReason}</bdi>
        </p>
      )}
    </>
  );
}
