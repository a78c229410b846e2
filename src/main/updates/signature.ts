import { createHash, createPublicKey, verify } from "node:crypto";
import { createReadStream } from "node:fs";
import { pipeline } from "node:stream/promises";

/** On the feed, each installer's signature has the installer's name plus this extension. */
export const UPDATE_SIGNATURE_EXTENSION = ".sig";

export async function digestOf(file: string): Promise<Buffer> {
  const digest = createHash("sha512");
  await pipeline(createReadStream(file), digest);
  return digest.digest();
}

/** Whether the Ed25519 signature was made over the file's SHA-512 digest (not over the file) with the release key. */
export function isSigned(digest: Uint8Array, signature: Uint8Array, publicKeySpkiBase64: string): boolean {
  const key = createPublicKey({ key: Buffer.from(publicKeySpkiBase64, "base64"), format: "der", type: "spki" });
  return verify(null, digest, key, signature);
}
