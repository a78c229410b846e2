import type { CollectionName } from "#shared/constants/collections.ts";
import { toAppError } from "#shared/errors.ts";
import { TILL_MODEL } from "#ui/db/store/model.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { MemoryDisk, MemoryPort } from "#ui/db/testing/memory-port.ts";
import { ARTISANS, BIN, workFor, WORKSHOP_CONTEXT, WORKFLOW } from "#ui/db/testing/workshop.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";
import { takeBackFromDesigner } from "#ui/db/workshop/take-back.ts";
import type { Clock } from "./clock.ts";
import { HeadOffice, type ServerDocument } from "./head-office.ts";
import { underWay } from "./killable-port.ts";
import { Random } from "./random.ts";
import { SimulatedTill } from "./till.ts";
import { BINS, pickAct } from "./workshop-acts.ts";
import { garmentOnTill, WorkshopBooks } from "./workshop-books.ts";

const REPLICATED: readonly CollectionName[] = [
  "brands",
  "users",
  "shelves",
  "orders",
  "order_details",
  "designer_assignments",
  "designer_pay_corrections",
];

/** Few, so that the two tills often work on the same one. */
const WORK = Array.from({ length: 6 }, (_, at) =>
  workFor(`garment ${at}`, at % 2 ? "mens" : "womens", at % 3 ? {} : { trialDate: "2030-01-10" }),
);

const REFUSALS = new Set(["VALIDATION_FAILED", "RECORD_NOT_FOUND"]);

