import { useMemo } from "react";
import { wasDeadLettered } from "#shared/collections/sync-state/dead-letters.ts";
import type { SyncState } from "#shared/collections/sync-state/sync-state.schema.ts";
import { pendingWrites$ } from "#ui/db/outbox/outbox.ts";
import { useStream } from "#ui/hooks/streams.ts";

interface PendingWrites {
  /** Still to be sent. */
  readonly waiting: readonly SyncState[];
  /** Head office did not accept them. */
  readonly refused: readonly SyncState[];
}

/** The local writes that head office does not have yet, oldest first. */
export function usePendingWrites(): PendingWrites {
  const rows = useStream(pendingWrites$, true) ?? NO_ROWS;
  return useMemo(() => ({ waiting: rows.filter((row) => !isRefused(row)), refused: rows.filter(isRefused) }), [rows]);
}

const isRefused = ({ failureCode }: SyncState): boolean => wasDeadLettered(failureCode);

const NO_ROWS: readonly SyncState[] = [];
