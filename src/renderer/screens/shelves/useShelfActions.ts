/*
 * Keeps the state behind the shelving dialogs and notices, and makes the writes that need no
 * dialog. A row action stores its target in `picking` or `handingOver`; the matching completion
 * callback clears that target, stores the result for a notice and calls `onFinished`. Closing a
 * dialog only clears its target. The batch stored by `onShelved` has the shape that `undo` takes,
 * so the same value can be handed back to reverse it.
 */
import { useMemo, useState } from "react";
import { toast } from "sonner";
import { log } from "#bridge/page/client.ts";
import { formatGarmentNumber } from "#shared/business/orders/order-number.ts";
import type { Order } from "#shared/collections/order/order.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { takeOffShelf, unshelveGarments } from "#ui/db/shelves/shelving.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";
import type { BinPickerTarget, ShelvingBatch } from "#ui/features/shelves/useBinPicker.ts";
import { useActing } from "#ui/hooks/useActing.ts";
import { useSession } from "#ui/session/session-value.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

export type ShelfActions = ReturnType<typeof useShelfActions>;
export type ShelfRowActions = ShelfActions["rowActions"];

/**
 * What is done at the station, with its dialogs and notices. `onFinished` follows each action that ends in a dialog.
 * Taking off and undoing report a failure only to the log: the lanes show what really happened.
 */
export function useShelfActions(onFinished: () => void) {
  const t = useStrings();
  const { database } = useBoot();
  const { can } = useSession();
  const context = useActing();
  const [picking, setPicking] = useState<BinPickerTarget>();
  const [handingOver, setHandingOver] = useState<GarmentWithOrder>();
  const [justShelved, setJustShelved] = useState<ShelvingBatch>();
  const [justHandedOver, setJustHandedOver] = useState<Order>();
  const mayShelve = can("work.shelve");
  const mayFinish = can("work.update_status");
  const mayDeliver = can("work.deliver");

  // A stable reference, so that a key press in the search box renders no row again.
  const rowActions = useMemo(() => {
    // Shelving and moving both pass through here, so the previous batch is dropped before a new
    // target is set. Cancelling the picker does not bring that batch back.
    function pick(target: BinPickerTarget) {
      setJustShelved(undefined);
      setPicking(target);
    }
    return {
      mayShelve,
      /** Shelving a garment that is with an artisan also finishes their work. */
      mayPutAway: ({ garment }: GarmentWithOrder) => mayShelve && (garment.status !== "with_designer" || mayFinish),
      mayDeliver,
      shelve: (rows: readonly GarmentWithOrder[]) => pick({ rows, mode: "shelve" }),
      move: (row: GarmentWithOrder) => pick({ rows: [row], mode: "move" }),
      handOver(row: GarmentWithOrder) {
        setJustShelved(undefined);
        setJustHandedOver(undefined);
        setHandingOver(row);
      },
      takeOff(garmentId: string) {
        // Without an acting context nothing is written and nothing is logged.
        if (!context) return;
        setJustShelved(undefined);
        // The write is not awaited, so the catch is what keeps a failure from becoming an
        // unhandled rejection.
        takeOffShelf(database, garmentId, context).catch(() =>
          log.warn("orders", "could not take the garment off its shelf", { garmentId }),
        );
      },
    };
  }, [database, context, mayShelve, mayFinish, mayDeliver]);

  return {
    rowActions,
    picking,
    handingOver,
    justShelved,
    justHandedOver,
    setJustShelved,
    setJustHandedOver,

    closePicker: () => setPicking(undefined),
    onShelved(batch: ShelvingBatch) {
      setPicking(undefined);
      setJustShelved(batch);
      onFinished();
    },

    closeHandOver: () => setHandingOver(undefined),
    onHandedOver() {
      // `handingOver` is the value of this render, so its order is still readable although the
      // state is cleared next.
      setJustHandedOver(handingOver?.order);
      setHandingOver(undefined);
      onFinished();
    },

    async undo({ entries }: ShelvingBatch) {
      if (!context) return;
      // Only entries marked undoable are sent. A batch of three with one that is not sends two,
      // and a failure logs `asked: 2`.
      const undoable = entries
        .filter((entry) => entry.undoable)
        .map(({ row, shelfId, previousStatus, previousShelfId }) => ({
          garmentId: row.garment.id,
          shelfId,
          previousStatus,
          previousShelfId,
        }));
      // Cleared before the wait, so the batch is not on offer while the write runs. A failure does
      // not restore it.
      setJustShelved(undefined);
      try {
        const { movedOn } = await unshelveGarments(database, undoable, context);
        // `movedOn` holds garment ids, which are matched back to the batch's rows to get printable
        // numbers. Two matches give one warning with both numbers joined by a dot; none ends
        // silently.
        const garments = entries.filter(({ row }) => movedOn.includes(row.garment.id));
        if (garments.length === 0) return;
        const numbers = garments.map(({ row }) => formatGarmentNumber(row)).join(" · ");
        toast.warning(fill(t.shelvesUndoTooLate, { garments: numbers }));
      } catch {
        log.warn("orders", "could not undo the shelving", { asked: undoable.length });
      }
    },
  };
}
