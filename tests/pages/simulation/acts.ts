/*
 * Plays the users of a simulated till with random writes, and records what must hold at head
 * office afterwards. An act looks for a document in the till's own database, returns early if none
 * fits, writes, and then gives the oracle a predicate for head office's copy. Acts that touch
 * garments or cloth also inform the oracle's books, before the write where an unacknowledged
 * attempt could already count. Predicates accept later values or the outcomes of other tills,
 * because several tills may write to the same document.
 */
import type { TrialEntry } from "#shared/collections/order-detail/order-detail.blocks.ts";
import { toAppError } from "#shared/errors.ts";
import type { Documents } from "#shared/registry/schemas.ts";
import { money } from "#shared/utils/money.ts";
import type { Acting } from "#ui/db/acting.ts";
import { amendedBy, patchWithAudit } from "#ui/db/audit.ts";
import { asUserId, newId, nowAsDateString } from "#ui/db/ids.ts";
import { cancelGarment, cancelOrder } from "#ui/db/orders/cancel.ts";
import { planChangeGarmentCloth } from "#ui/db/orders/change-plans.ts";
import { ORDER_CREATION_FAILED_REASON } from "#ui/db/orders/create-order-plan.ts";
import { readGarments } from "#ui/db/orders/order-view.ts";
import { unsentOf } from "#ui/db/outbox/unsent.ts";
import { recordPayments } from "#ui/db/payments/record-payments.ts";
import { voidPayment } from "#ui/db/payments/void-payment.ts";
import { patchStep } from "#ui/db/sagas/plan.ts";
import { runSagaWhole } from "#ui/db/sagas/run-at-once.ts";
import { runSaga } from "#ui/db/sagas/run-saga.ts";
import { goodsSalesToReverse } from "#ui/db/stock/order-stock.ts";
import { sameJson } from "#ui/db/store/plain.ts";
import { readRecords } from "#ui/db/store/requests.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { MERGE_DRIFT_MS } from "./books.ts";
import type { ServerDocument } from "./head-office.ts";
import type { Oracle } from "./oracle.ts";
import { BRAND, CURRENCY, fresh, orderPlan, ours, stockCloth } from "./order-plan.ts";
import type { Random } from "./random.ts";
import type { SimulatedTill } from "./till.ts";

/** The actions of users at a till. Each is reported to the oracle only after the till has acknowledged the write. */
interface Scene {
  readonly till: SimulatedTill;
  readonly db: TillDatabase;
  readonly random: Random;
  readonly oracle: Oracle;
}
export type Act = (scene: Scene) => Promise<void>;

const CASHIER = { userId: asUserId("user"), name: "User" };

const isThere = (one: ServerDocument) => !one._deleted;

/**
 * Has to be spread last, over the document as it is inside the write, so that version 7 becomes 8
 * whatever was read earlier.
 */
const stamp = (document: { readonly version: number }) => ({
  updatedAt: nowAsDateString(),
  version: document.version + 1,
});

/** Picks among a few documents, so that the tills conflict. */
const pickOld = <T>(random: Random, documents: readonly T[]): T | undefined => random.pick(documents.slice(0, 4));

/** Each till writes a field of its own, so that the last value it wrote is the one that must remain. */
const OWN_FIELDS = ["notes", "address", "phone"] as const;
/**
 * Shared by the acts that write numbered values. It only grows while the module is loaded, so the
 * larger of two values is the later one.
 */
let counter = 0;

const registerCustomer: Act = async ({ db, oracle, till }) => {
  const id = newId();
  await db.customers.insert(
    documentFor("customers", { id, brandId: BRAND, deletedAt: "", clientCustomerId: id, ...fresh() }),
  );
  // Promised only after the awaited insert, so an insert that throws leaves no promise behind.
  oracle.promise(till, "customers", id, "exists", isThere);
};

