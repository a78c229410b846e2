import type { TrialEntry } from "#shared/collections/order-detail/order-detail.blocks.ts";
import type { Documents } from "#shared/registry/schemas.ts";
import { newId, nowAsDateString } from "#ui/db/ids.ts";
import { runSaga } from "#ui/db/sagas/run-saga.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import type { ServerDocument } from "./head-office.ts";
import type { Oracle } from "./oracle.ts";
import { BRAND, fresh, orderPlan, ours } from "./order-plan.ts";
import type { Random } from "./random.ts";
import type { SimulatedTill } from "./till.ts";

/** What people do at a till. Each promise to the oracle is made only once the till has acknowledged the write. */
interface Scene {
  readonly till: SimulatedTill;
  readonly db: TillDatabase;
  readonly random: Random;
  readonly oracle: Oracle;
}
export type Act = (scene: Scene) => Promise<void>;

const isThere = (one: ServerDocument) => !one._deleted;

const stamp = (document: { readonly version: number }) => ({
  updatedAt: nowAsDateString(),
  version: document.version + 1,
});

/** Out of few, so that people get in each other's way. */
const pickOld = <T>(random: Random, documents: readonly T[]): T | undefined => random.pick(documents.slice(0, 4));

/** Each till writes a field of its own, so that the last value it wrote is the one that must remain. */
const OWN_FIELDS = ["notes", "address", "phone"] as const;
let counter = 0;

const registerCustomer: Act = async ({ db, oracle, till }) => {
  const id = newId();
  await db.customers.insert(
    documentFor("customers", { id, brandId: BRAND, deletedAt: "", clientCustomerId: id, ...fresh() }),
  );
  oracle.promise(till, "customers", id, "exists", isThere);
};

const editCustomer: Act = async ({ db, oracle, till, random }) => {
  const customer = pickOld(random, await db.customers.find().exec());
  const field = OWN_FIELDS[till.index];
  if (!customer || !field) return;
  const text = `${++counter}`;
  await db.customers.modify(customer.id, (current) => ({ ...current, [field]: text, ...stamp(current) }));
  oracle.promise(till, "customers", customer.id, field, (one) => Number(one[field]) >= Number(text));
};

const takeOrder: Act = async ({ db, oracle, till, random }) => {
  const { plan, orderId, garments, saleId } = orderPlan(1 + random.below(2), till.deviceId);
  const run = await runSaga(db, plan, "user");
  if (run.state !== "completed") throw new Error(`The order ended ${run.state}: ${run.failureReason}`);
  oracle.promise(till, "orders", orderId, "exists", (order) => order["notes"] === "whole");
  for (const id of garments) oracle.promise(till, "order_details", id, "exists", isThere);
  oracle.promise(till, "stock_movements", saleId, "exists", isThere);
};

const holdTrial: Act = async ({ db, oracle, till, random }) => {
  const garment = pickOld(random, await db.order_details.find({ index: ["orderId", "detailNumber"] }).exec());
  if (!garment) return;
  const trial: TrialEntry = { id: newId(), at: nowAsDateString(), byId: "user", byName: "User", outcome: "fits" };
  await db.order_details.modify(garment.id, (one) => ({
    ...one,
    trials: [...(one.trials ?? []), trial],
    ...stamp(one),
  }));
  oracle.promise(till, "order_details", garment.id, trial.id, (one) => idsIn(one["trials"]).includes(trial.id));
};

const finishGarment: Act = async ({ db, oracle, till, random }) => {
  const garment = pickOld(random, await db.order_details.find({ index: ["orderId", "detailNumber"] }).exec());
  if (!garment) return;
  const isFinished = (status: unknown) => status === "delivered" || status === "cancelled";
  if (random.chance(0.5)) {
    await db.order_details.modify(garment.id, (one) =>
      isFinished(one.status) ? one : { ...one, status: "ready_for_delivery", shelfId: "shelf", ...stamp(one) },
    );
    return;
  }
  await db.order_details.modify(garment.id, (one) => ({
    ...one,
    status: "delivered",
    shelfId: undefined,
    ...stamp(one),
  }));
  oracle.promise(till, "order_details", garment.id, "finished", (one) => isFinished(one["status"]));
};

