import { useState } from "react";
import type { UnlinkedRefundRecord } from "#shared/business/returns/return-record.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { readPaperBuyer } from "#ui/db/tax/standing.ts";
import { paperContextFor } from "#ui/features/printing/paper-contexts.ts";
import { usePrinter } from "#ui/features/printing/usePrinter.ts";
import { composeReturnSlip, composeUnlinkedRefundSlip, type ReturnSlipContext } from "#ui/papers/return-slips.ts";

/** Head office's record of a visit, and the order that it belongs to. */
export type RecordedVisit = Pick<ReturnSlipContext, "record" | "order" | "garments">;

export type SlipPrinter = ReturnType<typeof useSlipPrint>;

/** A slip is composed afresh for each print. */
export function useSlipPrint(brand: Brand) {
  const { print, printing, halted } = usePrinter(brand);
  const [hasFailed, setFailed] = useState(false);
  async function printSlip(compose: Parameters<typeof print>[0]) {
    setFailed(false);
    setFailed(!(await print(compose)));
  }
  return {
    printing,
    hasFailed,
    halted,
    printReturn: (visit: RecordedVisit) =>
      void printSlip(async (till) => {
        const buyer = await readPaperBuyer(till.database, visit.order);
        return composeReturnSlip({ ...(await paperContextFor(till)), ...buyer, ...visit });
      }),
    printRefund: (refund: UnlinkedRefundRecord) =>
      void printSlip(async (till) => composeUnlinkedRefundSlip({ ...(await paperContextFor(till)), refund })),
  };
}
