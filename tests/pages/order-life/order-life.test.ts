import * as fc from "fast-check";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { AppError } from "#shared/errors.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { ACTS, NothingToDo } from "./acts.ts";
import { compareBooks } from "./compare-books.ts";
import { beginLife } from "./life.ts";

/*
 * Orders live random lives over the till's own writers and store. After each step the test's own books must agree with
 * what the till counts, prints, closes and declares. `LIVES=5000 SEED=2` lives others; a failure prints the shortest story.
 */
const { LIVES = "200", SEED = "1" } = import.meta.env as Readonly<Partial<Record<"LIVES" | "SEED", string>>>;

const MINUTE = 60_000;

const SHOPS = {
  Iran: [{ countryCode: "IR", currencyCode: "IRT" }, 0],
  Pakistan: [{ countryCode: "PK", currencyCode: "PKR", cashRounding: "down_to_5" }, 0],
  "an integrated branch": [{ countryCode: "PK", currencyCode: "PKR", fbrTier: 3 }, 0],
  "the United States": [
    { countryCode: "US", currencyCode: "USD", cashRounding: "down_to_5", salesTaxableLines: ["mens", "retail"] },
    8,
  ],
  "the Emirates": [{ countryCode: "AE", currencyCode: "AED", fbrTier: 2 }, 0],
} as const;

const anyLine = fc.constantFrom("mens", "retail");
const anyStep = fc.tuple(fc.constantFrom(...keysOf(ACTS)), fc.nat(20), fc.nat(99));

beforeAll(() => void vi.useFakeTimers({ toFake: ["Date"] }));
afterAll(() => void vi.useRealTimers());

test.each(keysOf(SHOPS))(
  "in %s every book agrees after each step of an order's life",
  async (name) => {
    const [shop, salesTax] = SHOPS[name];
    const done = new Set<string>();
    await fc.assert(
      fc.asyncProperty(anyLine, fc.array(anyStep, { maxLength: 30, size: "max" }), async (line, steps) => {
        const life = await beginLife(shop, salesTax, line);
        for (const [act, x, y] of steps) {
          vi.setSystemTime(Date.now() + MINUTE);
          await ACTS[act](life, x, y).then(
            () => done.add(act),
            (failure: unknown) => {
              // What a writer refuses must leave every book as it was.
              const isRefusal = failure instanceof AppError && failure.primary.code === "VALIDATION_FAILED";
              if (!(isRefusal || failure instanceof NothingToDo)) throw failure;
            },
          );
          const { till, own } = await compareBooks(life, salesTax);
          expect(till).toEqual(own);
        }
      }),
      { numRuns: Number(LIVES), seed: Number(SEED) },
    );
    expect([...done].toSorted()).toEqual(keysOf(ACTS).toSorted());
  },
  3_600_000,
);
