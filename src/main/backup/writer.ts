/*
 * Turns a dump that arrives in pieces into one encrypted backup file. Opening a backup checks the
 * settings, the pairing and the folder, and prepares a sealer. Each later piece is sealed and
 * appended to the spool, and the last step hands the store a sealed head followed by the spooled
 * payload. There is a single spool path, which works because the transfer slot holds at most one
 * transfer and runs its steps in turn. A failure while preparing or writing is recorded as the
 * last backup's result and then thrown on to the caller.
 */
import { createReadStream } from "node:fs";
import { appendFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { BackupManifest } from "#bridge/backup.ts";
import type { AcceptedRequestOf } from "#bridge/contract.ts";
import type { Argon2 } from "#main/auth/argon2.ts";
import { type BackupSealer, CHUNK_BYTES, encryptBackup } from "#main/backup/format.ts";
import { markSlotRun } from "#main/backup/schedule.ts";
import { type BackupSettings, failedBackup } from "#main/backup/settings.ts";
import { type BackupStore, filenameFor, requireBackupFolder } from "#main/backup/store.ts";
import { createTransferSlot, type Transfer } from "#main/backup/transfers.ts";
import type { Clock } from "#main/clock.ts";
import { isDriveFull, retryWhileLocked } from "#main/files/locked.ts";
import type { pushToRenderer } from "#main/ipc/push.ts";
import { logger } from "#main/log/logger.ts";
import { reasonOf } from "#main/log/reason.ts";
import type { TerminalIdentity } from "#main/terminal/config.ts";
import type { TerminalRecord } from "#main/terminal/record.ts";
import { fieldRefusal } from "#shared/errors.ts";
import { currentInstant } from "#shared/utils/current-time.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";

interface WriterOptions {
  readonly settings: BackupSettings;
  readonly store: BackupStore;
  readonly record: Pick<TerminalRecord, "readTerminalConfig">;
  readonly argon2: Argon2;
  readonly clock: Clock;
  readonly push: typeof pushToRenderer;
  readonly userData: string;
  readonly appVersion: string;
}

/**
 * What one backup carries from its opening to its last step. The creation time is fixed at the
 * start, so the manifest, the file name and the recorded result name the same instant.
 */
interface WriteTransfer extends Transfer {
  readonly createdAt: string;
  readonly identity: TerminalIdentity;
  readonly sealer: BackupSealer;
  /**
   * Rises only after a chunk has reached the spool. One request need not add exactly one, since
   * the sealer returns a list.
   */
  sealedChunks: number;
}

/**
 * Writes the dump that a page sends to a backup file. The manifest comes first in the file but holds the document
 * counts, so the encrypted payload is spooled to a local file until the end. This also keeps a slow drive from delaying
 * the page.
 */
export function createBackupWriter(options: WriterOptions) {
  const { settings, store, record, argon2, push, appVersion } = options;
  const spool = join(options.userData, "backup.spool");
  const transfers = createTransferSlot<WriteTransfer>(options.clock);
  // Never rejects, so cleaning up cannot hide the backup's own result. It may run twice for one
  // backup: a failed write removes the spool in `recordFailure`, and the slot then calls it again
  // as `release`.
  const removeSpool = () => retryWhileLocked(() => rm(spool, { force: true })).catch(() => {});

  /** Fails early on known problems, before the page reads the whole database. */
  async function prepare(createdAt: string): Promise<WriteTransfer> {
    const config = await settings.readBackupConfig();
    const passphrase = await settings.getBackupPassphrase(config);
    if (passphrase === null || config.keyId === null) {
      throw fieldRefusal("passphrase", "required", "Set a backup passphrase before taking a backup.");
    }
    const identity = (await record.readTerminalConfig())?.identity;
    if (!identity)
      throw fieldRefusal("terminal", "unpaired", "This terminal is not paired, so it holds nothing to back up.");
    await requireBackupFolder(config);
    const sealer = await encryptBackup({ argon2, passphrase, keyId: config.keyId, createdAt });
    // Creates the spool, or empties one left from earlier, because chunks are only appended to it.
    await writeFile(spool, "");
    // Reached when the transfer is cancelled, goes idle or is displaced by a new one. A step that
    // fails does not come here, as `recordingFailure` has already recorded it.
    const abandon = (reason: string) => recordFailure(createdAt, reason);
    return { createdAt, identity, sealer, sealedChunks: 0, abandon, release: removeSpool };
  }

  // Waits for each chunk before the next, because their order in the spool is their order in the
  // finished file. An empty list writes nothing and reports no progress.
  async function keepChunks(writing: WriteTransfer, chunks: readonly Buffer[]): Promise<void> {
    for (const chunk of chunks) {
      await retryWhileLocked(() => appendFile(spool, chunk)).catch(async (error: unknown) => {
        // For the next attempt: this file now lacks a part.
        if (isDriveFull(error)) await store.makeRoomBeside(options.userData).catch(() => {});
        throw error;
      });
      // The final number of chunks is not known yet, so both values are the same: after the third
      // chunk, 3 of 3.
      const done = ++writing.sealedChunks;
      push("backup:progress", { phase: "encrypting", done, total: done });
    }
  }

  async function finish(writing: WriteTransfer, request: AcceptedRequestOf<"backup:write">): Promise<void> {
    const { createdAt, sealer } = writing;
    const { brandId, storeId, deviceId, deviceCode } = writing.identity;
    const { schemaHashes, documentCounts, slot } = request;
    const manifest: BackupManifest = {
      appVersion,
      createdAt,
      brandId,
      storeId,
      deviceId,
      deviceCode,
      schemaHashes,
      documentCounts,
    };
    // The sealer's closing chunks must be in the spool before the file is put together from it.
    await keepChunks(writing, sealer.end());

    push("backup:progress", { phase: "writing", done: 0, total: 1 });
    // Looked up again, since the settings or the drive may have changed while the page was
    // sending.
    const folder = await requireBackupFolder(await settings.readBackupConfig());
    const head = sealer.head(JSON.stringify(manifest));
    // A generator can be read only once, so the store gets a function that starts a new one from
    // the head.
    const bytes = await store.writeBackupFile(folder, filenameFor(deviceCode, createdAt), () => contentAfter(head));

    // Comes after the file is written, so a failed write is not recorded as a success.
    await settings.updateBackupConfig({ lastBackup: { at: createdAt, ok: true } });
    // Only a scheduled backup has a slot, and a failed write leaves it unmarked.
    if (slot !== undefined) await markSlotRun(settings, slot);
    await store.applyRetention();
    logger.info("backup", "backup written", { bytes, scheduled: slot !== undefined });
  }

  // Streams the spool in pieces, so the whole dump is not held in memory. The stream has no
  // encoding and so yields buffers, which the cast tells the compiler.
  async function* contentAfter(head: Buffer): AsyncGenerator<Uint8Array> {
    yield head;
    yield* createReadStream(spool, { highWaterMark: CHUNK_BYTES }) as AsyncIterable<Buffer>;
  }

  // Throws the original error again, so that the slot can end the transfer and the caller sees the
  // cause.
  async function recordingFailure<T>(createdAt: string, work: Promise<T>): Promise<T> {
    try {
      return await work;
    } catch (error) {
      await recordFailure(createdAt, messageOf(error));
      throw error;
    }
  }

  async function recordFailure(createdAt: string, message: string): Promise<void> {
    const lastBackup = failedBackup(createdAt, message);
    logger.error("backup", "backup failed", { detail: lastBackup.failure });
    // The disk may be full, so remove the spool file first.
    await removeSpool();
    // Only logged, because throwing here would replace the error that made the backup fail.
    await settings.updateBackupConfig({ lastBackup }).catch((error: unknown) => {
      logger.error("backup", "a failed backup could not be recorded", { detail: reasonOf(error) });
    });
  }

  const runStep = (
    transferId: string,
    step: (writing: WriteTransfer) => Promise<void>,
    { isLast }: { isLast: boolean },
  ) =>
    transfers.runStep(
      transferId,
      (writing) => recordingFailure(writing.createdAt, step(writing)),
      () => isLast,
    );

  return {
    beginBackup: (): Promise<string> =>
      transfers.open(() => {
        // The slot runs this after it has closed an earlier transfer, so two backups do not share
        // the spool.
        const createdAt = currentInstant();
        return recordingFailure(createdAt, prepare(createdAt));
      }),
    // Sealing happens inside the queued step, so pieces are sealed in the order in which their
    // requests were queued.
    appendToBackup: (transferId: string, bytes: Uint8Array): Promise<void> =>
      runStep(transferId, (writing) => keepChunks(writing, writing.sealer.add(bytes)), { isLast: false }),
    writeBackup: (request: AcceptedRequestOf<"backup:write">): Promise<void> =>
      runStep(request.transferId, (writing) => finish(writing, request), { isLast: true }),
    cancel: transfers.cancel,
    whenIdle: transfers.whenIdle,
    /** Called at start-up, to remove the spool file of a till that was killed during a backup. */
    removeSpool,
  };
}
