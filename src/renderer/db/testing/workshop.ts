import type { BusinessLineWorkflow } from "#shared/business/workshop/business-line-workflow.ts";
import type { OrderDetail } from "#shared/collections/order-detail/order-detail.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { BusinessLine } from "#shared/constants/business-lines.ts";
import { money } from "#shared/utils/money.ts";
import type { Acting } from "#ui/db/acting.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID, MARYAM, openTestTill } from "#ui/db/testing/till.ts";
import { standInForHost } from "#ui/testing/host.ts";

const ours = { brandId: BRAND_ID, storeId: "store" };

export const personFor = (id: string, role: User["role"], fields: Partial<User> = {}): User =>
  documentFor("users", {
    brandId: BRAND_ID,
    storeIds: ["store"],
    active: true,
    deletedAt: "",
    name: id,
    role,
    ...fields,
    id,
  });

/** For a garment at 1000, ali earns 500, bahar 400 and the cutters 100. The digital designer has a salary. */
export const ARTISANS = [
  personFor("ali", "hand_designer"),
  personFor("bahar", "hand_designer", { commissionRate: 0.4 }),
  personFor("cutter", "master", { compensationModel: "fixed", fixedRateAmount: money(100, "IRT") }),
  personFor("cutter2", "master", { compensationModel: "fixed", fixedRateAmount: money(100, "IRT") }),
  personFor("dara", "digital_designer", { storeIds: [] }),
];

/** The men's line starts with cutting and lets others fix faults; the women's line does neither. Both have trials. */
export const WORKFLOW = {
  mens: { requiresDesignerStep: true, requiresCuttingStep: true, faultToAnotherArtisan: true, offersTrial: true },
  womens: { requiresDesignerStep: true, offersTrial: true, maxTrials: 2 },
} as const satisfies BusinessLineWorkflow;

export const WORKSHOP_CONTEXT = {
  ...ours,
  actor: MARYAM,
  user: personFor(MARYAM.userId, "store_manager"),
  roleConfigs: [],
  deviceId: "T1",
  currencyCode: "IRT",
} as const satisfies Acting;

export const BIN = documentFor("shelves", { ...ours, id: "bin", active: true, deletedAt: "" });

/** An order of one garment at 1000, both under `id`. */
export const workFor = (id: string, businessLine: BusinessLine, fields: Partial<OrderDetail> = {}) => ({
  order: documentFor("orders", { ...ours, id, businessLine, promisedDeliveryDate: "2030-01-20" }),
  garment: documentFor("order_details", {
    ...ours,
    orderId: id,
    status: "pending",
    quantity: 1,
    unitAmount: money(1000, "IRT"),
    appliedAttributes: [],
    ...fields,
    id,
  }),
});

export type TestWorkshop = Awaited<ReturnType<typeof openTestWorkshop>>;

/** A test till with the artisans and the bin above. */
export async function openTestWorkshop() {
  const host = standInForHost({});
  const { database } = await openTestTill();
  const { currencyCode } = WORKSHOP_CONTEXT;
  await database.brands.modify(BRAND_ID, (brand) => ({ ...brand, businessLineWorkflow: WORKFLOW, currencyCode }));
  await database.users.bulkInsert(ARTISANS);
  await database.shelves.insert(BIN);

  async function addGarment(...work: Parameters<typeof workFor>) {
    const { order, garment } = workFor(...work);
    await database.orders.insert(order);
    await database.order_details.insert(garment);
  }

  /** Oldest first. */
  const spellsOf = async (orderDetailId: string) =>
    (
      await database.designer_assignments
        .find({ selector: { orderDetailId }, index: ["orderDetailId", "outcome"] })
        .exec()
    ).toSorted((a, b) => a.id.localeCompare(b.id));

  const corrections = () =>
    database.designer_pay_corrections
      .find({ selector: { brandId: BRAND_ID }, index: ["brandId", "designerId", "createdAt"] })
      .exec();

  return { database, host, addGarment, spellsOf, corrections };
}
