/*
 * Drives customer search, registration, editing, tags and consent through their public functions
 * on test tills. Offline work is played by opening two tills with separate databases, and
 * `restore` puts a record from one into the other as if it had been synchronised. Live queries are
 * subscribed to before the data changes, and their results are collected so that the latest can be
 * checked. Refusals are turned into strings, so a test can compare a success and a failure in the
 * same way.
 */
import { filter, firstValueFrom } from "rxjs";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { formatCustomerNumber } from "#shared/business/orders/order-number.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { CONTESTED } from "#shared/collections/sync-state/dead-letters.ts";
import { syncStateId } from "#shared/collections/sync-state/sync-state.schema.ts";
import type { AppError } from "#shared/errors.ts";
import { currentConsent, recordConsent } from "#ui/db/customers/consent.ts";
import { createCustomer, type NewCustomer } from "#ui/db/customers/create-customer.ts";
import { findCustomerByPhone } from "#ui/db/customers/phones.ts";
import { type CustomerRefusal, customerRefusal$ } from "#ui/db/customers/refusal.ts";
import { customerOfOrder, knownSameCustomers$ } from "#ui/db/customers/same-customer.ts";
import { customerIdsOfTerm, customerSearch$ } from "#ui/db/customers/search.ts";
import { customerStanding$ } from "#ui/db/customers/standing.ts";
import { setCustomerTags } from "#ui/db/customers/tags.ts";
import { retireCustomer, updateCustomer } from "#ui/db/customers/update-customer.ts";
import { otherOpenOrders$ } from "#ui/db/shelves/other-open-orders.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { BRAND_ID, issueNumbers, MARYAM, openTestTill } from "#ui/db/testing/till.ts";
import { standInForHost } from "#ui/testing/host.ts";

type Till = Awaited<ReturnType<typeof openTestTill>>;

// Gives each test a new host with its own number issue. `void` drops the return value, because
// Vitest would run a returned function as cleanup.
beforeEach(() => void standInForHost(issueNumbers()));

const register = ({ database, context }: Till, input: NewCustomer) => createCustomer(database, context, input);
/**
 * Settles to "done" or to "CODE: message" instead of rejecting, so several outcomes can be awaited
 * together and counted.
 */
const refusalOf = (work: Promise<unknown>) =>
  work.then(
    () => "done",
    ({ code, message }: AppError) => `${code}: ${message}`,
  );

