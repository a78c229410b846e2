import { ALERT_TYPES, type AlertDefinition, type AlertType } from "#shared/constants/alerts.ts";
import { SUPPORTED_CURRENCIES } from "#shared/constants/currencies.ts";
import { HOUR_MS, MINUTE_MS } from "#shared/constants/durations.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";
import type { TradingZone } from "#shared/utils/trading-zone.ts";
import type { TillAlert } from "#ui/features/alerts/till-alert.ts";
import { hrefOfView } from "#ui/routes/asked-view.ts";
import { pathTo, ROUTES } from "#ui/routes/route-table.ts";
import { fill, plural } from "#ui/strings/fill.ts";
import type { Strings } from "#ui/strings/string-table.ts";
import { formatMoney } from "#ui/utils/amounts.ts";
import { type BrandDateSettings, dayIn, dayText } from "#ui/utils/brand-dates.ts";

export interface AlertWordingContext extends BrandDateSettings {
  readonly t: Strings;
  readonly language: LanguageCode;
  /** The name of the store that this till is paired to. */
  readonly branchName: string;
  readonly zone: TradingZone | undefined;
  readonly now: number;
}

interface AlertSentence {
  readonly title: string;
  readonly detail?: string;
}

interface AlertLink {
  readonly href: string;
  readonly label: string;
}

/** Must not throw on what head office sent: the banner shows it above every screen. */
export function alertSentence(alert: TillAlert, context: AlertWordingContext): AlertSentence {
  const { t, language, branchName: branch } = context;
  const { type, params } = alert;
  if (!isBranchType(type)) return { title: t.alTitle };

  const text = (name: string) => String(params[name] ?? "");
  const counted = (one: string, other: string) =>
    fill(plural(language, Number(params["count"] ?? 0), one, other), { branch });
  const amount = amountText(alert);
  const days = text("oldestDays");
  const date = businessDateText(text("businessDate"), context);
  const orderNumber = text("orderNumber");

  switch (type) {
    case "garments_late":
      return {
        title: counted(t.alGarmentsLateOne, t.alGarmentsLateOther),
        ...(days !== "" && {
          detail: fill(plural(language, Number(days), t.alGarmentsLateDetailOne, t.alGarmentsLateDetail), { days }),
        }),
      };
    case "trial_missed":
      return { title: counted(t.alTrialsMissedOne, t.alTrialsMissedOther) };
    case "day_not_closed":
      return { title: fill(t.alDayNotClosed, { branch, date }) };
    case "cash_mismatch":
      return { title: fill(text("direction") === "over" ? t.alCashOver : t.alCashShort, { branch, date, amount }) };
    case "low_stock":
      return { title: counted(t.alLowStockOne, t.alLowStockOther) };
    case "payment_voided":
      return {
        title: fill(t.alPaymentVoided, { branch, amount, paymentNumber: text("paymentNumber") }),
        ...(text("reason").trim() !== "" && { detail: fill(t.alVoidReason, { reason: text("reason") }) }),
      };
    case "refund_large":
      return { title: fill(t.alRefundLarge, { branch, amount }) };
    case "discount_large":
      return { title: fill(t.alDiscountLarge, { branch, orderNumber, percent: text("percent") }) };
    case "cancelled_after_payment":
      return {
        title:
          text("scope") === "garment"
            ? fill(t.alCancelledGarment, { branch, orderNumber, detailNumber: text("detailNumber") })
            : fill(t.alCancelledOrder, { branch, orderNumber }),
      };
    case "till_silent":
      return {
        title: fill(t.alTillSilent, { branch, deviceCode: text("deviceCode"), hours: text("hours") }),
        detail: t.alTillSilentDetail,
      };
    case "attendance_open_punch":
      return { title: fill(t.alOpenPunch, { branch }) };
    case "attendance_missed_shift":
      return { title: fill(t.alMissedShift, { branch }) };
    default:
      return type satisfies never;
  }
}

/** The link is offered whatever the person's capabilities: the route's guard then names what they lack. */
export function alertAction(
  { type, subjectId, params }: TillAlert,
  deviceId: string | undefined,
  t: Strings,
): AlertLink | undefined {
  if (!isBranchType(type)) return undefined;
  const { action }: AlertDefinition = ALERT_TYPES[type];
  switch (action) {
    case "order":
      if (!subjectId) return undefined;
      return { href: pathTo(ROUTES.orderSummary, { orderId: subjectId }), label: t.alActOrder };
    case "day_closing": {
      const { path } = ROUTES.dayClosing;
      const day = params["businessDate"];
      return { href: day === undefined ? path : hrefOfView(path, String(day)), label: t.tlAlActDayClose };
    }
    case "garments_late":
      return { href: hrefOfView(ROUTES.garments.path, "overdue"), label: t.tlAlActGarments };
    case "trials_missed":
      return { href: hrefOfView(ROUTES.trials.path, "missed"), label: t.trialsOpen };
    case "devices":
      return deviceId && subjectId === deviceId ? { href: ROUTES.sync.path, label: t.tlAlActSync } : undefined;
    default:
      return undefined;
  }
}

/** "Yesterday" means 24 to 48 hours ago, not the previous calendar day. */
export function alertTime(instant: string, context: AlertWordingContext): string {
  const { t, language, zone, now } = context;
  const elapsed = now - Date.parse(instant);
  if (Number.isNaN(elapsed)) return "";
  if (elapsed < MINUTE_MS) return t.alTimeJustNow;
  if (elapsed < HOUR_MS) {
    return plural(language, Math.floor(elapsed / MINUTE_MS), t.alTimeMinutesOne, t.alTimeMinutesOther);
  }
  if (elapsed < 24 * HOUR_MS) {
    return plural(language, Math.floor(elapsed / HOUR_MS), t.alTimeHoursOne, t.alTimeHoursOther);
  }
  return elapsed < 48 * HOUR_MS ? t.alTimeYesterday : dayIn(context, zone, instant);
}

type BranchType = {
  [Type in AlertType]: (typeof ALERT_TYPES)[Type]["audience"] extends "branch" ? Type : never;
}[AlertType];

const DEFINITIONS: Readonly<Record<string, AlertDefinition>> = ALERT_TYPES;
const isBranchType = (type: string): type is BranchType => DEFINITIONS[type]?.audience === "branch";

const amountText = ({ amount }: TillAlert): string =>
  amount && Object.hasOwn(SUPPORTED_CURRENCIES, amount.currencyCode) ? formatMoney(amount) : "";

function businessDateText(value: string, brand: BrandDateSettings): string {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(value)) return value;
  try {
    return dayText(value, brand);
  } catch {
    // An impossible day, such as 2026-02-30.
    return value;
  }
}
