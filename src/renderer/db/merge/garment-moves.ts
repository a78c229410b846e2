import type { OrderDetailStatus } from "#shared/constants/garment-statuses.ts";
import { isAfter } from "#shared/utils/instants.ts";
import type { State } from "#ui/db/merge/state.ts";

/* Reads from a garment's states how it has moved between the counter and the artisans. */

const BACK_FROM_ARTISAN: readonly unknown[] = [
  "pending",
  "returned_from_designer",
  "ready_for_delivery",
] satisfies readonly OrderDetailStatus[];

const isWithArtisan = (garment: State): boolean => garment["status"] === "with_designer";

/**
 * The garment came back from its artisan here, and another till then gave it out again. The time alone does not show
 * that: the first hand-over also looks later if its till's clock is ahead.
 */
export const wasGivenOutAgain = (master: State, sent: State, base: State): boolean =>
  isWithArtisan(base) &&
  BACK_FROM_ARTISAN.includes(sent["status"]) &&
  isWithArtisan(master) &&
  master["assignedAt"] !== base["assignedAt"] &&
  isAfter(String(master["assignedAt"]), sent.updatedAt ?? "");

/** Taking back a repair copies `assignedAt` from the maker's spell, so every till that does it writes the same instant. */
export const mayHaveGoneBackToMaker = (sent: State, base: State): boolean =>
  isWithArtisan(base) && !isWithArtisan(sent);
