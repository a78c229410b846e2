import { setImmediate as letOthersRun } from "node:timers/promises";
import {
  type BackupInspection,
  type BackupManifest,
  type BackupVerification,
  DUMP_PIECE_BYTES,
} from "#bridge/backup.ts";
import type { AcceptedRequestOf } from "#bridge/contract.ts";
import type { Argon2 } from "#main/auth/argon2.ts";
import { openForReading, withFile } from "#main/backup/disk.ts";
import { decryptBackup, type OpenedBackup } from "#main/backup/format.ts";
import type { BackupSettings } from "#main/backup/settings.ts";
import type { BackupStore } from "#main/backup/store.ts";
import { createTransferSlot, type Transfer } from "#main/backup/transfers.ts";
import type { Clock } from "#main/clock.ts";
import type { pushToRenderer } from "#main/ipc/push.ts";
import { logger } from "#main/log/logger.ts";
import { reasonOf } from "#main/log/reason.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import { documentDigests } from "#shared/backup/document-digests.ts";
import { readDump } from "#shared/backup/dump.ts";
import { toAppError } from "#shared/errors.ts";
import { validateDocument } from "#shared/registry/validation.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

interface ReaderOptions {
  readonly settings: BackupSettings;
  readonly store: BackupStore;
  readonly record: Pick<TerminalRecord, "readTerminalConfig">;
  readonly argon2: Argon2;
  readonly clock: Clock;
  readonly push: typeof pushToRenderer;
}

interface ReadTransfer extends Transfer {
  /** The backup's. */
  readonly id: string;
  readonly pieces: AsyncGenerator<Uint8Array, void>;
}

/** Opens backup files, to inspect or verify them, or to send their dump to the page for a restore. */
export function createBackupReader({ settings, store, record, argon2, clock, push }: ReaderOptions) {
  const transfers = createTransferSlot<ReadTransfer>(clock);

  const withBackup = <T>(id: string, passphrase: string, use: (opened: OpenedBackup) => T | Promise<T>) =>
    store.withPathOf(id, (path) =>
      withFile(path, async (file) => use(await decryptBackup({ argon2, passphrase, file }))),
    );

  async function inspectBackup(request: AcceptedRequestOf<"backup:inspect">): Promise<BackupInspection> {
    const manifest = await withBackup(request.id, request.passphrase, manifestOf);
    const identity = (await record.readTerminalConfig())?.identity;
    if (!identity || identity.brandId !== manifest.brandId || identity.storeId !== manifest.storeId) {
      return { manifest, verdict: "wrong_terminal", changedCollections: [] };
    }
    const restorable = new Map(Object.entries(request.schemaHashes));
    const changedCollections = Object.entries(manifest.schemaHashes)
      .filter(([name, hash]) => restorable.get(name)?.includes(hash) === false)
      .map(([name]) => name);
    return { manifest, verdict: changedCollections.length > 0 ? "incompatible" : "ok", changedCollections };
  }

  async function validateBackup(id: string): Promise<BackupVerification> {
    const passphrase = await settings.getBackupPassphrase(await settings.readBackupConfig());
    if (passphrase === null) return { ok: false };
    try {
      await withBackup(id, passphrase, checkDump);
      return { ok: true };
    } catch (error) {
      logger.warn("backup", "a backup failed verification", { detail: reasonOf(error) });
      return toAppError(error).params["constraint"] === "missing" ? { ok: false, isMissing: true } : { ok: false };
    }
  }

  /** Returns the id of the transfer whose pieces are the dump. */
  const readBackupDump = ({ id, passphrase }: AcceptedRequestOf<"backup:read">): Promise<string> =>
    transfers.open(() =>
      store.withPathOf(id, async (path) => {
        const file = await openForReading(path);
        try {
          const { payload } = await decryptBackup({ argon2, passphrase, file });
          return { id, pieces: inPieces(reportingProgress(payload)), release: () => file.close() };
        } catch (error) {
          await file.close();
          throw error;
        }
      }),
    );

  /** The manifest counts as the first chunk. */
  async function* reportingProgress(payload: OpenedBackup["payload"]): AsyncGenerator<Buffer> {
    let done = 0;
    const report = () => push("backup:progress", { phase: "decrypting", done: ++done, total: done });
    report();
    for await (const chunk of payload) {
      report();
      yield chunk;
    }
  }

  const nextPiece = ({ id, pieces }: ReadTransfer) =>
    store.withPathOf(id, async () => (await pieces.next()).value ?? null);

  return {
    inspectBackup,
    validateBackup,
    readBackupDump,
    readPiece: (transferId: string) => transfers.runStep(transferId, nextPiece, (piece) => piece === null),
    cancel: transfers.cancel,
  };
}

const manifestOf = ({ manifest }: OpenedBackup) => JSON.parse(manifest) as BackupManifest;

/**
 * No chunk is marked as the last, so only the dump's syntax reveals a file that was truncated between two chunks.
 * Documents are validated only if this build has the schema they were written with: an older backup is not damaged.
 */
async function checkDump({ payload }: OpenedBackup): Promise<void> {
  const digests = documentDigests();
  const known = keysOf(digests);
  for await (const { name, schemaHash, docs } of readDump(inPieces(payload))) {
    const collection = known.find((one) => one === name && digests[one] === schemaHash);
    if (!collection) continue;
    for (const { _meta, ...document } of docs) {
      const problem = validateDocument(collection, document);
      if (problem) throw problem;
    }
  }
}

/** Yields to the event loop after each piece, because the host must keep issuing order numbers. */
async function* inPieces(chunks: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array, void> {
  for await (const chunk of chunks) {
    for (let start = 0; start < chunk.length; start += DUMP_PIECE_BYTES) {
      // A copy: Electron would send the whole chunk along with a view of it.
      yield new Uint8Array(chunk.subarray(start, start + DUMP_PIECE_BYTES));
      await letOthersRun();
    }
  }
}
