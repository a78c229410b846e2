import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import type { Argon2 } from "#main/auth/argon2.ts";
import { PRODUCT_NAME } from "#shared/constants/build.ts";
import { ARGON2_PARAMS, PASSWORD_SALT_BYTES } from "#shared/constants/passwords.ts";
import { appError, AppError, fieldRefusal } from "#shared/errors.ts";
import { passwordForms } from "#shared/utils/text-folding.ts";

const MAGIC = Buffer.from("KVBK", "ascii");
const FORMAT_VERSION = 1;
const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;
const LENGTH_BYTES = 4;
export const CHUNK_BYTES = 1_048_576;

const CIPHER = "aes-256-gcm";
const HEADER_START = MAGIC.length + LENGTH_BYTES;
/** Far larger than any header or chunk. A corrupt length must not make the host read half the file at once. */
const LONGEST_PART = 16 * CHUNK_BYTES;

interface BackupHeader {
  readonly formatVersion: number;
  readonly createdAt: string;
  readonly keyId: string;
  readonly kdf: { readonly algorithm: "argon2id"; readonly salt: string } & typeof ARGON2_PARAMS;
  readonly wrappedKey: { readonly nonce: string; readonly ciphertext: string; readonly tag: string };
  readonly chunkBytes: number;
}

/** Random access to a backup file, so that it need not be loaded into memory. */
export interface ByteSource {
  readonly size: number;
  /** Returns fewer bytes only where the file ends. */
  read(offset: number, length: number): Promise<Buffer>;
}

interface PassphraseOptions {
  readonly argon2: Argon2;
  readonly passphrase: string;
}

/** The file is `head`, then everything that `add` and `end` returned, in that order. */
export interface BackupSealer {
  /** Takes the next bytes of the payload; returns the chunks that are now full. */
  add(bytes: Uint8Array): Buffer[];
  /** Returns the last chunk, unless the payload ended exactly with the one before. */
  end(): Buffer[];
  /** Returns the bytes that precede the payload. Call it only once: a second manifest would reuse the nonce. */
  head(manifest: string): Buffer;
}

export async function encryptBackup(
  options: PassphraseOptions & Pick<BackupHeader, "keyId" | "createdAt">,
): Promise<BackupSealer> {
  const salt = randomBytes(PASSWORD_SALT_BYTES);
  const dataKey = randomBytes(KEY_BYTES);
  const header: BackupHeader = {
    formatVersion: FORMAT_VERSION,
    createdAt: options.createdAt,
    keyId: options.keyId,
    kdf: { algorithm: "argon2id", ...ARGON2_PARAMS, salt: salt.toString("base64") },
    wrappedKey: wrapKey(await deriveKey(options.argon2, options.passphrase, salt), dataKey),
    chunkBytes: CHUNK_BYTES,
  };
  const slice = Buffer.alloc(CHUNK_BYTES);
  let filled = 0;
  let index = 0;

  function sealSlice(): Buffer {
    const chunk = sealChunk(dataKey, ++index, slice.subarray(0, filled));
    filled = 0;
    return chunk;
  }

  return {
    add(bytes) {
      const chunks: Buffer[] = [];
      for (let taken = 0; taken < bytes.length;) {
        const part = bytes.subarray(taken, taken + CHUNK_BYTES - filled);
        slice.set(part, filled);
        filled += part.length;
        taken += part.length;
        if (filled === CHUNK_BYTES) chunks.push(sealSlice());
      }
      return chunks;
    },
    end: () => (filled > 0 || index === 0 ? [sealSlice()] : []),
    head(manifest) {
      const text = Buffer.from(JSON.stringify(header));
      return Buffer.concat([MAGIC, lengthField(text.length), text, sealChunk(dataKey, 0, Buffer.from(manifest))]);
    },
  };
}

export interface OpenedBackup {
  readonly manifest: string;
  /** Yields the plaintext of the remaining chunks. Each is read and authenticated on demand. */
  readonly payload: AsyncGenerator<Buffer, void>;
}

export async function decryptBackup(options: PassphraseOptions & { readonly file: ByteSource }): Promise<OpenedBackup> {
  const { header, offset } = await readHeader(options.file);
  const chunks = openChunks(options.file, offset, await unwrapKey(options, header));
  const first = await chunks.next();
  if (first.done) throw fieldRefusal("backupFile", "empty", "This backup file carries no data.");
  return { manifest: first.value.toString(), payload: chunks };
}

/** Needs no passphrase and derives no key. */
export async function readBackupKeyId(file: ByteSource): Promise<Pick<BackupHeader, "keyId" | "createdAt">> {
  const { keyId, createdAt } = (await readHeader(file)).header;
  return { keyId, createdAt: typeof createdAt === "string" ? createdAt : "" };
}