describe("search", () => {
  // The entries overlap on purpose: two numbers begin with 0912 348, two end in 7716, and three
  // names contain the same word. The numbers are written with different prefixes, separators and
  // digits.
  const PEOPLE = [
    ["نرگس احمدزاده", "0912 348 7716"],
    ["سید علی موسوی", "+98 (912) 348-1190"],
    ["علی", "021-3322 4455"],
    ["Layla Haddad", "00989355551234"],
    ["محمد علی‌پور", "۰۹۱۹۰۰۰۷۷۱۶"],
    ["بی‌بی‌گل", "0990 000 0001"],
    ["گل‌بی‌بی", "0990 000 0002"],
  ] as const;

  // The first item of a row is the term and the rest are the names expected, in order. A row with
  // only a term expects no result.
  it.each([
    // A piece from within a word; two pieces in any order; capital letters; letters of other keyboards.
    ["مدزا", "نرگس احمدزاده"],
    ["موس سید", "سید علی موسوی"],
    ["HADD", "Layla Haddad"],
    ["موسوي", "سید علی موسوی"],
    // The zero-width non-joiner joins two words into one. An exact match comes first.
    ["علی", "علی", "سید علی موسوی", "محمد علی‌پور"],
    // So do the pieces in the order typed.
    ["گل بی بی", "گل‌بی‌بی", "بی‌بی‌گل"],
    // A number from its beginning, with any digits, signs and prefixes.
    ["۰۹۱۲ ۳۴۸", "نرگس احمدزاده", "سید علی موسوی"],
    ["٠٩١٢٣٤٨١", "سید علی موسوی"],
    ["+98 912 348 77", "نرگس احمدزاده"],
    ["912348", "نرگس احمدزاده", "سید علی موسوی"],
    ["\u202A+98 912 348 7716\u202C", "نرگس احمدزاده"],
    // Or its end.
    ["7716", "نرگس احمدزاده", "محمد علی‌پور"],
    ["4455", "علی"],
    ["-"],
    ["؟!"],
    [" "],
  ])("%j finds %j", async (term, ...names) => {
    const till = await openTestTill();
    for (const [name, phone] of PEOPLE) await register(till, { name, phone });
    // Takes the first list that the live search emits, so that one must already be complete.
    const found = await firstValueFrom(customerSearch$(till.database, { brandId: BRAND_ID, term }));
    expect(found.map(({ name }) => name)).toEqual(names);
  });

  // As last digits, these also look like the beginning of a number without its zero, and like a country code.
  it.each(["9123", "9891"])("the last digits %s find their number among many that begin alike", async (term) => {
    // The limit of 2 below equals the count of numbers beginning with 0912 300. If those were
    // listed first for 9123, they would fill the list and push out the number that ends in it.
    const till = await openTestTill();
    for (const phone of ["0912 300 0001", "0912 300 0002", `0935 555 ${term}`])
      await register(till, { name: phone, phone });
    const [found] = await firstValueFrom(customerSearch$(till.database, { brandId: BRAND_ID, term, limit: 2 }));
    expect(found?.name).toBe(`0935 555 ${term}`);
  });

  it("updates as customers change, shows no retired one, and stops at its limit", async () => {
    const till = await openTestTill();
    const { database } = till;
    // Collects one string for each list the search emits, so the tests below can look at the
    // latest.
    const seen: string[] = [];
    const first = await register(till, { name: "Sara One", phone: "0911" });
    customerSearch$(database, { brandId: BRAND_ID, term: "sara", limit: 2 }).subscribe((found) =>
      seen.push(found.map(({ name }) => name).join()),
    );
    await vi.waitFor(() => expect(seen.at(-1)).toBe("Sara One"));
    await register(till, { name: "Sara Two", phone: "0912" });
    await register(till, { name: "Sara Three", phone: "0913" });
    // A third match exists by now, but the limit of 2 keeps it out. There is no waiting here: the
    // list must be up to date once the write has resolved.
    expect(seen.at(-1)).toBe("Sara One,Sara Two");
    await retireCustomer(database, first.id, MARYAM);
    // Retiring the first customer frees a place, and the third one moves up.
    expect(seen.at(-1)).toBe("Sara Two,Sara Three");
    // Their orders are still looked for.
    expect(await customerIdsOfTerm(database, { brandId: BRAND_ID, term: "sara" })).toContain(first.id);
  });
});

describe("registration", () => {
  it("two offline tills never issue the same number", async () => {
    const tills = [await openTestTill({ deviceCode: "T1" }), await openTestTill({ deviceCode: "T2" })];
    // The device id is appended to each phone, so all four numbers differ and no registration
    // fails as a duplicate.
    const registered = tills.flatMap((till) =>
      ["0911", "0912"].map((phone) => register(till, { name: "Sara", phone: `${phone}${till.context.deviceId}` })),
    );
    const numbers = (await Promise.all(registered)).map(formatCustomerNumber);
    // Sorted, because the two registrations of one till run at the same time and may take their
    // numbers in either order.
    expect(numbers.sort()).toEqual(["T1-1", "T1-2", "T2-1", "T2-2"]);
  });

  it("detects a duplicate phone, however it is written, before a customer number is used up", async () => {
    const till = await openTestTill();
    const first = await register(till, { name: "Sara", phone: "0912 348 7716" });
    // The same number as above, in Persian digits and with the country code +98 in place of the
    // leading zero.
    const again = { name: "Another", phone: "+۹۸۹۱۲۳۴۸۷۷۱۶" };
    expect(await refusalOf(register(till, again))).toMatch("DUPLICATE: A customer with this phone number already");
    // A retired customer keeps the phone number, but the refusal then has a different message.
    await retireCustomer(till.database, first.id, MARYAM);
    expect(await refusalOf(register(till, again))).toMatch(
      "DUPLICATE: This phone number belongs to a customer who was",
    );
    const other = await register(till, { name: "Other", phone: "0913" });
    // Number 2 directly follows the first customer's, which shows that the two refusals used up
    // none.
    expect(other.customerNumber).toBe(2);
  });

  it("refuses a name without a visible character", async () => {
    const till = await openTestTill();
    // A zero-width non-joiner has a length of one but shows nothing, so a check for an empty name
    // would let it through. The update below tries the same with a right-to-left mark.
    expect(await refusalOf(register(till, { name: "\u200c", phone: "0912" }))).toMatch(/^VALIDATION_FAILED/);
    const { id } = await register(till, { name: "Sara", phone: "0912" });
    expect(await refusalOf(updateCustomer(till.database, id, { name: "\u200f" }, MARYAM))).toMatch(
      /^VALIDATION_FAILED/,
    );
  });

  it("accepts only one of two concurrent registrations with the same phone", async () => {
    const till = await openTestTill();
    // Neither call is awaited before the other starts, so both can pass the early lookup. The one
    // inside the write has to stop the second.
    const both = ["Sara", "Zahra"].map((name) => refusalOf(register(till, { name, phone: "0912" })));
    // Counts successes without naming the winner, as either registration may come first.
    expect((await Promise.all(both)).filter((outcome) => outcome === "done")).toHaveLength(1);
    expect(await till.database.customers.find().exec()).toHaveLength(1);
  });

  it.each([
    ["IR", "VALIDATION_FAILED: A customer email is for US shops only."],
    ["AE", "done"],
  ] as const)("accepts an e-mail address only in countries that use one: %s", async (countryCode, outcome) => {
    const till = await openTestTill({ countryCode });
    const customer = { name: "Sara", phone: "0501234567", email: "sara@mail.example" };
    expect(await refusalOf(register(till, customer))).toBe(outcome);
  });
});

