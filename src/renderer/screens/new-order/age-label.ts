import { currentTime } from "#shared/utils/current-time.ts";
import type { Strings } from "#ui/strings/string-table.ts";

/** How long ago the draft was last changed, in its largest whole unit. */
export function ageLabel({ updatedAt }: { readonly updatedAt: string }, t: Strings, now = currentTime()): string {
  const minutes = Math.floor((now - Date.parse(updatedAt)) / 60_000);
  const hours = Math.floor(minutes / 60);
  if (hours >= 24) return `${Math.floor(hours / 24)} ${t.orderAgeDaysShort}`;
  if (hours >= 1) return `${hours} ${t.orderAgeHoursShort}`;
  return minutes >= 1 ? `${minutes} ${t.orderAgeMinutesShort}` : t.orderAgeJustNow;
}
