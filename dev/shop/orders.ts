/*
 * Plays the counter of the sample shop through its trading days. For each order time a business
 * line, a till and a customer are drawn; retail goods are sold, paid and delivered at once, while
 * other lines become garments that are either cancelled or followed through the workshop to
 * pickup. The steps share one Visit, whose order draft is changed in place, and one random source,
 * so adding or moving a draw changes the figures after it. Shelves are filled from the garments'
 * final status, so that step belongs after the orders.
 */
import { type Actor, type Draft, iso, type ShopBuilder } from "#dev/shop/builder.ts";
import { DAY, HOUR, MINUTE, type ShopDay } from "#dev/shop/calendar.ts";
import type { CustomerPool, Customer } from "#dev/shop/customers.ts";
import { type LineDescription, linesOf } from "#dev/shop/description.ts";
import type { Warehouse } from "#dev/shop/goods.ts";
import { fillForm, type FormField, type OrderForm, roundTo } from "#dev/shop/order-form.ts";
import { designFor, isLaneQuestion, type PatternLibrary } from "#dev/shop/patterns.ts";
import type { Staff } from "#dev/shop/staff.ts";
import type { Tender, Till } from "#dev/shop/till.ts";
import type { Workshop } from "#dev/shop/workshop.ts";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { orderTotals } from "#shared/business/orders/order-totals.ts";
import { deriveOrderPaymentStatus } from "#shared/business/payments/payment-figures.ts";
import { resolveFbrStanding, type TicketTaxSnapshot, ticketTaxSnapshot } from "#shared/business/tax/standing.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import type { PricingTier } from "#shared/constants/catalogue.ts";
import { money } from "#shared/utils/money.ts";

/** Only recent orders have drawings, as if the pattern builder had been introduced this long ago. */
const DESIGNS_SINCE = 60 * DAY;
/** A profile is saved when it has at least this many sizes. */
const PROFILE_SIZES = 4;

interface OrderTakingContext {
  readonly brand: Draft<"brands">;
  readonly store: Draft<"stores">;
  readonly devices: readonly Draft<"devices">[];
  readonly staff: Staff;
  readonly forms: Readonly<Partial<Record<BusinessLine, OrderForm>>>;
  readonly patterns: PatternLibrary | undefined;
  readonly warehouse: Warehouse;
  readonly customerPool: CustomerPool;
  readonly workshop: Workshop;
  readonly till: Till;
}

export function takeOrders(shop: ShopBuilder, counter: OrderTakingContext): void {
  const { random, calendar, description, scale, now, since } = shop;
  const { opens, closes } = description.hours;
  for (const day of calendar.days) {
    // The current day passes this test because it has already begun. Its hours that still lie
    // ahead are cut off by the check on each order time below.
    if (!day.isTrading || day.startsAt < since || day.startsAt > now) continue;
    // The count comes before the day's orders, since those orders sell from the same warehouse.
    counter.warehouse.countIfDue(day.startsAt + HOUR);
    // With 10 orders per day in the scale, a day gets between 5 and 15.
    const count = Math.round(scale.ordersPerDay * random.between(0.5, 1.5));
    const times = Array.from({ length: count }, () => day.startsAt + random.between(opens, closes - 0.5) * HOUR);
    // The times are drawn in any order but must be worked through in sequence: order numbers count
    // up, and customers and stock carry over from one order to the next.
    for (const at of times.sort((a, b) => a - b)) {
      if (at <= now) takeOrder(shop, counter, Math.floor(at), day);
    }
  }
}

