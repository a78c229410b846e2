/*
 * Builds the two ends of the order panel: at the top the customer, the business line and the
 * details, at the bottom the total and the buttons that take, park or discard the order. Both
 * parts read the same model and send changes back through its writer or its actions; the one state
 * kept here is whether the discard dialog is open. Entry runs from customer to business line to
 * garments, and after each choice the focus is moved on to what is still open. The first garment
 * fixes the business line.
 */
import ArrowRight from "lucide-react/icons/arrow-right";
import Pause from "lucide-react/icons/pause";
import Trash from "lucide-react/icons/trash";
import X from "lucide-react/icons/x";
import { useId, useState } from "react";
import { countryOffers } from "#shared/constants/countries.ts";
import { Button } from "#ui/components/Button.tsx";
import { cn } from "#ui/components/cn.ts";
import { RequiredMark } from "#ui/components/Field.tsx";
import { FormSelect } from "#ui/components/FormSelect.tsx";
import { Kbd } from "#ui/components/Kbd.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Row, Rows } from "#ui/components/Row.tsx";
import { ArchivedCustomer } from "#ui/features/customers/ArchivedCustomer.tsx";
import { CustomerPicker } from "#ui/features/customers/CustomerPicker.tsx";
import { CustomerStandingCaption, DuesBadge, TierBadge } from "#ui/features/customers/Standing.tsx";
import { BillRows } from "#ui/features/payments/BillRows.tsx";
import {
  focusAddGarment,
  focusAfterCustomer,
  focusCustomerBox,
  LINE_SELECT_ID,
  scrollToStart,
  TAKE_BUTTON_ID,
} from "#ui/screens/new-order/focus.ts";
import { discountErrorOf, OrderDetails } from "#ui/screens/new-order/OrderDetails.tsx";
import { DiscardDialog } from "#ui/screens/new-order/ParkedOrders.tsx";
import type { NewOrderModel } from "#ui/screens/new-order/useNewOrder.ts";
import { SHORTCUTS } from "#ui/shortcuts/shortcuts.ts";
import { businessLineLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { fitsLargeType } from "#ui/utils/amounts.ts";

interface PanelProps {
  readonly model: NewOrderModel;
}

/** Who the order is for, and its terms. */
export function OrderSummary({ model }: PanelProps) {
  const t = useStrings();
  // Ties the section to its heading. In a low window the heading is hidden from sight only, so it
  // still names the section for screen readers.
  const headingId = useId();
  return (
    <section
      // Half-typed text belongs to one draft, and each is shown from its start.
      key={model.order.draft.id}
      ref={scrollToStart}
      aria-labelledby={headingId}
      className="grid auto-rows-max grid-cols-1 gap-near border-b bg-card px-field py-near"
    >
      <h2 id={headingId} className="-mb-tight text-xs font-title low:sr-only">
        {t.orderSummaryHeading}
      </h2>
      <OrderCustomer model={model} />
      <BusinessLineField model={model} />
      <OrderDetails model={model} />
    </section>
  );
}

/** The order's total and its last step. */
export const OrderClosing = ({ model }: PanelProps) => (
  <div className="grid shrink-0 gap-near border-t bg-card px-field pt-near pb-field">
    <Totals model={model} />
    <ClosingActions model={model} />
  </div>
);

/**
 * Switches between two views: the picker while there is no customer record to show, and the
 * customer's name, phone and standing once there is. The draft holds just the id, so after a pick
 * the picker stays for a moment until the record arrives.
 */
function OrderCustomer({ model: { brand, order, writer, saving } }: PanelProps) {
  const t = useStrings();
  const { draft, customer, standing } = order;
  const { storeId } = draft;
  // Until the customer has been read. The focus would go on to the button that removes them.
  const isReading = Boolean(draft.customerId) && customer === undefined;
  // Wider than `isReading` on purpose of the check: only an undefined customer with an id set
  // counts as being read and disables the picker. Any other empty result leaves it open for a new
  // choice.
  if (!customer) {
    return (
      <CustomerPicker
        storeId={storeId}
        currencyCode={brand.currencyCode}
        showEmail={countryOffers(brand.countryCode, "customerEmail")}
        disabled={saving || isReading}
        onPick={({ id }) => {
          // The id is written before the focus moves. Where the focus goes depends on two facts of
          // the draft: whether a business line is chosen and whether there are garments already.
          writer.setHeader({ customerId: id });
          focusAfterCustomer(draft.businessLine !== undefined, draft.garments.length > 0);
        }}
      />
    );
  }
  return (
    <>
      {/* Stays in sight while the lines are scrolled to. The figures come a moment later, and have their room before. */}
      <div className="sticky top-0 z-1 -mb-near flex min-h-12.5 items-start gap-near bg-card pb-tight">
        <div className="min-w-0 flex-1">
          <p className="flex flex-wrap items-center gap-x-near">
            <bdi className="max-w-full truncate text-base leading-6 font-title">{customer.name}</bdi>
            <Latin className="text-xs text-muted-foreground">{customer.phone}</Latin>
          </p>
          <p className="flex min-h-5.5 flex-wrap items-center gap-x-near">
            <TierBadge standing={standing} />
            <DuesBadge standing={standing} />
          </p>
        </div>
        <Button
          variant="ghost"
          size="icon-sm"
          aria-label={t.orderChangeCustomer}
          disabled={saving}
          onClick={() => {
            // The focus must be sent to the search box, because the button that holds it
            // disappears together with the customer's details.
            writer.setHeader({ customerId: "" });
            focusCustomerBox();
          }}
        >
          <X />
        </Button>
      </div>
      {/* With the name and the figures it takes as much room as the search did. */}
      <div className="min-h-5.5">
        <CustomerStandingCaption standing={standing} />
      </div>
      <ArchivedCustomer customer={customer} text={t.orderCustomerArchived} />
    </>
  );
}

function BusinessLineField({ model: { brand, order, editor, writer, saving } }: PanelProps) {
  const t = useStrings();
  // The line is undefined until one is chosen. The options join it to the enabled lines, and the
  // Set drops the repeat: with A and B enabled, a draft on C gets three options and a draft on A
  // still gets two.
  const { businessLine, garments } = order.draft;
  // One garment is enough to lock the choice, and removing the last one unlocks it. The sentence
  // that explains this is made invisible rather than left out, so its space stays and nothing
  // below moves when the lock changes.
  const isLocked = garments.length > 0;
  // A parked order may be on a line that the brand has switched off since.
  const lines = [...new Set([...brand.enabledBusinessLines, ...(businessLine ? [businessLine] : [])])];
  return (
    <div className="grid grid-cols-[auto_minmax(0,1fr)] items-center gap-x-near text-muted-foreground">
      <label htmlFor={LINE_SELECT_ID} className="text-xs font-label">
        {t.orderBusinessLine}
        <RequiredMark />
      </label>
      <FormSelect
        id={LINE_SELECT_ID}
        className="text-foreground"
        placeholder={t.orderChoosePlaceholder}
        options={lines.map((line) => ({ value: line, label: businessLineLabel(line, t) }))}
        value={businessLine ?? ""}
        disabled={saving || isLocked}
        onValueChange={(value) => {
          // The select hands back a plain string. Looking it up among the options gives it its
          // type again, and a value that matches none becomes undefined, which leaves the order
          // without a line and the focus where it is.
          const chosen = lines.find((line) => line === value);
          writer.setHeader({ businessLine: chosen });
          // A garment that was added and removed again would otherwise keep the scan box hidden.
          editor.setMode("goods");
          // On the retail line the scan box takes the focus.
          if (order.customer && chosen && chosen !== "retail") focusAddGarment();
        }}
      />
      <p className={cn("col-start-2 text-2xs", !isLocked && "invisible")}>{t.orderBusinessLineLocked}</p>
    </div>
  );
}

/**
 * The payable amount comes ready from `figures`; nothing is added up here.
 */
function Totals({ model: { order } }: PanelProps) {
  const t = useStrings();
  const { figures } = order;
  // Repeated beside the total because the details section, where the discount is entered, may be
  // closed or scrolled away. The wording comes from the same function, so the two places agree.
  const discountError = discountErrorOf(order, t);
  // Large type is used only for totals that `fitsLargeType` accepts, so a long amount keeps the
  // normal size.
  return (
    <Rows className="gap-y-0.5">
      <BillRows bill={figures} />
      {discountError && (
        <div className="col-span-2 text-xs text-destructive">
          <dt className="sr-only">{t.orderDiscount}</dt>
          <dd>{discountError}</dd>
        </div>
      )}
      <Row
        label={t.orderPayable}
        value={
          <span data-slot="payable">
            <MoneyText
              money={figures.total}
              className={cn(
                "*:first:font-figure",
                fitsLargeType(figures.total.amount) && "text-2xl leading-10 xl:*:first:text-3xl *:nth-2:text-sm",
              )}
            />
          </span>
        }
        strong
        className="mt-near border-t pt-tight"
      />
    </Rows>
  );
}

/**
 * Every button here is disabled while saving, so the order cannot be taken twice, parked or
 * discarded from here in the meantime. Obstacles do not disable the take button: pressing it still
 * calls `taking.take`.
 */
function ClosingActions({ model }: PanelProps) {
  const t = useStrings();
  const { order, taking, saving } = model;
  const noteId = useId();
  // The dialog is mounted only while this is true, so it starts afresh each time it is opened.
  // Discarding goes through it, whereas parking acts at once.
  const [isDiscarding, setDiscarding] = useState(false);
  // The first obstacle with this code lends its text to the note above the button, and the button
  // is described by it. Other obstacles are not shown by this note. Without a match there is
  // neither a paragraph nor a reference to one.
  const blockedNote = order.obstacles.find(({ code }) => code === "goods_refused")?.text;
  return (
    <>
      {blockedNote && (
        <p id={noteId} className="text-xs font-label text-destructive">
          {blockedNote}
        </p>
      )}
      <Button
        id={TAKE_BUTTON_ID}
        size="lg"
        aria-keyshortcuts={SHORTCUTS.finish.key}
        aria-describedby={blockedNote && noteId}
        disabled={saving}
        onClick={taking.take}
      >
        {saving ? (
          t.orderTaking
        ) : (
          <>
            {t.orderTake}
            <ArrowRight className="mirrored" />
            <Kbd aria-hidden className="absolute end-field">
              {SHORTCUTS.finish.label}
            </Kbd>
          </>
        )}
      </Button>
      <div className="grid grid-cols-2 gap-near">
        <Button
          variant="outline"
          size="sm"
          aria-keyshortcuts={SHORTCUTS.park.key}
          disabled={saving}
          onClick={model.park}
        >
          <Pause />
          {t.orderPark}
          <Kbd aria-hidden>{SHORTCUTS.park.label}</Kbd>
        </Button>
        <Button
          variant="ghost"
          size="sm"
          className="text-destructive"
          disabled={saving}
          onClick={() => setDiscarding(true)}
        >
          <Trash />
          {t.orderDiscard}
        </Button>
      </div>
      {isDiscarding && <DiscardDialog discard={model.discard} onClose={() => setDiscarding(false)} />}
    </>
  );
}
