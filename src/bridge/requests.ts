import type { InvokeChannel } from "#bridge/channels.ts";
import { RECORD_ID, sharedBody, tappeChange, tappeCreation } from "#bridge/head-office-bodies.ts";
import { printJobSchema } from "#bridge/print-job.ts";
import { BUSINESS_LINES } from "#shared/constants/business-lines.ts";
import { COLLECTION_NAMES, SYNC_MAX_BATCH_SIZE } from "#shared/constants/collections.ts";
import { MAX_COUNT } from "#shared/constants/field-limits.ts";
import { DOCUMENT_TYPES } from "#shared/constants/papers.ts";
import { DEVICE_COUNTER_NAMES } from "#shared/device-counters.ts";
import { enumOf } from "#shared/inputs/blocks.ts";
import { printRequestResultSchema } from "#shared/inputs/print-requests.ts";
import { createReturnSchema, createUnlinkedRefundSchema } from "#shared/inputs/returns.ts";
import { createTappeSetSchema, updateTappeSetSchema } from "#shared/inputs/tappe-sets.ts";
import { updateTappeTileSchema } from "#shared/inputs/tappe-tiles.ts";
import { z } from "#shared/inputs/zod.ts";
import { DEVICE_CODE_PATTERN } from "#shared/utils/codes.ts";

/** For channels that take no request: any value passes and no handler reads it. */
const IGNORED = z.unknown();

const filled = z.string().min(1);
const password = z.string().min(1).max(256);
/** As the page read it from its database. */
const passwordHash = z.string().min(1).max(256);

export const sessionUserSchema = z.object({
  userId: filled,
  /** Absent for platform users, who belong to no brand. */
  brandId: filled.optional(),
  storeIds: z.array(filled),
  role: filled,
  name: filled,
  username: filled,
});

/** Ids that the host minted: a backup file, a print job. */
const hostId = z.string().regex(/^[0-9a-f]{16}$/);
export const snapshotId = z.string().regex(/^[0-9]{4}-[0-9]{2}-[0-9]{2}T[0-9]{2}-[0-9]{2}-[0-9]{2}-[0-9]{3}Z$/);
const recordId = z.string().regex(RECORD_ID);
/** Selects a folder on disk, so it can never hold a dot or a separator. */
const libraryName = z
  .string()
  .max(64)
  .regex(/^[a-z0-9-]+$/);

const collection = z.enum(COLLECTION_NAMES);
const syncDocument = z.record(z.string(), z.unknown());

export const timeOfDay = z.string().regex(/^([01]\d|2[0-3]):[0-5]\d$/);
/** Fifteen characters are asked of a new one only: an older backup may have a shorter one. */
const givenPassphrase = z.string().min(1).max(256);
const schemaHashes = z.record(z.string(), z.string());
export const retentionSchema = z.object({
  keepCount: z.int().min(1).max(365),
  deleteAfterDays: z.int().min(1).max(365),
});

export const TAPPE_IMPORT_MAX_TILES = 40;
/** In characters of JSON text. */
export const TAPPE_IMPORT_MAX_BYTES = 1_500_000;
const tappeImportBody = z
  .strictObject({
    userId: recordId,
    library: libraryName.optional(),
    kind: z.enum(["strip", "motif"]).optional(),
    tiles: z.array(syncDocument).min(1).max(TAPPE_IMPORT_MAX_TILES),
  })
  .refine(
    (body) => JSON.stringify(body).length <= TAPPE_IMPORT_MAX_BYTES,
    "This batch is too large to send in one call.",
  );

const MAX_EXPORT_BYTES = 64 * 1024 * 1024;

/**
 * What each request must look like before its handler sees it. A field that a shape does not list is dropped.
 * No request names a file path: files go by ids that the host minted, folders and targets come from its dialogs.
 */