function takeOrder(shop: ShopBuilder, counter: OrderTakingContext, at: number, day: ShopDay): void {
  const { random, calendar, description } = shop;
  const { brand, store, staff, customerPool, till } = counter;
  const { businessLine, line } = random.weighted(linesOf(description), ({ line: { share } }) => share);

  // One index picks both the till and its cashier, so a cashier stays with one till. The manager
  // stands in at a till that has no cashier.
  const post = random.whole(0, counter.devices.length - 1);
  const [device, cashier] = [counter.devices[post], staff.cashiers[post] ?? staff.manager];
  if (!device) throw new Error("The shop has no till.");
  // In its first weeks a shop meets new people; later most have been there before.
  const returning = Math.min(shop.scale.returning, (at - shop.since) / (40 * DAY));
  const isGoods = businessLine === "retail";
  // The customer is dated three minutes before the order, so a newly made customer record is older
  // than the order that points to it.
  const arrivedAt = at - 3 * MINUTE;
  // A shop without walk-ins draws no number, so that its other figures stay.
  const customer =
    isGoods && shop.scale.walkIns > 0 && random.chance(shop.scale.walkIns)
      ? customerPool.walkIn(arrivedAt, device, cashier)
      : customerPool.next(line.customers, arrivedAt, device, cashier, returning);

  const isRush = !isGoods && random.chance(0.08);
  // For a line that takes 10 days, a rush order is promised after 5 days and a normal one after 8
  // to 13. At least one day is always added, and whenOpen then has the last word on the time.
  const promisedAt = calendar.whenOpen(
    day.startsAt +
      17 * HOUR +
      Math.max(1, Math.round(line.daysToMake * (isRush ? 0.5 : random.between(0.8, 1.3)))) * DAY,
  );
  // The number is raised on the device draft itself before it is used, so a till that last issued
  // 41 gives 42 here and the next order on it gets 43.
  const order = shop.add("orders", at, cashier, {
    storeId: store.id,
    clientOrderId: random.id(at),
    businessLine,
    deviceId: device.id,
    deviceCode: device.deviceCode,
    orderNumber: ++device.lastIssuedOrderNumber,
    trackingToken: random.symbols(26),
    customerId: customer.record.id,
    customerName: customer.record.name,
    customerPhone: customer.record.phone,
    createdById: cashier.id,
    ...(!isGoods && { promisedDeliveryDate: calendar.dayOf(promisedAt).date }),
    paymentStatus: "unpaid",
  });
  // The tax snapshot is taken once per visit and spread into each row, so all rows of an order
  // carry the same tax terms.
  const visit: Visit = {
    shop,
    counter,
    order,
    line,
    customer,
    at,
    promisedAt,
    cashier,
    tier: isRush ? "rush" : "normal",
    taxSnapshot: ticketTaxSnapshot({ standing: resolveFbrStanding(brand, store), brand, store, businessLine }),
  };

  if (isGoods) {
    const rows = sellGoods(visit);
    const total = orderTotals(order, rows, [], shop.currencyCode).computedTotal.amount;
    // Goods are paid in full one minute after the sale. They need no deposit, workshop or pickup,
    // so the function ends here.
    till.take({ order, total, amount: total, at: at + MINUTE, device, cashier });
    return;
  }

  const garments = Array.from({ length: piecesOf(visit) }, (_, index) => takeGarment(visit, index + 1));
  const step = description.roundSum * shop.minorUnits;
  // This is a function because the totals are needed twice: first for the subtotal that the
  // discount is based on, then again once the discount is on the order.
  const totals = () => orderTotals(order, garments, [], shop.currencyCode);
  // About 7 percent of orders get roughly 8 percent off, rounded to the shop's round sum. If a
  // small order rounds to zero, no discount is stored.
  const discount = random.chance(0.07) ? roundTo(0.08 * totals().computedSubtotal.amount, step) : 0;
  if (discount > 0) order.discount = money(discount, shop.currencyCode);
  const total = totals().computedTotal.amount;

  // Weights of 1, 3 and 1 mean that three orders in five pay half in advance, one pays nothing and
  // one pays everything.
  const depositShare = random.weighted([0, 0.5, 1], (share) => (share === 0.5 ? 3 : 1));
  // The cap at the total keeps the deposit from exceeding the price when rounding lifts it. The
  // balance later is the total less the amount that take returns here.
  const deposit = till.take({
    order,
    total,
    amount: Math.min(total, roundTo(total * depositShare, step)),
    at: at + MINUTE,
    device,
    cashier,
  });
  // One deposit in a hundred is entered a second time a minute later and marked as a mistake. The
  // returned tender is not used, so the balance still counts the deposit once.
  if (deposit.amount > 0 && random.chance(0.01)) till.take({ ...deposit, at: at + 2 * MINUTE, isMistake: true });

  const cancelledAt = calendar.whenOpen(at + random.between(0.5, 2) * HOUR);
  // A cancellation that would fall after the present is dropped, and the order goes on to the
  // workshop like the others.
  if (random.chance(0.02) && cancelledAt <= shop.now) cancel(visit, garments, deposit, cancelledAt);
  else workAndHandOver(visit, garments, total - deposit.amount, { total, device });
}

type Garment = Draft<"order_details">;

interface Visit {
  readonly shop: ShopBuilder;
  readonly counter: OrderTakingContext;
  readonly order: Draft<"orders">;
  readonly line: LineDescription;
  readonly customer: Customer;
  readonly at: number;
  readonly promisedAt: number;
  readonly cashier: Actor;
  readonly tier: PricingTier;
  readonly taxSnapshot: TicketTaxSnapshot | undefined;
}

