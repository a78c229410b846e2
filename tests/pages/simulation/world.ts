import { awaitsUpdate, isTemporary } from "#shared/collections/sync-state/dead-letters.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import { type AppError, appError, ERROR_CODES, type ErrorCode } from "#shared/errors.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { readForBackup } from "#ui/db/outbox/backup.ts";
import type { StoragePort } from "#ui/db/store/port.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { type Act, ACTS } from "./acts.ts";
import { NEW_BUILD, OLD_BUILD, withEmail } from "./builds.ts";
import type { Clock } from "./clock.ts";
import { editAtHeadOffice, fileDayClosing, registerTill } from "./head-office-edits.ts";
import { HeadOffice, type ServerDocument } from "./head-office.ts";
import { underWay } from "./killable-port.ts";
import { Oracle } from "./oracle.ts";
import { Random } from "./random.ts";
import { SYNC_SCOPE, REPLICATED, SimulatedTill } from "./till.ts";

/** A disk: each call opens what the last one left on it. */
export type Disk = () => StoragePort;

export interface Outcome {
  readonly problems: readonly string[];
  readonly promises: number;
  readonly kills: number;
}

const TILLS = 3;
/** `INTERNAL_ERROR` is reserved for real bugs. The simulation injects every other code. */
const CODES = keysOf(ERROR_CODES).filter((code) => code !== "INTERNAL_ERROR");
const FINAL_CODES = CODES.filter((code) => !isTemporary(code));
const BUSY_CODES = CODES.filter(isTemporary);
const HALF_AN_HOUR = 1_800_000;

/** One simulated run of a small chain of shops: every kind of failure is injected, and then everything settles. */
export class World {
  readonly #random: Random;
  readonly #clock: Clock;
  readonly #newDisk: () => Disk;
  readonly #headOffice = new HeadOffice();
  readonly #oracle = new Oracle(this.#headOffice);
  readonly #tills: readonly SimulatedTill[];
  readonly #trace: (event: string) => void;
  #kills = 0;
  #isOfficeUpgraded = false;
  #isAtRest = false;
  /** Bugs in the program itself, as opposed to injected failures. */
  readonly #crashes: string[] = [];

