/*
 * Lays out the new-order screen around a single model: the header, the rail, the editor column, an
 * optional preview and the checkout. The parts do not talk to each other; they read the model and
 * write through it, so an answer given in the preview reaches the form by way of the draft.
 * Payment is a dialog over the same screen, opened and closed by `model.taking`. What the view
 * reads for itself is the state of the two previews and whether taking money is refused.
 */
import Eye from "lucide-react/icons/eye";
import Pause from "lucide-react/icons/pause";
import type { KeyboardEvent } from "react";
import { countPieces } from "#shared/business/orders/order-rules.ts";
import { resolveDefaultPaymentMethod } from "#shared/business/payments/payment-method.ts";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { Kbd } from "#ui/components/Kbd.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { Screen, ScreenHeader } from "#ui/components/Screen.tsx";
import { MoneyToRefund } from "#ui/features/customers/Standing.tsx";
import { useIsDeclared } from "#ui/features/fiscal/fiscal-hooks.ts";
import { type PreviewOpen, usePreviewOpen } from "#ui/features/order-rail/usePreviewOpen.ts";
import { PaymentDialog } from "#ui/features/payments/PaymentDialog.tsx";
import { useMoneyRefusal } from "#ui/features/payments/useMoneyRefusal.ts";
import { setPrintPreview, usePrintPreview } from "#ui/features/printing/usePrintPreview.ts";
import { PreviewPane, PreviewToggle } from "#ui/features/tappe/preview/PreviewPane.tsx";
import { useParkedDrafts } from "#ui/hooks/drafts.ts";
import { useIsTillRevoked } from "#ui/hooks/frame.ts";
import { EditorColumn } from "#ui/screens/new-order/EditorColumn.tsx";
import { focusAfterPayment } from "#ui/screens/new-order/focus.ts";
import { PrintButton, PrintingHalted } from "#ui/screens/new-order/Notices.tsx";
import { Rail } from "#ui/screens/new-order/Rail.tsx";
import type { NewOrderModel } from "#ui/screens/new-order/useNewOrder.ts";
import { SHORTCUTS } from "#ui/shortcuts/shortcuts.ts";
import { useLanguage, useStrings } from "#ui/strings/language.tsx";
import { weekdayDayText } from "#ui/utils/brand-dates.ts";

export function NewOrderView({ model }: { readonly model: NewOrderModel }) {
  const t = useStrings();
  const isPreviewing = usePrintPreview();
  const preview = usePreviewOpen(model.order.draft.businessLine);
  // Read before the payment opens, which starts on "Pay now" where that is possible.
  const refusal = useMoneyRefusal("payment.record");

  // Closes the parked orders on Escape. The `contains` test goes by the real DOM, where a dialog
  // lies outside the screen although React passes its events up to here. Without it, one Escape
  // would close both the dialog and the parked orders.
  function onKeyDown({ key, target, currentTarget }: KeyboardEvent) {
    // React also passes on the keys pressed in the dialogs and lists that the screen opens.
    if (key === "Escape" && model.editor.showParked && currentTarget.contains(target as Node)) model.toggleParked();
  }

  // Checkout is mounted only while the payment is open, so each payment starts with fresh state
  // and an earlier attempt leaves nothing behind. The button that prints the order is there only
  // when the model provides `printPreBill`.
  return (
    <Screen onKeyDown={onKeyDown}>
      <ScreenHeader title={t.orderNewTitle}>
        {model.printPreBill && (
          <PrintButton size="sm" printer={model.printer} label={t.orderPrintOrder} onClick={model.printPreBill} />
        )}
        <Button
          variant="outline"
          size="sm"
          aria-pressed={isPreviewing}
          onClick={() => setPrintPreview((isOn) => !isOn)}
        >
          <Eye />
          {t.orderPrintPreview}
        </Button>
        <PreviewToggle isOpen={preview.isOpen} onChange={preview.setOpen} />
        <ParkedButton model={model} />
      </ScreenHeader>
      <PrintingHalted printer={model.printer} />
      <div ref={preview.columns} className="relative flex min-h-0 flex-1">
        <Rail model={model} />
        <div className="flex min-w-0 flex-1 flex-col" onFocus={preview.onFormFocus}>
          <EditorColumn model={model} />
          {/* Known a moment after the customer. Here it moves nothing, and there is more room than beside the name. */}
          <div className="max-h-24 overflow-y-auto border-t bg-card px-field py-near empty:hidden">
            <MoneyToRefund standing={model.order.standing} />
          </div>
        </div>
        {preview.isKept && <PreviewColumn model={model} preview={preview} />}
      </div>
      {/* No closing animation, so that the next order accepts keys at once. */}
      {model.taking.isPaymentOpen && <Checkout model={model} refusal={refusal} />}
    </Screen>
  );
}

