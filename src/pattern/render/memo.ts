/**
 * A memo with two generations: an entry not used during a whole generation is dropped. A generation ends at `capacity`
 * entries, or earlier when their weights add up to 1.
 */
export class Memo2<Value> {
  readonly #capacity: number;
  readonly #weightOf: (value: Value) => number;
  #current = new Map<string, Value>();
  #previous = new Map<string, Value>();
  #weight = 0;

  constructor(capacity: number, weightOf: (value: Value) => number = () => 0) {
    this.#capacity = capacity;
    this.#weightOf = weightOf;
  }

  /** The key must cover everything that `compute` reads. */
  get(key: string, compute: () => Value): Value {
    if (this.#current.has(key)) return this.#current.get(key) as Value;
    const value = this.#previous.has(key) ? (this.#previous.get(key) as Value) : compute();
    if (this.#current.size >= this.#capacity || this.#weight >= 1) {
      this.#previous = this.#current;
      this.#current = new Map();
      this.#weight = 0;
    }
    this.#current.set(key, value);
    this.#weight += this.#weightOf(value);
    return value;
  }
}

export const MEMO_CAP = 1500;

/** Computes once for each object, and keeps the result as long as the object lives. */
export function perObject<Key extends object, Value>(compute: (key: Key) => Value): (key: Key) => Value {
  const results = new WeakMap<Key, Value>();
  return (key) => {
    const known = results.get(key);
    if (known !== undefined || results.has(key)) return known as Value;
    const value = compute(key);
    results.set(key, value);
    return value;
  };
}

let lastUid = 0;

/**
 * Identifies a tile in cache keys. Its id would not work, because a redrawn tile shares it with frozen copies of the
 * old one.
 */
export const uidOf = perObject<object, number>(() => ++lastUid);
