/*
 * Computes a store's alerts afresh for each request from its orders, garments, payments and day
 * closings. `raisedAlerts` finds the facts, `visibleAlerts` drops what the person may not see and
 * adds the review and the time of reading, and `openAlerts` leaves out what is reviewed or
 * archived. A review is stored once per alert and holds for everyone, while the seen, read and
 * archived marks belong to one person. Marks and reviews are joined by alert id, so an alert's id
 * must stay the same between requests.
 */
import type { Archive } from "#dev/head-office/archive.ts";
import { brandOf, type DeviceCall, type DeviceRoutes } from "#dev/head-office/devices.ts";
import { canInStore } from "#shared/business/access/capability-checks.ts";
import { formatOrderNumber, formatReceiptNumber } from "#shared/business/orders/order-number.ts";
import { orderTotals } from "#shared/business/orders/order-totals.ts";
import type { Device } from "#shared/collections/device/device.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { ALERT_TYPES, type AlertDefinition } from "#shared/constants/alerts.ts";
import { DAY_MS } from "#shared/constants/durations.ts";
import { appError } from "#shared/errors.ts";
import { z } from "#shared/inputs/zod.ts";
import { businessDateInZone, businessDateRangeInZone } from "#shared/utils/business-date.ts";
import type { Money } from "#shared/utils/money.ts";
import { storeTradingZone } from "#shared/utils/trading-zone.ts";
import { multiplyDivide } from "#shared/utils/whole-numbers.ts";

/**
 * Bounds payments and discounted orders, but not late garments. An alert that falls out of this
 * window also disappears from the history, though its review stays stored.
 */
const LOOK_BACK_MS = 14 * DAY_MS;
/** A percentage of the order's price. */
const LARGE_DISCOUNT = 7;
const MAX_LISTED = 50;

interface RaisedAlert {
  readonly id: string;
  readonly type: keyof typeof ALERT_TYPES;
  readonly createdAt: string;
  readonly params: Readonly<Record<string, string | number>>;
  readonly amount?: Money;
  /**
   * The order concerned. Alerts about a whole day or about late garments have none.
   */
  readonly subjectId?: string;
}

const personSchema = z.object({ userId: z.string() });

