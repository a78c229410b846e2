import { boot } from "#ui/boot/boot.ts";

/** Begun before the interface is loaded: meanwhile the database opens and the host answers. */
export const booting = boot();

// Whoever waits for it hears of a failure.
booting.catch(() => {});
