import type { z } from "zod";
import type {
  BackupInspection,
  BackupProgress,
  BackupState,
  BackupVerification,
  DataLoss,
  NotedWrite,
} from "#bridge/backup.ts";
import type { InvokeChannel, PushChannel } from "#bridge/channels.ts";
import type { PrintJob, PrintPaper } from "#bridge/print-job.ts";
import type { REQUEST_SCHEMAS, sessionUserSchema } from "#bridge/requests.ts";
import type { ChangeStreamEvent, ProbeAnswer, PullPage, PushAnswer, SyncStatus } from "#bridge/sync.ts";
import type { CountryCode } from "#shared/constants/countries.ts";
import type { AppErrorPayload, ErrorCode } from "#shared/errors.ts";
import type { ClockReading } from "#shared/utils/current-time.ts";

/**
 * The response to every request. It holds only plain data and byte arrays; the page builds its `AppError` from the
 * payload.
 */
export type IpcResult<T = unknown> =
  | { readonly ok: true; readonly value: T }
  | { readonly ok: false; readonly error: AppErrorPayload };

/** The host's response type for each channel. */
export interface Answers {
  "app:get-info": AppInfo;
  "app:open-logs": void;
  /** Whether the drive of the page's database has too little room to write. */
  "app:is-disk-full": boolean;
  /** How many bytes that drive lacks for an upgrade of the database; 0 if it has the room. */
  "app:missing-for-upgrade": number;
  /** While held, quitting gives the page a moment to save its last edits. */
  "app:hold-quit": void;
  /** Answers `app:may-quit`. */
  "app:answer-quit": void;

  "terminal:get-info": TerminalInfo;
  "terminal:confirm-time": void;
  /** The stored offset, or null after it was cleared. */
  "terminal:set-delivery-offset": number | null;
  /** `recorded`: the highest number this terminal had issued before, 0 for none. */
  "terminal:reserve-number": { readonly number: number; readonly recorded: number };

  "library:get": LibraryFolders;
  "library:choose": LibraryFolders;
  "library:clear": LibraryFolders;
  "library:codes": readonly string[];

  "device:pair": PairedDevice;

  /** `rehashedPassword`: a new hash to store, when the old one was made at a lower cost than today's. */
  "auth:sign-in": { readonly session: SessionInfo; readonly rehashedPassword?: string };
  "auth:sign-out": void;
  "auth:get-session": SessionInfo | null;
  "auth:confirm-session": SessionInfo | null;
  "auth:set-active-store": SessionInfo | null;
  "auth:change-password": { readonly passwordHash: string };
  "auth:password-changed": SessionInfo | null;
  "auth:verify-approver": { readonly ok: boolean };
  "auth:hash-password": { readonly passwordHash: string };
  "auth:dev-hash-password": { readonly passwordHash: string };

  "sync:start": SyncStatus;
  "sync:stop": void;
  "sync:pull": PullPage;
  "sync:push": PushAnswer;
  "sync:probe": ProbeAnswer;

  "update:check": UpdateStatus;
  /** Normally never resolves: the till quits and the installer runs. */
  "update:install": void;
  "update:get-status": UpdateStatus;

  "backup:get-state": BackupState;
  "backup:choose-folder": BackupState;
  /** Null when the person cancels. */
  "backup:choose-file": { readonly id: string } | null;
  "backup:set-passphrase": BackupState;
  /** A dump is too long for one message: `begin`, then `append` for each piece of its UTF-8 bytes, then `write`. */
  "backup:begin": { readonly transferId: string };
  "backup:append": void;
  "backup:write": BackupState;
  "backup:inspect": BackupInspection;
  /** `read-piece` then returns the dump's bytes in order, and null after the last. */
  "backup:read": { readonly transferId: string };
  "backup:read-piece": Uint8Array | null;
  /** Cancels a transfer in either direction. Cancelling one that has already ended is not an error. */
  "backup:cancel": void;
  "backup:validate": BackupVerification;
  "backup:delete": BackupState;
  "backup:set-schedule": BackupState;
  "backup:set-retention": BackupState;
  "backup:run-retention": { readonly deleted: number; readonly state: BackupState };
  /** Normally never resolves: the till restarts. */
  "backup:restore-snapshot": void;
  "backup:delete-snapshot": BackupState;
  "backup:reload": void;
  /** Every page sends it once its database is open, and before it creates one. */
  "backup:note-database": DataLoss | null;
  /** Null before somebody replaces the database by one that may lack the last write. */
  "backup:note-write": void;
  "backup:accept-loss": void;

