import Pencil from "lucide-react/icons/pencil";
import { type FormEvent, useState } from "react";
import { headerEditsOf, termsOf } from "#shared/business/orders/amendments.ts";
import { orderDiscountExceedsSubtotal } from "#shared/business/orders/order-figures.ts";
import { type OrderTotals, orderTotals } from "#shared/business/orders/order-totals.ts";
import { isProductionLine } from "#shared/business/workshop/business-line-workflow.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { money } from "#shared/utils/money.ts";
import { Button } from "#ui/components/Button.tsx";
import { DatePicker } from "#ui/components/DatePicker.tsx";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "#ui/components/Dialog.tsx";
import { ErrorRegion } from "#ui/components/ErrorRegion.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Textarea } from "#ui/components/Input.tsx";
import { useMoneyRefusals } from "#ui/components/money-refusals.tsx";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { Notice } from "#ui/features/order-actions/order-pieces.tsx";
import type { OrderActions } from "#ui/features/order-actions/useOrderActions.ts";
import { Row, Rows } from "#ui/features/payments/Row.tsx";
import { OtherOrders } from "#ui/features/shelves/OtherOrders.tsx";
import { useStoreZone } from "#ui/hooks/frame.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

const MAX_NOTES_LENGTH = 2000;

interface OrderTermsDialogProps {
  readonly view: OrderView;
  readonly brand: Brand;
  readonly actions: Pick<OrderActions, "saving" | "amendTerms">;
  /** `createsRefund`: the new discount leaves the customer overpaid. */
  readonly onSaved: (createsRefund: boolean) => void;
  readonly onClose: () => void;
}

/** Changes an order's discount, promised day and notes. Open for as long as it is rendered. */
export function OrderTermsDialog({ view, brand, actions, onSaved, onClose }: OrderTermsDialogProps) {
  const t = useStrings();
  const { order, garments, payments, totals } = view;
  const { currencyCode } = brand;
  const { saving } = actions;
  const mayDiscount = useSession().can("order.discount");
  const zone = useStoreZone();
  const refusals = useMoneyRefusals();
  // Edits are measured against the terms that were shown, so that what another till has changed since is not written back.
  const [seen] = useState(() => termsOf(order));
  const [terms, setTerms] = useState(seen);
  const [error, setError] = useState<string>();

  const edits = headerEditsOf(seen, {
    ...terms,
    notes: terms.notes === seen.notes ? seen.notes : terms.notes?.trim(),
  });
  const isDiscountChanged = edits.discount !== undefined;
  const isTooBig =
    isDiscountChanged && orderDiscountExceedsSubtotal(totals.computedSubtotal.amount, terms.discount ?? 0);
  const isBlocked = isTooBig || refusals.anyRefused;
  const discount = isTooBig ? totals.computedSubtotal : money(terms.discount ?? 0, currencyCode);
  const preview = isDiscountChanged ? orderTotals({ ...order, discount }, garments, payments, currencyCode) : totals;
  const createsRefund = isDiscountChanged && !isTooBig && preview.computedOverpaidAmount.amount > 0;

  async function save(event: FormEvent) {
    event.preventDefault();
    if (saving || isBlocked) return;
    setError(undefined);
    const result = await actions.amendTerms(order.id, edits, seen);
    if (result.kind === "saved") onSaved(createsRefund);
    else setError(result.message);
  }

  const discountLabel = `${t.orderDiscount} (${SUPPORTED_CURRENCIES[currencyCode].symbol})`;
  return (
    <Dialog open onOpenChange={() => saving || onClose()} disablePointerDismissal>
      <DialogContent className="top-[8dvh] mt-0 max-h-[88dvh] sm:max-w-112" showCloseButton={false}>
        <form noValidate className="contents" onSubmit={(event) => void save(event)}>
          <DialogHeader>
            <DialogTitle className="flex items-center gap-near">
              <Pencil className="size-4" />
              {t.orderTermsTitle}
            </DialogTitle>
            <DialogDescription>{t.orderTermsHint}</DialogDescription>
          </DialogHeader>
          <Field label={discountLabel} hint={mayDiscount ? undefined : t.orderDiscountNoCapability}>
            <MoneyInput
              label={discountLabel}
              currencyCode={currencyCode}
              value={terms.discount}
              invalid={isTooBig}
              disabled={saving || !mayDiscount}
              onChange={(amount) => setTerms({ ...terms, discount: amount })}
              onRefusal={refusals.track("discount")}
            />
          </Field>
          <Preview totals={preview} />
          {isProductionLine(order.businessLine) && (
            <Field label={t.orderPromisedDate}>
              <DatePicker
                label={t.orderPromisedDate}
                bound="future"
                calendarSystem={brand.calendarSystem}
                countryCode={brand.countryCode}
                zone={zone}
                value={terms.promisedDeliveryDate}
                disabled={saving}
                onChange={(promisedDeliveryDate) => setTerms({ ...terms, promisedDeliveryDate })}
              />
            </Field>
          )}
          {edits.promisedDeliveryDate !== undefined && <OtherOrders {...{ order, brand }} shows="days" />}
          <Field label={t.orderNotes}>
            <Textarea
              rows={3}
              maxLength={MAX_NOTES_LENGTH}
              className="max-h-40"
              value={terms.notes ?? ""}
              disabled={saving}
              onChange={(event) => setTerms({ ...terms, notes: event.currentTarget.value })}
            />
          </Field>
          <div role="status" className="empty:hidden">
            {createsRefund && (
              <Notice tone="warning">
                {t.orderDiscountCreatesRefund} <MoneyText money={preview.computedOverpaidAmount} />
              </Notice>
            )}
          </div>
          <ErrorRegion error={isTooBig ? t.orderDiscountTooBig : error} />
          <DialogFooter>
            <Button variant="outline" disabled={saving} onClick={onClose}>
              {t.paymentCancel}
            </Button>
            <Button type="submit" disabled={saving || isBlocked}>
              {saving ? t.paymentWorking : t.orderSaveChanges}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}

function Preview({ totals }: { readonly totals: OrderTotals }) {
  const t = useStrings();
  const owed = totals.computedOverpaidAmount;
  return (
    <div aria-live="polite" className="rounded-card bg-muted p-field">
      <Rows>
        <Row label={t.orderPayable} value={<MoneyText money={totals.computedTotal} />} strong />
        <Row label={t.orderAmountPaid} value={<MoneyText money={totals.computedAmountPaid} />} />
        {owed.amount > 0 ? (
          <Row label={t.orderOverpaid} value={<MoneyText money={owed} />} strong tone="warning" />
        ) : (
          <Row label={t.orderBalanceDue} value={<MoneyText money={totals.computedBalanceDue} />} strong />
        )}
      </Rows>
    </div>
  );
}