interface PreviewColumnProps {
  readonly model: NewOrderModel;
  readonly preview: PreviewOpen;
}

/**
 * Shows the selected garment's design and lets it be answered from the picture. It makes the same
 * writer calls as the garment form, so both sides work on the same entries.
 */
function PreviewColumn({ model: { order, editor, writer, saving }, preview }: PreviewColumnProps) {
  const { draft, chain, customer } = order;
  const { businessLine } = draft;
  // There is nothing to draw before a business line and a garment are chosen, and in goods mode
  // the selected garment is not the one being worked on.
  if (!businessLine || !editor.selected || editor.goodsMode) return null;
  const { orderDetailId, entries, designSetId } = editor.selected.garment;
  // While the order is being saved the handlers are left out altogether, so a tap on the preview
  // cannot change a draft that is on its way. The export carries a customer name only when there
  // is one.
  return (
    <PreviewPane
      garment={{ businessLine, chain, entries, pickedSetId: designSetId, isDraft: true }}
      answering={
        saving
          ? undefined
          : {
              onEntry: (entry) => writer.setEntry(orderDetailId, entry),
              // Changes the garment handed to the callback and not the one from this render, so
              // other changes made in the meantime are kept.
              onPick: (setId) => writer.changeGarment(orderDetailId, (garment) => ({ ...garment, designSetId: setId })),
            }
      }
      exportName={customer?.name ? { customerName: customer.name } : undefined}
      preview={preview}
    />
  );
}

function ParkedButton({ model }: { readonly model: NewOrderModel }) {
  const t = useStrings();
  // The open draft does not count as waiting. If the list holds three and one of them is on the
  // screen, the button says 2. At 0 the number is hidden but keeps its width.
  const others = useParkedDrafts().filter(({ id }) => id !== model.order.draft.id).length;
  return (
    <Button
      variant="outline"
      size="sm"
      aria-pressed={model.editor.showParked}
      aria-keyshortcuts={SHORTCUTS.parked.key}
      onClick={model.toggleParked}
    >
      <Pause />
      {t.orderParked}
      {/* Has its room before it is read, or the buttons beside this one would move. */}
      <Latin className={cn(others === 0 && "invisible")}>({others})</Latin>
      <Kbd aria-hidden>{SHORTCUTS.parked.label}</Kbd>
    </Button>
  );
}

interface CheckoutProps {
  readonly model: NewOrderModel;
  readonly refusal: string | undefined;
}

/**
 * Puts together what the payment dialog shows and needs from the draft, the bill and the brand.
 * The outcome goes back through `taking`, and nothing is written here.
 */
function Checkout({ model: { brand, order, designWarnings, taking, saving }, refusal }: CheckoutProps) {
  const { language } = useLanguage();
  const { garments, promisedDeliveryDate } = order.draft;
  // Reduces each garment to whether it is goods and which cloth it has, as `useIsDeclared` takes
  // nothing more about the lines.
  const lines = garments.map(({ goods, cloth }) => ({ goodsLine: goods, cloth }));
  const isDeclared = useIsDeclared(order.draft.businessLine, lines);
  // Nothing has been paid on a new order, so `amountPaid` is 0 and the balance is the full total:
  // a total of 5000 leaves 5000 due. Before the bill exists the pieces count as 0. The promised
  // day is given only if the order promises one and it is filled in. The Set says a warning shared
  // by three garments once, and with no warnings the empty text becomes undefined.
  return (
    <PaymentDialog
      open
      onOpenChange={taking.closePayment}
      mode="checkout"
      summary={{
        customerName: order.customer?.name ?? "",
        pieces: countPieces(order.bill?.garments ?? []),
        promisedDay:
          order.promisesDate && promisedDeliveryDate
            ? weekdayDayText(promisedDeliveryDate, brand, language)
            : undefined,
        amountPaid: 0,
        bill: order.figures,
      }}
      balanceDue={order.figures.total.amount}
      currencyCode={brand.currencyCode}
      refusal={refusal}
      isRevoked={useIsTillRevoked()}
      defaultMethod={resolveDefaultPaymentMethod(brand)}
      fbrTier3={isDeclared}
      cashRounding={brand.cashRounding}
      saving={saving}
      warning={[...new Set(designWarnings.values())].join(" ") || undefined}
      onConfirm={taking.confirmPayment}
      finalFocus={focusAfterPayment}
    />
  );
}
