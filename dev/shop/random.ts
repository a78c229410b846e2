import { TRACKING_TOKEN_ALPHABET, TRACKING_TOKEN_LENGTH } from "#shared/utils/codes.ts";

export type Random = ReturnType<typeof createRandom>;

/** A seeded random source: the same seed gives the same shop. */
export function createRandom(seed: number) {
  let state = seed | 0;

  /** Returns a number from 0 to below 1, using the mulberry32 generator. */
  function next(): number {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  }

  const between = (low: number, high: number): number => low + next() * (high - low);
  const whole = (low: number, high: number): number => Math.floor(between(low, high + 1));

  function pick<T>(choices: readonly T[]): T {
    const choice = choices[whole(0, choices.length - 1)];
    if (choice === undefined) throw new RangeError("There is nothing to choose from.");
    return choice;
  }

  /** Picks a choice with a probability proportional to its weight. */
  function weighted<T>(choices: readonly T[], weightOf: (choice: T) => number): T {
    let left = next() * choices.reduce((sum, choice) => sum + weightOf(choice), 0);
    return choices.find((choice) => (left -= weightOf(choice)) < 0) ?? pick(choices);
  }

  /** Around 0, mostly within 2 either way. */
  const spread = (): number => (next() + next() + next() + next() - 2) * Math.sqrt(3);

  const symbols = (count: number): string => {
    let text = "";
    while (text.length < count) {
      const bits = next() * 2 ** 32;
      for (let shift = 0; shift < 30; shift += 5) text += TRACKING_TOKEN_ALPHABET[(bits >>> shift) & 31];
    }
    return text.slice(0, count);
  };

  return {
    between,
    whole,
    pick,
    weighted,
    spread,
    symbols,
    chance: (probability: number): boolean => next() < probability,
    digits: (count: number): string => Array.from({ length: count }, () => whole(0, 9)).join(""),
    /** Ids sort by the moment of creation, as those of a terminal do. */
    id: (at: number): string => timeSymbols(at) + symbols(TRACKING_TOKEN_LENGTH - 10),
  };
}

function timeSymbols(at: number): string {
  let text = "";
  for (let rest = Math.floor(at); text.length < 10; rest = Math.floor(rest / 32))
    text = TRACKING_TOKEN_ALPHABET[rest % 32] + text;
  return text;
}
