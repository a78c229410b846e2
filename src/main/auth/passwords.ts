import { createHmac, randomBytes, timingSafeEqual } from "node:crypto";
import type { Argon2 } from "#main/auth/argon2.ts";
import { logger } from "#main/log/logger.ts";
import { ARGON2_PARAMS, PASSWORD_HASH_LENGTH, PASSWORD_SALT_BYTES } from "#shared/constants/passwords.ts";
import { AppError } from "#shared/errors.ts";
import { keysOf } from "#shared/utils/keys-of.ts";
import { passwordForms } from "#shared/utils/text-folding.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";

export type Passwords = ReturnType<typeof createPasswords>;

interface PasswordsOptions {
  readonly argon2: Argon2;
  readonly getBrandPepper: () => Promise<string>;
}

/** Stored hashes are argon2id over the peppered password, as a PHC string that carries its own cost and salt. */
export function createPasswords({ argon2, getBrandPepper }: PasswordsOptions) {
  async function hashPassword(password: string): Promise<string> {
    const salt = randomBytes(PASSWORD_SALT_BYTES);
    const hash = await argon2({
      password: withPepper(await getBrandPepper(), password),
      salt,
      hashLength: PASSWORD_HASH_LENGTH,
      ...ARGON2_PARAMS,
    });
    const { memorySize, iterations, parallelism } = ARGON2_PARAMS;
    return `$argon2id$v=19$m=${memorySize},t=${iterations},p=${parallelism}$${unpadded(salt)}$${unpadded(hash)}`;
  }

  /** Returns the form of the password from which the hash was made. */
  async function findKeptForm(password: string, storedHash: string): Promise<string | undefined> {
    // A revoked credential matches nothing, also where there is no pepper.
    if (!storedHash) return undefined;
    const pepper = await getBrandPepper();
    try {
      const { hash, ...input } = parseHash(storedHash);
      for (const form of passwordForms(password)) {
        const given = await argon2({ password: withPepper(pepper, form), hashLength: hash.length, ...input });
        if (timingSafeEqual(given, hash)) return form;
      }
    } catch (error) {
      // The thread failed, which says nothing about the password.
      if (error instanceof AppError) throw error;
      logger.error("auth", "stored password hash could not be parsed", {
        reason: messageOf(error).slice(0, 120),
        prefix: storedHash.slice(0, 20),
      });
    }
    return undefined;
  }

  return {
    hashPassword,

    verifyPassword: async (password: string, storedHash: string): Promise<boolean> =>
      (await findKeptForm(password, storedHash)) !== undefined,

    /** Hashes a verified password at the current cost. Its digits stay as they were kept: head office tries no others. */
    rehashPassword: async (password: string, storedHash: string): Promise<string> =>
      hashPassword((await findKeptForm(password, storedHash)) ?? password),
  };
}

/** True if any cost is below the current one. A hash made with higher costs is kept. */
export function needsRehash(storedHash: string): boolean {
  const cost = PHC_COST.exec(storedHash)?.slice(1).map(Number);
  if (!cost) return true;
  const { memorySize, iterations, parallelism } = ARGON2_PARAMS;
  return [memorySize, iterations, parallelism].some((current, index) => cost[index]! < current);
}

/** Leaves room for head office to raise the costs. There is one password thread, and an absurd cost would block it. */
const MAX_COST_FACTOR = 16;

const PHC_COST = /^\$argon2id\$v=19\$m=(\d+),t=(\d+),p=(\d+)/;
const PHC_REST = /^\$([A-Za-z0-9+/]+)\$([A-Za-z0-9+/]+)$/;

function parseHash(storedHash: string) {
  const cost = PHC_COST.exec(storedHash);
  const rest = cost && PHC_REST.exec(storedHash.slice(cost[0].length));
  if (!rest) throw new Error("not an argon2id hash in PHC format");
  const costs = { memorySize: Number(cost[1]), iterations: Number(cost[2]), parallelism: Number(cost[3]) };
  if (keysOf(costs).some((name) => costs[name] > ARGON2_PARAMS[name] * MAX_COST_FACTOR)) {
    throw new Error("the cost is far beyond any that is written");
  }
  return {
    ...costs,
    salt: Buffer.from(rest[1]!, "base64"),
    hash: Buffer.from(rest[2]!, "base64"),
  };
}

const withPepper = (pepper: string, password: string): string =>
  createHmac("sha256", pepper).update(password, "utf8").digest("hex");

const unpadded = (bytes: Uint8Array): string => Buffer.from(bytes).toString("base64").replace(/=+$/, "");
