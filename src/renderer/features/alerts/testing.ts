/*
 * Builds an unread, unreviewed alert for tests; the given fields replace the defaults.
 */
import type { TillAlert } from "#ui/features/alerts/till-alert.ts";

export const anAlert = (fields: Partial<TillAlert> = {}): TillAlert => ({
  id: "a",
  type: "attendance_open_punch",
  kind: "to_review",
  critical: false,
  createdAt: "2026-03-01T12:00:00.000Z",
  params: {},
  canReview: true,
  ...fields,
});
