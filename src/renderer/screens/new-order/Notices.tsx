/*
 * Builds the notices of the new order screen and the print button that depends on one of them. The
 * halted notice, the form notices and the start notices are separate components, each reading the
 * same model. Form notices are worked out from the draft, and their buttons write to that draft,
 * so a notice leaves once the draft no longer gives a reason for it. Start notices fill the place
 * of the lines, and the banner among them gives way when the first garment is added. All of them
 * draw their text through the one `Notice` component.
 */
import CircleCheck from "lucide-react/icons/circle-check";
import Printer from "lucide-react/icons/printer";
import Tag from "lucide-react/icons/tag";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import type { ReactNode } from "react";
import { canKeepMeasurements, changeToUndo, missesMeasurements } from "#shared/business/customers/other-customer.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { forgetEarlierCustomers, forgetNotCopied, notCopiedOf } from "#ui/db/orders/drafts.ts";
import { OverForm } from "#ui/features/garment-form/OverForm.tsx";
import { GoodsStockInline } from "#ui/features/goods/GoodsStockNote.tsx";
import { ButtonLink } from "#ui/routes/ButtonLink.tsx";
import { isOpenTo, useRouteAccess } from "#ui/routes/navigation.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import type { NewOrderModel } from "#ui/screens/new-order/useNewOrder.ts";
import type { JustTaken } from "#ui/screens/new-order/useTakenOrder.ts";
import { takenOrderPath } from "#ui/screens/new-order/useTakeOrder.ts";
import { useSession } from "#ui/session/session-value.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

/**
 * Shared by the halted notice and by `PrintButton`, which points to it with `aria-describedby`.
 * Both use it under the same `halted` flag. As an element id it must stay unique in the page, so
 * the notice may be rendered once at a time.
 */
const PRINTING_HALTED_ID = "printing-halted-notice";

/** The one notice above the columns: printing is switched on and off on another screen, so nothing moves here. */
export function PrintingHalted({ printer }: Pick<NewOrderModel, "printer">) {
  const t = useStrings();
  // Here the whole strip goes, border included, so no `empty:hidden` is needed as in
  // `StartNotices`.
  if (!printer.halted) return null;
  return (
    <div role="status" className="border-b bg-card px-field py-near">
      <Notice id={PRINTING_HALTED_ID} tone="warning">
        {t.printingHaltedNotice}
      </Notice>
    </div>
  );
}

/** Notices that come and go while an order is entered. */
export function FormNotices({ model }: { readonly model: NewOrderModel }) {
  const t = useStrings();
  const { notices, taking, order, writer, saving } = model;
  // Four counts and a list, added up to decide whether the notice appears at all. With 2 options,
  // 0 cloths, 1 drawing, 0 not compared and no trial changes the sum is 3, and two lines are
  // shown. A new kind must be added to the sum as well as to the lines, or it stays unseen when it
  // occurs alone.
  const notCopied = notCopiedOf(order.draft);
  // Shared by the two notices that are kept in the draft. Like the other buttons of these notices
  // it is disabled while saving, so the draft is not changed from here during that time.
  const dismissButton = (dismiss: () => void) => (
    <Button variant="outline" size="xs" disabled={saving} onClick={dismiss}>
      {t.dismiss}
    </Button>
  );
  // The measurements notice appears as soon as one garment misses its measurements. Keeping them
  // needs a customer on the draft and a garment that qualifies, and undoing needs a change that
  // can be undone; dismissing is offered in every case. The last notice is keyed by
  // `notices.count`, so a new count mounts a new element even when the text is the same as before.
  // Its tone falls back to a warning.
  return (
    <OverForm error={taking.error}>
      {notCopied.options +
        notCopied.cloths +
        notCopied.drawings +
        notCopied.notCompared +
        notCopied.trialChanges.length >
        0 && (
        <Notice
          tone="warning"
          actions={dismissButton(
            () => void writer.write("the notice of what was not copied could not be dismissed", forgetNotCopied),
          )}
        >
          {notCopied.options > 0 && (
            <span className="block">
              {t.orderCopyDroppedCount} <Latin>{notCopied.options}</Latin>
            </span>
          )}
          {notCopied.cloths > 0 && (
            <span className="block">
              {t.orderCopyNoCloth} <Latin>{notCopied.cloths}</Latin>
            </span>
          )}
          {notCopied.drawings > 0 && (
            <span className="block">
              {t.orderCopyRedrawn} <Latin>{notCopied.drawings}</Latin>
            </span>
          )}
          {notCopied.notCompared > 0 && (
            <span className="block">
              {t.orderCopyNotCompared} <Latin>{notCopied.notCompared}</Latin>
            </span>
          )}
          {notCopied.trialChanges.map(({ number, changes }) => (
            <span key={number} className="block">
              {fill(t.orderCopyTrialChanges, { n: number })} <bdi>{changes.join(" · ")}</bdi>
            </span>
          ))}
        </Notice>
      )}
      {order.draft.garments.some(missesMeasurements) && (
        <Notice
          tone="warning"
          actions={
            // Together, so that none stands alone beside the text.
            <div className="flex flex-wrap gap-near">
              {order.draft.customerId && order.draft.garments.some(canKeepMeasurements) && (
                <Button variant="outline" size="xs" disabled={saving} onClick={model.keepMeasurements}>
                  {t.profileKeepForCustomer}
                </Button>
              )}
              {changeToUndo(order.draft) && (
                <Button variant="outline" size="xs" disabled={saving} onClick={model.undoCustomerChange}>
                  {t.profileUndo}
                </Button>
              )}
              {dismissButton(
                () =>
                  void writer.write(
                    "the notice of measurements that left could not be dismissed",
                    forgetEarlierCustomers,
                  ),
              )}
            </div>
          }
        >
          {t.profileTakenBack}
        </Notice>
      )}
      {notices.current && (
        <Notice key={notices.count} tone={notices.current.tone ?? "warning"}>
          {notices.current.text}
        </Notice>
      )}
    </OverForm>
  );
}

