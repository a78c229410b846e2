import { createHmac } from "node:crypto";
import { rmSync } from "node:fs";
import { dirname } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createArgon2, type Argon2 } from "#main/auth/argon2.ts";
import { createPasswords, needsRehash } from "#main/auth/passwords.ts";
import { bundle } from "#main/testing/bundle.ts";

const PEPPER = "cGVwcGVy/+brand==";
/** Made with the reference implementation of argon2, over Python's HMAC-SHA256. */
const KNOWN = {
  persian: {
    password: "گذرواژه 1234",
    hash: "$argon2id$v=19$m=19456,t=2,p=1$AAECAwQFBgcICQoLDA0ODw$aoJmrz/dzSFHjWkRve6gCM6Uh8JVEJaFq6HS66vookk",
  },
  older: {
    password: "1234",
    hash: "$argon2id$v=19$m=4096,t=3,p=1$AAECAwQFBgcICQoLDA0ODw$B2gJ4gMN0hbF/BLKbfLrApDLPuM6+SsFBNjrOex3DE0",
  },
  persianDigits: {
    password: "۱۲۳۴",
    hash: "$argon2id$v=19$m=4096,t=3,p=1$AAECAwQFBgcICQoLDA0ODw$kFe450q3y061Z3+kA8qWqrP8D/PmAPsur/3eMqk2YEo",
  },
  costlier: {
    password: "1234",
    hash: "$argon2id$v=19$m=65536,t=2,p=1$AAECAwQFBgcICQoLDA0ODw$3MwZtKjL0YCV4CYjf4rbSwHKYLwnCKdySWtjh+Fi6Pc",
  },
};

let workerFile: string;
let argon2: Argon2;
beforeAll(async () => {
  workerFile = await bundle("src/main/auth/argon2-worker.ts");
  argon2 = createArgon2({ workerFile });
});
afterAll(() => rmSync(dirname(workerFile), { recursive: true }));

const passwords = (getBrandPepper = () => Promise.resolve(PEPPER)) =>
  createPasswords({ argon2: (input) => argon2(input), getBrandPepper });

test.each([
  ["persian", false],
  ["older", true],
  ["costlier", false],
] as const)("the known %s hash verifies; it needs a new one: %s", async (name, isBelowToday) => {
  const { password, hash } = KNOWN[name];
  expect(await passwords().verifyPassword(password, hash)).toBe(true);
  expect(needsRehash(hash)).toBe(isBelowToday);
});

test("a new hash is salted, and verifies only with its own brand's pepper", async () => {
  const [hash, other] = await Promise.all([passwords().hashPassword("1234"), passwords().hashPassword("1234")]);
  expect(hash).toMatch(/^\$argon2id\$v=19\$m=19456,t=2,p=1\$[A-Za-z0-9+/]{22}\$[A-Za-z0-9+/]{43}$/);
  expect(hash).not.toBe(other);
  expect(needsRehash(hash)).toBe(false);
  expect(await passwords().verifyPassword("1234", hash)).toBe(true);
  expect(await passwords(() => Promise.resolve("another")).verifyPassword("1234", hash)).toBe(false);
});

test.each(["1234", "۱۲۳۴", "١٢٣٤"])("%s matches, whichever digits the password was kept with", async (typed) => {
  for (const { hash } of [KNOWN.older, KNOWN.persianDigits]) {
    expect(await passwords().verifyPassword(typed, hash)).toBe(true);
  }
  expect(await passwords().verifyPassword(`${typed}5`, KNOWN.older.hash)).toBe(false);
});

test("a password is hashed as it was typed, and hashed again as it was kept: elsewhere only that form may match", async () => {
  let hashed = "";
  const recording = createPasswords({
    argon2: (input) => {
      hashed = input.password;
      return argon2(input);
    },
    getBrandPepper: () => Promise.resolve(PEPPER),
  });
  const peppered = (password: string) => createHmac("sha256", PEPPER).update(password).digest("hex");
  await recording.hashPassword("۱۲۳۴");
  expect(hashed).toBe(peppered("۱۲۳۴"));
  await recording.rehashPassword("۱۲۳۴", KNOWN.older.hash);
  expect(hashed).toBe(peppered("1234"));
});

test.each([
  ["another password's hash", KNOWN.persian.hash],
  ["another algorithm", KNOWN.older.hash.replace("argon2id", "argon2i")],
  ["garbage", "1234"],
  ["a cost that cannot be", KNOWN.older.hash.replace("m=4096", "m=1")],
  ["a cost that would never finish", KNOWN.older.hash.replace("t=3", "t=2000000000")],
])("%s in place of a hash matches nothing", async (_, hash) => {
  expect(await passwords().verifyPassword("1234", hash)).toBe(false);
});

test("a revoked credential matches nothing, also on a terminal without a pepper", async () => {
  const unpaired = passwords(() => Promise.reject(new Error("no pepper")));
  expect(await unpaired.verifyPassword("", "")).toBe(false);
  await expect(unpaired.verifyPassword("1234", KNOWN.older.hash)).rejects.toThrow("no pepper");
});

test("ten concurrent checks do not block the host", async () => {
  const before = performance.eventLoopUtilization();
  const { password, hash } = KNOWN.older;
  const verdicts = await Promise.all(Array.from({ length: 10 }, () => passwords().verifyPassword(password, hash)));
  expect(verdicts).not.toContain(false);
  expect(performance.eventLoopUtilization(before).utilization).toBeLessThan(0.5);
});

test("a thread that cannot run is a failure, not a wrong password", async () => {
  const broken = createPasswords({
    argon2: createArgon2({ workerFile: `${workerFile}.missing` }),
    getBrandPepper: () => Promise.resolve(PEPPER),
  });
  const attempt = () => broken.verifyPassword("1234", KNOWN.older.hash);
  await expect(attempt()).rejects.toMatchObject({ code: "INTERNAL_ERROR" });
  await expect(attempt()).rejects.toMatchObject({ code: "INTERNAL_ERROR" });
});
