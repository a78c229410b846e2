import "fake-indexeddb/auto";
import * as fc from "fast-check";
import { firstValueFrom } from "rxjs";
import { ulid } from "ulid";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { earnedAtBranch, EarningsTally } from "#shared/business/pay/earnings-tally.ts";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import { DAY_MS } from "#shared/constants/durations.ts";
import { earnedSpells$ } from "#ui/db/pay/earned-spells.ts";
import { IndexedDbPort } from "#ui/db/store/indexed-db-port.ts";
import { KEPT_SUMS_TABLE } from "#ui/db/store/internal-tables.ts";
import { documentOf, type PlainDocument } from "#ui/db/store/record.ts";
import { getRecord, readRecords } from "#ui/db/store/requests.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";

const BRANCH = { brandId: "brand", storeId: "store" };
const ARTISANS = ["zahra", "omid"];
const START = Date.UTC(2026, 0, 1);

beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"], now: START }));
afterEach(() => void vi.useRealTimers());

const daysAgo = (days: number) => new Date(Date.now() - days * DAY_MS).toISOString();

const spellFields = fc.record({
  designerId: fc.constantFrom(...ARTISANS),
  outcome: fc.constantFrom("completed" as const, "completed" as const, "released" as const),
  commissionAmount: fc.nat(1000).map((amount) => ({ amount, currencyCode: "IRT" as const })),
  rateIsOneOff: fc.constantFrom(undefined, undefined, true as const),
  storeId: fc.constantFrom("store", "store", "store", "other"),
});
const act = fc.record({
  kind: fc.constantFrom("add", "add", "change", "change", "remove"),
  /** Of this till, or from head office. */
  isReplicated: fc.boolean(),
  age: fc.nat(700),
  which: fc.nat(),
  fields: spellFields,
});
type Act = typeof act extends fc.Arbitrary<infer T> ? T : never;

async function perform(database: TillDatabase, ids: string[], { kind, isReplicated, age, which, fields }: Act) {
  const collection = "designer_assignments";
  const written = { ...fields, updatedAt: daysAgo(0), endedAt: daysAgo(kind === "add" ? age : 0) };
  if (kind === "add") {
    const id = ulid(Date.now() - age * DAY_MS);
    ids.push(id);
    const spell = documentFor(collection, { id, ...BRANCH, ...written, updatedAt: daysAgo(age) });
    await (isReplicated ? receive(database, id, () => spell) : database[collection].insert(spell));
    return;
  }
  const id = ids[which % ids.length];
  if (id === undefined) return;
  if (kind === "remove") {
    ids.splice(which % ids.length, 1);
    await (isReplicated ? receive(database, id, () => undefined) : database[collection].remove(id));
  } else {
    const change = (spell: DesignerAssignment) => ({
      ...spell,
      ...written,
      designerId: spell.designerId,
      storeId: spell.storeId,
    });
    await (isReplicated ? receive(database, id, change) : database[collection].modify(id, change));
  }
}

/** Writes as replication does: without the outbox, and reported later. */
const receive = (database: TillDatabase, id: string, change: (spell: DesignerAssignment) => object | undefined) =>
  database.change(
    ["designer_assignments"],
    function* (scope) {
      const record = yield* getRecord("designer_assignments", id);
      const before = record && documentOf(record);
      const after = change(before as unknown as DesignerAssignment) as PlainDocument | undefined;
      yield* scope.put({ collection: "designer_assignments", id, before, after });
    },
    { isReplicated: true },
  );

async function figures(database: TillDatabase) {
  database.feed.flush(["designer_assignments"]);
  const { earnings } = await firstValueFrom(earnedSpells$(database, BRANCH));
  return figuresOf(earnings);
}

const figuresOf = (earnings: EarningsTally) =>
  ARTISANS.map((id) => [earnings.totalOf(id, "IRT").amount, earnings.countSetByHand(id, "")]);

async function fullCount(database: TillDatabase, ids: readonly string[]) {
  const earnings = new EarningsTally();
  for (const spell of await database.designer_assignments.getMany(ids)) {
    earnings.set(spell.id, earnedAtBranch(spell, BRANCH.storeId));
  }
  return figuresOf(earnings);
}

const openTill = (name: string) => openTillDatabase(new IndexedDbPort(name));

test("kept sums and a full count agree after any late, changed and removed work, across restarts", async () => {
  const session = fc.record({
    during: fc.array(act, { minLength: 4, maxLength: 12 }),
    later: fc.array(act, { maxLength: 4 }),
  });
  let runs = 0;
  let sumsUsed = 0;
  await fc.assert(
    fc.asyncProperty(fc.array(session, { minLength: 3, maxLength: 5 }), async (sessions) => {
      vi.setSystemTime(START);
      const name = `kept earnings ${++runs}`;
      const ids: string[] = [];
      for (const { during, later } of sessions) {
        const database = await openTill(name);
        const { value: rows } = await database.transact("readonly", [KEPT_SUMS_TABLE], () =>
          readRecords(KEPT_SUMS_TABLE),
        );
        sumsUsed += rows.filter((row) => row["kept"]).length;
        const reading = figures(database);
        for (const one of during) await perform(database, ids, one);
        await reading;
        expect(await figures(database)).toEqual(await fullCount(database, ids));
        for (const one of later) await perform(database, ids, one);
        expect(await figures(database)).toEqual(await fullCount(database, ids));
        database.close();
        vi.setSystemTime(Date.now() + 40 * DAY_MS);
      }
    }),
    { numRuns: 150 },
  );
  expect(sumsUsed).toBeGreaterThan(0);
}, 120_000);
