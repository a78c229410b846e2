import PackageCheck from "lucide-react/icons/package-check";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import Wallet from "lucide-react/icons/wallet";
import { type ReactNode, useState } from "react";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Checkbox } from "#ui/components/Checkbox.tsx";
import { cn } from "#ui/components/cn.ts";
import { Latin } from "#ui/components/Latin.tsx";
import { StepDialog } from "#ui/components/StepDialog.tsx";
import { TypedText } from "#ui/components/TypedText.tsx";
import { CollectDialog } from "#ui/features/order-actions/CollectDialog.tsx";
import { GarmentStateBadge, OrderNumber } from "#ui/features/order-actions/order-pieces.tsx";
import { useMoneyRefusal } from "#ui/features/payments/useMoneyRefusal.ts";
import { OtherOrders } from "#ui/features/shelves/OtherOrders.tsx";
import { OwedNotice } from "#ui/features/shelves/OwedNotice.tsx";
import { type HandOverModel, type HandOverOptions, useHandOver } from "#ui/features/shelves/useHandOver.ts";
import { TimesPieces } from "#ui/features/workshop/GarmentName.tsx";
import { useShelfLabels } from "#ui/hooks/orders.ts";
import { plural } from "#ui/strings/fill.ts";
import { useLanguage, useStrings } from "#ui/strings/language.tsx";
import { summariseGarment } from "#ui/utils/garment-description.ts";

interface HandOverDialogProps extends HandOverOptions {
  readonly brand: Brand | undefined;
  readonly onClose: () => void;
  /** The person goes on to another order of the customer. The dialog has been closed. */
  readonly onOpenOrder?: () => void;
}

/** Hands an order's ready garments to the customer, and settles what is still owed on either side. Render it to open it. */
export const HandOverDialog = (props: HandOverDialogProps) => <HandOver key={props.order.id} {...props} />;

function HandOver(props: HandOverDialogProps) {
  const { order, brand, othersStay, onClose, onOpenOrder, onHandedOver } = props;
  const { language, t } = useLanguage();
  const model = useHandOver(props);
  const { view, pieceCount, isSaving, isFinalMissing } = model;
  const [isPaying, setPaying] = useState(false);
  const owed = view?.totals.computedBalanceDue;
  const mayCollect = !useMoneyRefusal("payment.record") && owed !== undefined && owed.amount > 0;
  // The garments have been handed over by then, so the caller is notified either way.
  const close = isFinalMissing ? onHandedOver : onClose;

  return (
    <StepDialog
      step={view ? "garments" : "loading"}
      title={t.shelvesHandOverTitle}
      description={
        <>
          <OrderNumber order={order} /> · <bdi>{order.customerName}</bdi>
        </>
      }
      isBusy={isSaving || model.isCollecting}
      error={model.error}
      onClose={close}
      notices={
        !isFinalMissing && (
          <>
            <OwedNotice
              {...{ view, brand }}
              disabled={isSaving}
              collect={
                mayCollect && (
                  <Button disabled={isSaving} onClick={() => setPaying(true)}>
                    <Wallet />
                    {t.paymentCollectTitle}
                  </Button>
                )
              }
            />
            <p className="text-xs text-muted-foreground">{t.shelvesHandOverIrreversible}</p>
          </>
        )
      }
      buttons={
        <>
          <Button variant="outline" disabled={isSaving} onClick={() => close()}>
            {isFinalMissing ? t.dismiss : t.cancel}
          </Button>
          {isFinalMissing ? (
            <Button disabled={isSaving} onClick={() => model.retryFinal()}>
              {t.shelvesFinalRetry}
            </Button>
          ) : (
            <Button
              variant={mayCollect ? "secondary" : "default"}
              // As wide with each of its texts: it would come to stand where Cancel was. After a trial it can stand where "Hand
              // over now" was, and a second press of that would hand over what has not been paid.
              className={cn("min-w-56", othersStay && "untouched [animation-delay:1s]")}
              disabled={!model.canHandOver}
              onClick={() => model.handOver()}
            >
              <PackageCheck />
              {isSaving
                ? t.shelvesSaving
                : pieceCount === 0
                  ? t.shelvesHandOver
                  : plural(language, pieceCount, t.shelvesHandOverOne, t.shelvesHandOverOther)}
            </Button>
          )}
        </>
      }
    >
      {isFinalMissing ? (
        <Alert variant="warning">
          <TriangleAlert />
          {t.shelvesFinalNotWritten}
        </Alert>
      ) : (
        <>
          <ReadyGarments model={model} order={order} />
          {model.gone.map((garment) => (
            <p key={garment.id} role="status" className="flex items-center gap-field px-field">
              <OrderNumber order={order} garment={garment} />
              {garment.status === "delivered" ? t.shelvesAlreadyHandedOver : <GarmentStateBadge garment={garment} />}
            </p>
          ))}
          <OtherOrders
            {...{ order, brand }}
            shows="balance"
            onOpen={(event) => {
              // A write that failed after the dialog had closed would be reported to nobody.
              if (isSaving || model.isCollecting) {
                event.preventDefault();
                return;
              }
              onClose();
              onOpenOrder?.();
            }}
          />
        </>
      )}
      {view && brand && (
        <CollectDialog
          {...{ view, brand }}
          actions={{ saving: model.isCollecting, collect: model.collect }}
          open={isPaying}
          confirmText={
            pieceCount > 0
              ? plural(language, pieceCount, t.shelvesPayAndHandOverOne, t.shelvesPayAndHandOverOther)
              : undefined
          }
          onClose={() => setPaying(false)}
        />
      )}
    </StepDialog>
  );
}

function ReadyGarments({ model, order }: { readonly model: HandOverModel; readonly order: Order }) {
  const t = useStrings();
  const shelfLabelOf = useShelfLabels(model.ready);
  if (!model.view) return <p className="text-muted-foreground">{t.loading}</p>;
  if (model.ready.length === 0) return model.gone.length === 0 && <p>{t.shelvesHandOverNone}</p>;
  return (
    <fieldset className="grid min-w-0 grid-cols-1 gap-tight">
      <legend className="mb-tight text-xs text-muted-foreground">{t.shelvesHandOverReady}</legend>
      {model.ready.map((garment) => (
        <GarmentChoice
          key={garment.id}
          {...{ garment, order }}
          checked={model.chosen.includes(garment.id)}
          onToggle={() => model.toggle(garment.id)}
        >
          {/* Whoever fetches the garment looks for this. */}
          <Latin className="font-mono text-2xl font-title">{shelfLabelOf(garment)}</Latin>
        </GarmentChoice>
      ))}
    </fieldset>
  );
}

interface GarmentChoiceProps {
  readonly garment: OrderDetail;
  readonly order: Order;
  readonly checked: boolean;
  readonly onToggle: () => void;
  readonly children: ReactNode;
}

const GarmentChoice = ({ garment, order, checked, onToggle, children }: GarmentChoiceProps) => (
  <label
    className={cn(
      "flex min-h-target items-center gap-field rounded-control border border-input px-field py-tight",
      checked && "border-primary bg-selected",
    )}
  >
    <Checkbox checked={checked} onCheckedChange={() => onToggle()} />
    <span className="min-w-0 flex-1">
      <OrderNumber order={order} garment={garment} /> <TimesPieces garment={garment} />
      <bdi className="block truncate">{summariseGarment(garment)}</bdi>
      {garment.notes && <TypedText text={garment.notes} className="text-xs text-muted-foreground" />}
    </span>
    {children}
  </label>
);
