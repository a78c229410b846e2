import type { BusinessDate } from "#shared/utils/business-date.ts";

const keyOf = (brandId: string, userId: string) => `korvanest.clock-nudge-not-now.${brandId}.${userId}`;

/** Returns the day on which the person last dismissed the reminder on this till. */
export function readNotNow(brandId: string, userId: string): BusinessDate | undefined {
  try {
    return localStorage.getItem(keyOf(brandId, userId)) ?? undefined;
  } catch {
    return undefined;
  }
}

export function writeNotNow(brandId: string, userId: string, day: BusinessDate): void {
  try {
    localStorage.setItem(keyOf(brandId, userId), day);
  } catch {
    // The reminder then returns the next time the home screen opens.
  }
}
