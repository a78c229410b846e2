/*
 * Changes an order's discount, promised day and notes in one dialog, and shows the totals that a
 * new discount would give before anything is written. The terms are captured once on opening and
 * the fields write to a local copy. On each render the difference between the two becomes the
 * edits, which drive the preview, the refund warning and the save. Saving hands both the edits and
 * the captured terms to `amendTerms`, then either tells the parent or shows the message in the
 * dialog.
 */
import Pencil from "lucide-react/icons/pencil";
import { useState } from "react";
import { headerEditsOf, termsOf } from "#shared/business/orders/amendments.ts";
import { orderDiscountExceedsSubtotal } from "#shared/business/orders/order-figures.ts";
import { type OrderTotals, orderTotals } from "#shared/business/orders/order-totals.ts";
import { isProductionLine } from "#shared/business/workshop/business-line-workflow.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { money } from "#shared/utils/money.ts";
import { DatePicker } from "#ui/components/DatePicker.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Textarea } from "#ui/components/Input.tsx";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Row, Rows } from "#ui/components/Row.tsx";
import { WriteDialog } from "#ui/components/WriteDialog.tsx";
import type { OrderView } from "#ui/db/orders/order-view.ts";
import { Notice } from "#ui/features/order-actions/order-pieces.tsx";
import type { OrderActions } from "#ui/features/order-actions/useOrderActions.ts";
import { OtherOrders } from "#ui/features/shelves/OtherOrders.tsx";
import { useStoreZone } from "#ui/hooks/frame.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * Applied by the textarea to the text as typed, so blanks at the ends count towards it even though
 * `edits` trims them away.
 */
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
  // Without this capability only the discount field is disabled and its hint changed; the day and
  // the notes can still be edited and saved.
  const mayDiscount = useSession().can("order.discount");
  const zone = useStoreZone();
  // Edits are measured against the terms that were shown, so that what another till has changed since is not written back.
  const [seen] = useState(() => termsOf(order));
  // Starts as the very object in `seen`. Each change replaces it with a copy, which leaves `seen`
  // intact as the base for the comparison.
  const [terms, setTerms] = useState(seen);
  // The message of the last failed save. While the discount is too big, that message is shown in
  // place of this one.
  const [error, setError] = useState<string>();

  // Untouched notes go in exactly as they were seen, because trimming them could turn stored
  // blanks at the ends into an edit that nobody made. Typed notes are trimmed first, so "call
  // first " is compared as "call first".
  const edits = headerEditsOf(seen, {
    ...terms,
    notes: terms.notes === seen.notes ? seen.notes : terms.notes?.trim(),
  });
  // An undefined entry is read as unchanged. An order whose discount was not touched therefore
  // keeps its own totals and is not refused as too big.
  const isDiscountChanged = edits.discount !== undefined;
  const isTooBig =
    isDiscountChanged && orderDiscountExceedsSubtotal(totals.computedSubtotal.amount, terms.discount ?? 0);
  // A discount that is too big is capped at the subtotal for the preview only. With a subtotal of
  // 5000 and 6000 typed, the totals are worked out with 5000 while the field keeps 6000 and
  // submitting is blocked. An empty field counts as 0.
  const discount = isTooBig ? totals.computedSubtotal : money(terms.discount ?? 0, currencyCode);
  // Only the discount is swapped in; the garments and payments are those of the view, so the
  // preview sets the new total against the money already taken.
  const preview = isDiscountChanged ? orderTotals({ ...order, discount }, garments, payments, currencyCode) : totals;
  // Needs a changed discount, so an order that was overpaid before does not raise the warning when
  // only its notes or day are edited.
  const createsRefund = isDiscountChanged && !isTooBig && preview.computedOverpaidAmount.amount > 0;

  // Clears the old message first, so that a retry does not run beneath the previous failure. On
  // failure the typed terms stay in place. `createsRefund` is the value from the render in which
  // the user submitted, so the parent hears the same answer that the warning gave.
  async function save() {
    setError(undefined);
    const result = await actions.amendTerms(order.id, edits, seen);
    if (result.kind === "saved") onSaved(createsRefund);
    else setError(result.message);
  }

  const discountLabel = `${t.orderDiscount} (${SUPPORTED_CURRENCIES[currencyCode].symbol})`;
  return (
    <WriteDialog
      title={
        <>
          <Pencil />
          {t.orderTermsTitle}
        </>
      }
      description={t.orderTermsHint}
      action={saving ? t.paymentWorking : t.orderSaveChanges}
      canSubmit={!isTooBig}
      isBusy={saving}
      error={isTooBig ? t.orderDiscountTooBig : error}
      onSubmit={save}
      onClose={onClose}
      className="mt-[6dvh] max-h-[90dvh]"
      notices={
        <div role="status" className="empty:hidden">
          {createsRefund && (
            <Notice tone="warning">
              {t.orderDiscountCreatesRefund} <MoneyText money={preview.computedOverpaidAmount} />
            </Notice>
          )}
        </div>
      }
    >
      <Field label={discountLabel} hint={mayDiscount ? undefined : t.orderDiscountNoCapability}>
        <MoneyInput
          label={discountLabel}
          currencyCode={currencyCode}
          value={terms.discount}
          invalid={isTooBig}
          disabled={!mayDiscount}
          onChange={(amount) => setTerms({ ...terms, discount: amount })}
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
          onChange={(event) => setTerms({ ...terms, notes: event.currentTarget.value })}
        />
      </Field>
    </WriteDialog>
  );
}

/**
 * Sums up the order as it would stand with the typed discount. The live region lets a screen
 * reader announce the figures as they change. An overpaid amount takes the place of the balance
 * due: with 2000 overpaid, the warning row is shown and the balance row is left out.
 */
function Preview({ totals }: { readonly totals: OrderTotals }) {
  const t = useStrings();
  // Money that the shop owes to the customer, the opposite direction of the balance due.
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
