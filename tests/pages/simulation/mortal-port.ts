import type { Committed, Mode, StoragePort, Steps, StoreRequest, Table } from "#ui/db/store/port.ts";

/** One run of a till's program. When it ends, nothing of it ever goes on: no answer, no write, no timer's work. */
export class Life {
  isOver = false;
  /** Steps left to live, once the fuse is lit. */
  fuse = Infinity;

  /** Another step: false when the program died before it. */
  goesOn(): boolean {
    if (!this.isOver && --this.fuse < 0) this.isOver = true;
    return !this.isOver;
  }

  /** Hands an outcome on, unless the program has died meanwhile. */
  async survive<T>(work: Promise<T>): Promise<T> {
    const outcome = await work.then(
      (value) => () => value,
      (error: unknown) => () => {
        throw error;
      },
    );
    return this.goesOn() ? outcome() : never();
  }
}

/** Work of the stores under way, whoever asked for it: the world waits for it before its next event. */
export const underWay = { count: 0 };

/** A new one each time: a shared one would keep in memory whatever ever waited for it. */
const never = () => new Promise<never>(() => {});
const KILLED = new Error("killed");

/** A port whose program can die between any two steps: what it had not committed is gone. */
export class MortalPort implements StoragePort {
  readonly #port: StoragePort;
  readonly #life: Life;

  constructor(port: StoragePort, life: Life) {
    this.#port = port;
    this.#life = life;
  }

  get tables(): readonly string[] {
    return this.#port.tables;
  }

  open(): Promise<void> {
    return this.#live(() => this.#port.open());
  }

  restructure(tables: readonly Table[], convert: () => Steps<void>): Promise<void> {
    return this.#live(() => this.#port.restructure(tables, () => this.#mortal(convert())));
  }

  run<T>(mode: Mode, tables: readonly string[], start: () => Steps<T>): Promise<Committed<T>> {
    return this.#live(() => this.#port.run(mode, tables, () => this.#mortal(start())));
  }

  close(): void {
    this.#port.close();
  }

  destroy(): Promise<void> {
    return this.#live(() => this.#port.destroy());
  }

  #live<T>(work: () => Promise<T>): Promise<T> {
    if (!this.#life.goesOn()) return never();
    underWay.count++;
    return this.#life.survive(work().finally(() => underWay.count--));
  }

  *#mortal<T>(steps: Steps<T>): Steps<T> {
    for (let answer: unknown; ;) {
      const step: IteratorResult<StoreRequest, T> = steps.next(answer);
      if (!this.#life.goesOn()) throw KILLED;
      if (step.done) return step.value;
      answer = yield step.value;
    }
  }
}
