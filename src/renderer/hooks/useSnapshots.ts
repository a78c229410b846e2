import { useEffect, useState } from "react";
import type { SnapshotEntry } from "#bridge/backup.ts";
import { tryInvoke } from "#bridge/page/client.ts";

/** This computer's snapshots as the component opens, the newest first. Empty until they are read, or if not wanted. */
export function useSnapshots(isWanted = true): readonly SnapshotEntry[] {
  const [snapshots, setSnapshots] = useState<readonly SnapshotEntry[]>([]);
  useEffect(() => {
    if (isWanted) void tryInvoke("backup:get-state").then((state) => state.ok && setSnapshots(state.value.snapshots));
  }, [isWanted]);
  return snapshots;
}