it("says whose number it was when head office refuses the second of two registrations", async () => {
  // Two separate databases: neither till can see the other's customer, so both registrations with
  // this number succeed.
  const [first, second] = [await openTestTill({ deviceCode: "T1" }), await openTestTill({ deviceCode: "T2" })];
  const theirs = await register(first, { name: "Sara", phone: "0912 348 7716" });
  const ours = await register(second, { name: "Sara H.", phone: "+98 912 348 7716" });
  const { database } = second;
  const refusals: (CustomerRefusal | null)[] = [];
  customerRefusal$(database, ours.id).subscribe((refusal) => refusals.push(refusal));
  // One `null` first: without a failed synchronisation there is no refusal to report.
  await vi.waitFor(() => expect(refusals).toEqual([null]));

  // Brings the other till's customer into this database, so the refusal can name the holder. The
  // sync row is then set to failed by hand, in place of an answer from head office.
  await database.customers.restore([theirs]);
  await database.sync_state.modify(syncStateId("customers", ours.id), (row) => ({
    ...row,
    status: "failed",
    failureCode: "DUPLICATE",
  }));
  await vi.waitFor(() => expect(refusals.at(-1)?.phoneHolder?.id).toBe(theirs.id));

  await database.sync_state.modify(syncStateId("customers", ours.id), (row) => ({ ...row, ...CONTESTED }));
  // `toEqual` also demands that the phone holder is gone from the refusal once the record is
  // contested.
  await vi.waitFor(() => expect(refusals.at(-1)).toEqual({ isContested: true }));
});

