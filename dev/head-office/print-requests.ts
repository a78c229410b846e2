import type { Archive } from "#dev/head-office/archive.ts";
import type { DeviceRoutes } from "#dev/head-office/devices.ts";
import { OFFICE_ID, type PrintRequestRecord } from "#dev/head-office/own-records.ts";
import type { Device } from "#shared/collections/device/device.schema.ts";
import { MAX_PRODUCT_TAG_COUNT, PRINT_REQUEST_KINDS, PRODUCT_TAGS_REQUEST_KIND } from "#shared/constants/companion.ts";
import { appError } from "#shared/errors.ts";
import { z } from "#shared/inputs/zod.ts";

const EXPIRES_AFTER_MS = 30 * 60_000;

/** What staff ask for on their phones. */
export const phoneRequestSchema = z.discriminatedUnion("kind", [
  z.object({
    kind: z.enum(PRINT_REQUEST_KINDS),
    orderId: z.string(),
    orderDetailId: z.string().optional(),
    garmentCount: z.int().positive().optional(),
    returnId: z.string().optional(),
    requestedByName: z.string().default("Phone"),
  }),
  z.object({
    kind: z.literal(PRODUCT_TAGS_REQUEST_KIND),
    tags: z.array(z.object({ variantId: z.string(), count: z.int().min(1).max(MAX_PRODUCT_TAG_COUNT) })).min(1),
  }),
]);
export type PhoneRequest = z.input<typeof phoneRequestSchema>;

export const printRequestFrom = (phoneRequest: PhoneRequest, storeId: string, id: string): PrintRequestRecord => {
  const parsed = phoneRequestSchema.parse(phoneRequest);
  const createdAt = new Date().toISOString();
  const request = parsed.kind === PRODUCT_TAGS_REQUEST_KIND ? parsed : { ...parsed, createdAt };
  return { id, storeId, request, createdAt, status: "pending" };
};

export function printRequestRoutes(archive: Archive): DeviceRoutes {
  return {
    "GET /v1/print-requests"({ device, query }) {
      const requests = listed(device, query.get("status"), false);
      const printMode = archive.get("office", OFFICE_ID)?.printMode ?? "auto";
      return query.get("status") === "pending" ? { requests, printMode } : requests;
    },
    "GET /v1/print-requests/tags": ({ device, query }) => listed(device, query.get("status"), true),

    "POST /v1/print-requests/:id/claim"({ device, named }) {
      const record = recordOf(device, named["id"]);
      // A terminal repeats its claim if the response was lost.
      const isMine = record.status === "claimed" && record.claimedBy === device.id;
      if (record.status !== "pending" && !isMine) throw conflict("print-request-already-claimed");
      if (!isMine && hasExpired(record)) throw conflict("print-request-expired");
      archive.commit([["print_requests", { ...record, status: "claimed", claimedBy: device.id }]]);
      return { id: record.id };
    },

    "POST /v1/print-requests/:id/done"({ device, named, body }) {
      const record = recordOf(device, named["id"]);
      if (record.claimedBy !== device.id) throw conflict("print-request-not-claimed");
      archive.commit([["print_requests", { ...record, status: "done", result: body }]]);
      return { id: record.id };
    },
  };

  function listed(device: Device, status: string | null, isForTags: boolean): readonly object[] {
    return archive
      .all("print_requests")
      .filter(
        (record) =>
          record.storeId === device.storeId &&
          record.status === status &&
          (status === "claimed" ? record.claimedBy === device.id : !hasExpired(record)) &&
          (record.request.kind === PRODUCT_TAGS_REQUEST_KIND) === isForTags,
      )
      .map(({ id, request }) => ({ id, ...request }));
  }

  function recordOf(device: Device, id = ""): PrintRequestRecord {
    const record = archive.get("print_requests", id);
    if (record?.storeId === device.storeId) return record;
    throw appError("RECORD_NOT_FOUND", "There is no such print request.", { collection: "print_requests", id });
  }
}

const hasExpired = ({ createdAt }: PrintRequestRecord): boolean =>
  Date.now() - Date.parse(createdAt) > EXPIRES_AFTER_MS;

const conflict = (invariant: string) =>
  appError("STATE_CONFLICT", "The print request is not open to this terminal.", {
    collection: "print_requests",
    invariant,
  });
