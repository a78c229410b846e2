import { writeSync } from "node:fs";
import * as fs from "node:fs/promises";
import { createSession } from "#main/auth/session.ts";
import type { FileSteps } from "#main/files/atomic-json-file.ts";
import { createIssuedNumbers } from "#main/terminal/issued-numbers.ts";
import { createTerminalRecord } from "#main/terminal/record.ts";

/**
 * A till that does nothing but write, says what it has promised, and is killed at the file step with the given number,
 * in the middle of it where a step has one.
 */
const folder = process.argv[2]!;
let stepsLeft = Number(process.argv[3]);
const isLastStep = () => --stepsLeft === 0;
const die = () => process.kill(process.pid, "SIGKILL");

const mortal =
  <A extends unknown[], R>(step: (...args: A) => R, half?: (...args: A) => Promise<unknown>) =>
  async (...args: A): Promise<Awaited<R>> => {
    if (isLastStep()) {
      await half?.(...args);
      die();
    }
    return await step(...args);
  };

const steps = {
  readFile: fs.readFile,
  mkdir: mortal(fs.mkdir),
  rename: mortal(fs.rename),
  rm: mortal(fs.rm),
  copyFile: mortal(fs.copyFile, async (from, to) => fs.writeFile(to, (await fs.readFile(from)).subarray(0, 40))),
  async open(...args: Parameters<typeof fs.open>) {
    const file = await fs.open(...args);
    const write = file.writeFile.bind(file);
    file.writeFile = mortal(write, (text) => write(String(text).slice(0, 40)));
    return file;
  },
} as FileSteps;

const record = createTerminalRecord({ folder, steps });
const numbers = createIssuedNumbers(record);
const session = createSession({
  folder,
  passwords: { verifyPassword: async () => true, hashPassword: async () => "" },
  initialiseTerminal: async () => ({ deviceCode: "A1" }),
  isDevBootstrapEnabled: false,
  steps,
});

const promise = (line: string) => writeSync(1, `${line}\n`);
// The log would drown the promises.
// oxlint-disable-next-line no-console
console.log = () => {};

async function issueNumbers(): Promise<never> {
  for (;;) {
    promise(`number ${(await numbers.reserveIssuedNumber("lastIssuedOrderNumber", "A1", 0)).number}`);
  }
}

async function countOffset(): Promise<never> {
  for (let days = (await record.readTerminalConfig())?.promisedDeliveryOffsetDays ?? 0; ; days++) {
    promise(`offset ${await record.setPromisedDeliveryOffset(days)}`);
  }
}

/** People sign in with rising numbers, and the odd ones sign out again. */
async function changeStaff(): Promise<never> {
  for (let person = Date.now(); ; person++) {
    const user = { userId: `${person}`, storeIds: [], role: "cashier", name: "A", username: `${person}` };
    await session.signIn({ password: "1", passwordHash: "$argon2id$v=19$m=19456,t=2,p=1", user });
    promise(`person ${person}`);
    if (person % 2) {
      await session.signOut();
      promise("person nobody");
    }
  }
}

void Promise.all([issueNumbers(), countOffset(), changeStaff()]);
