import { useEffect, useState } from "react";
import type { AnswerOf } from "#bridge/contract.ts";
import { tryInvoke } from "#bridge/page/client.ts";
import { hasDesignerTicket } from "#shared/business/workshop/business-line-workflow.ts";
import { BUSINESS_LINES, type BusinessLine } from "#shared/constants/business-lines.ts";
import { setPrintingHalted, usePrintingHalted } from "#ui/boot/printing-halted.ts";
import { useInventoryOn } from "#ui/hooks/frame.ts";

/** A kind of paper that can have a printer of its own. */
export interface RoutingTarget {
  readonly documentType: "customer_receipt" | "designer_ticket" | "product_tag";
  readonly businessLine?: BusinessLine;
}

const ROUTING_TARGETS: readonly RoutingTarget[] = [
  { documentType: "customer_receipt" },
  ...(Object.keys(BUSINESS_LINES) as BusinessLine[])
    .filter(hasDesignerTicket)
    .map((businessLine): RoutingTarget => ({ documentType: "designer_ticket", businessLine })),
];
const PRODUCT_TAG_TARGET: RoutingTarget = { documentType: "product_tag" };

export interface PrinterSettingsModel {
  readonly targets: readonly RoutingTarget[];
  /** `undefined` while they load, and when that failed. */
  readonly printers: AnswerOf<"print:printers"> | undefined;
  readonly routing: AnswerOf<"print:get-routing">;
  readonly isHalted: boolean;
  /** Stays set until the screen is left. */
  readonly hasFailed: boolean;
  /** `""` is the system's default printer. */
  readonly choosePrinter: (target: RoutingTarget, name: string) => Promise<void>;
  readonly setHalted: (halted: boolean) => Promise<void>;
}

export function usePrinterSettings(): PrinterSettingsModel {
  const [printers, setPrinters] = useState<PrinterSettingsModel["printers"]>();
  const [routing, setRouting] = useState<PrinterSettingsModel["routing"]>({});
  const [hasFailed, setFailed] = useState(false);

  useEffect(() => {
    void Promise.all([tryInvoke("print:printers"), tryInvoke("print:get-routing")]).then(([listed, stored]) => {
      if (listed.ok && stored.ok) {
        setPrinters(listed.value);
        setRouting(stored.value);
      } else setFailed(true);
    });
  }, []);

  return {
    targets: useInventoryOn() ? [...ROUTING_TARGETS, PRODUCT_TAG_TARGET] : ROUTING_TARGETS,
    printers,
    routing,
    isHalted: usePrintingHalted(),
    hasFailed,
    async choosePrinter(target, name) {
      const answer = await tryInvoke("print:set-routing", { ...target, deviceName: name || null });
      if (answer.ok) setRouting(answer.value);
      else setFailed(true);
    },
    async setHalted(halted) {
      if (!(await setPrintingHalted(halted))) setFailed(true);
    },
  };
}
