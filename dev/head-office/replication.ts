/*
 * Answers the pull, push and stream requests of terminals from the archive. A pushed row goes
 * through a conflict check, a fault that may be set for it, and validation, and is then committed
 * together with any raised device counters. Commits come back through `broadcast`, which sends the
 * documents to the open streams of devices within reach. Pull pages and stream frames carry the
 * same kind of checkpoint, so a terminal can continue from either.
 */
import { isDeepStrictEqual } from "node:util";
import type { Archive, Entry, Write } from "#dev/head-office/archive.ts";
import { changed, type DeviceCall, type DeviceRoutes } from "#dev/head-office/devices.ts";
import type { Faults } from "#dev/head-office/faults.ts";
import type { Streams } from "#dev/head-office/streams.ts";
import { createPushValidator, isWithinReach } from "#dev/head-office/validate-push.ts";
import type { Checkpoint, PullPage, PushAnswer, PushRow, Rejection, WireDocument } from "#dev/head-office/wire.ts";
import type { Device } from "#shared/collections/device/device.schema.ts";
import { COLLECTION_NAMES, type CollectionName, SYNC_MAX_BATCH_SIZE } from "#shared/constants/collections.ts";
import { DEVICE_COUNTER_NAMES, DEVICE_COUNTER_SOURCES } from "#shared/device-counters.ts";
import { appError } from "#shared/errors.ts";
import { z } from "#shared/inputs/zod.ts";
import { devicePushable } from "#shared/registry/device-pushable.ts";

const collectionSchema = z.enum(COLLECTION_NAMES as readonly [CollectionName, ...CollectionName[]]);
const pullSchema = z.object({
  collection: collectionSchema,
  limit: z.coerce.number().int().min(1).max(SYNC_MAX_BATCH_SIZE),
  updatedAt: z.string().min(1).optional(),
  id: z.string().min(1).optional(),
});
/**
 * Unknown fields pass through here, so that the validation of the row sees them and refuses that
 * row alone, instead of this schema dropping them silently.
 */
const documentSchema = z.looseObject({ id: z.string().min(1) });
const pushSchema = z.object({
  collection: collectionSchema,
  rows: z
    .array(z.object({ newDocumentState: documentSchema, assumedMasterState: documentSchema.optional() }))
    .min(1)
    .max(SYNC_MAX_BATCH_SIZE),
});

