import { vi } from "vitest";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Makes the store as slow as a test wants: writes wait, in their order, until `land` lets them through. */
export function delayWrites(database: TillDatabase) {
  const write = database.write.bind(database);
  const waiting: (() => Promise<unknown>)[] = [];
  const spy = vi
    .spyOn(database, "write")
    .mockImplementation(
      (names, steps) => new Promise((resolve, reject) => waiting.push(() => write(names, steps).then(resolve, reject))),
    );
  return {
    /** `Infinity` also stops holding later writes. */
    async land(count: number): Promise<void> {
      if (count === Infinity) spy.mockRestore();
      await Promise.all(waiting.splice(0, count).map((run) => run()));
    },
  };
}