/** What there is to say before the next order has a line. It stands where its lines will be. */
export function StartNotices({ model }: { readonly model: NewOrderModel }) {
  const t = useStrings();
  // `startNotice` is a key of the string table, not a text, so it is looked up in `t` and follows
  // the language.
  const { order, taking, startNotice } = model;
  // Holds back the banner of the last order once the next one has a garment. `startNotice` is not
  // tied to this check.
  const isBlank = order.draft.garments.length === 0;
  return (
    <div role="status" className="grid gap-near empty:hidden">
      {startNotice && <Notice tone="warning">{t[startNotice]}</Notice>}
      {taking.takenOrder && isBlank && <TakenBanner taken={taking.takenOrder} model={model} />}
    </div>
  );
}

/**
 * The order taken and the draft now on the screen meet here. The number, the link to the ticket,
 * the printing and the stock note use `taken`, while the link to the tags goes by the business
 * line of the current draft.
 */
function TakenBanner({
  taken,
  model: { printer, order, taking },
}: {
  readonly taken: JustTaken;
  readonly model: NewOrderModel;
}) {
  const t = useStrings();
  // The ticket link asks the session for a permission, whereas the tags link asks whether its
  // route is open. The print button has no such check here and depends on the printer's state
  // alone.
  const { can } = useSession();
  return (
    <Notice
      tone="success"
      actions={
        <>
          {can("order.view") && (
            <ButtonLink variant="outline" size="xs" to={takenOrderPath(taken.orderId)}>
              {t.orderOpenTicket}
            </ButtonLink>
          )}
          {order.draft.businessLine === "retail" && <PrintTagsLink />}
          {/* The button changes its text, and the note comes, a moment later: they stand where they move no other button. */}
          <PrintButton size="xs" printer={printer} label={t.orderPrintFull} onClick={() => taking.print(taken)} />
          <GoodsStockInline orderId={taken.orderId} />
        </>
      }
    >
      {taken.already ? t.orderAlreadyTaken : t.orderTakenBanner}{" "}
      <Latin data-slot="taken-number" className="mx-tight font-mono font-title">
        {formatOrderNumber(taken)}
      </Latin>{" "}
      {!taken.printed && !taken.already && t.orderNotPrinted}
    </Notice>
  );
}

/**
 * `printer` is taken from the model whole, so a caller cannot pass one of its flags and forget the
 * other. `label` is the text for when nothing is printing.
 */
interface PrintButtonProps {
  readonly printer: NewOrderModel["printer"];
  readonly label: string;
  readonly size: "xs" | "sm";
  readonly onClick: () => void;
}

/**
 * Printing and halted both disable the button, but only printing changes its text. With `halted`
 * true and `printing` false it keeps its label and is described by the halted notice, which gives
 * the reason.
 */
export function PrintButton({ printer: { printing, halted }, label, size, onClick }: PrintButtonProps) {
  const t = useStrings();
  return (
    <Button
      variant="outline"
      size={size}
      disabled={printing || halted}
      aria-describedby={halted ? PRINTING_HALTED_ID : undefined}
      onClick={onClick}
    >
      <Printer />
      {printing ? t.orderPrinting : label}
    </Button>
  );
}

/**
 * Gives false, which React renders as nothing, when the route is closed to the user, so callers
 * can place it without a check of their own for access.
 */
function PrintTagsLink() {
  const t = useStrings();
  return (
    isOpenTo(ROUTES.printTags, useRouteAccess()) && (
      <ButtonLink variant="outline" size="xs" to={ROUTES.printTags.path}>
        <Tag />
        {t.tagsFromOrder}
      </ButtonLink>
    )
  );
}

interface NoticeProps {
  /**
   * Needed only where another element refers to the notice, as `PrintButton` does.
   */
  readonly id?: string;
  readonly tone: "success" | "warning";
  readonly actions?: ReactNode;
  /**
   * The text has a basis width and grows from there, so in a narrow place the actions wrap below
   * it instead of squeezing it.
   */
  readonly children: ReactNode;
}

/** For use inside a live region. */
export const Notice = ({ id, tone, actions, children }: NoticeProps) => (
  <Alert id={id} variant={tone} role="presentation" className="py-1.5">
    {tone === "success" ? <CircleCheck /> : <TriangleAlert />}
    <div className="flex flex-wrap items-center gap-near">
      <p className="grow basis-60">{children}</p>
      {actions}
    </div>
  </Alert>
);
