import type { AssignableRoster } from "#ui/db/workshop/roster.ts";

/** Every artisan, as the assign dialog offers them. The groups are empty while the roster loads. */
export const rosterGroups = (roster: AssignableRoster | undefined) =>
  [
    { path: "cutting", artisans: roster?.master ?? [] },
    { path: "hand", artisans: roster?.hand ?? [] },
    { path: "digital", artisans: roster?.digital ?? [] },
  ] as const;