/** Prefers a customer whose last write head office has not answered yet. */
async function pickCustomer({ db, random }: Scene) {
  const { value: rows } = await db.transact("readonly", ["sync_state"], () => readRecords("sync_state"));
  const unanswered = rows.filter((row) => unsentOf(row)?.sentEdit !== undefined);
  // The rows of sync_state cover more than one collection, so the id is looked up only for those
  // that belong to customers.
  const row = random.pick(unanswered.filter((one) => one["collectionName"] === "customers"));
  const customer = row && (await db.customers.get(String(row["documentId"])));
  // Reached when no customer is waiting for an answer, or when the waiting one is not found in the
  // database.
  return customer ?? pickOld(random, await db.customers.find().exec());
}

const editCustomer: Act = async (scene) => {
  const { db, oracle, till } = scene;
  const customer = await pickCustomer(scene);
  // Till 0 writes the notes, till 1 the address and till 2 the phone. A till with a higher index
  // has no field and does nothing.
  const field = OWN_FIELDS[till.index];
  if (!customer || !field) return;
  const text = `${++counter}`;
  await db.customers.modify(customer.id, (current) => ({ ...current, [field]: text, ...stamp(current) }));
  // Compared as numbers, because as text "10" sorts before "9". After writing 12, a later 15 also
  // keeps the promise, and 9 breaks it.
  oracle.promise(till, "customers", customer.id, field, (one) => Number(one[field]) >= Number(text));
};

/** In one transaction as the counter does, or step by step as it does when that fails. */
const takeOrder: Act = async ({ db, oracle, till, random }) => {
  const order = orderPlan(1 + random.below(2), till.deviceId);
  const { plan, orderId, garments, saleId } = order;
  // Comes before the run, because a till that is stopped midway may already have pushed part of
  // the order.
  oracle.books.expect(till, order);
  const run = await (random.chance(0.3) ? runSagaWhole(db, plan, "user") : runSaga(db, plan, "user"));
  if (run.state !== "completed") throw new Error(`The order ended ${run.state}: ${run.failureReason}`);
  // An order that a user cancels later still keeps this promise. One cancelled because its
  // creation failed does not, since the till had reported it as completed.
  oracle.promise(
    till,
    "orders",
    orderId,
    "exists",
    (one) => isThere(one) && one["cancellationReason"] !== ORDER_CREATION_FAILED_REASON,
  );
  for (const id of garments) oracle.promise(till, "order_details", id, "exists", isThere);
  oracle.promise(till, "stock_movements", saleId, "exists", isThere);
};

/** A step after the last real one fails, so all of them have to be undone, the sale of the cloth included. */
const failOrder: Act = async ({ db, oracle, till, random }) => {
  const order = orderPlan(1 + random.below(2), till.deviceId);
  // Needs no compensation of its own, as it changes nothing. It is appended after the steps of a
  // normal plan, so each of those has run by the time it fails.
  const failing = patchStep({
    id: "fail",
    description: "Change a customer who does not exist",
    collection: "customers",
    documentId: "nobody",
    fields: {},
    compensation: { kind: "none", because: "It never succeeds." },
  });
  // The books are told of this order too. Once it is undone they expect no live garments and 0 m
  // of cloth taken for it.
  oracle.books.expect(till, order);
  const run = await runSaga(db, { ...order.plan, steps: [...order.plan.steps, failing] }, "user");
  // Completing would be as wrong as stopping halfway, so any state but "compensated" ends the act
  // with an error.
  if (run.state !== "compensated") throw new Error(`The failed order ended ${run.state}: ${run.failureReason}`);
};

/**
 * The acting user is given the same store that `ours` names. Payments, voids and cancellations all
 * use this context.
 */
const paymentContextOf = ({ deviceId }: SimulatedTill): Acting => ({
  ...ours,
  deviceId,
  actor: CASHIER,
  user: { role: "store_manager", active: true, storeIds: [ours.storeId] },
  roleConfigs: [],
  currencyCode: CURRENCY,
});

