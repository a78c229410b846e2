import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";

/** What a workshop dialog reports to the screen that opened it. */
export interface WorkBatch {
  readonly kind: "gave" | "took_back" | "finished";
  readonly artisanName: string;
  /** The garments that were written. */
  readonly rows: readonly GarmentWithOrder[];
  /** How many the artisan had already. */
  readonly skipped: number;
}