  constructor(seed: number, clock: Clock, newDisk: () => Disk, trace: (event: string) => void = () => {}) {
    this.#random = new Random(seed);
    this.#clock = clock;
    this.#newDisk = newDisk;
    this.#trace = trace;
    this.#tills = Array.from(
      { length: TILLS },
      (_, index) => new SimulatedTill(index, OLD_BUILD, this.#headOffice, newDisk()),
    );
    this.#headOffice.validatePush = (collection, next, isNew) => this.#refusalOf(collection, next, isNew);
    this.#headOffice.onCommit = (event) => {
      for (const { stream } of this.#tills) stream?.push(event);
      if (event.type === undefined)
        for (const one of event.documents) this.#oracle.books.noteCommit(event.collection, one);
    };
    fileDayClosing(this.#headOffice);
    for (const { deviceId, index } of this.#tills) registerTill(this.#headOffice, deviceId, `T${index + 1}`);
  }

  /** What the tills write to their logs. */
  onLog(message: string, detail: Readonly<Record<string, unknown>> = {}): void {
    this.#trace(`  ${message} ${JSON.stringify(detail)}`);
    if (detail["code"] === "INTERNAL_ERROR") this.#crashes.push(`${message} ${JSON.stringify(detail)}`);
  }

  async run(events: number): Promise<Outcome> {
    for (const till of this.#tills) {
      till.callFailure = () => this.#callFailure();
      this.#boot(till);
    }
    await this.#settle();
    // Tills that have never finished a pull share no documents to fight over.
    if (this.#random.chance(0.7)) for (const till of this.#tills) await this.#catchUp(till);
    for (let event = 0; event < events; event++) {
      await this.#nextEvent();
      this.#clock.advance(this.#random.chance(0.1) ? this.#random.below(20_000) : 1);
      await this.#settle();
    }
    await this.#runUntilIdle();
    const problems = [...this.#crashes, ...(await this.#oracle.problems(this.#tills))];
    return { problems, promises: this.#oracle.size, kills: this.#kills };
  }

  async #nextEvent(): Promise<void> {
    const random = this.#random;
    const till = random.pick(this.#tills) as SimulatedTill;
    const { database } = till;
    if (!till.isAlive) {
      this.#trace(`till ${till.index} starts again`);
      till.kill();
      return this.#boot(till);
    }
    const dice = random.below(100);
    if (dice < 30 && database) return this.#act(till, database);
    if (dice < 62) return this.#moveMessage(till);
    if (dice < 78) return till.deliverEvent();
    if (dice < 84) return editAtHeadOffice(this.#headOffice, this.#oracle, random);
    if (dice < 89) return till.openStream();
    if (dice < 91) return this.#breakConnection(till);
    if (dice < 97) {
      this.#kills++;
      till.programRun.stepsUntilKill = random.below(40);
      return this.#trace(`till ${till.index} dies in ${till.programRun.stepsUntilKill} steps`);
    }
    return this.#injectRareEvent(till, database);
  }

  /** Injects one of the rarer events. */
  async #injectRareEvent(till: SimulatedTill, database: TillDatabase | undefined): Promise<void> {
    const { replication } = till;
    switch (this.#random.below(6)) {
      case 0:
        if (!database || !replication) return;
        this.#trace(`till ${till.index} asks for everything again`);
        return void replication.fullResync(database, SYNC_SCOPE);
      case 1:
        if (!database || !replication) return;
        this.#trace(`till ${till.index} stops and starts replication`);
        void replication.stop();
        return void replication.start(database, SYNC_SCOPE);
      case 2:
        return this.#upgrade(till);
      case 3:
        return this.#upgradeHeadOffice();
      default:
        return database && this.#restoreBackup(till, database);
    }
  }

  #upgradeHeadOffice(): void {
    this.#trace("head office is upgraded");
    this.#isOfficeUpgraded = true;
    this.#headOffice.upgrade((collection, document) =>
      collection === "customers" ? (withEmail(document) as ServerDocument) : document,
    );
  }

  #upgrade(till: SimulatedTill): void {
    this.#trace(`till ${till.index} gets the new build`);
    till.kill();
    till.build = NEW_BUILD;
    this.#boot(till);
  }

  /** The till's disk is replaced by what a backup of this moment, or of an earlier one, holds. */
  async #restoreBackup(till: SimulatedTill, database: TillDatabase): Promise<void> {
    if (till.programRun.stepsUntilKill < Infinity) return;
    const backup = await readAll(database);
    for (let later = this.#random.below(30); later > 0; later--) {
      await this.#nextEventOf(till);
      await this.#settle();
    }
    if (!till.isAlive || till.database !== database) return;
    this.#trace(`till ${till.index} is restored from a backup`);
    till.kill();
    const disk = this.#newDisk();
    const empty = new SimulatedTill(till.index, till.build, this.#headOffice, disk);
    await empty.openAlone();
    await writeAll(empty.database as TillDatabase, backup);
    empty.kill();
    this.#oracle.restore(till, backup);
    till.markRestored();
    this.#boot(till, disk);
  }

  #nextEventOf(till: SimulatedTill): void | Promise<void> {
    if (!till.isAlive) return;
    if (till.database && this.#random.chance(0.4)) return this.#act(till, till.database);
    return this.#moveMessage(till);
  }

  #boot(till: SimulatedTill, disk?: Disk): void {
    till.boot(disk).catch((error: unknown) => this.#crash(till, "start", error));
  }

  #act(till: SimulatedTill, db: TillDatabase): void {
    const act = this.#random.pick(ACTS) as Act;
    this.#trace(`till ${till.index}: ${act.name}`);
    act({ till, db, random: this.#random, oracle: this.#oracle }).catch((error: unknown) => {
      if (!db.isClosed) this.#crash(till, act.name, error);
    });
  }

  #crash(till: SimulatedTill, what: string, error: unknown): void {
    this.#crashes.push(`till ${till.index}, ${what}: ${error instanceof Error ? error.stack : String(error)}`);
  }