/** Such as a payment above the balance, or the second void of one payment. */
function unlessRefused(error: unknown): undefined {
  // Only a validation refusal becomes undefined, which callers take as nothing written and nothing
  // to promise. Any other error is thrown on.
  if (toAppError(error).code !== "VALIDATION_FAILED") throw error;
  return undefined;
}

const takePayment: Act = async ({ db, oracle, till, random }) => {
  const order = pickOld(random, await db.orders.find({ index: ["clientOrderId"] }).exec());
  if (!order || !(await db.devices.get(till.deviceId))) return;
  const tender = { clientPaymentId: newId(), method: "card", amount: 1 + random.below(500) } as const;
  const outcome = await recordPayments(db, order.id, [tender], paymentContextOf(till)).catch(unlessRefused);
  // A failed tender is reported in the outcome and not thrown. With a single tender, looking at
  // the first failure is enough. After a refusal the outcome is undefined, and this line and the
  // loop do nothing.
  if (outcome?.failed[0]) throw toAppError(outcome.failed[0].failure);
  for (const { id } of outcome?.written ?? []) {
    oracle.promise(till, "payments", id, "exists", (one) => sameJson(one["amount"], money(tender.amount, CURRENCY)));
  }
};

/** A voided payment must never count again, whatever another till writes on it at the same time. */
const voidOrAnnotatePayment: Act = async ({ db, oracle, till, random }) => {
  const payment = pickOld(random, await db.payments.find({ index: ["clientPaymentId"] }).exec());
  // A payment can arrive before its order.
  if (!payment?.orderId || !(await db.orders.get(payment.orderId))) return;
  // The note makes no promise. It is there to compete with a void of the same payment at another
  // till.
  if (random.chance(0.5)) {
    await patchWithAudit(db.payments, payment.id, { notes: `${++counter}` }, CASHIER);
    return;
  }
  // It may be pulled before its order, and can only be voided beside it.
  if (!(await db.orders.get(payment.orderId))) return;
  // A refused void gives undefined, which counts as not voided, so no promise is made for it.
  const isVoided = await voidPayment(db, payment.id, "Mistyped", paymentContextOf(till)).then(
    () => true,
    unlessRefused,
  );
  if (isVoided) oracle.promise(till, "payments", payment.id, "voided", (one) => one["cancelledAt"] !== undefined);
};

/** All tills write the same field, and nothing else of its document: the latest edit must remain. */
const contestNote: Act = async ({ db, oracle, till }) => {
  const [closing] = await db.day_closings.find().exec();
  if (!closing || till.isUncertain("day_closings")) return;
  const now = Date.now();
  await patchWithAudit(db.day_closings, closing.id, { notes: `${now}` }, CASHIER);
  // The note is the time of writing in milliseconds. For a note written at 1000, 995 is still
  // accepted and 994 is not, because merging can shift which of two close edits wins.
  const isAtLeastAsLate = (one: ServerDocument) => Number(one["notes"]) >= now - MERGE_DRIFT_MS;
  oracle.promise(till, "day_closings", closing.id, `note of till ${till.index}`, isAtLeastAsLate);
};

const ARTISANS = [
  { designerId: "a", designerName: "A", designerRole: "hand_designer" },
  { designerId: "b", designerName: "B", designerRole: "hand_designer" },
  { designerId: "c", designerName: "C", designerRole: "master" },
] as const;