function takeGarment(visit: Visit, detailNumber: number): Garment {
  const { shop, counter, order, line, customer, at, cashier, tier } = visit;
  const { random, calendar, description } = shop;
  const { businessLine } = order;
  const form = counter.forms[businessLine] ?? [];
  const sizes = new Map<string, number>();
  // fillForm calls answerTo for its answers, and answerTo also notes each size in the map. The map
  // is therefore complete only after this call, and the profile check below depends on it.
  const { appliedAttributes, unitAmount } = fillForm(shop, form, { tier, storeId: order.storeId }, answerTo);

  const profile = customer.profiles.get(businessLine);
  const measurement = profile?.measurements[0];
  // The profile constant was read before this save, so the order that creates a profile does not
  // name it as its source. Later orders of the same customer can.
  if (!profile && sizes.size >= PROFILE_SIZES && random.chance(0.7)) {
    counter.customerPool.saveProfile(customer, businessLine, form, sizes, at, cashier);
  }
  // The trial is set three days before the promised date, so it is offered only when more than six
  // days lie between order and promise.
  const hasTrial = line.workflow?.offersTrial && visit.promisedAt - at > 6 * DAY && random.chance(0.4);
  // The id is made ahead of the garment because the sale of its cloth must already refer to it.
  const id = random.id(at);
  const cloth = chooseCloth(visit, id);
  const garment = shop.add("order_details", at, cashier, {
    id,
    storeId: order.storeId,
    clientOrderDetailId: random.id(at),
    orderId: order.id,
    detailNumber,
    quantity: !cloth && random.chance(0.06) ? 2 : 1,
    pricingTier: tier,
    status: "pending",
    appliedAttributes,
    unitAmount,
    ...visit.taxSnapshot,
    ...(profile &&
      measurement && {
        sourceProfileId: profile.id,
        sourceProfileLabel: profile.label,
        sourceProfileMeasurementId: measurement.id,
      }),
    ...(cloth && { cloth }),
    ...(hasTrial && { trialDate: calendar.dayOf(calendar.whenOpen(visit.promisedAt - 3 * DAY)).date }),
    ...(random.chance(0.12) && { notes: random.pick(description.words.garmentNotes) }),
  });
  // The design is worked out from the garment's stored answers and refers to its id, so the
  // garment has to be added first.
  if (counter.patterns && businessLine === "tappe") saveDesign(visit, garment, counter.patterns);
  return garment;

  function answerTo(formField: FormField): string | number | undefined {
    const { field, description: question } = formField;
    if (question.type === "NUMBER") {
      const size = counter.customerPool.sizeOf(customer, field.id, question);
      sizes.set(field.id, size);
      return size;
    }
    // Choice questions get no answer from here; only sizes and texts are supplied by this
    // function.
    if (question.type === "SELECT") return undefined;
    if (!isLaneQuestion(formField)) return random.pick(question.examples);
    // A lane question must be answered with the code of a strip that exists in the library, or the
    // design could not find its tile.
    return random.pick(counter.patterns?.stripCodes ?? [""]);
  }
}

/**
 * When there are rolls for the line, about 35 percent of garments have no cloth entry, 26 percent
 * (0.65 × 0.4) use the customer's own cloth and 39 percent take cloth from stock. Only the last
 * case makes a sale in the warehouse.
 */
function chooseCloth({ shop, counter, order, at, cashier }: Visit, garmentId: string): Draft<"order_details">["cloth"] {
  const { random, description } = shop;
  const rolls = counter.warehouse.clothFor(order.businessLine);
  if (rolls.length === 0 || random.chance(0.35)) return undefined;
  if (random.chance(0.4)) return { kind: "own", note: description.words.ownCloth };
  const roll = random.pick(rolls);
  const sale = { at, by: cashier, sourceId: garmentId, referenceNumber: formatOrderNumber(order) };
  const { goodsLine } = counter.warehouse.sell(roll, counter.warehouse.usualQuantity(roll), sale);
  return { kind: "stock", ...goodsLine };
}

function saveDesign(
  { shop, order, at, cashier }: Visit,
  garment: Draft<"order_details">,
  patterns: PatternLibrary,
): void {
  // The result is false for an order older than the limit and null when no design comes out; both
  // end without a record.
  const content = at >= shop.now - DESIGNS_SINCE && designFor(patterns, garment);
  if (!content) return;
  shop.add("garment_designs", at, cashier, {
    ...content,
    storeId: garment.storeId,
    orderId: order.id,
    orderDetailId: garment.id,
    designRevision: 1,
    cause: "order",
    createdById: cashier.id,
    createdByName: cashier.name,
  });
}

