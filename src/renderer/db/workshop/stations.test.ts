import { firstValueFrom, lastValueFrom, type Observable } from "rxjs";
import { beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { DesignerPayCorrection } from "#shared/collections/designer-pay-correction/designer-pay-correction.schema.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { businessDateInZone, shiftBusinessDate } from "#shared/utils/business-date.ts";
import { money } from "#shared/utils/money.ts";
import { readPullState, writePullState } from "#ui/db/replication/pull-state.ts";
import { REPLICATION_TABLE } from "#ui/db/store/internal-tables.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BIN, openTestWorkshop, personFor, workFor, WORKSHOP_CONTEXT, WORKFLOW } from "#ui/db/testing/workshop.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { designerBoard$, type DesignerBoardQuery } from "#ui/db/workshop/designer-board.ts";
import { heldBacklog$, pooledGarments$, returnedFromArtisan$ } from "#ui/db/workshop/garment-counts.ts";
import { garmentList$, type GarmentListQuery } from "#ui/db/workshop/garment-list.ts";
import { garmentsInStatuses$ } from "#ui/db/workshop/garments-in-shop.ts";
import { prepareStations$ } from "#ui/db/workshop/prepare-stations.ts";
import { assignableRoster$ } from "#ui/db/workshop/roster.ts";

const { brandId, storeId, currencyCode } = WORKSHOP_CONTEXT;
const zone = { kind: "offset", minutes: 210 } as const;
const station = { brandId, storeId, workflow: WORKFLOW, currencyCode, zone, thisDeviceId: "T1", term: "" };

const today = businessDateInZone(new Date().toISOString(), zone);
const day = (offset: number) => shiftBusinessDate(today, offset);
const days = (from: number, to = from) => ({ from: day(from), to: day(to) });
const at = (offset: number, second = 0) => new Date(Date.parse(day(offset)) + (8 * 3600 + second) * 1000).toISOString();

let database: TillDatabase;
let ordersTaken = 0;

beforeEach(async () => {
  ({ database } = await openTestWorkshop());
  ordersTaken = 0;
});

/** An order of one garment, numbered T1-1, T1-2 and so on. Without a date it is taken today, after the one before. */
async function take(id: string, fields: Partial<OrderDetail> = {}, orderFields: Partial<Order> = {}) {
  const orderNumber = ++ordersTaken;
  const { order, garment } = workFor(id, "womens", { detailNumber: 1, createdAt: at(0, orderNumber), ...fields });
  await database.orders.insert({ ...order, deviceCode: "T1", orderNumber, ...orderFields });
  await database.order_details.insert(garment);
}

/** Many garments of one order. */
async function takeMany(id: string, count: number, fields: Partial<OrderDetail>, orderFields: Partial<Order> = {}) {
  await take(id, fields, orderFields);
  const more = Array.from({ length: count - 1 }, (_, index) => ({
    ...workFor(`${id}-${index}`, "womens", { createdAt: at(0, ordersTaken), ...fields }).garment,
    orderId: id,
    detailNumber: Math.min(index + 2, 999),
  }));
  await database.order_details.bulkInsert(more);
}

const heldBy = (designerId: string, designerRole: OrderDetail["designerRole"] = "hand_designer") =>
  ({ status: "with_designer", designerId, designerRole }) as const;

const addSpell = (id: string, fields: Partial<DesignerAssignment>) =>
  database.designer_assignments.insert(documentFor("designer_assignments", { id, brandId, storeId, ...fields }));

const idsOf = (rows: readonly { readonly id: string }[] | undefined) => rows?.map(({ id }) => id);

function follow<T>(stream$: Observable<T>): () => T | undefined {
  let latest: T | undefined;
  const subscription = stream$.subscribe((value) => (latest = value));
  onTestFinished(() => subscription.unsubscribe());
  return () => latest;
}

describe("the designer board", () => {
  const board$ = (query: Partial<DesignerBoardQuery> = {}) =>
    designerBoard$(database, { ...station, path: "hand", range: days(-29, 0), today, ...query });
  const board = (query?: Partial<DesignerBoardQuery>) => firstValueFrom(board$(query));

  test.each<[Partial<DesignerBoardQuery>, withArtisan: string[], waiting: string[]]>([
    [{}, ["late", "rush"], ["held", "cut"]],
    [{ path: "cutting" }, ["cutting"], []],
    [{ path: "digital" }, ["drawing", "stepless"], ["held", "uncut", "cut", "pooled"]],
    [{ designerId: "bahar" }, ["rush"], ["held", "cut"]],
    [{ overdueOnly: true }, ["late"], []],
    [{ dueRange: days(0) }, ["rush"], []],
    [{ tiers: ["rush"] }, ["rush"], []],
    [{ businessLines: ["mens"] }, [], ["cut"]],
    [{ term: "2" }, ["rush"], []],
    [{ term: "nobody" }, [], []],
  ])("the filters %j put the right garments in each lane", async (query, withArtisan, waiting) => {
    await take("late", { ...heldBy("ali"), promisedDeliveryDate: day(-1) });
    await take("rush", { ...heldBy("bahar"), pricingTier: "rush" }, { promisedDeliveryDate: today });
    await take("cutting", heldBy("cutter", "master"), { businessLine: "mens" });
    await take("drawing", heldBy("dara", "digital_designer"));
    await take("held");
    await take("uncut", {}, { businessLine: "mens" });
    await take("cut", { cutAt: at(0) }, { businessLine: "mens" });
    await take("pooled", { readyForDesignAt: at(0) });
    await take("laundry", {}, { businessLine: "cleaning" });
    await take("stepless", heldBy("carl", "digital_designer"), { businessLine: "cleaning" });
    const lanes = await board(query);
    expect([idsOf(lanes.withArtisan), idsOf(lanes.waiting), lanes.restOfTicket]).toEqual([withArtisan, waiting, []]);
  });

  test("a ticket brings its garments of every status, and one of another holder is in no lane", async () => {
    await takeMany("order", 3, heldBy("ali"));
    await database.order_details.modify("order-0", (garment) => ({ ...garment, status: "delivered" }));
    await database.order_details.modify("order-1", (garment) => ({ ...garment, designerId: "bahar" }));
    const { withArtisan, restOfTicket, ticket } = await board({ term: " t1-0001 ", designerId: "ali" });
    expect([idsOf(withArtisan), idsOf(restOfTicket), ticket.kind]).toEqual([["order"], ["order-0"], "here"]);
    expect(idsOf((await board({ term: "T1-1-3" })).withArtisan)).toEqual(["order-1"]);
  });

  test("old garments do not push out the work of another status or path", async () => {
    await takeMany("forgotten", 400, { createdAt: at(-90) }, { businessLine: "cleaning" });
    await takeMany("sewing", 400, { ...heldBy("ali"), createdAt: at(-9) });
    await take("cutting", heldBy("cutter", "master"), { businessLine: "mens" });
    await takeMany("waiting", 51, {});
    const hand = await board();
    expect([hand.withArtisan.length, hand.withArtisanCount, hand.capped]).toEqual([50, 400, true]);
    const cutting = await board({ path: "cutting" });
    expect([idsOf(cutting.withArtisan), cutting.capped]).toEqual([["cutting"], false]);
    expect((await board({ path: "digital" })).capped).toBe(false);
  });

  test("follows a garment from lane to lane, and shows it only once its order has arrived", async () => {
    await take("shirt");
    const latest = follow(board$());
    await vi.waitFor(() => expect(idsOf(latest()?.waiting)).toEqual(["shirt"]));
    const early = workFor("early", "womens", heldBy("ali"));
    await database.order_details.insert(early.garment);
    await database.order_details.modify("shirt", (garment) => ({ ...garment, ...heldBy("ali"), version: 2 }));
    await vi.waitFor(() => expect([idsOf(latest()?.withArtisan), latest()?.waiting]).toEqual([["shirt"], []]));
    await database.orders.insert(early.order);
    await database.orders.modify("shirt", (order) => ({ ...order, promisedDeliveryDate: today }));
    await vi.waitFor(() => expect(latest()?.withArtisan.at(-1)?.dueDate).toBe(today));
    expect(idsOf(latest()?.withArtisan)).toEqual(["early", "shirt"]);
  });

  test("an artisan's figures count the period's finished steps, with the corrections of those steps", async () => {
    const done = { designerId: "ali", outcome: "completed", commissionAmount: money(500, "IRT") } as const;
    await addSpell("recent", { ...done, endedAt: at(-29) });
    await addSpell("old", { ...done, endedAt: at(-40) });
    await addSpell("elsewhere", { ...done, endedAt: at(0), storeId: "bazaar" });
    await addSpell("taken-back", { designerId: "ali", outcome: "cancelled", endedAt: at(0) });
    const correct = (id: string, step: string, amount: number, fields: Partial<DesignerPayCorrection>) =>
      database.designer_pay_corrections.insert(
        documentFor("designer_pay_corrections", {
          id,
          brandId,
          storeId,
          designerId: "ali",
          designerAssignmentId: step,
          amount: money(amount, "IRT"),
          ...fields,
        }),
      );
    await correct("a", "recent", 30, { type: "deduction" });
    await correct("b", "recent", 7, { type: "bonus", cancelledAt: at(0) });
    await correct("c", "old", 100, { type: "bonus" });
    await take("shirt", heldBy("ali"));

    expect((await board()).artisans).toMatchObject([
      { user: { id: "ali" }, holdingNow: 1, finished: 1, earned: { amount: 470 }, rateOverridesBrand: false },
      { user: { id: "bahar" }, holdingNow: 0, finished: 0, earned: { amount: 0 }, rateOverridesBrand: true },
    ]);
    expect((await board({ range: days(-40, -30) })).artisans[0]).toMatchObject({
      finished: 1,
      earned: { amount: 600 },
    });
    expect((await board({ range: days(-5, 0) })).artisans[0]).toMatchObject({ finished: 0 });
  });

  test("the artisans' figures are right although the clock was ahead when they were first read", async () => {
    await addSpell("done", { designerId: "ali", outcome: "completed", endedAt: at(-1) });
    vi.useFakeTimers({ toFake: ["Date"], now: Date.parse(at(90)) });
    onTestFinished(() => void vi.useRealTimers());
    await board({ range: days(61, 90) });
    vi.useRealTimers();
    expect((await board()).artisans[0]).toMatchObject({ finished: 1 });
  });

  test("hand-backs are counted by distinct designer since the garment last entered the pool, however much other work was finished", async () => {
    await database.users.insert(personFor("dena", "digital_designer"));
    await take("stuck", { readyForDesignAt: at(-3) });
    await take("sent-again", { readyForDesignAt: at(-1) });
    const handBack = (orderDetailId: string, designerId: string, endedAt: string, notes: string) =>
      addSpell(`${orderDetailId} ${endedAt}`, { orderDetailId, designerId, endedAt, notes, outcome: "released" });
    await handBack("stuck", "dara", at(-2, 1), "Too fine");
    await handBack("stuck", "dara", at(-2, 2), " ");
    await handBack("stuck", "dena", at(-2, 3), "No such tile");
    await handBack("sent-again", "dara", at(-2), "Unclear");
    const finished = documentFor("designer_assignments", {
      id: "",
      brandId,
      storeId,
      outcome: "completed",
      endedAt: at(-99),
    });
    await database.designer_assignments.bulkInsert(
      Array.from({ length: 20_001 }, (_, id) => ({ ...finished, id: `${id}` })),
    );

    const { declines } = await board({ path: "digital" });
    expect(Object.fromEntries(declines)).toEqual({
      stuck: { decliners: 2, quarantined: true, reasons: ["No such tile", "Too fine"] },
      "sent-again": { decliners: 0, quarantined: false, reasons: ["Unclear"] },
    });
    expect((await board()).declines.size).toBe(0);
  });
});

test("the roster holds the active artisans of this branch, by name", async () => {
  await database.users.bulkInsert([
    personFor("z10", "master", { name: "Zed 10" }),
    personFor("z2", "master", { name: "zed 2" }),
    personFor("left", "master", { active: false }),
    personFor("away", "master", { storeIds: ["bazaar"] }),
  ]);
  const { master, digital } = await firstValueFrom(assignableRoster$(database, station));
  expect([master, digital].map((entries) => entries.map(({ user }) => user.id))).toEqual([
    ["cutter", "cutter2", "z2", "z10"],
    ["dara"],
  ]);
});

describe("the garment list", () => {
  const open = { statuses: [], businessLines: [], tiers: [], release: null, takenRange: null, dueRange: null };
  const list$ = (query: Partial<GarmentListQuery> = {}) =>
    garmentList$(database, { ...station, ...open, quarantined: null, ...query });
  const list = (query?: Partial<GarmentListQuery>) => firstValueFrom(list$(query));

  async function takeOneOfEach() {
    await take("old", { createdAt: at(-1), readyForDesignAt: at(-1) });
    await take("held", { quantity: 3, pricingTier: "rush" });
    await take("sewing", heldBy("ali"), { businessLine: "mens", promisedDeliveryDate: day(2) });
    await take("gone", { status: "delivered", readyForDesignAt: at(0) });
    await take("dropped", { status: "cancelled", readyForDesignAt: at(0) });
    await take("goods", { status: "delivered" }, { businessLine: "retail" });
  }

  test.each<[Partial<GarmentListQuery>, string[]]>([
    [{}, ["dropped", "gone", "sewing", "held", "old"]],
    [{ release: "held", takenRange: days(0) }, ["held"]],
    [{ release: "held", statuses: ["delivered"] }, []],
    [{ release: "released" }, ["gone", "old"]],
    [{ release: "released", statuses: ["pending", "with_designer"] }, ["old"]],
    [{ release: "released", quarantined: ["old"] }, ["old"]],
    [{ quarantined: [] }, []],
    [{ takenRange: days(-1) }, ["old"]],
    [{ dueRange: days(2) }, ["sewing"]],
    [{ tiers: ["rush"] }, ["held"]],
    [{ businessLines: ["mens"] }, ["sewing"]],
    [{ term: "T1-4" }, ["gone"]],
    [{ term: "4" }, ["gone"]],
    [{ term: "4", release: "held" }, []],
  ])("the filters %j list the right garments", async (query, ids) => {
    await takeOneOfEach();
    expect(idsOf((await list(query)).rows)).toEqual(ids);
  });

  test.each([
    ["T1-1", [{ kind: "taken_other_day", createdAt: at(-1) }, { kind: "in_pool" }]],
    ["T1-2", []],
    ["T1-3-1", [{ kind: "with_designer" }]],
    ["T1-6", [{ kind: "not_design_line", line: "retail" }]],
    ["T1-99", []],
  ])("says why %s is not among today's held garments", async (term, reasons) => {
    await takeOneOfEach();
    expect((await list({ term, release: "held", takenRange: days(0) })).ticketReasons).toEqual(reasons);
  });

  test("sums the rows that are shown, and names their bins", async () => {
    await takeOneOfEach();
    await take("ready", { status: "ready_for_delivery", shelfId: BIN.id });
    const { rows, summary, capped } = await list();
    expect(summary).toEqual({ garmentCount: 6, pieceCount: 8, rushCount: 1, total: money(7000, "IRT") });
    expect([rows[0]?.shelfLabel, rows[1]?.shelfLabel, capped]).toEqual([BIN.label, undefined, false]);
  });

  test("newer goods and garments sent to design do not push held or stuck garments out of the list", async () => {
    await take("held", { createdAt: at(-30) });
    await take("stuck", { createdAt: at(-30), readyForDesignAt: at(-30) });
    await takeMany("goods", 400, { status: "delivered" }, { businessLine: "retail" });
    await takeMany("sent", 400, { status: "delivered", readyForDesignAt: at(0) });
    expect(idsOf((await list({ release: "held" })).rows)).toEqual(["held"]);
    expect(idsOf((await list({ release: "released", quarantined: ["stuck"] })).rows)).toEqual(["stuck"]);
  });

  test.each([null, days(0)])(
    "reads further back until the list is full, and says when it stopped (%j)",
    async (takenRange) => {
      await takeMany("shirts", 51, { status: "delivered" });
      const latest = follow(list$({ takenRange }));
      await vi.waitFor(() => expect(latest()).toMatchObject({ summary: { garmentCount: 50 }, capped: true }));
      await takeMany("goods", 300, { status: "delivered" }, { businessLine: "retail" });
      await take("newest", { status: "cancelled" });
      await vi.waitFor(() => expect(latest()?.rows[0]?.id).toBe("newest"));
      expect(latest()?.rows).toHaveLength(50);
      await takeMany("more goods", 100, { status: "delivered" }, { businessLine: "retail" });
      await vi.waitFor(() => expect(latest()).toMatchObject({ summary: { garmentCount: 1 }, capped: true }));
    },
  );

  test("a newer garment beyond the first short read is still listed before old open work", async () => {
    await takeMany("sewing", 51, heldBy("ali"));
    await take("gone", { status: "delivered" });
    await takeMany("goods", 100, { status: "delivered" }, { businessLine: "retail" });
    expect((await list({ takenRange: days(0) })).rows[0]?.id).toBe("gone");
  });

  test("delivered garments do not push open work out of the list, which is reported as capped only when it is", async () => {
    await take("rush", { createdAt: at(-30), pricingTier: "rush" });
    await takeMany("sewing", 400, heldBy("ali"));
    await takeMany("goods", 400, { status: "delivered" }, { businessLine: "retail" });
    const latest = follow(list$({ tiers: ["rush"] }));
    await vi.waitFor(() => expect(latest()).toMatchObject({ rows: [{ id: "rush" }], capped: false }));
    await database.order_details.modify("sewing", (garment) => ({ ...garment, status: "delivered", version: 2 }));
    await vi.waitFor(() => expect(latest()).toMatchObject({ rows: [{ id: "rush" }], capped: true }));
  });

  test("the counters leave out other lines, and count every garment of a busy season", async () => {
    await takeOneOfEach();
    await takeMany("backlog", 250, { createdAt: at(-2) });
    await takeMany("pooled", 250, { readyForDesignAt: at(0) });
    await take("laundry", { createdAt: at(-2) }, { businessLine: "cleaning" });
    await take("back", { status: "returned_from_designer" });
    expect(await firstValueFrom(heldBacklog$(database, { ...station, from: today }))).toBe(250);
    expect(await firstValueFrom(returnedFromArtisan$(database, station))).toBe(1);
    const pool = await firstValueFrom(pooledGarments$(database, station));
    expect([pool[0]?.id, pool.length]).toEqual(["old", 251]);
  });
});

test("the garments of forty customers with one name are all found, in the shop and after it", async () => {
  for (let at = 10; at < 50; at++) {
    const customerId = `ali-${at}`;
    await database.customers.insert(documentFor("customers", { id: customerId, brandId, name: "Ali", deletedAt: "" }));
    await take(`${at}`, { status: at % 2 ? "delivered" : "pending" }, { customerId });
  }
  await take("other", {});
  await take("gone", { status: "delivered" });
  const query = { ...station, term: "ali" };
  const anything = { statuses: [], businessLines: [], tiers: [], release: null, dueRange: null, quarantined: null };
  for (const takenRange of [null, days(0)]) {
    const { rows } = await firstValueFrom(garmentList$(database, { ...query, ...anything, takenRange }));
    expect(idsOf(rows)).toEqual(Array.from({ length: 40 }, (_, at) => `${49 - at}`));
  }
  const boardOf = (term: string) =>
    firstValueFrom(designerBoard$(database, { ...query, term, path: "hand", range: days(0), today }));
  expect((await boardOf("ali")).waiting).toHaveLength(20);

  await take("renamed", {}, { customerId: "ali-10", customerName: "Aly" });
  expect(idsOf((await boardOf("aly")).waiting)).toEqual(["renamed"]);
});

test("a garment that moves between the shop's statuses is in exactly one of them at any moment", async () => {
  await take("shirt");
  const sewing = follow(garmentsInStatuses$(database, station, ["with_designer"]));
  const seen: string[] = [];
  const inShop$ = garmentsInStatuses$(database, station, ["pending", "with_designer"]);
  const subscription = inShop$.subscribe((rows) => seen.push(rows.map(({ garment }) => garment.status).join()));
  onTestFinished(() => subscription.unsubscribe());
  await vi.waitFor(() => expect(seen).toEqual(["pending"]));
  await database.order_details.modify("shirt", (garment) => ({ ...garment, ...heldBy("ali"), version: 2 }));
  await vi.waitFor(() => expect(sewing()).toHaveLength(1));
  expect(seen).toEqual(["pending", "with_designer"]);
});

test.each([
  [4999, 1],
  [5001, undefined],
])(
  "once replicated, the garments in the shop are read before anybody asks, unless they are thousands (%i)",
  async (count, sewing) => {
    await take("sewing", heldBy("ali"));
    await takeMany("never moved on", count, {});
    const prepared = lastValueFrom(prepareStations$(database, station));
    await database.change([REPLICATION_TABLE], function* () {
      for (const collection of ["orders", "order_details", "designer_assignments"] as const) {
        yield* writePullState({ ...(yield* readPullState(station, collection)), completedAt: at(0) });
      }
    });
    await prepared;
    expect(follow(garmentsInStatuses$(database, station, ["with_designer"]))()?.length).toBe(sewing);
  },
);