export function replicationRoutes(
  archive: Archive,
  streams: Streams,
  faults: Faults,
  onRefusal: (description: string) => void,
): DeviceRoutes {
  const validatePush = createPushValidator(archive);
  // `updatedAt` holds the archive's own number of an entry and not a time, so a document with an
  // old timestamp that arrives late still lies after the checkpoints already given out.
  const checkpointAt = (at: number): Checkpoint => ({ updatedAt: String(at), id: archive.id });
  archive.onCommit(broadcast);

  return {
    "GET /v1/sync/pull"({ device, query }): PullPage {
      const { collection, limit, updatedAt, id } = pullSchema.parse(Object.fromEntries(query));
      // The comparison is negated because a missing or non-numeric `updatedAt` becomes NaN, which
      // must count as foreign too. `<=` alone would be false for it and `>` would let it pass.
      if (id !== undefined && (id !== archive.id || !(Number(updatedAt) <= archive.latest()))) {
        // The checkpoint is from an earlier archive: the terminal pulls again without it.
        streams.send({ type: "resync", reason: "a checkpoint was not from here" }, (one) => one.id === device.id);
        return { documents: [], checkpoint: null };
      }
      const changes = archive.changesAfter(collection, Number(updatedAt ?? 0), limit, (document) =>
        isWithinReach(device, collection, document),
      );
      const last = changes.at(-1);
      // An empty page returns the position that came in: a pull after 12 that finds nothing
      // answers 12 again. A first pull without documents answers null.
      const incoming = updatedAt === undefined ? null : checkpointAt(Number(updatedAt));
      return {
        documents: changes.map(({ document }) => onWire(document)),
        checkpoint: last ? checkpointAt(last.at) : incoming,
      };
    },

    "POST /v1/sync/push": ({ device, body }): PushAnswer => {
      const { collection, rows } = pushSchema.parse(body);
      if (!devicePushable(collection)) {
        throw appError("DEVICE_WRITE_FORBIDDEN", `Terminals do not write ${collection}.`, { collection });
      }
      const conflicts: WireDocument[] = [];
      const rejected: Rejection[] = [];
      // Rows are taken in order and committed one by one, so a refused row leaves the earlier ones
      // stored, and a later row is compared with what an earlier one wrote.
      for (const row of rows) {
        const outcome = take(device, collection, row);
        if (outcome && "code" in outcome) rejected.push({ id: row.newDocumentState.id, ...outcome });
        else if (outcome) conflicts.push(outcome.current);
      }
      return { conflicts, rejected };
    },

    "GET /v1/sync/stream": ({ device, response }: DeviceCall) => streams.open(device, response),
  };

  function take(device: Device, collection: CollectionName, { newDocumentState, assumedMasterState }: PushRow) {
    const next = contentOf(newDocumentState);
    const current = archive.get(collection, next.id) as WireDocument | undefined;
    const assumed = assumedMasterState && contentOf(assumedMasterState);
    // Without an assumed state, a stored document within reach is a conflict even if it is
    // identical. A document out of reach is not sent back as a conflict; its row goes on to
    // validation.
    if (current && isWithinReach(device, collection, current) && !isDeepStrictEqual(current, assumed)) {
      return { current: onWire(current) };
    }
    const fault = faults.trigger("refuse-row", "/v1/sync/push", collection);
    if (fault) return { code: fault.code, reason: `Refused on demand with ${fault.code}.` };
    const refusal = validatePush(device, collection, next, current);
    if (refusal) {
      onRefusal(`${collection}: ${refusal.code}: ${refusal.reason}`);
      return refusal;
    }

    const receivedAt = new Date().toISOString();
    const stored = collection === "stock_movements" ? { ...next, receivedAt } : next;
    archive.commit([[collection, stored] as unknown as Write, ...raisedCounters(device, collection, next)]);
    return undefined;
  }

  /** Raises the device's counters, so that a terminal that is set up again continues its numbering. */
  function raisedCounters(device: Device, collection: CollectionName, document: WireDocument): Write[] {
    // Counters only rise: with 40 stored, a document numbered 41 gives one write, and one numbered
    // 40 or lower gives none. The device is found by the document's `deviceCode` within the brand,
    // so it need not be the one that pushes.
    return DEVICE_COUNTER_NAMES.flatMap((counter): Write[] => {
      const source = DEVICE_COUNTER_SOURCES[counter];
      const number = document[source.numberField];
      if (source.collection !== collection || typeof number !== "number") return [];
      const issuer = archive
        .all("devices")
        .find(({ deviceCode, brandId }) => deviceCode === document["deviceCode"] && brandId === device.brandId);
      return issuer && issuer[counter] < number ? [["devices", changed(issuer, { [counter]: number })]] : [];
    });
  }

  function broadcast(entries: readonly Entry[]): void {
    for (const { at, table, document } of entries) {
      const collection = COLLECTION_NAMES.find((name) => name === table);
      if (!collection) continue;
      streams.send({ collection, documents: [onWire(document)], checkpoint: checkpointAt(at) }, (device) =>
        isWithinReach(device, collection, document),
      );
    }
  }
}

/** Removes the replication's metadata from a document. Attachments stay on the terminal. */
const contentOf = ({ _deleted, _attachments, ...document }: WireDocument): WireDocument =>
  _deleted === true ? { ...document, _deleted } : document;

const onWire = (document: object): WireDocument => ({ ...(document as WireDocument), _deleted: false });
