/*
 * Checks the encrypted backup format at two levels. The first three tests drive a started host:
 * `written` stores one dump and returns the file's bytes, which are then taken apart, or damaged
 * on disk and read again through the same host. The last two seal and open a small buffer with
 * `encryptBackup` and `decryptBackup` directly, using a cheap key derivation. Each call of
 * `written` starts its own host, so no test depends on another's backup.
 */
import { createHash } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { decryptBackup, encryptBackup } from "#main/backup/format.ts";
import { openByHand, PASSPHRASE, startBackupHost } from "#main/backup/testing.ts";
import { AppError } from "#shared/errors.ts";

const MIB = 1_048_576;

/**
 * The bytes are read up front, so a test can overwrite the file at `path` and still cut later
 * cases from the intact original.
 */
async function written(dump: string, request = {}) {
  const host = startBackupHost();
  await host.setUp();
  const [entry] = (await host.write(dump, request)).backups;
  if (!entry) throw new Error("No backup was listed.");
  const path = join(host.folder, entry.filename);
  return { host, entry, path, file: readFileSync(path) };
}

test("the file can be opened without our code, and its parts are in the documented order", async () => {
  // Two-byte letters after one single byte, so that letters are split across chunks.
  const dump = `x${"خ".repeat(MIB)}`;
  const { host, entry, file } = await written(dump, { schemaHashes: { orders: "h" }, documentCounts: { orders: 2 } });
  const { magic, header, manifest, payload } = await openByHand(file, PASSPHRASE);
  const at = entry.createdAt;

  expect(entry.filename).toBe(`korvanest-A1-${at.replaceAll(":", "-").replace(".", "-")}.kvbak`);
  expect(magic).toBe("KVBK");
  // Salt, nonce and keys differ in each file, so only their base64 lengths can be pinned: 12 nonce
  // bytes give 16 characters, the 32-byte data key 43 and one "=", a 16-byte tag 22 and two.
  expect(header).toMatch(
    new RegExp(
      `^{"formatVersion":1,"createdAt":"${at}","keyId":"[0-9a-f]{16}",` +
        `"kdf":{"algorithm":"argon2id","memorySize":19456,"iterations":2,"parallelism":1,"salt":".{22}=="},` +
        `"wrappedKey":{"nonce":".{16}","ciphertext":".{43}=","tag":".{22}=="},"chunkBytes":1048576}$`,
    ),
  );
  expect(manifest).toBe(
    `{"appVersion":"1.0.0","createdAt":"${at}","brandId":"brand","storeId":"bazaar","deviceId":"device",` +
      `"deviceCode":"A1","schemaHashes":{"orders":"h"},"documentCounts":{"orders":2}}`,
  );
  // Comparing to a boolean keeps a failure from printing a diff of two strings of a million
  // letters.
  expect(Buffer.concat(payload).toString() === dump).toBe(true);
  expect((await host.read(entry.id)) === dump).toBe(true);
  // The dump has 1 + 2 × 1,048,576 bytes, so it seals into two full chunks and one of a single
  // byte. Decrypting reports four, because the manifest is chunk 0 of the same sequence.
  expect(host.pushes.map(([, progress]) => Object.values(progress as object).join(" "))).toEqual([
    "encrypting 1 1",
    "encrypting 2 2",
    "encrypting 3 3",
    "writing 0 1",
    "decrypting 1 1",
    "decrypting 2 2",
    "decrypting 3 3",
    "decrypting 4 4",
  ]);
});

// An empty dump still gets one chunk of 0 bytes, while a dump that exactly fills a chunk gets no
// empty one after it.
test.each([
  [0, [0]],
  [MIB, [MIB]],
  [MIB + 1, [MIB, 1]],
])("a dump of %i bytes is cut into %j", async (length, slices) => {
  const { file } = await written("x".repeat(length));
  expect((await openByHand(file, PASSPHRASE)).payload.map((slice) => slice.length)).toEqual(slices);
});

