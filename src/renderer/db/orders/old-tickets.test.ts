// @vitest-environment happy-dom
import { firstValueFrom } from "rxjs";
import { expect, test, vi } from "vitest";
import { newId } from "#ui/db/ids.ts";
import { addGarment, amendGarment, type GarmentContext, setGarmentCloth } from "#ui/db/orders/amend-garment.ts";
import { amendOrderHeader } from "#ui/db/orders/amend-terms.ts";
import { addDraftGarment } from "#ui/db/orders/draft-garments.ts";
import { oldTickets$, referenceForTickets } from "#ui/db/orders/old-tickets.ts";
import { recordPayments } from "#ui/db/payments/record-payments.ts";
import { tender } from "#ui/db/testing/cash-desk.ts";
import { openTestCounter, SHIRT } from "#ui/db/testing/counter.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { moveTrialDate } from "#ui/db/trials/record-trial.ts";

/** An order of two shirts that is taken while the old tickets are watched. */
async function takeOrder() {
  const { database, host, context: till, draftFor, take, commitContext, stock } = await openTestCounter();
  const businessLineWorkflow = { mens: { requiresDesignerStep: true, offersTrial: true } };
  await database.brands.modify(till.brandId, (brand) => ({ ...brand, businessLineWorkflow }));
  await stock("silk", 5);
  const numbers = async () => (await firstValueFrom(oldTickets$(database))).map(({ garment }) => garment.detailNumber);
  await numbers();
  const draftId = await draftFor("mens");
  const first = await addDraftGarment(database, draftId, "normal", SHIRT);
  await addDraftGarment(database, draftId, "normal", SHIRT);
  const taken = await take(draftId);
  const orderId = "orderId" in taken ? taken.orderId : "";
  const context: GarmentContext = { ...(await commitContext()), businessLineWorkflow };
  return { database, host, orderId, first, context, numbers };
}

type Taken = Awaited<ReturnType<typeof takeOrder>>;

const shirt = { entries: SHIRT, quantity: 1, pricingTier: "normal" } as const;
const SILK = { kind: "stock", variantId: "silk", quantity: 2 } as const;
const CHANGES = {
  id: "t",
  at: "2026-01-01T00:00:00.000Z",
  byId: "m",
  byName: "M",
  outcome: "changes",
  note: "Hem",
} as const;
const promise = (database: TillDatabase, orderId: string, context: GarmentContext) =>
  amendOrderHeader(database, orderId, { promisedDeliveryDate: "2031-01-02" }, context);

test.each<readonly [change: string, numbers: readonly number[], make: (taken: Taken) => Promise<unknown>]>([
  ["a note", [1], ({ database, first, context }) => amendGarment(database, first, { ...shirt, notes: "Hem" }, context)],
  ["other cloth", [1], ({ database, first, context }) => setGarmentCloth(database, first, SILK, context)],
  ["a trial day", [1], ({ database, first, context }) => moveTrialDate(database, first, "2031-01-02", context)],
  [
    "changes from a trial",
    [1],
    ({ database, first }) => database.order_details.modify(first, (garment) => ({ ...garment, trials: [CHANGES] })),
  ],
  [
    "a new drawing",
    [1],
    ({ database, first }) =>
      database.garment_designs.insert(
        documentFor("garment_designs", { id: "d", orderDetailId: first, cause: "amend" }),
      ),
  ],
  [
    "a fault to put right",
    [1],
    ({ database, first }) =>
      database.designer_assignments.insert(
        documentFor("designer_assignments", { id: "s", orderDetailId: first, outcome: "in_progress", notes: "Hem" }),
      ),
  ],
  ["another garment", [3], ({ database, orderId, context }) => addGarment(database, orderId, shirt, newId(), context)],
  ["another promised day", [1, 2], ({ database, orderId, context }) => promise(database, orderId, context)],
  [
    "a payment",
    [],
    ({ database, orderId, context }) => recordPayments(database, orderId, [tender("cash", 100)], context),
  ],
])("%s asks for new tickets of the garments %j", async (_change, expected, make) => {
  const taken = await takeOrder();
  expect(await taken.numbers()).toEqual([]);
  await make(taken);
  await vi.waitFor(async () => expect(await taken.numbers()).toEqual(expected));
});

test("a garment needs no ticket any more once one was printed, or it is finished", async () => {
  const { database, host, orderId, first, context, numbers } = await takeOrder();
  await promise(database, orderId, context);
  await vi.waitFor(async () => expect(await numbers()).toEqual([1, 2]));
  await database.order_details.modify(first, (garment) => ({ ...garment, status: "ready_for_delivery" }));
  expect(await numbers()).toEqual([2]);
  const ids = (await firstValueFrom(oldTickets$(database))).map(({ garment }) => garment.id);
  host.push("print:printed", { reference: referenceForTickets(database, ids) });
  expect(await numbers()).toEqual([]);
});

test("a printed bundle leaves only the garments that were changed after it was composed", async () => {
  const { database, host, orderId, first, context, numbers } = await takeOrder();
  await promise(database, orderId, context);
  await vi.waitFor(async () => expect(await numbers()).toEqual([1, 2]));
  const ids = (await firstValueFrom(oldTickets$(database))).map(({ garment }) => garment.id);
  const reference = referenceForTickets(database, ids);
  await amendGarment(database, first, { ...shirt, notes: "Hem" }, context);
  host.push("print:printed", { reference });
  expect(await numbers()).toEqual([1]);
});