/** Alerts are derived from the store's documents. Only who has seen each alert is stored. */
export function alertRoutes(archive: Archive): DeviceRoutes {
  return {
    "GET /v1/sync/alerts/count"({ device, query }) {
      const person = personOf(device, query.get("userId"));
      const open = openAlerts(device, person);
      const critical = open.filter((alert) => alert.critical);
      const { seenAt } = readerOf(person.id);
      // `visibleAlerts` sorts the newest first, so the first critical alert is the latest.
      const [latestCritical] = critical;
      return {
        unseen: open.filter(({ createdAt }) => createdAt > seenAt).length,
        critical: critical.length,
        ...(latestCritical && { latestCritical }),
      };
    },

    "GET /v1/sync/alerts"({ device, query }) {
      const person = personOf(device, query.get("userId"));
      const open = openAlerts(device, person);
      const others = archive
        .all("users")
        .filter(({ id, role }) => id !== person.id && ["brand_admin", "store_manager"].includes(role))
        .flatMap((user) => {
          // Each user's own permissions and marks apply, so the counts can differ between people
          // for the same store.
          const waiting = openAlerts(device, user).filter(({ readAt }) => readAt === undefined);
          const critical = waiting.some((alert) => alert.critical);
          return waiting.length > 0 ? [{ userId: user.id, name: user.name, count: waiting.length, critical }] : [];
        });
      // With 51 open alerts, `branch` holds the newest 50 and `truncated` is true.
      return { branch: open.slice(0, MAX_LISTED), forYou: [], others, truncated: open.length > MAX_LISTED };
    },

    "GET /v1/sync/alerts/history"({ device, query }) {
      const person = personOf(device, query.get("userId"));
      const { archived } = readerOf(person.id);
      // The archived view goes by this person's marks, the default view by reviews from anyone.
      // The list starts from `visibleAlerts` because `openAlerts` drops both sorts.
      const isListed = ({ id, reviewedAt }: { readonly id: string; readonly reviewedAt?: string }) =>
        query.get("view") === "archived" ? archived.includes(id) : reviewedAt !== undefined;
      const items = visibleAlerts(device, person).filter(isListed);
      return { items: items.slice(0, MAX_LISTED), truncated: items.length > MAX_LISTED };
    },

    "POST /v1/sync/alerts/seen"({ device, body }) {
      const person = personOf(device, personSchema.parse(body).userId);
      // A commit replaces the whole row, so the old one is spread first. Otherwise the person's
      // read and archived marks would be lost.
      archive.commit([["alert_readers", { ...readerOf(person.id), seenAt: new Date().toISOString() }]]);
      return {};
    },

    "POST /v1/sync/alerts/:id/read": (call) => act(call, (alert, person, now) => markRead(alert.id, person, now)),

    "POST /v1/sync/alerts/:id/archive": (call) =>
      act(call, (alert, person) => {
        const reader = readerOf(person.id);
        archive.commit([["alert_readers", { ...reader, archived: [...reader.archived, alert.id] }]]);
      }),

    "POST /v1/sync/alerts/:id/review": (call) =>
      act(call, (alert, person, now) => {
        // One review closes the alert for everyone, so a second is refused, and so is a review of
        // a kind other than `to_review`.
        if (alert.reviewedAt !== undefined || !alert.canReview) {
          throw appError("STATE_CONFLICT", "The alert has been reviewed.", { collection: "alerts", invariant: "open" });
        }
        // The review takes the alert's id as its own, which is how `visibleAlerts` finds it again.
        const review = { id: alert.id, reviewedAt: now, reviewedById: person.id, reviewedByName: person.name };
        archive.commit([["alert_reviews", review]]);
        markRead(alert.id, person, now);
      }),
  };

  // Runs a change on one alert for the person named in the body. An alert that this person may not
  // see gives the same error as an unknown id, and then nothing is written.
  function act(
    { device, named, body }: DeviceCall,
    change: (alert: ReturnType<typeof visibleAlerts>[number], person: User, now: string) => void,
  ) {
    const person = personOf(device, personSchema.parse(body).userId);
    const find = () => visibleAlerts(device, person).find(({ id }) => id === named["id"]);
    const alert = find();
    if (!alert) throw appError("RECORD_NOT_FOUND", "There is no such alert.", { collection: "alerts" });
    change(alert, person, new Date().toISOString());
    // Looked up again so that the answer carries the new marks. The alert is still found after
    // archiving or reviewing, because `visibleAlerts` keeps both.
    return find();
  }

  function markRead(alertId: string, { id }: User, now: string): void {
    const reader = readerOf(id);
    archive.commit([["alert_readers", { ...reader, readAt: { ...reader.readAt, [alertId]: now } }]]);
  }

  // A person of another brand is answered like an unknown one, so a terminal reaches only people
  // of its own brand.
  function personOf(device: Device, userId: string | null): User {
    const user = archive.get("users", userId ?? "");
    if (user?.brandId === device.brandId) return user;
    throw appError("RECORD_NOT_FOUND", "There is no such person.", { collection: "users", id: userId });
  }

  // A person without a row gets these defaults. Nothing is stored until the first mark is
  // committed.
  function readerOf(id: string) {
    return archive.get("alert_readers", id) ?? { id, seenAt: "", readAt: {}, archived: [] };
  }

  function openAlerts(device: Device, person: User) {
    const { archived } = readerOf(person.id);
    return visibleAlerts(device, person).filter(
      (alert) => alert.reviewedAt === undefined && !archived.includes(alert.id),
    );
  }

  function visibleAlerts(device: Device, person: User) {
    const { readAt } = readerOf(person.id);
    const store = { id: device.storeId, brandId: device.brandId };
    const roleConfigs = archive.all("role_configs");
    return raisedAlerts(archive, device)
      .flatMap((alert) => {
        const { kind, critical, capability }: AlertDefinition = ALERT_TYPES[alert.type];
        // An alert type without a capability is visible to any person of the brand.
        if (capability && !canInStore(person, capability, store, roleConfigs)) return [];
        const review = archive.get("alert_reviews", alert.id);
        const read = readAt[alert.id];
        return [
          {
            ...alert,
            kind,
            critical,
            canReview: kind === "to_review",
            ...(read !== undefined && { readAt: read }),
            ...(review && { ...review, resolvedAt: review.reviewedAt }),
          },
        ];
      })
      .sort((a, b) => (a.createdAt < b.createdAt ? 1 : -1));
  }
}