/** Follows the garments through the workshop until the customer has them. */
function workAndHandOver(
  visit: Visit,
  garments: readonly Garment[],
  balance: number,
  { total, device }: Pick<Tender, "total" | "device">,
): void {
  const { shop, counter, order, line, at: takenAt, promisedAt, cashier } = visit;
  const { random, calendar } = shop;
  // Each garment goes through the workshop by itself and comes back with the time it was ready, or
  // without one if it is not finished.
  const ready = garments.map((garment) => counter.workshop.finish({ garment, line, takenAt, promisedAt, cashier }));
  // A missing time counts as Infinity, so a single unfinished garment holds back the whole order:
  // nothing is delivered and the balance stays open.
  const lastReadyAt = Math.max(...ready.map((readyAt) => readyAt ?? Infinity));
  if (lastReadyAt === Infinity) return;

  // The weights are 60, 30, 8 and 1.5, so most customers come within a day and a half and a few
  // wait up to 90 days. A pickup is counted from the last garment.
  const daysUntilPickup = random.weighted([1.5, 6, 25, 90], (days) => ({ 1.5: 60, 6: 30, 25: 8 })[days] ?? 1.5);
  const collectedAt = calendar.whenOpen(lastReadyAt + random.between(0.1, daysUntilPickup) * DAY);
  for (const garment of garments) {
    const changes = { status: "delivered", deliveredAt: iso(collectedAt) } as const;
    shop.change(garment, collectedAt, cashier, changes);
  }
  counter.till.take({ order, total, amount: balance, at: collectedAt, device, cashier });
}

function cancel(
  { shop, counter, order, cashier }: Visit,
  garments: readonly Garment[],
  deposit: Tender,
  at: number,
): void {
  const cancellation = { cancelledAt: iso(at), cancellationReason: shop.description.words.orderCancelled };
  // The payment status is derived from a total of zero against the deposit that was paid, since
  // nothing is owed any more.
  shop.change(order, at, cashier, { ...cancellation, paymentStatus: deriveOrderPaymentStatus(0, deposit.amount) });
  for (const garment of garments) {
    shop.change(garment, at, cashier, { ...cancellation, status: "cancelled" });
    // Garments without cloth, or with the customer's own, have no sale movement, so undefined is
    // passed for them.
    counter.warehouse.takeBack(garment.cloth?.saleMovementId, at, cashier);
  }
  // The tender copies the deposit, so the refund has the same amount, till and cashier, and it
  // names the deposit it pays back.
  if (deposit.amount > 0) counter.till.take({ ...deposit, total: 0, at, refunds: deposit });
}

const piecesOf = ({ shop, line }: Visit): number => shop.random.whole(1, line.pieces + shop.scale.extraPieces);

function sellGoods(visit: Visit): Draft<"order_details">[] {
  const { shop, counter, order, at, cashier, taxSnapshot } = visit;
  const { random } = shop;
  const { warehouse } = counter;
  // The set removes articles drawn twice, so three draws with one repeat give two rows. Numbering
  // starts after that, which leaves no gaps in the detail numbers.
  const basket = new Set(Array.from({ length: piecesOf(visit) }, () => random.pick(warehouse.articles)));
  return [...basket].map((article, index) => {
    const id = random.id(at);
    const sale = { at, by: cashier, sourceId: id, referenceNumber: formatOrderNumber(order) };
    const { goodsLine, amount } = warehouse.sell(article, warehouse.usualQuantity(article), sale);
    // The row quantity stays 1 because the quantity sold is handled by the warehouse, and the
    // amount it returns already covers the whole row.
    return shop.add("order_details", at, cashier, {
      id,
      storeId: order.storeId,
      clientOrderDetailId: random.id(at),
      orderId: order.id,
      detailNumber: index + 1,
      quantity: 1,
      pricingTier: "normal",
      status: "delivered",
      deliveredAt: iso(at),
      appliedAttributes: [],
      unitAmount: money(amount, shop.currencyCode),
      goodsLine,
      ...taxSnapshot,
    });
  });
}

/** Puts the garments that are waiting for their customers into bins. */
export function fillShelves({ documents, random }: ShopBuilder, storeId: string): void {
  // A shelf's id is listed once for each garment it can hold: a capacity of 8 gives eight entries.
  const free = documents.shelves
    .filter((shelf) => shelf.storeId === storeId)
    .flatMap(({ id, capacity }) => Array.from({ length: capacity }, () => id));
  for (const garment of documents.order_details) {
    if (garment.status !== "ready_for_delivery") continue;
    // Removing the entry uses up one place, so no shelf is filled beyond its capacity. When no
    // place is left, splice returns nothing and the garment stays without a shelf.
    const [shelfId] = free.splice(random.whole(0, free.length - 1), 1);
    if (shelfId !== undefined) garment.shelfId = shelfId;
  }
}
