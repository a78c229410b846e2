/*
 * Plays random days on a till and then balances three accounts: the till's fiscal records, the
 * invoices that the fiscal program accepted, and the payments. Day owns the till and chooses one
 * event after another, among them sales, faults, crashes, new pairings and restored backups. A
 * crash is a kill followed by a boot on the same disk, so only what was stored survives. At the
 * end everything that can be sent is sent, and only then are the accounts compared.
 */
import { firstValueFrom } from "rxjs";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { type FiscalFault, type FiscalProgram, startFiscalProgram } from "#dev/fiscal/program.ts";
import { createImsClient } from "#main/fiscal/ims-client.ts";
import { fbrNumberOf, fiscalStatus } from "#shared/business/fiscal/fiscal-standing.ts";
import { refundTargets } from "#shared/business/payments/refund-split.ts";
import type { FiscalAttempt } from "#shared/collections/fiscal-invoice/fiscal-invoice.blocks.ts";
import { DAY_MS } from "#shared/constants/durations.ts";
import { money } from "#shared/utils/money.ts";
import { sumOf } from "#shared/utils/whole-numbers.ts";
import type { Acting } from "#ui/db/acting.ts";
import { startFiscalQueue } from "#ui/db/fiscal/queue.ts";
import { overdueRecords$ } from "#ui/db/fiscal/unaccepted.ts";
import { newId } from "#ui/db/ids.ts";
import { type BackedUp, readForBackup } from "#ui/db/outbox/backup.ts";
import { readLedger } from "#ui/db/payments/ledger.ts";
import { recordPayments } from "#ui/db/payments/record-payments.ts";
import { recordRefunds } from "#ui/db/payments/refunds.ts";
import { voidPayment } from "#ui/db/payments/void-payment.ts";
import { ReplicationLifecycle } from "#ui/db/replication/lifecycle.ts";
import { handOverGarments, handOverWithPayment } from "#ui/db/shelves/hand-over.ts";
import { INTEGRATED, tender } from "#ui/db/testing/cash-desk.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryDisk, MemoryPort } from "#ui/db/testing/memory-port.ts";
import { issueNumbers, MARYAM } from "#ui/db/testing/till.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";
import { standInForHost } from "#ui/testing/host.ts";
import { HeadOffice, onlineHost } from "./pages/simulation/head-office.ts";
import { ProgramRun, KillablePort } from "./pages/simulation/killable-port.ts";
import { Random } from "./pages/simulation/random.ts";

/*
 * A day of an integrated till: the real writers, queue, replication and client, against the stand-in over HTTP. The seed
 * decides what is sold and what goes wrong; how posts and writes interleave is left to the machine.
 * SEEDS=100 runs more days, SEED=7 one of them.
 */
const { SEED, SEEDS = "6" } = process.env;
/**
 * SEED takes precedence over SEEDS. Without either, the seeds 0 to 5 run. SEED=0 works too, since
 * the string "0" is truthy.
 */
const DAYS = SEED ? [Number(SEED)] : Array.from({ length: Number(SEEDS) }, (_, seed) => seed);
const EVENTS_PER_DAY = 150;
const MINUTE = 60_000;

const SCOPE = { brandId: "brand", storeId: "store" };
/**
 * The device is left out because it changes with each pairing; the context method adds the current
 * one.
 */
const CONTEXT: Omit<Acting, "deviceId"> = {
  ...SCOPE,
  actor: MARYAM,
  currencyCode: "PKR",
  user: { role: "store_manager", active: true, storeIds: [SCOPE.storeId] },
  roleConfigs: [],
};
const COLLECTIONS = ["brands", "devices", "orders", "order_details", "payments", "fiscal_invoices"] as const;
const ALL_RECORDS = { index: ["brandId", "storeId", "issuedAt"] } as const;
/**
 * Posts time out after 300 ms, so the delay of 30 ms is a late answer and the one of 60,000 ms is
 * none at all.
 */
