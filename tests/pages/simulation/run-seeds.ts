import { BRIDGE_KEY } from "#bridge/channels.ts";
import { issueNumbers } from "#ui/db/testing/till.ts";
import { standInForHost } from "#ui/testing/host.ts";
import { Clock } from "./clock.ts";
import { type Disk, type Outcome, World } from "./world.ts";

/** The number of events in one run: enough for every till to crash and restart a few times. */
const EVENTS = 400;

interface SeedOutcome extends Outcome {
  readonly seed: number;
}

/** Runs one world after another and returns how each of them ended. */
export async function runSeeds(
  seeds: readonly number[],
  newDisk: () => Disk,
  trace?: (event: string) => void,
): Promise<readonly SeedOutcome[]> {
  const clock = new Clock();
  const giveTimeBack = clock.install();
  const outcomes: SeedOutcome[] = [];
  try {
    for (const seed of seeds) {
      clock.reset(Date.UTC(2026, 0, 1));
      const world = new World(seed, clock, newDisk, trace);
      standInForHost(issueNumbers());
      const send = (_channel: string, entry: { message: string; detail: object }) =>
        world.onLog(entry.message, { ...entry.detail });
      Object.assign(Reflect.get(globalThis, BRIDGE_KEY) as object, { send });
      outcomes.push({ seed, ...(await world.run(EVENTS)) });
    }
  } finally {
    giveTimeBack();
    Reflect.deleteProperty(globalThis, BRIDGE_KEY);
  }
  return outcomes;
}
