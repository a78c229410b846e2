import * as fs from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { createSession } from "#main/auth/session.ts";
import type { FileSteps } from "#main/files/atomic-json-file.ts";
import { createIssuedNumbers } from "#main/terminal/issued-numbers.ts";
import { createTerminalRecord, type TerminalRecord } from "#main/terminal/record.ts";
import { PAIRED } from "#main/testing/paired.ts";
import { pairedTerminal } from "#main/testing/session.ts";

/** Enough for several sign-ins. */
const MOST_STEPS = 120;

/** The values that were acknowledged, in increasing order. Person 0 means that the previous person signed out. */
const acknowledged = { numbers: [0], offsets: [0], people: [0] };
let lastPerson = 0;
/** People with an odd number sign out again. */
const signsOut = (person: number) => person % 2 === 1;

test("a till killed at any step of a write keeps every acknowledged value and repeats no number", async () => {
  const folder = await fs.mkdtemp(join(tmpdir(), "till-crash-"));
  onTestFinished(() => fs.rm(folder, { recursive: true, force: true }));
  await createTerminalRecord({ folder }).writeTerminalConfig(PAIRED);
  let restored = 0;
  for (let step = 1; step <= MOST_STEPS; step += 3) {
    // oxlint-disable-next-line no-await-in-loop -- each till finds what the one before it left
    await runUntilCrash(folder, step);
    const record = createTerminalRecord({ folder });
    // oxlint-disable-next-line no-await-in-loop
    const config = await record.readTerminalConfig();
    expect(config).toMatchObject(PAIRED);
    // The interrupted write may or may not be stored, but the value is never older than the last acknowledged one.
    const issued = config?.issuedNumbers?.["brand:A1"]?.lastIssuedOrderNumber ?? 0;
    expect(issued).toBeGreaterThanOrEqual(acknowledged.numbers.at(-1)!);
    expect(config?.promisedDeliveryOffsetDays ?? 0).toBeGreaterThanOrEqual(acknowledged.offsets.at(-1)!);

    // oxlint-disable-next-line no-await-in-loop
    const found = Number((await openSession(folder, record).readSession())?.user.username ?? 0);
    expect(mayBeSignedIn(found), `${found} after ${acknowledged.people.slice(-3).join(", ")}`).toBe(true);
    if (found) restored++;
  }
  // Which steps are interrupted differs a little from run to run.
  expect(restored).toBeGreaterThan(5);
  expect(acknowledged.numbers).toEqual([...new Set(acknowledged.numbers)].sort((a, b) => a - b));
  expect(acknowledged.people.length).toBeGreaterThan(20);
});

function mayBeSignedIn(found: number): boolean {
  // A sign-in or sign-out was interrupted between its two files, and the till asks who is there.
  if (!found) return true;
  const last = acknowledged.people.findLast((person) => person !== 0) ?? 0;
  const hasSignedOut = acknowledged.people.at(-1) === 0;
  return hasSignedOut ? found > last : found >= last;
}

/** Writes in a loop until the simulated crash. */
async function runUntilCrash(folder: string, step: number): Promise<void> {
  const { steps, death } = stepsThatCrashAfter(step);
  const record = createTerminalRecord({ folder, steps });
  const numbers = createIssuedNumbers(record);
  const session = openSession(folder, record, steps);

  void forEver(async () => {
    acknowledged.numbers.push((await numbers.reserveIssuedNumber("lastIssuedOrderNumber", "A1", 0)).number);
  });
  void forEver(async () => {
    const days = ((await record.readTerminalConfig())?.promisedDeliveryOffsetDays ?? 0) + 1;
    await record.setPromisedDeliveryOffset(days);
    acknowledged.offsets.push(days);
  });
  void forEver(async () => {
    const person = ++lastPerson;
    const user = { userId: "u", storeIds: ["bazaar"], role: "cashier", name: "A", username: `${person}` };
    await session.signIn({ password: "right", passwordHash: "$argon2id$v=19$m=19456,t=2,p=1", user });
    acknowledged.people.push(person);
    if (!signsOut(person)) return;
    await session.signOut();
    acknowledged.people.push(0);
  });
  await death;
}

async function forEver(act: () => Promise<void>): Promise<never> {
  // oxlint-disable-next-line no-await-in-loop -- one after another
  for (;;) await act();
}

const openSession = (folder: string, record: TerminalRecord, steps?: FileSteps) =>
  createSession({ ...pairedTerminal(folder), record, ...(steps && { steps }) });

/** File operations that simulate a crash: the last step is skipped or half done, and no later step ever resolves. */
function stepsThatCrashAfter(stepsToLive: number) {
  let stepsLeft = stepsToLive;
  const underWay: Promise<unknown>[] = [];
  const opened: fs.FileHandle[] = [];
  let signalLastStep = () => {};
  const lastStep = new Promise<void>((resolve) => (signalLastStep = resolve));
  const never = new Promise<never>(() => {});

  const crashable =
    <A extends unknown[], R>(step: (...args: A) => Promise<R>, half?: (...args: A) => Promise<unknown>) =>
    async (...args: A): Promise<R> => {
      if (stepsLeft === 0) return never;
      stepsLeft -= 1;
      if (stepsLeft === 0) {
        underWay.push(Promise.resolve(half?.(...args)));
        signalLastStep();
        return never;
      }
      const result = step(...args);
      underWay.push(result);
      await Promise.allSettled([result]);
      return stepsLeft === 0 ? never : result;
    };

  const steps = {
    readFile: crashable(fs.readFile),
    mkdir: crashable(fs.mkdir),
    rename: crashable(fs.rename),
    rm: crashable(fs.rm),
    copyFile: crashable(fs.copyFile, async (from, to) => fs.writeFile(to, (await fs.readFile(from)).subarray(0, 40))),
    open: crashable(async (...args: Parameters<typeof fs.open>) => {
      const file = await fs.open(...args);
      opened.push(file);
      const write = file.writeFile.bind(file);
      file.writeFile = crashable(write, (text) => write(String(text).slice(0, 40)));
      return file;
    }),
  } as FileSteps;

  async function crash(): Promise<void> {
    await lastStep;
    await Promise.allSettled(underWay);
    await Promise.allSettled(opened.map((file) => file.close()));
  }
  return { steps, death: crash() };
}
