/*
 * Runs the consumer of phone print requests for as long as this component is mounted and a brand
 * is loaded, and draws nothing. The consumer gets callbacks that read the current state when a
 * request arrives, so a change of language, store or halt does not restart it. The printing code
 * is imported on demand, and what stops a print is returned as an outcome.
 */
import { useEffect, useEffectEvent } from "react";
import { isInventoryEnabled } from "#shared/business/stock/inventory-settings.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { usePrintingHalted } from "#ui/boot/printing-halted.ts";
import type { PrintRequest, TagPrintRequest } from "#ui/features/print-requests/requests.ts";
import { startPrintRequestConsumer } from "#ui/features/print-requests/till-consumer.ts";
import { HALTED, NO_BRAND, notPrinted, type PrintOutcome } from "#ui/features/printing/print-outcome.ts";
import { useActiveStore, useBrand } from "#ui/hooks/frame.ts";
import { useLanguage } from "#ui/strings/language.tsx";

/** Prints what phones ask for while somebody is signed in. The composers load with the first request. */
export function PrintRequestConsumer() {
  const { database, terminal } = useBoot();
  const { language } = useLanguage();
  const brand = useBrand();
  const store = useActiveStore();
  const halted = usePrintingHalted();
  // An effect event sees the values of the latest render without being a dependency of the effect.
  // `till` is `undefined` while there is no brand.
  const latest = useEffectEvent(() => ({
    halted,
    till: brand && { database, brand, store, language, deviceId: terminal.deviceId },
  }));
  // The effect depends on this boolean instead of the brand, so that an updated brand object does
  // not stop and restart the consumer.
  const hasBrand = brand !== undefined;

  useEffect(() => {
    if (!hasBrand) return undefined;

    async function print(request: PrintRequest): Promise<PrintOutcome> {
      const { printOrderRequest } = await import("#ui/features/print-requests/order-request.ts");
      // Read after the import, because printing may have been halted while the module was loading.
      const { halted, till } = latest();
      if (halted) return HALTED;
      return till ? printOrderRequest(till, request) : NO_BRAND;
    }

    async function printTags(request: TagPrintRequest): Promise<PrintOutcome> {
      const { halted, till } = latest();
      if (halted) return HALTED;
      // Tags need the branch as well as the brand, and this check covers both.
      if (!till?.store) return notPrinted("INTERNAL_ERROR", "The brand or branch has not loaded yet.");
      // A failed load becomes `undefined`, so that the request gets an outcome instead of a
      // rejection.
      const tags = await import("#ui/features/print-requests/tags-request.ts").catch(() => undefined);
      if (!tags) return notPrinted("INTERNAL_ERROR", "The tag printing could not be loaded.");
      return tags.printTagsRequest({ ...till, store: till.store }, request);
    }

    // The returned function is the effect's cleanup, which React calls on unmount or when the
    // brand goes away. `halted` and `takesTags` are functions, so that the consumer gets the
    // current answer each time it asks.
    return startPrintRequestConsumer({
      halted: () => latest().halted,
      takesTags: () => isInventoryEnabled(latest().till?.brand),
      print,
      printTags,
    });
  }, [hasBrand]);
  return null;
}
