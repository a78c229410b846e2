/*
 * Shows the dialog that cancels a whole order or one garment. Each render works out from the order
 * view which garments a designer holds, which cloth could go back and how the discount changes.
 * While a targeted garment is held, HeldByDesigner replaces the reason field, the notes and the
 * switches. Otherwise confirm freezes the view, sends the trimmed reason and the chosen cloth to
 * actions.cancel, and reports success through onCancelled; a failure releases the view and shows
 * its message.
 */
import { type ReactNode, useId, useState } from "react";
import {
  type CancelTarget,
  cancelTargetOf,
  defaultClothRestock,
  discountAfterCancelling,
  isWithDesigner,
  totalsAfterCancelling,
} from "#shared/business/orders/cancelling.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { MAX_REASON_LENGTH } from "#shared/constants/field-limits.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { cn } from "#ui/components/cn.ts";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Textarea } from "#ui/components/Input.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Switch } from "#ui/components/Switch.tsx";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { clothRestockGarments } from "#ui/features/cloth/stored-cloth.ts";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { GarmentText, OrderNumber } from "#ui/features/order-actions/order-pieces.tsx";
import type { CancelResult, OrderActions } from "#ui/features/order-actions/useOrderActions.ts";
import { fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface CancelConfirmProps {
  /** Live, so that the dialog follows what other tills do to the order. */
  readonly view: OrderView;
  readonly target: CancelTarget;
  readonly actions: Pick<OrderActions, "saving" | "cancel">;
  /** The callback from when Confirm was pressed is used, so it sees the order as it was before the cancellation. */
  readonly onCancelled: (result: Extract<CancelResult, { kind: "cancelled" }>, isWholeOrder: boolean) => void;
  /** Called once the dialog has closed, cancelled or not. Stop rendering it then. */
  readonly onClose: () => void;
}

/** Asks for the reason and for the cloth that goes back, then cancels. Render it to open it. A failure stays in it. */
export function CancelConfirm({ view: liveView, target: asked, actions, onCancelled, onClose }: CancelConfirmProps) {
  const t = useStrings();
  const [reason, setReason] = useState("");
  // Holds just the switches the user has moved, by garment id. The others keep following
  // defaultClothRestock, so a garment that appears while the dialog is open gets its default
  // without any setup.
  const [switched, setSwitched] = useState<Readonly<Record<string, boolean>>>({});
  const [error, setError] = useState<string>();
  // The cancellation itself would otherwise empty the dialog while it closes.
  const [confirmedView, setConfirmedView] = useState<OrderView>();
  // Everything below reads this view and not liveView, so the title, notes and switches stay
  // consistent from the press of Confirm until a failure releases the view.
  const view = confirmedView ?? liveView;

  const { order, garments } = view;
  const target = asked === "order" ? asked : cancelTargetOf(order, garments, asked);
  const isOrder = target === "order";
  // For an order, one held garment is enough to block the cancellation; for a single garment the
  // others do not count. With garments 1 and 2, of which 2 is held, the dialog for garment 1 still
  // asks for a reason, while the one for the order only explains what is held.
  const held = garments.filter((garment) => isWithDesigner(garment) && (isOrder || garment.id === target.id));
  const restock = clothRestockGarments(garments, target);
  // A moved switch wins even when it is false, because ?? falls back to the default only for a
  // garment that has no entry.
  const isRestocked = (garment: OrderDetail) => switched[garment.id] ?? defaultClothRestock(garment);
  const discount = discountAfterCancelling(order, garments, target);
  // Spaces alone do not count as a reason. The same test enables Confirm and hides the hint under
  // the field.
  const hasReason = reason.trim() !== "";

  // Resolves to true once the order or garment is cancelled and to false when that failed, in
  // which case the reason and the switches keep what the user entered.
  async function confirm(): Promise<boolean> {
    setError(undefined);
    // Must come before the await, since the cancellation can reach liveView before the result
    // comes back. After a success the view is not released again, because the dialog is about to
    // close.
    setConfirmedView(view);
    const ids = restock.filter(({ garment }) => isRestocked(garment)).map(({ garment }) => garment.id);
    // An empty list and undefined differ: the list means that switches were shown and all are off,
    // undefined that there was no cloth to ask about. With garments a and b on by default and a
    // switched off, ids holds only b.
    const result = await actions.cancel(order.id, target, reason.trim(), restock.length > 0 ? ids : undefined);
    if (result.kind === "cancelled") {
      onCancelled(result, isOrder);
      return true;
    }
    setConfirmedView(undefined);
    setError(result.message);
    return false;
  }

  const action = actions.saving ? t.orderCancelWorking : t.orderCancelConfirm;
  return (
    <ConfirmDialog
      title={isOrder ? t.orderCancelOrderTitle : t.orderCancelGarmentTitle}
      body={
        <>
          {isOrder ? t.orderCancelOrderHint : t.orderCancelGarmentHint}
          <span className="mt-near block text-foreground">
            <OrderNumber order={order} garment={isOrder ? undefined : target} className="font-title" />
            {!isOrder && <GarmentText garment={target} />}
          </span>
        </>
      }
      action={held.length > 0 ? undefined : action}
      cancelLabel={t.orderCancelKeep}
      variant="destructive"
      isBusy={actions.saving}
      canConfirm={hasReason}
      error={error}
      notices={
        held.length === 0 && (
          <div>
            <Field label={t.orderCancelReason} required>
              <Textarea
                autoFocus
                rows={2}
                maxLength={MAX_REASON_LENGTH}
                dir={reason ? "auto" : undefined}
                disabled={actions.saving}
                value={reason}
                onChange={(event) => setReason(event.currentTarget.value)}
              />
            </Field>
            {/* Keeps its line, so that the dialog does not jump at the first letter. */}
            <p className={cn("mt-tight text-xs text-muted-foreground", hasReason && "invisible")}>
              {t.orderCancelReasonRequired}
            </p>
          </div>
        )
      }
      onConfirm={confirm}
      onClose={onClose}
    >
      {held.length > 0 ? (
        <HeldByDesigner order={order} held={isOrder ? held : undefined} />
      ) : (
        <>
          {discount && (
            <Note variant="warning">
              {fillNodes(t.orderCancelDiscount, {
                before: <MoneyText money={discount.before} />,
                after: <MoneyText money={discount.after} />,
              })}
              {!isOrder && ` ${t.orderCancelDiscountStays}`}
            </Note>
          )}
          {isOrder && <OrderNotes view={view} />}
          {restock.length > 0 && (
            <RestockSwitches
              order={order}
              restock={restock}
              disabled={actions.saving}
              isOn={isRestocked}
              onSwitch={({ id }, on) => setSwitched({ ...switched, [id]: on })}
            />
          )}
        </>
      )}
    </ConfirmDialog>
  );
}

/**
 * The status role lets a screen reader announce a note that appears while the dialog is open,
 * without interrupting.
 */
const Note = ({ variant, children }: { readonly variant: "warning" | "info"; readonly children: ReactNode }) => (
  <Alert variant={variant} role="status">
    <p>{children}</p>
  </Alert>
);

/** Without `held`, the target is the one garment that is held. */
function HeldByDesigner({ order, held }: { readonly order: Order; readonly held: readonly OrderDetail[] | undefined }) {
  const t = useStrings();
  return (
    <Note variant="warning">
      {held ? t.orderCancelHeldOrder : t.orderCancelHeldGarment}{" "}
      {held?.map((garment) => (
        <span key={garment.id} className="me-2 inline-block">
          <OrderNumber order={order} garment={garment} />
        </span>
      ))}
    </Note>
  );
}

function OrderNotes({ view }: { readonly view: OrderView }) {
  const t = useStrings();
  // Computes the totals as they would stand after the cancellation, in the currency of the present
  // totals. Both amounts must be above zero to be mentioned, so an order that comes out even shows
  // neither note about money.
  const { computedTotal: left, computedOverpaidAmount: owed } = totalsAfterCancelling(
    view,
    view.totals.computedTotal.currencyCode,
  );
  return (
    <>
      {left.amount > 0 && <Note variant="info">{t.orderCancelStaysOpen}</Note>}
      {owed.amount > 0 && (
        <Note variant="warning">
          {t.orderCancelHoldsMoney} <MoneyText money={owed} />
        </Note>
      )}
      {view.garments.some(({ goodsLine }) => goodsLine) && <Note variant="info">{t.goodsCancelStockNote}</Note>}
    </>
  );
}

interface RestockSwitchesProps {
  readonly order: Order;
  readonly restock: ReturnType<typeof clothRestockGarments>;
  readonly disabled: boolean;
  /**
   * Answers from the state of CancelConfirm. The rows keep none of their own, so what the switches
   * show is what confirm sends.
   */
  readonly isOn: (garment: OrderDetail) => boolean;
  readonly onSwitch: (garment: OrderDetail, on: boolean) => void;
}

function RestockSwitches({ order, restock, disabled, isOn, onSwitch }: RestockSwitchesProps) {
  const t = useStrings();
  // One id serves twice: it marks the hint that describes each switch, and it is the prefix that
  // ties each switch to its label.
  const hintId = useId();
  return (
    <fieldset className="min-w-0 text-sm">
      <legend className="font-title">{t.clothRestockHeading}</legend>
      <p id={hintId} className="text-xs text-muted-foreground">
        {t.clothRestockHint}
      </p>
      {restock.map(({ garment, cloth }) => (
        <div key={garment.id} className="mt-near flex items-center justify-between gap-field">
          <label htmlFor={hintId + garment.id}>
            {fillNodes(t.clothRestockRow, {
              garment: <OrderNumber order={order} garment={garment} />,
              len: <QuantityText quantity={cloth.quantity ?? 0} unit={cloth.unit ?? "m"} />,
              name: <bdi>{cloth.title || cloth.sku}</bdi>,
            })}
          </label>
          <Switch
            id={hintId + garment.id}
            aria-describedby={hintId}
            disabled={disabled}
            checked={isOn(garment)}
            onCheckedChange={(on) => onSwitch(garment, on)}
          />
        </div>
      ))}
    </fieldset>
  );
}
