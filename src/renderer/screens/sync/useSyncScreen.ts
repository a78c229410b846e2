import { awaitsUpdate, listedCodeOf } from "#shared/collections/sync-state/dead-letters.ts";
import type { CollectionName } from "#shared/constants/collections.ts";
import type { ErrorCode } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { useReplication } from "#ui/boot/replication.ts";
import { foreignRowIds$ } from "#ui/db/replication/foreign-writes.ts";
import { allLeftOut$ } from "#ui/db/replication/pull-state.ts";
import type { ReplicationStatus } from "#ui/db/replication/status.ts";
import { useBrand, useStoreZone } from "#ui/hooks/frame.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { useDiskFull } from "#ui/hooks/useDiskFull.ts";
import { useIsCompared } from "#ui/hooks/useIsCompared.ts";
import { usePendingWrites } from "#ui/hooks/usePendingWrites.ts";
import { type RefusedLabel, refusedLabels$ } from "#ui/screens/sync/refused-labels.ts";
import { useSession } from "#ui/session/session-value.ts";
import { instantIn } from "#ui/utils/brand-dates.ts";

export interface RefusedWrite {
  readonly id: string;
  readonly documentId: string;
  readonly label: RefusedLabel | undefined;
  readonly failureCode: ErrorCode | undefined;
  readonly collectionName: CollectionName;
}

/** A document of head office's that this build could not read. */
export interface UnreadableRecord {
  readonly id: string;
  /** Absent if no earlier state of it is here. */
  readonly label: RefusedLabel | undefined;
  readonly technicalName: string;
}

export interface SyncScreenModel {
  readonly status: ReplicationStatus;
  /** Until it is true, more may wait than is listed: the unsent work of a restored backup is queued by the first pull. */
  readonly isCompared: boolean | undefined;
  /** Some of them cannot be sent before head office or this till is updated. */
  readonly isAwaitingUpdate: boolean;
  /** Some of them belong to another branch, with which this till was paired before. */
  readonly isAwaitingPairing: boolean;
  /** Nothing that arrives can be stored, whatever the state of the connection. */
  readonly isDiskFull: boolean;
  readonly refused: readonly RefusedWrite[];
  readonly unreadable: readonly UnreadableRecord[];
  /** Whether the user has `device.manage`. */
  readonly mayManage: boolean;
  readonly logPath: string;
  /** Formats an instant in the brand's calendar and the store's time zone. */
  readonly dateText: (instant: string) => string;
}

export function useSyncScreen(): SyncScreenModel {
  const { appInfo } = useBoot();
  const { can } = useSession();
  const { waiting, refused: rows } = usePendingWrites();
  const refused = rows.map((row) => ({ ...row, failureCode: listedCodeOf(row) }));
  const foreignIds = useTolerantStream("the writes of an earlier pairing", foreignRowIds$, true) ?? [];
  const brand = useBrand();
  const zone = useStoreZone();
  const labels = useTolerantStream(
    "the names of refused writes",
    refusedLabels$,
    refused.map(({ id, collectionName, documentId, failureCode }) => ({ id, collectionName, documentId, failureCode })),
  );
  return {
    status: useReplication(),
    isAwaitingUpdate: waiting.some(({ failureCode }) => awaitsUpdate(failureCode)),
    isAwaitingPairing: waiting.some(({ id }) => foreignIds.includes(id)),
    isCompared: useIsCompared(),
    isDiskFull: useDiskFull(),
    refused: refused.map(({ id, collectionName, documentId, failureCode }) => ({
      id,
      documentId,
      failureCode,
      label: labels?.[id],
      collectionName,
    })),
    unreadable: useUnreadableRecords(),
    mayManage: can("device.manage"),
    logPath: appInfo.logPath,
    dateText: (instant) => instantIn(brand, zone, instant),
  };
}

function useUnreadableRecords(): readonly UnreadableRecord[] {
  const { brandId, storeId } = useBoot().terminal;
  const branch = brandId && storeId && { brandId, storeId };
  const rows = (useTolerantStream("the unreadable records", allLeftOut$, branch) ?? []).map(
    ({ collectionName, documentId = "" }) => ({
      id: `${collectionName} ${documentId}`.trim(),
      collectionName,
      documentId,
    }),
  );
  const labels = useTolerantStream("the names of unreadable records", refusedLabels$, rows);
  return rows.map(({ id }) => ({ id, label: labels?.[id], technicalName: id }));
}
