import { boot } from "#ui/boot/boot.ts";

/** Starts at import, so that the database opens while the rest of the interface is still loading. */
export const booting = boot();

// `BootGate` reports a failure. This only avoids an unhandled rejection before it has mounted.
booting.catch(() => {});
