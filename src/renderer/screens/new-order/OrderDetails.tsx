/*
 * Shows the foldable section with an order's discount, promised day, trial day and label, and
 * writes each edit straight to the draft through the model's writer. Errors are not kept here:
 * they are derived on each render from the order's obstacles and dates. The closed section names
 * the first mistake in its summary, so a blocked order can be understood without unfolding it. The
 * two error functions are exported so that other places can word the same mistakes in the same
 * way.
 */
import ChevronRight from "lucide-react/icons/chevron-right";
import type { ObstaclePlace } from "#shared/business/orders/order-obstacles.ts";
import { offersTrial } from "#shared/business/workshop/business-line-workflow.ts";
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { MAX_SHORT_TEXT_LENGTH } from "#shared/constants/field-limits.ts";
import { type BusinessDate, todayBusinessDate, trialDateProblem } from "#shared/utils/business-date.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { Badge } from "#ui/components/Badge.tsx";
import { DatePicker } from "#ui/components/DatePicker.tsx";
import { daysBetween } from "#ui/components/dates.ts";
import { Field } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import { MoneyInput } from "#ui/components/MoneyInput.tsx";
import { setDraftTrialDate } from "#ui/db/orders/drafts.ts";
import { rememberDeliveryOffset } from "#ui/features/order-rail/delivery-offset.ts";
import { ForbiddenDiscount } from "#ui/features/order-rail/ForbiddenDiscount.tsx";
import { DISCOUNT_ID, PROMISED_DAY_ID } from "#ui/screens/new-order/focus.ts";
import type { NewOrderModel } from "#ui/screens/new-order/useNewOrder.ts";
import type { OrderInProgress } from "#ui/screens/new-order/useOrderInProgress.ts";
import { useLanguage, useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";
import { weekdayDayText } from "#ui/utils/brand-dates.ts";

/** What is wrong with the discount of the whole order. An amount that cannot be read says so in its own box. */
export function discountErrorOf({ obstacles }: OrderInProgress, t: Strings): string | undefined {
  // Keeps the codes of the obstacles placed at the discount and drops the rest, including those
  // without a place. A discount that is not allowed wins over one that is too big, since making it
  // smaller would not help. Any other code found there gives no text here.
  const codes = obstacles.flatMap(({ code, place }) => (place?.kind === "discount" ? code : []));
  if (codes.includes("discount_not_allowed")) return t.orderDiscountNotAllowed;
  return codes.includes("discount_too_big") ? t.orderDiscountTooBig : undefined;
}

/** What is wrong with a trial day of the order or of one garment. */
export function trialDayErrorOf(
  { today }: OrderInProgress,
  day: BusinessDate | undefined,
  promised: BusinessDate | undefined,
  t: Strings,
): string | undefined {
  // The past is checked first. If today is the 10th, a trial on the 9th is reported as passed
  // whatever day was promised, while the 10th itself goes on to the next check. No day at all
  // skips this test.
  if (day && day < today) return t.orderDayPassed;
  // Every problem found against the promised day gets the same text. When there is none, the empty
  // result is handed on and means no error.
  return trialDateProblem(day, promised) && t.trialAfterReady;
}

/** Discount, dates and label. */
export function OrderDetails({ model }: { readonly model: NewOrderModel }) {
  const { t, language } = useLanguage();
  const { terminal } = useBoot();
  const { brand, zone, order, writer, saving } = model;
  const { promisesDate } = order;
  // The defaults let the amount and the label be compared and shown without checks for undefined.
  const { businessLine, discountAmount = 0, promisedDeliveryDate, trialDate, label = "" } = order.draft;
  // The section is closed at first, and would hide what stops the order.
  const isMistakeIn = (kind: ObstaclePlace["kind"]) => order.obstacles.some(({ place }) => place?.kind === kind);
  // Used twice, for the badge in the summary and for the error at the field, so both appear
  // together.
  const isPromisePassed = isMistakeIn("promised-day");
  // The badge has room for one mistake, and the order of these lines decides which. With both the
  // discount and the trial wrong it names the discount, and the trial follows once that is put
  // right.
  const mistake =
    (isMistakeIn("discount") && t.orderDiscount) ||
    (isPromisePassed && t.orderPromisedDate) ||
    (isMistakeIn("trial") && t.trialGarmentLabel);
  // Only asked when there is no mistake. The promised day does not count, because the summary
  // shows it in full.
  const isSet = discountAmount > 0 || label !== "";
  const { calendarSystem, countryCode } = brand;
  // Common to both date pickers, so they share calendar, zone and limits. `as const` keeps
  // "future" a literal type instead of widening it to string.
  const picker = { calendarSystem, countryCode, zone, bound: "future", disabled: saving } as const;

  // Saves the day in the draft and also remembers, for this terminal, how far ahead it lies. A day
  // three days from now is remembered as that distance, not as a date, and clearing the day passes
  // undefined. Today is worked out anew in the brand's zone when the day is picked.
  function promise(day: BusinessDate | undefined) {
    writer.setHeader({ promisedDeliveryDate: day });
    rememberDeliveryOffset(terminal, day ? daysBetween(todayBusinessDate(zone), day) : undefined);
  }
  // The trial day has its own database function and so goes through `writer.write` instead of
  // `setHeader`.
  const setTrial = (day: BusinessDate | undefined) =>
    void writer.write("the trial date could not be saved", (database, id) => setDraftTrialDate(database, id, day));

  // The promised day is shown only if the order promises one, and the trial day only once a
  // business line is chosen that offers trials. The ids sit on wrappers, so the one for the
  // discount exists even when `Discount` renders nothing.
  return (
    <details
      className="group/details scroll-my-near"
      // In a low window what it unfolds would lie below the edge.
      onToggle={({ currentTarget }) => currentTarget.open && currentTarget.scrollIntoView({ block: "nearest" })}
    >
      <summary className="flex min-h-6 list-none flex-wrap items-center gap-near rounded-chip font-label">
        <span className="mirrored">
          <ChevronRight className="size-4 transition-[rotate] duration-(--motion-float) group-open/details:rotate-90" />
        </span>
        {t.orderDetailsSection}
        {mistake ? (
          <Badge variant="destructive">{mistake}</Badge>
        ) : (
          isSet && <Badge variant="secondary">{t.orderDetailsSet}</Badge>
        )}
        {/* It may be the last order's, and nobody unfolds the section to find that out. */}
        {promisesDate && promisedDeliveryDate && (
          <span className="ms-auto text-xs">
            <span className="text-muted-foreground">{t.orderPromisedDate}</span>{" "}
            <bdi>{weekdayDayText(promisedDeliveryDate, brand, language)}</bdi>
          </span>
        )}
      </summary>
      <div className="grid gap-near pt-near">
        <div id={DISCOUNT_ID} className="empty:hidden">
          <Discount model={model} />
        </div>
        {promisesDate && (
          <div id={PROMISED_DAY_ID}>
            <Field label={t.orderPromisedDate} error={isPromisePassed ? t.orderDayPassed : undefined}>
              <DatePicker {...picker} label={t.orderPromisedDate} value={promisedDeliveryDate} onChange={promise} />
            </Field>
          </div>
        )}
        {businessLine && offersTrial(brand.businessLineWorkflow, businessLine) && (
          <Field
            label={t.trialOrderFormLabel}
            hint={t.trialOrderFormHint}
            error={trialDayErrorOf(order, trialDate, promisedDeliveryDate, t)}
          >
            <DatePicker {...picker} label={t.trialOrderFormLabel} value={trialDate} onChange={setTrial} />
          </Field>
        )}
        <Field label={t.orderLabel} hint={t.orderLabelHint}>
          <Input
            maxLength={MAX_SHORT_TEXT_LENGTH}
            disabled={saving}
            value={label}
            onChange={(event) => writer.setHeader({ label: event.currentTarget.value })}
          />
        </Field>
      </div>
    </details>
  );
}

/**
 * Has three outcomes: a box for those who may give a discount, nothing when they may not and there
 * is no error, and otherwise the forbidden discount with a way to remove it. Without the last, a
 * draft holding such a discount would offer no means here to get rid of it.
 */
function Discount({ model: { brand, order, writer, saving } }: { readonly model: NewOrderModel }) {
  const t = useStrings();
  const { currencyCode } = brand;
  const { discountAmount: amount = 0, unreadDiscount } = order.draft;
  const error = discountErrorOf(order, t);
  // An amount of 0 is shown as an empty box through `amount || undefined`. Emptying the box takes
  // the reverse path: the missing value defaults to 0 and is stored as 0. The unread input is
  // stored in the same call, so amount and input do not drift apart.
  if (order.canDiscount) {
    const label = `${t.orderDiscount} (${SUPPORTED_CURRENCIES[currencyCode].symbol})`;
    return (
      <Field label={label} error={error}>
        <MoneyInput
          label={label}
          currencyCode={currencyCode}
          invalid={error !== undefined}
          disabled={saving}
          value={amount || undefined}
          unread={unreadDiscount}
          onChange={(discountAmount = 0, unread) => writer.setHeader({ discountAmount, unreadDiscount: unread })}
        />
      </Field>
    );
  }
  if (!error) return null;
  // Input that could not be read is shown in preference to the amount. Removal resets both fields,
  // since either one left behind would still be a discount in the draft.
  return (
    <ForbiddenDiscount
      discount={unreadDiscount ?? { amount, currencyCode }}
      disabled={saving}
      onRemove={() => writer.setHeader({ discountAmount: 0, unreadDiscount: undefined })}
    />
  );
}
