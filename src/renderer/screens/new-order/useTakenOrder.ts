import { useEffect, useState } from "react";
import { useBoot } from "#ui/boot/boot-value.ts";
import type { TakenOrder } from "#ui/db/orders/commit-draft.ts";
import type { OrderPrinter } from "#ui/features/printing/usePrintOrder.ts";
import { findUnprintedOrder, notePrinted } from "#ui/screens/new-order/unprinted-order.ts";

export interface JustTaken extends TakenOrder {
  readonly printed: boolean;
  /** An earlier attempt had taken it. */
  readonly already: boolean;
}

/** The order that the screen names until the next one has a line: the last taken here, or one that a stopped till did not print. */
export function useTakenOrder(printer: OrderPrinter) {
  const { database } = useBoot();
  const [takenOrder, setTakenOrder] = useState<JustTaken>();
  useEffect(() => {
    const show = (found: TakenOrder | undefined) =>
      found && setTakenOrder((taken) => taken ?? { ...found, printed: false, already: false });
    findUnprintedOrder(database).then(show, () => {});
  }, [database]);
  const print = (taken: TakenOrder): void => void notePrinted(taken, printer.printBundle(taken.orderId));
  return { takenOrder, setTakenOrder, print };
}
