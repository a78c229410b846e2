import { currentTime } from "#shared/utils/current-time.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { findBrand$, findStore$ } from "#ui/db/readers.ts";
import type { AlertWordingContext } from "#ui/features/alerts/wording.ts";
import { useStoreZoneOf } from "#ui/hooks/frame.ts";
import { useTolerantStream } from "#ui/hooks/streams.ts";
import { useLanguage } from "#ui/strings/language.tsx";

/** `undefined` while the brand loads. The reads are tolerant, because the bell is outside the screen's error boundary. */
export function useAlertWordingContext(): AlertWordingContext | undefined {
  const { t, language } = useLanguage();
  const { brandId, storeId } = useBoot().terminal;
  const brand = useTolerantStream("the alerts' brand", findBrand$, brandId);
  const store = useTolerantStream("the alerts' branch", findStore$, storeId);
  const zone = useStoreZoneOf(brand, store);
  if (!brand) return undefined;
  const { calendarSystem, countryCode } = brand;
  // oxlint-disable-next-line react/purity -- "5 min ago" is meant to advance with every render
  return { t, language, branchName: store?.name ?? "", calendarSystem, countryCode, zone, now: currentTime() };
}