it("counts everything under the record that head office kept of a customer registered twice", async () => {
  const [first, second] = [await openTestTill({ deviceCode: "T1" }), await openTestTill({ deviceCode: "T2" })];
  const kept = await register(first, { name: "Sara", phone: "0912 348 7716" });
  const refused = await register(second, { name: "Sara H.", phone: "+98 912 348 7716" });
  // Stores an order under the id of the refused customer, as a till does that does not yet know of
  // the refusal.
  const takeOrder = ({ database }: Till, orderNumber: number) =>
    database.orders.restore([
      documentFor("orders", {
        id: `order ${orderNumber}`,
        brandId: BRAND_ID,
        storeId: "s",
        customerId: refused.id,
        customerName: refused.name,
        customerPhone: refused.phone,
        orderNumber,
        clientOrderId: `${orderNumber}`,
        trackingToken: `${orderNumber}`.padStart(26, "0"),
      }),
    ]);
  // The second till now has both records. The first has only the kept one, and there the orders
  // carry an unknown customer id and can be linked only by their phone.
  await second.database.customers.restore([kept]);

  // Every check runs on both tills, as both must reach the same result from different records.
  for (const till of [first, second]) {
    const { database } = till;
    await database.stores.insert(documentFor("stores", { id: "s", brandId: BRAND_ID }));
    const branch = { brandId: BRAND_ID, storeId: "s", currencyCode: "IRT" } as const;
    const standings: number[] = [];
    // Subscribed before any order exists, so the count has to rise as the orders arrive.
    customerStanding$(database, { ...branch, customerIds: [kept.id] }).subscribe((all) =>
      standings.push(all.get(kept.id)?.orderCount ?? 0),
    );
    for (const orderNumber of [1, 2]) await takeOrder(till, orderNumber);
    await vi.waitFor(() => expect(standings.at(-1)).toBe(2));
    const [order] = await database.orders.find({ index: ["brandId", "customerId", "createdAt"] }).exec();
    if (!order) throw new Error("The order is gone.");
    // The order still names the refused id, and the lookup must lead from there to the kept
    // customer.
    expect((await customerOfOrder(database, order))?.id).toBe(kept.id);
    const garment = { id: "g", brandId: BRAND_ID, storeId: "s", orderId: order.id, status: "pending" } as const;
    await database.order_details.insert(documentFor("order_details", garment));
    // No order has the id "collected now", so neither of the two is left out as the current one.
    const others = otherOpenOrders$(database, { ...branch, customerId: kept.id, orderId: "collected now" });
    await firstValueFrom(others.pipe(filter(({ views }) => views[0]?.order.id === order.id)));
    // The refused id must be among the results, since the orders are stored under it. On the first
    // till no customer record has that id.
    expect(await customerIdsOfTerm(database, { brandId: BRAND_ID, term: "0912348" })).toContain(refused.id);
    let found: readonly string[] = [];
    customerSearch$(database, { brandId: BRAND_ID, term: "Sara" }).subscribe(
      (all) => (found = all.map(({ id }) => id)),
    );
    // Both names match "Sara", but the person is to be listed once, under the kept record.
    await vi.waitFor(() => expect(found).toEqual([kept.id]));
    expect((await findCustomerByPhone(database, { brandId: BRAND_ID, phone: refused.phone }))?.id).toBe(kept.id);
    // With the kept record excepted, the refused one must not appear as another holder of the same
    // phone.
    expect(
      await findCustomerByPhone(database, { brandId: BRAND_ID, phone: refused.phone, exceptId: kept.id }),
    ).toBeUndefined();
  }
});

it("finds a debt under a record that only another till has, however many orders came after it", async () => {
  const till = await openTestTill();
  const { database } = till;
  const sara = await register(till, { name: "Sara", phone: "0912 348 7716" });
  await database.stores.insert(documentFor("stores", { id: "s", brandId: BRAND_ID }));
  // Each order is dated one millisecond after the one with the number before it, so order 1, the
  // unpaid one, is the oldest of all 2001.
  const order = (orderNumber: number, changes: Partial<Order>) =>
    documentFor("orders", {
      id: `order ${orderNumber}`,
      brandId: BRAND_ID,
      storeId: "s",
      orderNumber,
      clientOrderId: `${orderNumber}`,
      createdAt: new Date(Date.UTC(2026, 0, 1) + orderNumber).toISOString(),
      ...changes,
    });
  // No customer record has the id "elsewhere". Only the phone on its order ties it to Sara, and
  // the 2000 paid orders after it would hide it from a search limited to recent ones.
  await database.orders.restore([
    order(1, { customerId: "elsewhere", customerPhone: sara.phone, paymentStatus: "unpaid" }),
    ...Array.from({ length: 2000 }, (_, at) => order(at + 2, { customerId: sara.id, paymentStatus: "paid" })),
  ]);
  let ids: readonly string[] = [];
  knownSameCustomers$(database, BRAND_ID).subscribe(({ idsOf }) => (ids = idsOf(sara.id)));
  // The customer's own id comes first, followed by the one found through the phone.
  await vi.waitFor(() => expect(ids).toEqual([sara.id, "elsewhere"]));
});