export const REQUEST_SCHEMAS = {
  "app:get-info": IGNORED,
  "app:open-logs": IGNORED,
  "app:hold-quit": z.object({ held: z.boolean() }),

  "terminal:get-info": IGNORED,
  "terminal:set-delivery-offset": z.object({ days: z.int().min(0).nullable() }),
  "terminal:reserve-number": z.object({
    counter: z.enum(DEVICE_COUNTER_NAMES),
    deviceCode: z.string().regex(new RegExp(DEVICE_CODE_PATTERN)),
    // The next number must still fit a document. A stored floor is never lowered again.
    floor: z
      .int()
      .min(0)
      .max(MAX_COUNT - 1),
  }),

  "library:get": IGNORED,
  "library:choose": z.object({ library: libraryName }),
  "library:clear": z.object({ library: libraryName }),
  "library:codes": z.object({ library: libraryName }),

  // Only its length: people type spaces, hyphens and Persian digits.
  "device:pair": z.object({ code: z.string().min(1).max(64) }),

  "auth:sign-in": z.object({
    password,
    passwordHash,
    user: sessionUserSchema,
    activeStoreId: filled.optional(),
    mustChangePassword: z.boolean().optional(),
  }),
  "auth:sign-out": IGNORED,
  "auth:get-session": IGNORED,
  "auth:confirm-session": IGNORED,
  "auth:set-active-store": z.object({ storeId: filled.optional() }),
  "auth:change-password": z.object({ currentPassword: password, newPassword: password, passwordHash }),
  "auth:password-changed": IGNORED,
  "auth:verify-approver": z.object({ password, passwordHash }),
  "auth:hash-password": z.object({ password }),
  "auth:dev-hash-password": z.object({ password }),

  "sync:start": IGNORED,
  "sync:stop": IGNORED,
  "sync:pull": z.object({
    collection,
    checkpoint: z.object({ updatedAt: filled, id: filled }).nullable(),
    limit: z.int().min(1).max(SYNC_MAX_BATCH_SIZE),
  }),
  "sync:push": z.object({
    collection,
    rows: z
      .array(z.object({ newDocumentState: syncDocument, assumedMasterState: syncDocument.optional() }))
      .min(1)
      .max(SYNC_MAX_BATCH_SIZE),
  }),
  "sync:probe": IGNORED,

  "update:check": IGNORED,
  "update:install": IGNORED,
  "update:get-status": IGNORED,

  "backup:get-state": IGNORED,
  "backup:choose-folder": IGNORED,
  "backup:choose-file": IGNORED,
  "backup:set-passphrase": z.object({ passphrase: z.string().min(15).max(256) }),
  "backup:begin": IGNORED,
  "backup:append": z.object({ transferId: hostId, bytes: z.instanceof(Uint8Array) }),
  "backup:write": z.object({
    transferId: hostId,
    schemaHashes,
    documentCounts: z.record(z.string(), z.int().min(0)),
    slot: timeOfDay.optional(),
  }),
  "backup:inspect": z.object({ id: hostId, passphrase: givenPassphrase, schemaHashes }),
  "backup:read": z.object({ id: hostId, passphrase: givenPassphrase }),
  "backup:read-piece": z.object({ transferId: hostId }),
  "backup:cancel": z.object({ transferId: hostId, reason: z.string() }),
  "backup:validate": z.object({ id: hostId }),
  "backup:delete": z.object({ id: hostId }),
  "backup:set-schedule": z.object({ enabled: z.boolean(), times: z.array(timeOfDay).max(24) }),
  "backup:set-retention": retentionSchema,
  "backup:run-retention": IGNORED,
  "backup:restore-snapshot": z.object({ id: snapshotId }),
  "backup:delete-snapshot": z.object({ id: snapshotId }),
  "backup:reload": IGNORED,

  "print:document": z.object({
    job: printJobSchema,
    copies: z.int().min(1).max(5).optional(),
    preview: z.boolean().optional(),
  }),
  "print:payload": z.object({ jobId: hostId }),
  "print:ready": z.object({ jobId: hostId }),
  "print:failed": z.object({ jobId: hostId, message: z.string() }),
  "print:now": z.object({ jobId: hostId }),
  "print:close": z.object({ jobId: hostId }),
  "print:printers": IGNORED,
  "print:get-routing": IGNORED,
  "print:set-routing": z.object({
    documentType: z.enum(DOCUMENT_TYPES),
    /** Null forgets the entry. */
    deviceName: z.string().min(1).max(256).nullable(),
    /** With a line, the entry serves only the designer tickets of that line. */
    businessLine: enumOf(BUSINESS_LINES).optional(),
  }),
  "print:set-halted": z.object({ halted: z.boolean() }),

  "print-request:list-pending": IGNORED,
  "print-request:list-claimed": IGNORED,
  "print-request:list-pending-tags": IGNORED,
  "print-request:list-claimed-tags": IGNORED,
  "print-request:claim": z.object({ id: recordId }),
  "print-request:finish": z.object({ id: recordId, result: printRequestResultSchema }),

  "stock:elsewhere": z.object({ productId: recordId, userId: recordId }),

  "alerts:list": z.object({ userId: recordId }),
  "alerts:count": z.object({ userId: recordId }),
  "alerts:history": z.object({ userId: recordId, view: z.enum(["handled", "archived"]) }),
  "alerts:seen": z.object({ userId: recordId }),
  "alerts:act": z.object({ userId: recordId, id: recordId, action: z.enum(["read", "review", "archive"]) }),

  "returns:create": sharedBody(createReturnSchema),
  "returns:by-order": z.object({ orderId: recordId }),
  "returns:goods-sales": z.object({ variantId: recordId }),
  "unlinked-refunds:create": sharedBody(createUnlinkedRefundSchema),
  "unlinked-refunds:day": z.object({ businessDate: z.string().regex(/^\d{4}-\d{2}-\d{2}$/) }),

  "fbr:health": IGNORED,
  // The fiscal program validates the rest, so unknown fields are kept.
  "fbr:post": z.object({
    payload: z.looseObject({
      USIN: recordId,
      POSID: z.int().min(1),
      Items: z.array(z.looseObject({})).min(1).max(500),
    }),
  }),

  "tappe:create-set": tappeCreation(createTappeSetSchema),
  "tappe:update-set": tappeChange(updateTappeSetSchema),
  "tappe:set-default": tappeChange(),
  "tappe:retire-set": tappeChange(),
  "tappe:restore-set": tappeChange(),
  "tappe:update-tile": tappeChange(updateTappeTileSchema),
  "tappe:retire-tile": tappeChange(),
  "tappe:restore-tile": tappeChange(),
  "tappe:import-tiles": tappeImportBody,

  "export:save-file": z.object({
    kind: z.enum(["svg", "png", "ai"]),
    /** The host sanitises it; the user chooses the folder in a dialog. */
    suggestedName: z.string().min(1).max(160),
    bytes: z
      .instanceof(Uint8Array)
      .refine(({ length }) => length > 0, "The file is empty.")
      .refine(({ length }) => length <= MAX_EXPORT_BYTES, "The file is too large to save."),
  }),
} satisfies Record<InvokeChannel, z.ZodType>;