async function readHeader(file: ByteSource): Promise<{ readonly header: BackupHeader; readonly offset: number }> {
  const start = await file.read(0, HEADER_START);
  if (start.length < HEADER_START || !MAGIC.equals(start.subarray(0, MAGIC.length))) {
    throw fieldRefusal("backupFile", "magic", `This is not a ${PRODUCT_NAME} backup file.`);
  }
  const length = start.readUInt32BE(MAGIC.length);
  if (HEADER_START + length > file.size) throw truncated();
  const header = parseHeader(await file.read(HEADER_START, Math.min(length, LONGEST_PART)));
  if (header?.formatVersion !== FORMAT_VERSION) {
    const message = `This backup was written in format ${String(header?.formatVersion)}, and this build reads format ${FORMAT_VERSION}.`;
    throw fieldRefusal("backupFile", "formatVersion", message);
  }
  return { header, offset: HEADER_START + length };
}

function parseHeader(bytes: Buffer): BackupHeader | null {
  try {
    return JSON.parse(bytes.toString()) as BackupHeader | null;
  } catch {
    throw appError("INTERNAL_ERROR", "The header of this backup file is damaged: it is not valid JSON.");
  }
}

async function* openChunks(file: ByteSource, start: number, key: Buffer): AsyncGenerator<Buffer, void> {
  async function readExactly(offset: number, length: number): Promise<Buffer> {
    const bytes = await file.read(offset, length);
    if (bytes.length < length) throw truncated();
    return bytes;
  }

  for (let offset = start, index = 0; offset < file.size; index++) {
    const length = (await readExactly(offset, LENGTH_BYTES)).readUInt32BE();
    const end = offset + LENGTH_BYTES + length + TAG_BYTES;
    if (end > file.size) throw truncated();
    if (length > LONGEST_PART) throw notAuthentic(index);
    const sealed = await readExactly(offset + LENGTH_BYTES, length + TAG_BYTES);
    yield openChunk(key, index, sealed.subarray(0, length), sealed.subarray(length));
    offset = end;
  }
}

/** Always uses this format's own cost: the cost in a header could keep the host busy for hours. */
const deriveKey = (argon2: Argon2, passphrase: string, salt: Uint8Array): Promise<Uint8Array> =>
  argon2({ password: passphrase, salt, ...ARGON2_PARAMS, hashLength: KEY_BYTES });

function wrapKey(wrappingKey: Uint8Array, dataKey: Buffer): BackupHeader["wrappedKey"] {
  const nonce = randomBytes(NONCE_BYTES);
  const cipher = createCipheriv(CIPHER, wrappingKey, nonce);
  const ciphertext = Buffer.concat([cipher.update(dataKey), cipher.final()]);
  return {
    nonce: nonce.toString("base64"),
    ciphertext: ciphertext.toString("base64"),
    tag: cipher.getAuthTag().toString("base64"),
  };
}

async function unwrapKey(
  { argon2, passphrase }: PassphraseOptions,
  { kdf, wrappedKey }: BackupHeader,
): Promise<Buffer> {
  const bytesOf = (text: string) => Buffer.from(text, "base64");
  for (const form of passwordForms(passphrase)) {
    try {
      const wrappingKey = await deriveKey(argon2, form, bytesOf(kdf.salt));
      const decipher = createDecipheriv(CIPHER, wrappingKey, bytesOf(wrappedKey.nonce), { authTagLength: TAG_BYTES });
      decipher.setAuthTag(bytesOf(wrappedKey.tag));
      return Buffer.concat([decipher.update(bytesOf(wrappedKey.ciphertext)), decipher.final()]);
    } catch (error) {
      // The deriving thread failed, which says nothing about the file or the passphrase.
      if (error instanceof AppError) throw error;
    }
  }
  throw fieldRefusal(
    "passphrase",
    "unwrap",
    "This backup could not be opened. Either the passphrase is not the one it was written with, or the file is damaged.",
  );
}

function sealChunk(key: Buffer, index: number, plaintext: Buffer): Buffer {
  const cipher = createCipheriv(CIPHER, key, nonceFor(index)).setAAD(aadFor(index));
  return Buffer.concat([lengthField(plaintext.length), cipher.update(plaintext), cipher.final(), cipher.getAuthTag()]);
}

function openChunk(key: Buffer, index: number, ciphertext: Buffer, tag: Buffer): Buffer {
  try {
    const decipher = createDecipheriv(CIPHER, key, nonceFor(index), { authTagLength: TAG_BYTES });
    const plaintext = decipher.setAAD(aadFor(index)).setAuthTag(tag).update(ciphertext);
    decipher.final();
    return plaintext;
  } catch {
    throw notAuthentic(index);
  }
}

/** A counter is safe as a nonce because every file has a data key of its own. */
const nonceFor = (index: number) => Buffer.concat([Buffer.alloc(NONCE_BYTES - LENGTH_BYTES), lengthField(index)]);
const aadFor = (index: number) => Buffer.from(`${FORMAT_VERSION}:${index}`);

function lengthField(length: number): Buffer {
  const field = Buffer.alloc(LENGTH_BYTES);
  field.writeUInt32BE(length);
  return field;
}

const truncated = () => fieldRefusal("backupFile", "truncated", "This backup file is truncated.");
const notAuthentic = (index: number) =>
  fieldRefusal(
    "backupFile",
    "authentication",
    `This backup is damaged and cannot be trusted — part ${index} failed its integrity check. Use an earlier backup.`,
  );
