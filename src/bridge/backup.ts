import type { LastNumbers } from "#shared/device-counters.ts";

/** A dump is sent in pieces of at most this many bytes, so that no single message is slow enough to delay a sale. */
export const DUMP_PIECE_BYTES = 48_000;

export interface BackupState {
  readonly passphraseSet: boolean;
  readonly folder: string | null;
  /** The folder could not be listed, so an empty `backups` says nothing about what is in it. */
  readonly folderUnreadable?: boolean;
  readonly schedule: { readonly enabled: boolean; readonly times: readonly string[] };
  readonly retention: { readonly keepCount: number; readonly deleteAfterDays: number };
  readonly lastBackup: { readonly at: string; readonly ok: boolean; readonly failure?: string } | null;
  readonly nextScheduledAt: string | null;
  /** Newest first, like the snapshots. */
  readonly backups: readonly BackupFileEntry[];
  readonly snapshots: readonly SnapshotEntry[];
  readonly totalByteSize: number;
}

export interface BackupFileEntry {
  readonly id: string;
  readonly filename: string;
  readonly byteSize: number;
  /** Empty for a file that cannot be read. */
  readonly createdAt: string;
  readonly opensWithCurrentPassphrase: boolean;
}

/** `damaged`: no page could open this data. */
export type SnapshotReason = "app_version_changed" | "first_launch_today" | "before_restore" | "damaged";

export interface SnapshotEntry {
  readonly id: string;
  readonly createdAt: string;
  readonly byteSize: number;
  /** A `SnapshotReason`, unless another version of the till took it. */
  readonly reason: string;
  readonly appVersion: string;
  /** It is the only copy of writes that head office does not have. */
  readonly holdsUnsentWork: boolean;
}

/** Whether its data is worth restoring when the present data cannot be opened. */
export const isSoundCopy = ({ reason, holdsUnsentWork }: Pick<SnapshotEntry, "reason" | "holdsUnsentWork">): boolean =>
  reason !== "damaged" && (holdsUnsentWork || reason !== "before_restore");

/** Customers and artisans hold the papers of these. */
export const NOTED_COLLECTIONS = ["orders", "payments", "designer_payments"] as const;

/** An order, a payment or a payout that a page has written. */
export interface NotedWrite {
  readonly collection: (typeof NOTED_COLLECTIONS)[number];
  readonly id: string;
}

/**
 * How a page found its database. `behind`: it lacks the last `NotedWrite`, so it has lost its latest writes, as after a power
 * cut on a disk that had only promised to store them. `damaged`: it seemed whole, but its upgrade could not read it.
 */
export const DATABASE_STATES = ["new", "behind", "whole", "damaged"] as const;
export type DatabaseState = (typeof DATABASE_STATES)[number];

/**
 * This till has lost its database, or the latest writes in it, and no manager has dealt with it yet. Holds the last numbers
 * issued before.
 */
export type DataLoss = LastNumbers;

/** Describes a backup. `schemaHashes` and `documentCounts` are keyed by collection name. */
export interface BackupManifest {
  readonly appVersion: string;
  readonly createdAt: string;
  readonly brandId: string;
  readonly storeId: string;
  readonly deviceId: string;
  readonly deviceCode: string;
  readonly schemaHashes: Readonly<Record<string, string>>;
  readonly documentCounts: Readonly<Record<string, number>>;
}

export interface BackupInspection {
  readonly manifest: BackupManifest;
  readonly verdict: "wrong_terminal" | "incompatible" | "ok";
  readonly changedCollections: readonly string[];
}

export interface BackupVerification {
  readonly ok: boolean;
  /** The file was not there, as when its drive is unplugged. That says nothing about the backup. */
  readonly isMissing?: boolean;
}

export interface BackupProgress {
  readonly phase: "encrypting" | "writing" | "decrypting";
  readonly done: number;
  readonly total: number;
}