const measure: Act = async ({ db, oracle, till, random }) => {
  const profile = pickOld(random, await db.customer_profiles.find().exec());
  if (!profile || random.chance(0.3)) {
    const id = newId();
    await db.customer_profiles.insert(
      documentFor("customer_profiles", {
        id,
        brandId: BRAND,
        clientCustomerProfileId: id,
        deletedAt: "",
        measurements: [],
        ...fresh(),
      }),
    );
    oracle.promise(till, "customer_profiles", id, "exists", isThere);
    return;
  }
  const last = pickOld(random, profile.measurements);
  if (last && !last.voidedAt && random.chance(0.6)) {
    const voidedAt = nowAsDateString();
    await db.customer_profiles.modify(profile.id, (one) => ({
      ...one,
      measurements: one.measurements.map((entry) => (entry.id === last.id ? { ...entry, voidedAt } : entry)),
      ...stamp(one),
    }));
    const isVoided = (one: ServerDocument) =>
      ((one["measurements"] ?? []) as Documents["customer_profiles"]["measurements"]).some(
        (entry) => entry.id === last.id && entry.voidedAt !== undefined,
      );
    oracle.promise(till, "customer_profiles", profile.id, `${last.id} withdrawn`, isVoided);
    return;
  }
  const entry = {
    id: newId(),
    values: [],
    recordedAt: nowAsDateString(),
    recordedById: "user",
    recordedByName: "User",
  };
  await db.customer_profiles.modify(profile.id, (one) => ({
    ...one,
    measurements: [...one.measurements, entry],
    ...stamp(one),
  }));
  oracle.promise(till, "customer_profiles", profile.id, entry.id, (one) =>
    idsIn(one["measurements"]).includes(entry.id),
  );
};

const amendDesign: Act = async ({ db, oracle, till }) => {
  const [garment] = await db.order_details.find({ index: ["orderId", "detailNumber"] }).exec();
  if (!garment) return;
  const id = newId();
  await db.write(["garment_designs"], function* ({ garment_designs }) {
    const drawn = yield* garment_designs.find({ selector: { orderDetailId: garment.id } });
    const designRevision = Math.max(0, ...drawn.map((design) => design.designRevision)) + 1;
    yield* garment_designs.insert(
      documentFor("garment_designs", { id, ...ours, orderDetailId: garment.id, designRevision, ...fresh() }),
    );
  });
  oracle.promise(till, "garment_designs", id, "exists", isThere);
};

const changePassword: Act = async ({ db, oracle, till, random }) => {
  const credential = random.pick(
    await db.user_credentials.find({ index: ["deletedAt", "userId"], selector: { deletedAt: "" } }).exec(),
  );
  if (!credential) return;
  const passwordUpdatedAt = nowAsDateString();
  await db.user_credentials.modify(credential.id, (one) => ({
    ...one,
    passwordHash: hashFor(passwordUpdatedAt),
    passwordUpdatedAt,
    ...stamp(one),
  }));
  oracle.promise(till, "user_credentials", credential.id, "password", holdsPasswordSince(passwordUpdatedAt));
};

/** The hash and its date belong together. */
export const hashFor = (instant: string) => `$argon2id$v=19$m=1,t=1,p=1$c2FsdA$${Date.parse(instant)}`;
export const holdsPasswordSince = (instant: string) => (one: ServerDocument) =>
  one["deletedAt"] !== "" ||
  (String(one["passwordUpdatedAt"]) >= instant && one["passwordHash"] === hashFor(String(one["passwordUpdatedAt"])));

const signIn: Act = async ({ db, random }) => {
  const user = pickOld(random, await db.users.find({ index: ["deletedAt", "updatedAt"] }).exec());
  if (user) await db.users.modify(user.id, (one) => ({ ...one, lastLoginAt: nowAsDateString(), ...stamp(one) }));
};

const markLeave: Act = async ({ db, oracle, till, random }) => {
  const mark = pickOld(random, await db.leave_marks.find().exec());
  if (mark && random.chance(0.5)) {
    // Should the till die before it answers, either may be true.
    oracle.promise(till, "leave_marks", mark.id, "exists", () => true);
    await db.leave_marks.remove(mark.id);
    oracle.promise(till, "leave_marks", mark.id, "exists", (one) => one._deleted === true);
    return;
  }
  const id = newId();
  await db.leave_marks.insert(documentFor("leave_marks", { id, ...ours, clientLeaveMarkId: id, ...fresh() }));
  oracle.promise(till, "leave_marks", id, "exists", isThere);
};

export const ACTS: readonly Act[] = [
  registerCustomer,
  editCustomer,
  editCustomer,
  editCustomer,
  takeOrder,
  holdTrial,
  finishGarment,
  measure,
  measure,
  amendDesign,
  changePassword,
  signIn,
  markLeave,
];

const idsIn = (list: unknown): readonly string[] =>
  ((list ?? []) as readonly { readonly id: string }[]).map(({ id }) => id);
