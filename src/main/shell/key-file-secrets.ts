import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { chmodSync, linkSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import type { ShellSecrets } from "#main/shell/shell.ts";

const ALGORITHM = "aes-256-gcm";
const [KEY_LENGTH, NONCE_LENGTH, TAG_LENGTH] = [32, 12, 16];

/**
 * Encrypts secrets with a key in a file that only its owner can read. That is enough for development and tests. An
 * installed till holds real secrets, so for it this reports no protection at all.
 */
export function createKeyFileSecrets(options: { readonly isPackaged: boolean; keyFile(): string }): ShellSecrets {
  const key = () => {
    if (options.isPackaged) throw new Error("This platform has no protected store for an installed program");
    return readKey(options.keyFile());
  };
  return {
    protection: () => (options.isPackaged ? "none" : "real"),
    async protect(text) {
      const nonce = randomBytes(NONCE_LENGTH);
      const cipher = createCipheriv(ALGORITHM, key(), nonce);
      const hidden = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
      return Buffer.concat([nonce, cipher.getAuthTag(), hidden]);
    },
    async reveal(bytes) {
      const hidden = NONCE_LENGTH + TAG_LENGTH;
      const cipher = createDecipheriv(ALGORITHM, key(), bytes.subarray(0, NONCE_LENGTH), { authTagLength: TAG_LENGTH });
      cipher.setAuthTag(bytes.subarray(NONCE_LENGTH, hidden));
      const text = Buffer.concat([cipher.update(bytes.subarray(hidden)), cipher.final()]).toString("utf8");
      return { text, renew: false };
    },
  };
}

function readKey(file: string): Buffer {
  try {
    return checkedKey(file);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
  }
  // The key is written to a draft and then linked, which never overwrites: losing a key would lose every secret.
  const draft = `${file}.${randomBytes(6).toString("hex")}`;
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(draft, randomBytes(KEY_LENGTH), { mode: 0o600, flush: true });
  try {
    linkSync(draft, file);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
  } finally {
    rmSync(draft);
  }
  return checkedKey(file);
}

function checkedKey(file: string): Buffer {
  const key = readFileSync(file);
  if (key.length !== KEY_LENGTH) throw new Error(`The key file is damaged: ${file}`);
  // A copy or a restored backup may have made it readable to others.
  chmodSync(file, 0o600);
  return key;
}