const FAULTS: readonly FiscalFault[] = [
  { kind: "request-lost" },
  { kind: "answer-lost" },
  { kind: "slow", ms: 30 },
  { kind: "slow", ms: 60_000 },
  { kind: "garbled", text: "<html>" },
  { kind: "rejected" },
];

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each(DAYS)("day %i: no invoice is posted twice, none is forgotten, and the sums agree", async (seed) => {
  // Only Date is faked. Timers stay real, because the HTTP requests and the short waits have to go
  // on by themselves. The day starts on 2 March 2026, as months count from 0.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.UTC(2026, 2, 2, 6) });
  const program = await startFiscalProgram();
  const day = new Day(new Random(seed), program);
  // The till goes first: its kill waits for requests that the program still has to answer.
  onTestFinished(async () => {
    await day.kill();
    await program.stop();
  });
  await day.open();
  for (let event = 0; event < EVENTS_PER_DAY; event++) await day.next();
  await day.sendEverything();

  const { database } = day;
  const records = await database.fiscal_invoices.find(ALL_RECORDS).exec();
  const held = new Map(program.accepted.map((invoice) => [invoice.USIN, invoice]));
  // A Set keeps the first of equal entries in place, so any invoice posted a second time makes the
  // lists differ.
  expect(program.postedUsins).toEqual([...new Set(program.postedUsins)]);
  // Without this, a day on which nothing was accepted would pass the comparisons below for want of
  // anything to compare.
  expect(held.size).toBeGreaterThan(0);

  const settled = records.filter((record) => fiscalStatus(record) === "accepted");
  expect(settled.map(fbrNumberOf)).toEqual(settled.map(({ id }) => held.get(id)?.fbrNumber));
  // A day later, even the records of the last few minutes have had time to become overdue.
  vi.setSystemTime(Date.now() + 24 * 60 * MINUTE);
  const listed = await firstValueFrom(overdueRecords$(database, day.till));
  // Listed for a week after it was posted, while a person can look into it.
  const isLongAgo = ({ at }: FiscalAttempt) => Date.now() - Date.parse(at) >= 7 * DAY_MS;
  // The length is checked because every() holds for an empty list: a record that was never tried
  // would otherwise count as one that had been listed.
  const wereListed = records.filter(({ attempts }) => attempts.length > 0 && attempts.every(isLongAgo));
  // A record may be in more than one group, which the Set absorbs. What must not happen is a
  // record in none of them.
  const known = new Set([...settled, ...listed, ...wereListed].map(({ id }) => id));
  expect(known).toEqual(new Set(records.map(({ id }) => id)));

  // What the fiscal program has, plus what a person still has to declare, equals the money in the till.
  const inProgram = program.accepted.map(
    ({ InvoiceType, TotalBillAmount }) => (InvoiceType === 3 ? -1 : 1) * TotalBillAmount,
  );
  const toReconcile = records
    .filter(({ id }) => !held.has(id))
    .map(({ kind, lines, posFeeDeclared }) => {
      // For a sale the lines and the fee add up, so lines of 3000 and 2000 with a fee of 1 give
      // 5001. A credit counts its lines as negative.
      const amount = sumOf(lines.map(({ total }) => total.amount));
      return (kind === "credit" ? -amount : amount) + posFeeDeclared.amount;
    });
  const payments = await database.payments.find({ index: ["clientPaymentId"] }).exec();
  // A cancelled payment moves no money, but its fee still counts. A payment of 5000 with a fee of
  // 1 leaves 1 after it is cancelled, just as an invoice of 5001 and a credit of 5000 do.
  const inTill = payments.map(({ type, amount, posFee, cancelledAt }) => {
    const moved = cancelledAt ? 0 : amount.amount;
    // A credit never takes the fee back.
    return (type === "refund" ? -moved : moved) + (posFee?.amount ?? 0);
  });
  // For example, a sale of 5000 with a fee of 1 and a refund of 2000 gives 3001 on either side.
  expect(sumOf(inProgram) + sumOf(toReconcile)).toBe(sumOf(inTill));
});

type Backup = ReadonlyMap<(typeof COLLECTIONS)[number], readonly BackedUp[]>;

/**
 * Events are arrow functions in fields, not methods, because they are picked from a list and
 * called without their object; a method would lose its this.
 */
type Act = () => Promise<void>;

/**
 * One till with everything around it. The database, queue, replication and program run are
 * replaced at each boot. The disk, head office and the list of device ids outlive a kill, and only
 * a restore exchanges the disk.
 */
class Day {
  database!: TillDatabase;
  readonly #random: Random;
  readonly #program: FiscalProgram;
  readonly #office = new HeadOffice();
  /**
   * Newest first, as the till getter takes the first id for the current device.
   */
  readonly #deviceIds: string[] = [];
  #disk = new MemoryDisk();
  #programRun = new ProgramRun();
  #replication: ReplicationLifecycle | undefined;
  #stopQueue = () => {};
  #backup: Backup | undefined;
  #isOnline = true;
  /** The program ends between the probe and the post. */
  #endsBeforePost = false;
  /**
   * Counts what has been asked of the fiscal program and has not settled yet, including requests
   * of a till that was killed meanwhile.
   */
  #requestsUnderWay = 0;

  constructor(random: Random, program: FiscalProgram) {
    this.#random = random;
    this.#program = program;
  }

