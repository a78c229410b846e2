import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createSession } from "#main/auth/session.ts";
import { createTerminalRecord } from "#main/terminal/record.ts";
import { bundle } from "#main/testing/bundle.ts";
import { PAIRED } from "#main/testing/paired.ts";

const TILLS = 4;
const DEATHS = 8;

let program: string;
const folder = mkdtempSync(join(tmpdir(), "till-crash-"));
beforeAll(async () => {
  program = await bundle("src/main/testing/till-writer.ts");
});
afterAll(() => {
  for (const path of [folder, dirname(program)]) rmSync(path, { recursive: true, force: true });
});

test(
  "a till killed at any step of a write keeps what it promised and repeats no number",
  { timeout: 30_000 },
  async () => {
    const tills = Array.from({ length: TILLS }, (_, till) => killAgainAndAgain(join(folder, `${till}`), till + 1));
    await expect(Promise.all(tills)).resolves.toHaveLength(TILLS);
  },
);

async function killAgainAndAgain(till: string, firstStep: number): Promise<void> {
  await createTerminalRecord({ folder: till }).writeTerminalConfig(PAIRED);
  let lastNumber = 0;
  for (let death = 0; death < DEATHS; death++) {
    const promised = await runUntilKilled(till, firstStep + death * TILLS);
    for (const [what, value] of promised) {
      if (what !== "number") continue;
      expect(Number(value)).toBeGreaterThan(lastNumber);
      lastNumber = Number(value);
    }

    const config = await createTerminalRecord({ folder: till }).readTerminalConfig();
    expect(config).toMatchObject(PAIRED);
    // What was under way when the till died may have landed; nothing older than the last promise may stand.
    const issued = config?.issuedNumbers?.["brand:A1"]?.lastIssuedOrderNumber ?? 0;
    expect([lastNumber, lastNumber + 1]).toContain(issued);
    lastNumber = issued;
    const offset = promised.findLast(([what]) => what === "offset")?.[1] ?? 0;
    expect(config?.promisedDeliveryOffsetDays ?? 0).toBeGreaterThanOrEqual(Number(offset));

    const people = promised.filter(([what]) => what === "person").map(([, person]) => person!);
    checkPerson(people, await personAfterRestart(till));
  }
}

function checkPerson(promised: readonly string[], found: number): void {
  const last = Number(promised.findLast((person) => person !== "nobody") ?? 0);
  if (last === 0) return;
  const isSignedOut = promised.at(-1) === "nobody";
  if (found) expect(found).toBeGreaterThanOrEqual(isSignedOut ? last + 1 : last);
  // Nobody is right after a sign-out, or while one was under way.
  else expect(isSignedOut || last % 2 === 1).toBe(true);
}

async function personAfterRestart(till: string): Promise<number> {
  const session = createSession({
    folder: till,
    passwords: { verifyPassword: async () => false, hashPassword: async () => "" },
    initialiseTerminal: async () => ({ deviceCode: "A1" }),
    isDevBootstrapEnabled: false,
  });
  return Number((await session.readSession())?.user.username ?? 0);
}

/** Answers the promises that the till made before it died. */
function runUntilKilled(till: string, step: number): Promise<string[][]> {
  return new Promise((resolve, reject) => {
    const child = spawn(process.execPath, [program, till, `${step}`], { stdio: ["ignore", "pipe", "inherit"] });
    let output = "";
    child.stdout.setEncoding("utf8").on("data", (text: string) => (output += text));
    child.on("error", reject);
    child.on("close", (_, signal) => {
      if (signal !== "SIGKILL") reject(new Error("the till ended by itself"));
      const lines = output.split("\n").filter(Boolean);
      resolve(lines.map((line) => line.split(" ")));
    });
  });
}
