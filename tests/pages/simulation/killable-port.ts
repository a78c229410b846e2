import type { Committed, Mode, StoragePort, Steps, StoreRequest, Table } from "#ui/db/store/port.ts";

/** One run of a till's program. After it ends, none of its responses, writes or timers take effect. */
export class ProgramRun {
  isOver = false;
  /** The number of steps left before the crash, once one is scheduled. */
  stepsUntilKill = Infinity;

  /** Counts one step. Returns false if the program has been killed. */
  countStep(): boolean {
    if (!this.isOver && --this.stepsUntilKill < 0) this.isOver = true;
    return !this.isOver;
  }

  /** Passes a result on, unless the program has been killed meanwhile. */
  async unlessKilled<T>(work: Promise<T>): Promise<T> {
    const outcome = await work.then(
      (value) => () => value,
      (error: unknown) => () => {
        throw error;
      },
    );
    return this.countStep() ? outcome() : never();
  }
}

/** Counts the running work of all stores. The world waits for it before its next event. */
export const underWay = { count: 0 };

/** A new promise each time, because a shared one would keep everything that ever waited for it in memory. */
const never = () => new Promise<never>(() => {});
const KILLED = new Error("killed");

/** A port whose program can be killed between any two steps, losing whatever it had not committed. */
export class KillablePort implements StoragePort {
  readonly #port: StoragePort;
  readonly #programRun: ProgramRun;

  constructor(port: StoragePort, programRun: ProgramRun) {
    this.#port = port;
    this.#programRun = programRun;
  }

  get tables(): readonly string[] {
    return this.#port.tables;
  }

  open(): Promise<void> {
    return this.#unlessKilled(() => this.#port.open());
  }

  restructure(tables: readonly Table[], convert: () => Steps<void>): Promise<void> {
    return this.#unlessKilled(() => this.#port.restructure(tables, () => this.#killable(convert())));
  }

  run<T>(mode: Mode, tables: readonly string[], start: () => Steps<T>): Promise<Committed<T>> {
    return this.#unlessKilled(() => this.#port.run(mode, tables, () => this.#killable(start())));
  }

  close(): void {
    this.#port.close();
  }

  destroy(): Promise<void> {
    return this.#unlessKilled(() => this.#port.destroy());
  }

  #unlessKilled<T>(work: () => Promise<T>): Promise<T> {
    if (!this.#programRun.countStep()) return never();
    underWay.count++;
    return this.#programRun.unlessKilled(work().finally(() => underWay.count--));
  }

  *#killable<T>(steps: Steps<T>): Steps<T> {
    for (let answer: unknown; ;) {
      const step: IteratorResult<StoreRequest, T> = steps.next(answer);
      if (!this.#programRun.countStep()) throw KILLED;
      if (step.done) return step.value;
      answer = yield step.value;
    }
  }
}