  async open(): Promise<void> {
    // Created once per day and not per boot, so local storage survives crashes as it would in a
    // real till.
    const stored = new Map<string, string>();
    vi.stubGlobal("localStorage", { getItem: (key: string) => stored.get(key), setItem: stored.set.bind(stored) });
    const client = createImsClient({ origin: this.#program.origin, postTimeoutMs: 300 });
    standInForHost({
      ...issueNumbers(),
      "fbr:health": () => this.#request(async () => ({ healthy: await client.imsHealth() })),
      "fbr:post": ({ payload }) =>
        this.#request(async () => {
          // The health check has already succeeded when this runs, so the post meets a program
          // that has just gone. The flag is cleared so that it happens once.
          if (this.#endsBeforePost) await this.#program.stop();
          this.#endsBeforePost = false;
          return client.imsPost(payload);
        }),
    });
    // Brand and device have to be at head office before the boot, which waits until they have been
    // replicated.
    this.#office.commit("brands", documentFor("brands", { id: SCOPE.brandId, ...INTEGRATED }));
    this.#pair();
    await this.#boot();
  }

  /**
   * After two further pairings this gives T3 as the device, with T2 and T1 as former ones.
   */
  get till() {
    const [deviceId = "", ...formerDeviceIds] = this.#deviceIds;
    return { ...SCOPE, deviceId, formerDeviceIds };
  }

  async next(): Promise<void> {
    vi.setSystemTime(Date.now() + (1 + this.#random.below(6)) * MINUTE);
    // Payment is listed twice to be picked twice as often. Of 100 events about 70 are trade, 27
    // trouble and 3 holidays.
    const trade = [this.#takeOrder, this.#pay, this.#pay, this.#refund, this.#void, this.#handOver];
    const trouble = [this.#fault, this.#outage, this.#setClockBack, this.#dieWhileTrading, this.#backUp, this.#restore];
    const holidays = [this.#closeForTheFeast, this.#pairAgain];
    const rest = this.#random.chance(0.1) ? holidays : trouble;
    await this.#random.pick(this.#random.chance(0.7) ? trade : rest)?.();
    if (this.#random.chance(0.3)) await this.#program.resume();
    // In the other half of the cases the next event starts while requests are still under way,
    // which lets posts and writes overlap.
    if (this.#random.chance(0.5)) await until(() => this.#requestsUnderWay === 0);
  }

  /** The program runs again, until nothing is due. */
  async sendEverything(): Promise<void> {
    // A leftover flag would stop the program again at the first post.
    this.#endsBeforePost = false;
    await this.#restart();
    await this.#program.resume();
    await until(async () => {
      if (this.#requestsUnderWay > 0) return false;
      const records = await this.database.fiscal_invoices.find(ALL_RECORDS).exec();
      const pending = records.filter((record) => fiscalStatus(record) === "pending");
      // Without head office, two kinds of record have to wait: those of a former device and those
      // more than seven days old. With a connection nothing is exempt.
      const waitsForOffice = ({ issuedAt, deviceId }: (typeof records)[number]) =>
        !this.#isOnline && (deviceId !== this.till.deviceId || Date.now() - Date.parse(issuedAt) > 7 * DAY_MS);
      // In the check below, a record without refUsin stands for itself, so an invoice is compared
      // with its own id and a credit also with that of its invoice.
      const waiting = pending.filter(waitsForOffice).map(({ id }) => id);
      // A credit waits with the invoice that it corrects.
      if (pending.every(({ id, refUsin = id }) => waiting.includes(id) || waiting.includes(refUsin))) return true;
      this.#startQueue();
      return false;
    });
    // Booting once more makes the caller read what reached the disk, not what the last run held in
    // memory.
    await this.#restart();
  }

  async kill(): Promise<void> {
    // Set before anything is stopped, so that a queue still in the middle of a sweep can start no
    // new request.
    this.#programRun.isOver = true;
    this.#stopQueue();
    void this.#replication?.stop();
    this.database.close();
    // Requests that already left may still be accepted by the program. Waiting for them keeps
    // their effects out of the next run.
    await until(() => this.#requestsUnderWay === 0);
  }

  readonly #takeOrder: Act = async () => {
    const id = newId();
    const prices = Array.from({ length: 1 + this.#random.below(3) }, () => 500 + this.#random.below(9000));
    // Under 400, while the cheapest garment costs 500, so an order is never discounted to nothing.
    const discount = money(this.#random.below(400), "PKR");
    const taxPricing = this.#random.chance(0.5) ? "on_top" : "included";
    await this.database.write(["orders", "order_details"], function* ({ orders, order_details }) {
      const { brandId, storeId } = SCOPE;
      yield* orders.insert(documentFor("orders", { id, brandId, storeId, businessLine: "mens", discount }));
      for (const [index, price] of prices.entries()) {
        const line = { orderId: id, detailNumber: index + 1, quantity: 1, unitAmount: money(price, "PKR") };
        const state = { status: "ready_for_delivery", taxRatePercent: 18, taxPricing } as const;
        yield* order_details.insert(documentFor("order_details", { id: newId(), brandId, storeId, ...line, ...state }));
      }
    });
  };

  readonly #pay: Act = async () => {
    const ledger = await this.#recentLedger();
    if (!ledger || ledger.balanceDue === 0) return;
    // Three times in ten the whole balance is paid; otherwise at least 1 and at most the balance,
    // so that orders collect several payments.
    const amount = this.#random.chance(0.3) ? ledger.balanceDue : 1 + this.#random.below(ledger.balanceDue);
    await recordPayments(this.database, ledger.order.id, this.#tenders(amount), this.#context());
  };

  readonly #refund: Act = async () => {
    const ledger = await this.#recentLedger();
    const target = this.#random.pick(refundTargets(ledger?.payments ?? []));
    if (!ledger || !target) return;
    const row = { ...tender("cash", 1 + this.#random.below(target.remaining)), refundsPaymentId: target.paymentId };
    await recordRefunds(this.database, ledger.order.id, [row], this.#context());
  };

  readonly #void: Act = async () => {
    const targets = refundTargets((await this.#recentLedger())?.payments ?? []);
    // A payment that was partly refunded is not offered for voiding.
    const target = this.#random.pick(targets.filter(({ refunded }) => refunded === 0));
    if (target) await voidPayment(this.database, target.paymentId, "Wrong method", this.#context());
  };

  readonly #handOver: Act = async () => {
    const ledger = await this.#recentLedger();
    if (!ledger || ledger.garments.some(({ status }) => status === "delivered")) return;
    const { database } = this;
    const { order, balanceDue } = ledger;
    const ids = ledger.garments.map(({ id }) => id);
    for (const id of ids) {
      await database.order_details.modify(id, (one) => ({
        ...one,
        status: "ready_for_delivery",
        version: one.version + 1,
      }));
    }
    // With money still owed, payment and delivery go through a single call; a settled order is
    // only handed over.
    if (balanceDue > 0) await handOverWithPayment(database, order.id, ids, this.#tenders(balanceDue), this.#context());
    else await handOverGarments(database, ids, this.#context());
  };

  readonly #fault: Act = async () => {
    // Each fault is drawn on its own. In about one case in four none is drawn, and the empty list
    // is set.
    this.#program.setFaults(FAULTS.filter(() => this.#random.chance(0.2)));
  };

  readonly #outage: Act = async () => {
    if (this.#random.chance(0.5)) this.#endsBeforePost = true;
    else await this.#program.stop();
  };

  readonly #setClockBack: Act = async () => {
    // Each event moves the clock only a few minutes forward, so the next records are stamped
    // earlier than some that are already stored.
    vi.setSystemTime(Date.now() - 30 * MINUTE);
    this.#startQueue();
  };

  /** Between any two steps of the store: of the writer, or of the queue behind it. */
  readonly #dieWhileTrading: Act = async () => {
    // Kept in a constant, because the restart below puts a new run into the field.
    const programRun = this.#programRun;
    programRun.stepsUntilKill = this.#random.below(160);
    let isDone = false;
    // Not awaited: a writer that is cut off may never settle. The wait below ends with the kill,
    // or once the writer and its requests are done.
    void this.#random
      .pick([this.#pay, this.#pay, this.#refund, this.#void])?.()
      .then(() => (isDone = true));
    await until(() => programRun.isOver || (isDone && this.#requestsUnderWay === 0));
    await this.#restart();
  };

  /** What could not be sent before it is over a week old afterwards. */
  readonly #closeForTheFeast: Act = async () => {
    await this.kill();
    // The clock jumps while the till is off, so the next boot finds old records without having
    // seen the days pass.
    vi.setSystemTime(Date.now() + 9 * DAY_MS);
    await this.#boot();
  };

  readonly #pairAgain: Act = async () => {
    await this.kill();
    // The disk stays as it is, so records of the former device are now found by a till with
    // another id.
    this.#pair();
    await this.#boot();
  };

  #pair(): void {
    const id = `T${this.#deviceIds.length + 1}`;
    // Put in front, which makes it the current device at once and turns the previous one into a
    // former one.
    this.#deviceIds.unshift(id);
    const device = { id, brandId: SCOPE.brandId, deviceCode: id, status: "active", fbrPosId: "4711" } as const;
    this.#office.commit("devices", documentFor("devices", device));
  }

  readonly #backUp: Act = async () => {
    // Pages are collected per collection. A later backup replaces this one, so a restore goes back
    // to the latest.
    this.#backup = await readForBackup(this.database, COLLECTIONS, async (source) => {
      const backup = new Map<(typeof COLLECTIONS)[number], BackedUp[]>();
      for (const name of COLLECTIONS) {
        for await (const page of source.pages(name)) backup.set(name, [...(backup.get(name) ?? []), ...page]);
      }
      return backup;
    });
  };

  /**
   * No sales are made here, because any restore loses those that neither the backup nor head office has. Posting
   * attempts are made.
   */
  readonly #restore: Act = async () => {
    if (!this.#backup) return;
    // What is still noted in sync_state would vanish with the disk, so the till stays online until
    // that is empty.
    await until(async () => (await this.database.sync_state.find().exec()).length === 0);
    // From here to the restore, posting attempts reach neither the backup nor head office. The
    // restored till does not know of them, and still must not post those invoices again.
    this.#isOnline = false;
    await this.sendEverything();
    await this.kill();

    this.#disk = new MemoryDisk();
    const empty = await openTillDatabase(new MemoryPort(this.#disk));
    // The cast is needed because the loop loses the link between a collection's name and the type
    // of its documents.
    for (const [name, documents] of this.#backup) await empty[name].restore(documents as never);
    empty.close();
    this.#isOnline = true;
    await this.#boot();
  };

  async #restart(): Promise<void> {
    await this.kill();
    await this.#boot();
  }

  async #boot(): Promise<void> {
    this.#programRun = new ProgramRun();
    this.database = await openTillDatabase(new KillablePort(new MemoryPort(this.#disk), this.#programRun));
    // The queue starts before replication does. It may therefore sweep while head office cannot be
    // asked, and has to cope with that.
    this.#startQueue();
    this.#replication = undefined;
    if (!this.#isOnline) return;

    const replication = new ReplicationLifecycle(onlineHost(this.#office), COLLECTIONS);
    this.#replication = replication;
    await replication.start(this.database, SCOPE);
    // The boot ends only when all collections are ready, so the next event finds the till caught
    // up.
    await until(() => replication.status.latest.ready.size === COLLECTIONS.length);
  }

  /** A new queue sweeps at once, which saves waiting for the timer. */
  #startQueue(): void {
    // The old queue ends first, so that two never sweep the same records side by side. The
    // callback looks up replication each time it is called, and answers false while there is none.
    this.#stopQueue();
    this.#stopQueue = startFiscalQueue(
      this.database,
      this.till,
      async () => (await this.#replication?.replicationFor("fiscal_invoices")?.catchUp()) ?? false,
    );
  }

  async #recentLedger() {
    const orders = await this.database.orders.find({ index: ["clientOrderId"] }).exec();
    // Picking among only four orders makes payments, refunds and voids meet on the same one.
    // Without any order the result is undefined, and the events do nothing.
    const order = this.#random.pick(orders.toSorted((a, b) => a.id.localeCompare(b.id)).slice(-4));
    return order && readLedger(this.database, order.id, "PKR");
  }

  #context(): Acting {
    return { ...CONTEXT, deviceId: this.till.deviceId };
  }

  #tenders(amount: number) {
    // The card part is less than the amount, so some cash is always left: 5000 with 1800 by card
    // gives 3200 in cash. A card part of 0 gets no row.
    const card = this.#random.chance(0.5) ? this.#random.below(amount) : 0;
    return [...(card > 0 ? [tender("card", card)] : []), tender("cash", amount - card)];
  }

  /** A till that was killed sends no requests and gets no responses. */
  async #request<T>(ask: () => Promise<T>): Promise<T> {
    // The run is remembered at the start, so an answer that arrives after a restart still belongs
    // to the killed run and does not reach the new one.
    const programRun = this.#programRun;
    if (programRun.isOver) return new Promise<never>(() => {});
    this.#requestsUnderWay++;
    // The count goes down when the request itself settles, even if the till was killed and gets no
    // answer; otherwise the kill would wait forever.
    return programRun.unlessKilled(ask().finally(() => this.#requestsUnderWay--));
  }
}

/** `vi.waitFor` would move the fake clock. */
async function until(holds: () => boolean | Promise<boolean>): Promise<void> {
  // The pause comes before the first check, so work that was only just started gets a turn before
  // it is judged.
  do await new Promise((resolve) => setTimeout(resolve, 1));
  while (!(await holds()));
}