const assignGarment: Act = async ({ db, oracle, till, random }) => {
  // Takes the first garment and not a random one, so that tills holding the same garments compete
  // for it.
  const [garment] = await db.order_details.find({ index: ["orderId", "detailNumber"] }).exec();
  if (!garment) return;
  // From here on the books accept either outcome for the cloth if this garment is cancelled: put
  // back or used.
  oracle.books.noteMade(garment.id);
  await patchWithAudit(
    db.order_details,
    garment.id,
    { ...random.pick(ARTISANS), assignedAt: nowAsDateString() },
    CASHIER,
  );
  // Whichever till wins, the three fields must come from the same artisan. The id of "a" beside
  // the name of "B" would mean that two edits were mixed.
  oracle.promise(till, "order_details", garment.id, "one holder", (one) =>
    ARTISANS.some((artisan) => Object.entries(artisan).every(([field, value]) => one[field] === value)),
  );
};

const holdTrial: Act = async ({ db, oracle, till, random }) => {
  const garment = pickOld(random, await db.order_details.find({ index: ["orderId", "detailNumber"] }).exec());
  if (!garment) return;
  oracle.books.noteMade(garment.id);
  const trial: TrialEntry = { id: newId(), at: nowAsDateString(), byId: "user", byName: "User", outcome: "fits" };
  // Appends to the list as it is inside the write, not to the one read above, so a trial that
  // arrived in between is kept.
  await db.order_details.modify(garment.id, (one) => ({
    ...one,
    trials: [...(one.trials ?? []), trial],
    ...stamp(one),
  }));
  // Looks only for its own trial, so trials that two tills add at the same time must both survive
  // the merge.
  oracle.promise(till, "order_details", garment.id, trial.id, (one) => idsIn(one["trials"]).includes(trial.id));
};

/** Each till corrects a measurement of its own, so that the last value it wrote is the one that must remain. */
const correctMeasurement: Act = async ({ db, oracle, till }) => {
  const [garment] = await db.order_details.find({ index: ["orderId", "detailNumber"] }).exec();
  if (!garment || till.isUncertain("order_details")) return;
  const [fieldId, numberValue] = [`measurement ${till.index}`, ++counter];
  const answer = { fieldId, inputType: "NUMBER", ordinal: till.index + 1, numberValue } as const;
  // Changes only the first form. The till's earlier answer is removed before the new one is added,
  // so each till has one answer there and those of the others stay. Without a form the result is
  // undefined, and the patch below is empty.
  const correct = ({ appliedAttributes: [form, ...others] }: typeof garment) =>
    form && {
      appliedAttributes: [
        { ...form, fields: [...form.fields.filter((field) => field.fieldId !== fieldId), answer] },
        ...others,
      ],
      ...amendedBy(CASHIER),
    };
  await patchWithAudit(db.order_details, garment.id, (one) => correct(one) ?? {}, CASHIER);
  // Searches all the forms and accepts a higher number, which a later correction by the same till
  // would have written.
  oracle.promise(till, "order_details", garment.id, fieldId, (one) =>
    ((one["appliedAttributes"] ?? []) as typeof garment.appliedAttributes)
      .flatMap(({ fields }) => fields)
      .some((field) => field.fieldId === fieldId && Number(field.numberValue) >= numberValue),
  );
};

/**
 * Either end will do, since one till may deliver a garment while another cancels it.
 */
const isFinished = (status: unknown) => status === "delivered" || status === "cancelled";

const finishGarment: Act = async ({ db, oracle, till, random }) => {
  const garment = pickOld(random, await db.order_details.find({ index: ["orderId", "detailNumber"] }).exec());
  if (!garment || garment.status === "cancelled") return;
  oracle.books.noteMade(garment.id);
  if (random.chance(0.5)) {
    // The status is checked again inside the write, because it may have changed since the garment
    // was read. A finished garment must not go back to the shelf.
    await db.order_details.modify(garment.id, (one) =>
      isFinished(one.status) ? one : { ...one, status: "ready_for_delivery", shelfId: "shelf", ...stamp(one) },
    );
    return;
  }
  const finished = await db.order_details.modify(garment.id, (one) =>
    isFinished(one.status) ? one : { ...one, status: "delivered", shelfId: undefined, ...stamp(one) },
  );
  // Goes by what the write returned: a garment that was cancelled in the meantime is left as it is
  // and was not handed over. Once noted, its cloth must stay taken even if another till cancels
  // it.
  if (finished.status === "delivered") oracle.books.noteHandedOver(till, garment.id);
  oracle.promise(till, "order_details", garment.id, "finished", (one) => isFinished(one["status"]));
};