  /** Resolves once every paper was printed, or every preview is open. */
  "print:document": void;
  "print:payload": PrintPayload;
  "print:ready": void;
  /** The print page could not lay its job out. */
  "print:failed": void;
  /** False when the person cancelled the system's dialog. */
  "print:now": boolean;
  "print:close": void;
  "print:printers": readonly { readonly name: string; readonly displayName: string }[];
  "print:get-routing": PrinterRouting;
  "print:set-routing": PrinterRouting;
  "print:set-halted": boolean;

  "print-request:list-pending": HeadOfficeAnswer;
  "print-request:list-claimed": HeadOfficeAnswer;
  "print-request:list-pending-tags": HeadOfficeAnswer;
  "print-request:list-claimed-tags": HeadOfficeAnswer;
  "print-request:claim": HeadOfficeAnswer;
  "print-request:finish": HeadOfficeAnswer;
  "stock:elsewhere": HeadOfficeAnswer;
  "alerts:list": HeadOfficeAnswer;
  "alerts:count": HeadOfficeAnswer;
  "alerts:history": HeadOfficeAnswer;
  "alerts:seen": HeadOfficeAnswer;
  "alerts:act": HeadOfficeAnswer;
  "returns:create": HeadOfficeAnswer;
  "returns:by-order": HeadOfficeAnswer;
  "returns:goods-sales": HeadOfficeAnswer;
  "unlinked-refunds:create": HeadOfficeAnswer;
  "unlinked-refunds:day": HeadOfficeAnswer;

  "fbr:health": { readonly healthy: boolean };
  "fbr:post": FbrVerdict;

  "tappe:create-set": HeadOfficeAnswer;
  "tappe:update-set": HeadOfficeAnswer;
  "tappe:set-default": HeadOfficeAnswer;
  "tappe:retire-set": HeadOfficeAnswer;
  "tappe:restore-set": HeadOfficeAnswer;
  "tappe:update-tile": HeadOfficeAnswer;
  "tappe:retire-tile": HeadOfficeAnswer;
  "tappe:restore-tile": HeadOfficeAnswer;
  "tappe:import-tiles": HeadOfficeAnswer;

  "export:save-file": SavedFile;
}

/** What the host pushes to the main window's page. */
export interface Pushes {
  /** Somebody closes the till. The page must answer with `app:answer-quit` at once. */
  "app:may-quit": null;
  /** The till will quit as soon as its pending work is done. */
  "app:quitting": null;
  /** The answer to `app:is-disk-full` has changed. */
  "app:disk-full": boolean;
  "sync:event": ChangeStreamEvent;
  "sync:status": SyncStatus;
  "backup:progress": BackupProgress;
  /** A time of the schedule, "HH:MM". */
  "backup:due": { readonly slot: string };
  /** All papers of the job with that reference have gone to the printer, or one of its previews has. */
  "print:printed": { readonly reference: string };
  "update:status": UpdateStatus;
  "terminal:disk-encryption": DiskEncryption;
  "terminal:server-contact": ServerContact;
}

type Schemas = typeof REQUEST_SCHEMAS;
/** What a page sends. */
export type RequestOf<C extends InvokeChannel> = z.input<Schemas[C]>;
/** What a handler receives after the request was validated. */
export type AcceptedRequestOf<C extends InvokeChannel> = z.output<Schemas[C]>;
export type AnswerOf<C extends InvokeChannel> = Answers[C];
export type PushOf<C extends PushChannel> = Pushes[C];

export interface AppInfo {
  readonly version: string;
  /** The operating system's identifier as the runtime reports it, for example "win32". */
  readonly platform: string;
  readonly shellVersion: string;
  readonly isPackaged: boolean;
  readonly logPath: string;
  /** False if this start was meant to restore a snapshot and left the database as it was. Usually absent. */
  readonly snapshotRestored?: boolean;
}