describe("changing", () => {
  it("touches only what was edited, and removes what was emptied", async () => {
    const till = await openTestTill();
    const { database } = till;
    const { id } = await register(till, { name: "Sara", phone: "0912", address: "Enqelab 4", notes: "tall" });
    await updateCustomer(database, id, { phone: "0913" }, MARYAM);
    // `null` removes the note, while a blank name is ignored and the old one stays.
    await updateCustomer(database, id, { notes: null, name: "  " }, MARYAM);
    const { name, phone, phoneNormalized, address, notes, version } = (await database.customers.get(id)) ?? {};
    // Version 3 stands for the registration and two updates. The normalised phone must have
    // followed the new phone.
    expect({ name, phone, phoneNormalized, address, notes, version }).toEqual({
      name: "Sara",
      phone: "0913",
      phoneNormalized: "0913",
      address: "Enqelab 4",
      notes: undefined,
      version: 3,
    });
  });

  it("does not overwrite a text that another till has changed since it was read", async () => {
    const till = await openTestTill();
    const { database } = till;
    const { id } = await register(till, { name: "Sara", phone: "0912", notes: "tall" });
    // `seen` is the note as it was when the form was opened, and it stays "tall" in all three
    // saves.
    const save = (notes: string, seen: string) =>
      refusalOf(updateCustomer(database, id, { notes }, MARYAM, { seen: { notes: seen } }));
    expect(await save("tall, likes silk", "tall")).toBe("done");
    // The stored note is now "tall, likes silk", which is neither the text seen nor the one being
    // saved, so this save is refused.
    expect(await save("tall, pays late", "tall")).toMatch("WRITE_CONFLICT");
    // What was seen is still out of date, but the text to save is already the stored one, so
    // nothing would be lost.
    expect(await save("tall, likes silk", "tall")).toBe("done");
    expect((await database.customers.get(id))?.notes).toBe("tall, likes silk");
  });

  it("refuses somebody else's number, and takes the customer's own", async () => {
    const till = await openTestTill();
    await register(till, { name: "Zahra", phone: "0913" });
    const { id } = await register(till, { name: "Sara", phone: "0912" });
    expect(await refusalOf(updateCustomer(till.database, id, { phone: "0913" }, MARYAM))).toMatch("DUPLICATE");
    // Written with a space, this is still the customer's own number, which must not count as a
    // duplicate of itself.
    expect(await refusalOf(updateCustomer(till.database, id, { phone: "0 912" }, MARYAM))).toBe("done");
    expect((await findCustomerByPhone(till.database, { brandId: BRAND_ID, phone: "0912" }))?.id).toBe(id);
    expect(
      await findCustomerByPhone(till.database, { brandId: BRAND_ID, phone: "0912", exceptId: id }),
    ).toBeUndefined();
  });
});

describe("tags and consent", () => {
  it("keeps each tag once as it was first written, and no list without tags", async () => {
    const till = await openTestTill();
    const { id } = await register(till, { name: "Sara", phone: "0912" });
    const set = (...tags: string[]) => setCustomerTags(till.database, id, tags, MARYAM);
    // " Gold " is trimmed, and "GOLD" is dropped as the same tag in capitals. The run of spaces
    // and line break becomes one space, and the tag of 41 characters and the empty one are left
    // out.
    expect(await set(" Gold ", "GOLD", "silk \n thread", "x".repeat(41), "")).toEqual(["Gold", "silk thread"]);
    const twenty = Array.from({ length: 20 }, (_, at) => `tag ${at}`);
    // 20 tags and one more make 21, and the whole list is refused rather than cut to 20.
    expect(await refusalOf(set(...twenty, "one more"))).toMatch(
      "VALIDATION_FAILED: A customer carries at most 20 tags.",
    );
    // Saving no tags removes the property itself instead of leaving an empty list.
    await set();
    expect(await till.database.customers.get(id)).not.toHaveProperty("tags");
  });

  it("the answer recorded last counts, even after one from a clock that was ahead", async () => {
    const till = await openTestTill();
    const { id } = await register(till, { name: "Sara", phone: "0912", consentGranted: true });
    const consent = async () => currentConsent((await till.database.customers.get(id))?.marketingConsent);
    expect(await consent()).toBe("granted");
    // Sets the clock one day ahead (86,400,000 ms). Only `Date` is faked, so timers that the
    // database may depend on keep running.
    vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 86_400_000 });
    await recordConsent(till.database, id, "withdrawn", MARYAM, {});
    vi.useRealTimers();
    // The real clock is now a day behind the last entry. `counterConsentEntry` therefore dates the
    // new ones after that entry and not simply by the clock.
    await recordConsent(till.database, id, "granted", MARYAM, {});
    await recordConsent(till.database, id, "withdrawn", MARYAM, {});
    expect(await consent()).toBe("withdrawn");
  });

  it("writes neither while the brand's switch is off", async () => {
    const till = await openTestTill({ crmEnabled: false });
    // The registration succeeds although consent was given, but the consent is not kept. Tags and
    // later consents are refused with an error instead.
    const { id } = await register(till, { name: "Sara", phone: "0912", consentGranted: true });
    expect(await till.database.customers.get(id)).not.toHaveProperty("marketingConsent");
    expect(await refusalOf(setCustomerTags(till.database, id, ["Gold"], MARYAM))).toMatch("not switched on");
    expect(await refusalOf(recordConsent(till.database, id, "granted", MARYAM, {}))).toMatch("not switched on");
  });
});