/** Two tills of one branch move garments through the workshop, while they lose their connection and their power. */
export class WorkshopWorld {
  readonly books = new WorkshopBooks();
  kills = 0;
  readonly #random: Random;
  readonly #clock: Clock;
  readonly #trace: (event: string) => void;
  readonly #headOffice = new HeadOffice();
  readonly #tills = [0, 1].map((index) => {
    const disk = new MemoryDisk();
    return new SimulatedTill(index, TILL_MODEL, this.#headOffice, () => new MemoryPort(disk), REPLICATED);
  });

  constructor(seed: number, clock: Clock, trace: (event: string) => void = () => {}) {
    this.#random = new Random(seed);
    this.#clock = clock;
    this.#trace = trace;
    const office = this.#headOffice;
    office.commit("brands", documentFor("brands", { id: WORKSHOP_CONTEXT.brandId, businessLineWorkflow: WORKFLOW }));
    for (const artisan of ARTISANS) office.commit("users", artisan);
    for (const id of BINS) office.commit("shelves", { ...BIN, id });
    for (const { order, garment } of WORK) {
      office.commit("orders", order);
      office.commit("order_details", garment);
    }
    office.validatePush = (collection, next) =>
      collection === "designer_assignments" ? this.#refusalOfSpell(next) : undefined;
    office.onCommit = (event) => {
      for (const { stream } of this.#tills) stream?.push(event);
    };
  }

  async run(events: number): Promise<void> {
    await this.#runUntilIdle();
    for (let event = 0; event < events; event++) {
      await this.#nextEvent(this.#random.pick(this.#tills) as SimulatedTill);
      await this.#pass(1 + this.#random.below(3000));
    }
    await this.#runUntilIdle();
    const databases = this.#tills.map(({ database }) => database as TillDatabase);
    await this.#drive(this.books.close(this.#headOffice, databases));
    for (const db of databases) await this.#drive(this.#takeEverythingBack(db));
  }

  /** Live queries wait for timers, which stand still here. */
  async #drive(work: Promise<void>): Promise<void> {
    const progress = { isDone: false };
    const ended = work.finally(() => (progress.isDone = true));
    while (!progress.isDone) await this.#pass(10);
    await ended;
  }

  /** Whatever the merges left, the counter can get a garment back from its artisan. */
  async #takeEverythingBack(db: TillDatabase): Promise<void> {
    const isWithArtisan = async (id: string) => (await db.order_details.get(id))?.status === "with_designer";
    for (const { garment } of WORK) {
      if (await isWithArtisan(garment.id)) await takeBackFromDesigner(db, garment.id, WORKSHOP_CONTEXT);
      if (await isWithArtisan(garment.id)) this.books.problems.push(`${garment.id} cannot be taken back`);
    }
  }

  #nextEvent(till: SimulatedTill): void | Promise<void> {
    if (!till.isAlive) return this.#restart(till);
    const dice = this.#random.below(100);
    if (dice < 45) return till.database && void this.#act(till, till.database);
    if (dice < 70) return this.#deliver(till, this.#random.below(12));
    if (dice < 80) return this.#deliver(till, Infinity);
    this.#trace(`till ${till.index} ${dice < 88 ? "is online" : dice < 94 ? "is offline" : "is about to die"}`);
    if (dice < 88) return till.openStream();
    if (dice < 94) {
      till.dropStream();
      for (const message of till.messages.splice(0)) message.lose();
      return undefined;
    }
    this.kills++;
    till.programRun.stepsUntilKill = this.#random.below(60);
    return undefined;
  }

  /** Never ends if the till dies meanwhile. */
  async #act(till: SimulatedTill, db: TillDatabase): Promise<void> {
    const { order } = this.#random.pick(WORK) as (typeof WORK)[number];
    const before = await garmentOnTill(db, order.id);
    const scene = { db, garment: before.garment, line: order.businessLine, random: this.#random };
    const act = pickAct(scene);
    const outcome = await act(scene).catch((error: unknown) => {
      const { code, message } = toAppError(error);
      if (!REFUSALS.has(code)) this.books.problems.push(`${act.name} failed: ${code} ${message}`);
      return message;
    });
    const after = await garmentOnTill(db, order.id);
    const spells = after.spells.map((spell) => `${spell.id.slice(-4)} ${spell.designerId} ${spell.outcome}`).join(", ");
    this.#trace(
      `till ${till.index}: ${act.name} ${order.id}: ${JSON.stringify(outcome)}, ${after.garment.status}: ${spells}`,
    );
    this.books.noteAct(before, after);
  }

  #refusalOfSpell(next: ServerDocument) {
    const isRival = (spell: ServerDocument) =>
      spell.id !== next.id && spell["orderDetailId"] === next["orderDetailId"] && spell["outcome"] === "in_progress";
    if (this.#headOffice.get("designer_assignments", next.id)?.["endedAt"]) {
      return { code: "IMMUTABLE_FIELD", reason: "A closed spell never changes." };
    }
    if (next["outcome"] !== "in_progress" || !this.#headOffice.all("designer_assignments").some(isRival))
      return undefined;
    return { code: "DUPLICATE", reason: "This garment is already with a designer." };
  }

  #restart(till: SimulatedTill): void {
    this.#trace(`till ${till.index} starts`);
    till.kill();
    till
      .boot()
      .catch((error: unknown) => this.books.problems.push(`till ${till.index} does not start: ${String(error)}`));
  }

  /** Moves requests, answers and events on by so many steps. */
  async #deliver(till: SimulatedTill, steps: number): Promise<void> {
    for (let step = 0; step < steps && (till.messages.length > 0 || till.stream?.length); step++) {
      till.deliverEvent();
      const at = this.#random.below(till.messages.length);
      if (till.messages[at]?.advance()) till.messages.splice(at, 1);
      await this.#pass(0);
    }
  }

  async #pass(milliseconds: number): Promise<void> {
    await this.#settle();
    if (milliseconds === 0) return;
    this.#clock.advance(milliseconds);
    await this.#settle();
  }

  async #settle(): Promise<void> {
    do await this.#clock.idle();
    while (underWay.count > 0);
  }

  async #runUntilIdle(): Promise<void> {
    for (const till of this.#tills) this.#restart(till);
    await this.#settle();
    for (let round = 0; round < 12; round++) {
      for (const till of this.#tills) {
        till.openStream();
        await this.#deliver(till, Infinity);
      }
      await this.#pass(5000);
    }
  }
}