/** Which garments it takes is the writer's to decide; stock must follow, even if two tills cancel one order. */
const cancelOrderOrGarment: Act = async ({ db, oracle, till, random }) => {
  const garment = pickOld(random, await db.order_details.find({ index: ["orderId", "detailNumber"] }).exec());
  if (!garment || !(await db.orders.get(garment.orderId))) return;
  const context = paymentContextOf(till);
  // The garments this till knows of now. If another one arrives later, the books do not demand
  // that all garments of the cancelled order are finished.
  const garments = (await readGarments(db, { id: garment.orderId })).map(({ id }) => id);
  // Recorded before the attempt and also when it is refused, because a till that is stopped midway
  // may have cancelled something without acknowledging it.
  oracle.books.allowCancelling(till, garment.orderId, garments);
  const outcome = await (
    random.chance(0.5)
      ? cancelOrder(db, garment.orderId, "Not wanted", context, {
          clothBackInStock: garments,
        })
      : cancelGarment(db, garment.id, "Not wanted", context, { clothBackInStock: true })
  ).catch(unlessRefused);
  // Covers a refusal, where the outcome is undefined, as well as an outcome of any other kind.
  if (outcome?.kind !== "cancelled") return;
  oracle.promise(till, "order_details", garment.id, "finished", (one) => isFinished(one["status"]));
};

/** Other cloth, or none. The stock must follow, whichever till's choice remains. */
const changeCloth: Act = async ({ db, oracle, till, random }) => {
  const garments = await db.order_details.find({ index: ["orderId", "detailNumber"] }).exec();
  // All tills change the same garment.
  const garment = garments.find(({ detailNumber, status }) => detailNumber === 1 && status === "pending");
  const order = garment && (await db.orders.get(garment.orderId));
  if (!order || order.cancelledAt) return;
  const salesToReverse = await goodsSalesToReverse(db, order, [garment]);
  // Without next cloth, both the cloth and its movement id are undefined in the plan, and the
  // garment is left with none.
  const next = random.chance(0.8) ? stockCloth(newId(), newId(), 1 + random.below(9)) : undefined;
  const plan = planChangeGarmentCloth({
    executionId: newId(),
    by: { id: CASHIER.userId, name: CASHIER.name },
    now: nowAsDateString(),
    garment,
    nextCloth: next?.cloth,
    saleCancelMovementId: next?.saleCancelMovementId,
    salesToReverse,
    referenceNumber: "T1-1",
  });
  // No promise is made, because another till's choice may win. The books compare the stock with
  // the cloth that remains: if the garment ends with 4 m, its movements must add up to 4 m taken.
  oracle.books.allowRecutting(till, garment.id);
  // Not step by step, which the till does only after a failed write. Undone half-way, that sells the old cloth anew, and
  // another till that changes the cloth meanwhile cannot know of that sale.
  await runSagaWhole(db, plan, CASHIER.userId);
};

