/*
 * Runs the backup services inside a test and reads back what they write. Requests go through
 * `invoke`, which parses them with the channel's schema before the handler gets them; `setUp`,
 * `write` and `read` are sequences of such calls. The default record and file dialog look at the
 * shared `world` on each call, so a test can change it midway. `openByHand` decrypts a file from
 * its layout alone, so it notices when the written format changes.
 */
import { createDecipheriv } from "node:crypto";
import { mkdirSync, mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { argon2id } from "hash-wasm";
import { onTestFinished, vi } from "vitest";
import type { InvokeChannel, PushChannel } from "#bridge/channels.ts";
import type { AnswerOf, RequestOf } from "#bridge/contract.ts";
import { REQUEST_SCHEMAS } from "#bridge/requests.ts";
import { type BackupsOptions, createBackups } from "#main/backup/backups.ts";
import { backupHandlers } from "#main/backup/handlers.ts";
import type { TerminalConfig } from "#main/terminal/config.ts";
import { createTestClock } from "#main/testing/clock.ts";
import { PAIRED } from "#main/testing/paired.ts";

/**
 * Outer spaces and non-ASCII letters make a passphrase that is trimmed or encoded differently on
 * one side derive another key.
 */
export const PASSPHRASE = " سوزن و نخ and a thimble ";
const EMPTY_DUMP = '{"name":"korvanest_pos","instanceToken":"0123456789","collections":[]}';

type BackupChannel = Extract<InvokeChannel, `backup:${string}`>;

/** Starts the host's backup services on temporary folders. The test acts as the page. */
export function startBackupHost(options: Partial<BackupsOptions> = {}) {
  const root = mkdtempSync(join(tmpdir(), "till-backup-"));
  // Vitest accepts this hook only while a test runs, so the host has to be started inside one.
  onTestFinished(() => rmSync(root, { recursive: true, force: true }));
  const { userData = join(root, "user") } = options;
  // Unlike `userData`, this is only a path so far: `files` throws until the folder exists.
  const folder = join(root, "stick");
  mkdirSync(userData, { recursive: true });
  const world = { terminal: PAIRED as TerminalConfig, chosenFile: null as string | null };
  const pushes: [PushChannel, unknown][] = [];
  const clock = createTestClock();
  const relaunch = vi.fn<() => void>();
  const record: BackupsOptions["record"] = {
    readTerminalConfig: async () => world.terminal,
    // Replaces the object instead of changing it, which leaves the shared `PAIRED` as it was for
    // other tests.
    updateTerminalConfig: async (change) => (world.terminal = { ...world.terminal, ...change }),
  };
  // `options` is spread last and wins. A test that passes its own `record` or `clock` still gets
  // the default ones back from this function.
  const backups = createBackups({
    userData,
    sessionData: join(userData, "session"),
    appVersion: "1.0.0",
    record,
    secrets: {
      encryptSecret: async (text) => Buffer.from(text).toString("base64"),
      decryptSecret: async (blob) => Buffer.from(blob, "base64").toString(),
    },
    dialogs: { chooseFolder: async () => folder, chooseFile: async () => world.chosenFile },
    argon2: (input) => argon2id({ ...input, outputType: "binary" }),
    clock,
    push: (channel, payload) => void pushes.push([channel, payload]),
    ...options,
  });
  const handlers = backupHandlers(backups, relaunch);

  async function invoke<C extends BackupChannel>(channel: C, request?: RequestOf<C>): Promise<AnswerOf<C>> {
    const handler = handlers[channel] as (request: unknown, sender: unknown) => Promise<AnswerOf<C>>;
    return handler(REQUEST_SCHEMAS[channel].parse(request), { window: null });
  }

  return {
    userData,
    folder,
    world,
    record,
    pushes,
    clock,
    relaunch,
    backups,
    invoke,
    files: () => readdirSync(folder).sort(),

    setUp: async (): Promise<void> => {
      await invoke("backup:set-passphrase", { passphrase: PASSPHRASE });
      await invoke("backup:choose-folder");
    },

    /** Sends pieces whose boundaries do not line up with the chunks. */
    write: async (dump = EMPTY_DUMP, request: Partial<RequestOf<"backup:write">> = {}) => {
      const { transferId } = await invoke("backup:begin");
      const bytes = new TextEncoder().encode(dump);
      // A dump of 1,500,000 bytes goes out as 700,001, 700,001 and 99,998.
      for (let start = 0; start < bytes.length; start += 700_001) {
        await invoke("backup:append", { transferId, bytes: bytes.subarray(start, start + 700_001) });
      }
      return invoke("backup:write", { transferId, schemaHashes: {}, documentCounts: {}, ...request });
    },

    read: async (id: string, passphrase = PASSPHRASE): Promise<string> => {
      const transfer = await invoke("backup:read", { id, passphrase });
      const pieces: Uint8Array[] = [];
      // A falsy answer ends the loop; an empty array would not. Pieces are joined before decoding,
      // since a character may be split between two.
      for (let piece; (piece = await invoke("backup:read-piece", transfer));) pieces.push(piece);
      return Buffer.concat(pieces).toString();
    },
  };
}

/** Opens a backup file using only the format's description and none of the till's code. */
export async function openByHand(file: Buffer, password: string) {
  let at = 8 + file.readUInt32BE(4);
  const header = file.subarray(8, at).toString();
  const { kdf, wrappedKey } = JSON.parse(header) as Record<"kdf" | "wrappedKey", Record<string, string>>;
  const bytes = (text = "") => Buffer.from(text, "base64");
  // Repeated here, not read from the header, so a change of the cost when writing must be made
  // here too.
  const cost = { memorySize: 19_456, iterations: 2, parallelism: 1, hashLength: 32 };
  const wrapping = await argon2id({ password, salt: bytes(kdf["salt"]), ...cost, outputType: "binary" });
  function open(key: Uint8Array, nonce: Buffer, associated: string, sealed: Buffer, tag: Buffer): Buffer {
    const decipher = createDecipheriv("aes-256-gcm", key, nonce).setAAD(Buffer.from(associated)).setAuthTag(tag);
    return Buffer.concat([decipher.update(sealed), decipher.final()]);
  }
  const key = open(wrapping, bytes(wrappedKey["nonce"]), "", bytes(wrappedKey["ciphertext"]), bytes(wrappedKey["tag"]));
  const [chunks, starts]: [Buffer[], number[]] = [[], []];
  while (at < file.length) {
    // The length leaves out the 16-byte tag: a chunk at 308 with length 100 ends at 412, and the
    // next starts at 428.
    const end = at + 4 + file.readUInt32BE(at);
    const nonce = Buffer.alloc(12);
    // The chunk's index fills the last four bytes and is also in the associated data, so a moved
    // chunk fails to open.
    nonce.writeUInt32BE(chunks.length, 8);
    chunks.push(open(key, nonce, `1:${chunks.length}`, file.subarray(at + 4, end), file.subarray(end, end + 16)));
    starts.push(at);
    at = end + 16;
  }
  // The manifest is chunk 0, so `payload[i]` begins at `starts[i + 1]`.
  const [manifest, ...payload] = chunks;
  return { magic: file.toString("ascii", 0, 4), header, manifest: String(manifest), payload, starts };
}