export type DiskEncryption = "on" | "off" | "unknown";

/** When the terminal last reached head office; exempt while it is not paired. */
export interface ServerContact {
  readonly contact: { readonly exempt: true } | { readonly exempt: false; readonly lastServerContactAt: string };
  /** Absent until somebody has told this terminal the time. */
  readonly clockReading?: ClockReading;
  /** This computer lost its clock while the till was off, and nobody has told the time since. */
  readonly isTimeLost?: true;
}

/** What the host knows about this terminal. A field that does not apply is absent, never empty. */
export interface TerminalInfo {
  /** Eight upper-case hexadecimal characters. */
  readonly fingerprint: string;
  /** A random identity does not survive a reinstall of the operating system. */
  readonly source: "hardware" | "random";
  /** Assigned by head office. Before pairing it is only a proposal. */
  readonly deviceCode: string;
  readonly brandId?: string;
  readonly storeId?: string;
  readonly deviceId?: string;
  /** The ids that this terminal had before it was paired again. */
  readonly formerDeviceIds?: readonly string[];
  readonly provisioned: boolean;
  /** False: this terminal cannot be paired. */
  readonly secretsAvailable: boolean;
  /** Paired, but the stored secrets cannot be decrypted, as after a copy from another computer. */
  readonly secretsUnusable?: true;
  readonly configPath: string;
  /** Present once the terminal is paired. */
  readonly dashboardOrigin?: string;
  readonly printingHalted: boolean;
  readonly promisedDeliveryOffsetDays?: number;
  /** The last one that the database must have. */
  readonly lastWrite?: NotedWrite;
  /** When a snapshot last replaced the database. */
  readonly snapshotRestoredAt?: string;
  readonly diskEncryption: DiskEncryption;
  readonly serverContact: ServerContact;
}

export type SessionUser = z.output<typeof sessionUserSchema>;
export interface SessionInfo {
  readonly user: SessionUser;
  readonly signedInAt: string;
  /** The store whose capabilities apply. */
  readonly activeStoreId?: string;
  readonly mustChangePassword: boolean;
}

/** Maps an image library's name to its folder on this computer. The folder may no longer exist. */
export type LibraryFolders = Readonly<Record<string, string>>;

interface PairedDevice {
  readonly deviceCode: string;
  readonly storeId: string;
  readonly countryCode: CountryCode;
}

/** Head office's JSON, unchecked. The caller gives it a type. */
type HeadOfficeAnswer = unknown;

export interface UpdateStatus {
  readonly state: UpdateState;
  /** When this state began. */
  readonly since: string;
  readonly availableVersion?: string;
  /** Whole percent. */
  readonly progressPercent?: number;
  /** Why the state is `unconfigured` or `failed`. */
  readonly failureCode?: ErrorCode;
}
export type UpdateState =
  | "idle"
  /** Updates cannot run here. */
  | "unconfigured"
  | "checking"
  | "downloading"
  | "verifying"
  /** A verified installer is ready to run. */
  | "ready"
  /** There is nothing newer. */
  | "unavailable"
  | "failed";

export interface PrintPayload {
  readonly job: PrintJob;
  readonly preview: boolean;
  /** Null: the printer decides. */
  readonly paper: PrintPaper | null;
  readonly previewIndex: number;
  readonly previewCount: number;
}

/** Maps a document type, or "<document type>:<business line>", to a printer's name. */
export type PrinterRouting = Readonly<Record<string, string>>;

/** The result of sending an invoice to the fiscal program on this computer. */
export type FbrVerdict =
  | { readonly outcome: "accepted"; readonly fbrInvoiceNumber: string; readonly fbrCode: string }
  | { readonly outcome: "rejected"; readonly fbrCode?: string; readonly message?: string }
  | { readonly outcome: "unknown" | "unreachable"; readonly message: string };

/** `fileName` is without its folder. */
export type SavedFile = { readonly saved: false } | { readonly saved: true; readonly fileName: string };
