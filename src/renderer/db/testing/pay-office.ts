import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import type { CalendarSystem } from "#shared/constants/calendars.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import type { Documents } from "#shared/registry/schemas.ts";
import { money } from "#shared/utils/money.ts";
import { type TradingZone, tradingZoneFor } from "#shared/utils/trading-zone.ts";
import type { Acting } from "#ui/db/acting.ts";
import { newId } from "#ui/db/ids.ts";
import { LEDGER_COLLECTIONS } from "#ui/db/pay/ledger.ts";
import { readPullState, writePullState } from "#ui/db/replication/pull-state.ts";
import type { Collection } from "#ui/db/store/collection.ts";
import { REPLICATION_TABLE } from "#ui/db/store/internal-tables.ts";
import { putRecords } from "#ui/db/store/requests.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { finishFirstPull } from "#ui/db/testing/first-pull.ts";
import { issueNumbers, MARYAM, openTestTill } from "#ui/db/testing/till.ts";
import { standInForHost } from "#ui/testing/host.ts";

export const toman = (amount: number) => money(amount, "IRT");

interface Options {
  readonly calendarSystem?: CalendarSystem;
  /** Collections whose first pull has not ended. */
  readonly stillArriving?: readonly CollectionName[];
}

/** A branch in Tehran with its manager, Maryam, and one tailor on commission, Zahra. */
export async function openPayOffice({ calendarSystem = "jalali", stillArriving = [] }: Options = {}) {
  standInForHost(issueNumbers());
  const { database, context: till } = await openTestTill({ deviceCode: "A1" });
  const { brandId, storeId } = till;
  await database.brands.modify(brandId, (brand) => ({ ...brand, calendarSystem, currencyCode: "IRT" }));

  type Fields<C extends CollectionName> = Partial<Documents[C]>;
  const add = <C extends CollectionName>(collection: C, fields: Fields<C>) => {
    const document = documentFor(collection, { id: newId(), brandId, ...fields });
    return (database[collection] as unknown as Collection<C>).insert(document);
  };
  /** Writes directly to the table, because thousands of ordinary writes would take too long. */
  const addMany = <C extends CollectionName>(collection: C, count: number, fields: Fields<C>) => {
    const document = documentFor(collection, { id: newId(), brandId, ...fields });
    const records = Array.from({ length: count }, () => ({ ...document, id: newId() }));
    return database.change([collection], () => putRecords(collection, records));
  };
  const hire = (name: string, fields: Partial<User>) =>
    add("users", { id: name.toLowerCase(), name, active: true, deletedAt: "", storeIds: [storeId], ...fields });
  const finishPull = (collection: CollectionName) => finishFirstPull(database, till, [collection]);

  await database.devices.modify(till.deviceId, (device) => ({ ...device, lastIssuedDesignerPayoutNumber: 0 }));
  await add("stores", { id: storeId });
  await hire("Zahra", { role: "hand_designer" });
  const user = await hire("Maryam", { id: MARYAM.userId, role: "store_manager" });
  for (const collection of LEDGER_COLLECTIONS) if (!stillArriving.includes(collection)) await finishPull(collection);

  const zone = tradingZoneFor("IR");
  const context: Acting & { readonly zone: TradingZone; readonly calendarSystem: CalendarSystem } = {
    ...till,
    user,
    roleConfigs: [],
    currencyCode: "IRT",
    zone,
    calendarSystem,
  };
  const ofZahra = { storeId, designerId: "zahra", designerName: "Zahra" };
  return {
    database,
    context,
    user,
    add,
    addMany,
    hire,
    finishPull,
    /** Marks people's records as ones that only a newer build can read. */
    leaveOut: (...people: readonly string[]) =>
      database.change([REPLICATION_TABLE], function* () {
        yield* writePullState({ ...(yield* readPullState(till, "users")), refusedUnder: 1, leftOut: people });
      }),
    /** A spell of Zahra's that ends now. */
    work: (earned: number, fields: Partial<DesignerAssignment> = {}) =>
      add("designer_assignments", {
        ...ofZahra,
        orderDetailId: newId(),
        outcome: "completed",
        endedAt: new Date().toISOString(),
        commissionAmount: toman(earned),
        ...fields,
      }),
    paid: (amount: number, fields: Fields<"designer_payments"> = {}) =>
      add("designer_payments", { ...ofZahra, amount: toman(amount), paidAt: new Date().toISOString(), ...fields }),
    corrected: (spell: DesignerAssignment, amount: number, fields: Fields<"designer_pay_corrections"> = {}) =>
      add("designer_pay_corrections", {
        ...ofZahra,
        designerAssignmentId: spell.id,
        type: amount > 0 ? "bonus" : "deduction",
        amount: toman(Math.abs(amount)),
        ...fields,
      }),
  };
}