  #moveMessage(till: SimulatedTill): void {
    const at = this.#random.below(till.messages.length);
    if (till.messages[at]?.advance()) till.messages.splice(at, 1);
  }

  #breakConnection(till: SimulatedTill): void {
    this.#trace(`till ${till.index} loses its connection`);
    till.dropStream();
    for (const message of till.messages.splice(0)) message.lose();
  }

  #refusalOf(collection: CollectionName, next: ServerDocument, isNew: boolean) {
    if (collection === "garment_designs" && isNew) {
      const rival = this.#headOffice
        .all(collection)
        .some(
          (one) => one["orderDetailId"] === next["orderDetailId"] && one["designRevision"] === next["designRevision"],
        );
      if (rival) return { code: "DUPLICATE", reason: "The revision is taken." };
    }
    const cancelled = collection === "stock_movements" && isNew && next["cancelsMovementId"];
    if (cancelled && this.#headOffice.all(collection).some((one) => one["cancelsMovementId"] === cancelled)) {
      return { code: "DUPLICATE", reason: "That sale has already been cancelled." };
    }
    // The same state gets the same verdict, however often it is sent, unless head office is only busy.
    const verdict = new Random(hashOf([collection, next["createdAt"], next["updatedAt"], next["version"]].join()));
    if (!verdict.chance(0.04)) return undefined;
    if (verdict.chance(0.5)) return this.#busyAnswer(verdict);
    const code = verdict.pick(FINAL_CODES) as ErrorCode;
    const isUnread = awaitsUpdate(code);
    if (isUnread && this.#isOfficeUpgraded) return undefined;
    if (collection === "stock_movements" && !isUnread) this.#oracle.books.noteRefusedMovement(next);
    return { code, reason: "Head office refuses it." };
  }

  #busyAnswer(verdict: Random) {
    if (this.#isAtRest || this.#random.chance(0.3)) return undefined;
    const code = verdict.pick([...BUSY_CODES, "A_CODE_OF_NEXT_YEAR"]) as string;
    return { code, reason: "Head office is busy.", isStored: code === "TIMEOUT" && this.#random.chance(0.5) };
  }

  #callFailure(): AppError | undefined {
    if (!this.#random.chance(0.08)) return undefined;
    return appError(
      this.#random.pick([...BUSY_CODES, "DEVICE_REVOKED"]) as ErrorCode,
      "Head office refuses the whole call.",
    );
  }

  /** Waits until all remaining work depends on the clock or the network. */
  async #settle(): Promise<void> {
    do await this.#clock.idle();
    while (underWay.count > 0);
  }

  /** Delivers every request, answer and event of one till. */
  async #catchUp(till: SimulatedTill): Promise<void> {
    while (till.messages.length > 0 || till.stream?.length) {
      till.deliverEvent();
      this.#moveMessage(till);
      await this.#settle();
    }
  }

  /** Every till runs the new build, stays connected and gets every response, until nothing changes any more. */
  async #runUntilIdle(): Promise<void> {
    this.#trace("everything comes to rest");
    this.#isAtRest = true;
    this.#upgradeHeadOffice();
    for (const till of this.#tills) {
      till.callFailure = () => undefined;
      this.#upgrade(till);
    }
    await this.#settle();
    let quiet = 0;
    for (let waited = 0; quiet < 40_000 && waited < HALF_AN_HOUR; waited += 1000) {
      let isMoving = false;
      for (const till of this.#tills) {
        till.openStream();
        isMoving ||= till.messages.length > 0 || Number(till.stream?.length) > 0;
        await this.#catchUp(till);
      }
      quiet = isMoving ? 0 : quiet + 1000;
      this.#clock.advance(1000);
      await this.#settle();
    }
  }
}

const hashOf = (text: string): number =>
  text.split("").reduce((hash, one) => Math.imul(hash, 31) + one.charCodeAt(0), 7);

type Backup = ReadonlyMap<CollectionName, readonly ServerDocument[]>;

const readAll = (database: TillDatabase): Promise<Backup> =>
  readForBackup(database, REPLICATED, async (source) => {
    const backup = new Map<CollectionName, ServerDocument[]>(REPLICATED.map((name) => [name, []]));
    for (const [name, documents] of backup) for await (const page of source.pages(name)) documents.push(...page);
    return backup;
  });

async function writeAll(database: TillDatabase, backup: Backup): Promise<void> {
  for (const [name, documents] of backup) {
    const { refused } = await database[name].restore(documents as never);
    if (refused.length > 0) throw new Error(`The backup of ${name} does not fit.`);
  }
}
