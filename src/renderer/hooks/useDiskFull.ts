import { useSyncExternalStore } from "react";
import { diskFull } from "#ui/db/store/full-disk.ts";

/** Whether nothing can be stored on this till, not even what head office sends. */
export const useDiskFull = (): boolean => useSyncExternalStore(diskFull.subscribe, diskFull.get);