const measure: Act = async ({ db, oracle, till, random }) => {
  const profile = pickOld(random, await db.customer_profiles.find().exec());
  // Without a profile a new one is always made. Otherwise the act adds a profile, withdraws a
  // measurement or records another.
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
  // Despite the name, this is one of the first four measurements, so that tills are likely to
  // withdraw the same one.
  const last = pickOld(random, profile.measurements);
  if (last && !last.voidedAt && random.chance(0.6)) {
    const voidedAt = nowAsDateString();
    // Finds the entry by its id in the current list, so measurements added since the read are
    // kept.
    await db.customer_profiles.modify(profile.id, (one) => ({
      ...one,
      measurements: one.measurements.map((entry) => (entry.id === last.id ? { ...entry, voidedAt } : entry)),
      ...stamp(one),
    }));
    // Any withdrawal time will do, because another till may withdraw the same measurement at
    // another moment.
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
  // Only the id has to be there, so the promise still holds after the measurement is withdrawn.
  oracle.promise(till, "customer_profiles", profile.id, entry.id, (one) =>
    idsIn(one["measurements"]).includes(entry.id),
  );
};

const amendDesign: Act = async ({ db, oracle, till }) => {
  const [garment] = await db.order_details.find({ index: ["orderId", "detailNumber"] }).exec();
  if (!garment) return;
  const id = newId();
  // The revision is worked out in the same write that inserts the design, so it is based on the
  // designs stored at that point.
  await db.write(["garment_designs"], function* ({ garment_designs }) {
    const drawn = yield* garment_designs.find({ selector: { orderDetailId: garment.id } });
    // The 0 covers a garment without designs, which gets revision 1. Existing revisions 1 and 3
    // lead to 4.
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
  // One instant serves for both the date and the hash. Two readings of the clock could differ, and
  // the hash could no longer be checked against its date.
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
/**
 * Accepts a deleted credential or a later password, but only with the hash that belongs to its own
 * date. A later date beside the earlier hash fails, as that would be a mix of two changes.
 */
export const holdsPasswordSince = (instant: string) => (one: ServerDocument) =>
  one["deletedAt"] !== "" ||
  (String(one["passwordUpdatedAt"]) >= instant && one["passwordHash"] === hashFor(String(one["passwordUpdatedAt"])));

const signIn: Act = async ({ db, random }) => {
  const user = pickOld(random, await db.users.find({ index: ["deletedAt", "updatedAt"] }).exec());
  // Makes no promise, but raises the version of a user whom other tills may be changing too.
  if (user) await db.users.modify(user.id, (one) => ({ ...one, lastLoginAt: nowAsDateString(), ...stamp(one) }));
};

const markLeave: Act = async ({ db, oracle, till, random }) => {
  const mark = pickOld(random, await db.leave_marks.find().exec());
  if (mark && random.chance(0.5)) {
    // If the till is killed before it acknowledges the write, either state is acceptable.
    oracle.promise(till, "leave_marks", mark.id, "exists", () => true);
    await db.leave_marks.remove(mark.id);
    // Replaces the lenient expectation once the removal is acknowledged: from then on the mark
    // must be deleted.
    oracle.promise(till, "leave_marks", mark.id, "exists", (one) => one._deleted === true);
    return;
  }
  const id = newId();
  await db.leave_marks.insert(documentFor("leave_marks", { id, ...ours, clientLeaveMarkId: id, ...fresh() }));
  oracle.promise(till, "leave_marks", id, "exists", isThere);
};

/**
 * Repeated entries make an act more frequent when one is picked evenly: editCustomer fills 3 of
 * the 26 places, signIn 1.
 */
export const ACTS: readonly Act[] = [
  registerCustomer,
  editCustomer,
  editCustomer,
  editCustomer,
  takeOrder,
  takeOrder,
  failOrder,
  takePayment,
  takePayment,
  voidOrAnnotatePayment,
  contestNote,
  contestNote,
  assignGarment,
  correctMeasurement,
  correctMeasurement,
  holdTrial,
  finishGarment,
  cancelOrderOrGarment,
  changeCloth,
  changeCloth,
  measure,
  measure,
  amendDesign,
  changePassword,
  signIn,
  markLeave,
];

/**
 * A missing list counts as empty, so a predicate gives false and does not throw. It can stand
 * below its callers because they run only after the module has loaded.
 */
const idsIn = (list: unknown): readonly string[] =>
  ((list ?? []) as readonly { readonly id: string }[]).map(({ id }) => id);