function raisedAlerts(archive: Archive, device: Device): RaisedAlert[] {
  const now = new Date();
  // Timestamps are compared as text, which works because ISO strings in UTC sort by time.
  const since = new Date(now.getTime() - LOOK_BACK_MS).toISOString();
  const store = archive.get("stores", device.storeId);
  const zone = storeTradingZone(brandOf(archive, device), store ?? {});
  // Days follow the store's trading zone, so a payment near midnight counts for the store's own
  // date and not for the UTC one.
  const dayOf = (instant: string) => businessDateInZone(instant, zone);
  const today = dayOf(now.toISOString());
  const isHere = ({ storeId }: { readonly storeId: string }) => storeId === device.storeId;

  const orders = new Map(
    archive
      .all("orders")
      .filter(isHere)
      .map((order) => [order.id, order]),
  );
  // Collects the promised dates of unfinished garments that are overdue, oldest first. The
  // garment's own date wins over the order's. With neither, today stands in, and the next filter
  // drops it because today is not before today.
  const late = archive
    .all("order_details")
    .filter(
      (garment) => isHere(garment) && ["pending", "with_designer", "returned_from_designer"].includes(garment.status),
    )
    .map((garment) => garment.promisedDeliveryDate ?? orders.get(garment.orderId)?.promisedDeliveryDate ?? today)
    .filter((promised) => promised < today)
    .sort();
  // The window goes by the time of payment, for cancelled payments too.
  const payments = archive.all("payments").filter((payment) => isHere(payment) && payment.paidAt >= since);
  const closed = new Set(
    archive
      .all("day_closings")
      .filter(isHere)
      .map(({ businessDate }) => businessDate),
  );
  // Past days with a payment but no closing. The set reduces several payments on one day to a
  // single alert, and today is left out because it can still be closed.
  const openDays = new Set(
    payments.map(({ paidAt }) => dayOf(paidAt)).filter((day) => day < today && !closed.has(day)),
  );

  // All late garments share one alert: three of them, the oldest promised for the 7th and read on
  // the 10th, give `count` 3 and `oldestDays` 3. Its id contains today's date, so marks and
  // reviews last for that day and a new alert appears on the next. The other ids depend only on
  // the day, payment or order, so their marks persist.
  return [
    ...late.slice(0, 1).map((oldest): RaisedAlert => ({
      id: `garments_late-${today}`,
      type: "garments_late",
      createdAt: businessDateRangeInZone(today, zone).from,
      params: { count: late.length, oldestDays: Math.round((Date.parse(today) - Date.parse(oldest)) / DAY_MS) },
    })),
    ...[...openDays].map((businessDate): RaisedAlert => ({
      id: `day_not_closed-${businessDate}`,
      type: "day_not_closed",
      createdAt: businessDateRangeInZone(businessDate, zone).to,
      params: { businessDate },
    })),
    ...payments.flatMap((payment): RaisedAlert[] =>
      payment.cancelledAt === undefined
        ? []
        : [
            {
              id: `payment_voided-${payment.id}`,
              type: "payment_voided",
              createdAt: payment.cancelledAt,
              params: { paymentNumber: formatReceiptNumber(payment), reason: payment.cancellationReason ?? "" },
              amount: payment.amount,
              subjectId: payment.orderId,
            },
          ],
    ),
    ...[...orders.values()].flatMap((order): RaisedAlert[] => {
      if (!order.discount || order.createdAt < since) return [];
      const garments = archive.all("order_details").filter(({ orderId }) => orderId === order.id);
      const price = orderTotals(order, garments, [], order.discount.currencyCode).computedSubtotal.amount;
      // A discount of 700 on a price of 10,000 gives 7, which just reaches the limit and raises an
      // alert. A price of zero counts as 0 percent, which avoids dividing by zero.
      const percent = price === 0 ? 0 : multiplyDivide(order.discount.amount, 100, price);
      if (percent < LARGE_DISCOUNT) return [];
      return [
        {
          id: `discount_large-${order.id}`,
          type: "discount_large",
          createdAt: order.createdAt,
          params: { orderNumber: formatOrderNumber(order), percent },
          subjectId: order.id,
        },
      ];
    }),
  ];
}