test("every kind of damage is reported, and no damaged file verifies", async () => {
  const dump = JSON.stringify({ collections: [{ name: "x", schemaHash: "", docs: [{ id: "x".repeat(2.5 * MIB) }] }] });
  const { host, entry, path, file } = await written(dump);
  const { id } = entry;
  // Offsets at which the manifest and the three payload chunks begin; 2.5 MiB of text fills two
  // chunks and part of a third.
  const [manifest = 0, first = 0, second = 0, third = 0] = (await openByHand(file, PASSPHRASE)).starts;
  const part = (from: number, to?: number) => file.subarray(from, to);
  const otherFormat = Buffer.from(file);
  // The first ":1," follows formatVersion. Replacing one digit by another keeps the header's
  // length and its JSON valid, so the version check is what refuses it.
  otherFormat.write("2", file.indexOf(":1,") + 1);

  expect(await host.invoke("backup:validate", { id })).toEqual({ ok: true });
  await expect(host.read(id, PASSPHRASE.trim())).rejects.toMatchObject({
    errors: [{ params: { field: "passphrase", constraint: "unwrap" } }],
  });
  for (const [parts, message] of [
    [[part(0, 7)], "This is not a Korvanest backup file."],
    [[part(0, 100)], "This backup file is truncated."],
    [[otherFormat], "This backup was written in format 2, and this build reads format 1."],
    [[part(0, manifest)], "This backup file carries no data."],
    [[part(0, -1)], "This backup file is truncated."],
    [[file, Buffer.alloc(3)], "This backup file is truncated."],
    [[file, Buffer.alloc(20)], "part 4 failed its integrity check"],
    [[part(0, first), part(second, third), part(first, second), part(third)], "part 1 failed its integrity check"],
  ] as const) {
    // Twenty zero bytes read as a length of 0 plus a 16-byte tag, which fits the file exactly and
    // so fails only at authentication, as part 4. Three bytes cannot even hold the length field.
    writeFileSync(path, Buffer.concat(parts));
    await expect(host.read(id)).rejects.toThrow(message);
    expect(await host.invoke("backup:validate", { id })).toEqual({ ok: false });
  }
  // The remaining chunks are all authentic here.
  for (const cut of [first, third]) {
    // Cutting at `first` leaves an empty payload, and at `third` JSON that stops inside the long
    // id. Decryption accepts both, so it takes validation, which parses the dump, to notice.
    writeFileSync(path, part(0, cut));
    expect(await host.invoke("backup:validate", { id })).toEqual({ ok: false });
  }
});

test("a flipped bit is either detected, or is in a header label and does not change the content", async () => {
  // A cheap derivation, since there are thousands of bits.
  const argon2 = async ({ salt }: { readonly salt: Uint8Array }) => Buffer.concat([salt, salt]);
  // Doubling the 16-byte salt gives the 32 bytes that AES-256 needs, and lets a flipped salt bit
  // change the wrapping key.
  const unlocking = { argon2, passphrase: PASSPHRASE };
  const sealer = await encryptBackup({ ...unlocking, keyId: "0123456789abcdef", createdAt: "2026-01-05" });
  const file = Buffer.concat([sealer.head("manifest"), ...sealer.add(Buffer.from("dump")), ...sealer.end()]);

  // Drains the payload, since a chunk is authenticated only when the generator reaches it.
  async function open(bytes: Buffer): Promise<string> {
    const read = async (offset: number, length: number) => bytes.subarray(offset, offset + length);
    const { manifest, payload } = await decryptBackup({ ...unlocking, file: { size: bytes.length, read } });
    let text = manifest;
    for await (const slice of payload) text += ` ${slice.toString()}`;
    return text;
  }

  // An unexpected error is kept as itself, so it would show up as an extra member of the set.
  const outcomes = { header: new Set<unknown>(), elsewhere: new Set<unknown>() };
  for (let bit = 0; bit < file.length * 8; bit++) {
    const at = bit >> 3;
    const flipped = Buffer.from(file);
    flipped.writeUInt8(file.readUInt8(at) ^ (1 << (bit % 8)), at);
    const outcome = await open(flipped).catch((error: unknown) => (error instanceof AppError ? "refused" : error));
    // The header starts after 4 bytes of magic and 4 of length. Its length comes from the intact
    // file, because the flip may have hit that very field.
    outcomes[at >= 8 && at < 8 + file.readUInt32BE(4) ? "header" : "elsewhere"].add(outcome);
  }
  expect(outcomes).toEqual({ header: new Set(["refused", "manifest dump"]), elsewhere: new Set(["refused"]) });
});

test("a backup's key comes from the passphrase as it was typed, and every keyboard's digits open it", async () => {
  const derivedFrom: string[] = [];
  const argon2 = async ({ password }: { readonly password: string }) => {
    derivedFrom.push(password);
    return createHash("sha256").update(password).digest();
  };
  const typed = "سوزن و نخ ۱۴۰۵";
  const sealer = await encryptBackup({ argon2, passphrase: typed, keyId: "0123456789abcdef", createdAt: "" });
  // Checked before any decryption, which derives keys too and would add to the list.
  expect(derivedFrom).toEqual([typed]);
  const bytes = Buffer.concat([sealer.head("manifest"), ...sealer.end()]);
  const file = { size: bytes.length, read: async (at: number, length: number) => bytes.subarray(at, at + length) };
  // The same number in Persian, Latin and Arabic digits. Opening tries each form of the passphrase
  // until one unwraps the data key.
  for (const passphrase of [typed, "سوزن و نخ 1405", "سوزن و نخ ١٤٠٥"]) {
    expect(await decryptBackup({ argon2, passphrase, file })).toMatchObject({ manifest: "manifest" });
  }
});
