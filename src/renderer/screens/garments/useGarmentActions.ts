/*
 * Keeps the open dialog, the notices, the row selection and the running pull for a list of
 * garments. Rows act through one memoised object, while the screen reads the state and reports
 * back when a dialog has done its work. Those reports close the dialog first and then put up a
 * notice.
 */
import { useMemo, useRef, useState } from "react";
import { log } from "#bridge/page/client.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { undoReadyForDesign } from "#ui/db/workshop/pool.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";
import type { AssignTarget } from "#ui/features/workshop/assign/offer.ts";
import type { WorkBatch } from "#ui/features/workshop/work-batch.ts";
import { useActing } from "#ui/hooks/useActing.ts";

type OpenDialog =
  | { readonly kind: "sizing"; readonly row: GarmentWithOrder }
  | ({ readonly kind: "assign" } & Omit<AssignTarget, "mode">);

/** What was just done. Several can show at once. */
interface Notices {
  readonly sent?: GarmentWithOrder | undefined;
  readonly pulled?: GarmentWithOrder | undefined;
  readonly gave?: WorkBatch | undefined;
}

export type GarmentActions = ReturnType<typeof useGarmentActions>;
export type RowActions = GarmentActions["ofRows"];

export function useGarmentActions() {
  const { database } = useBoot();
  const context = useActing();
  const [dialog, setDialog] = useState<OpenDialog>();
  const [notices, setNotices] = useState<Notices>({});
  const [selection, setSelection] = useState<ReadonlySet<string>>(new Set());
  const [isPulling, setPulling] = useState(false);
  // A ref changes at once, whereas `isPulling` changes only with the next render. A second click
  // in between is therefore still turned away.
  const isRunning = useRef(false);

  // One object for all rows, so that a row renders again only when it changes.
  const ofRows = useMemo(() => {
    // Merges into what is shown: a key given as `undefined` takes that notice down, and a key left
    // out keeps it.
    const notify = (change: Notices) => setNotices((current) => ({ ...current, ...change }));

    async function pull({ garment }: GarmentWithOrder, failureLog: string, onSuccess: Notices): Promise<void> {
      // One pull at a time for the whole list, not per row. A call that comes during another is
      // dropped without a notice.
      if (!context || isRunning.current) return;
      isRunning.current = true;
      setPulling(true);
      try {
        await undoReadyForDesign(database, garment.id, context);
        notify(onSuccess);
      } catch {
        // The live row shows what became of the garment.
        log.warn("orders", failureLog, { garmentId: garment.id });
      }
      isRunning.current = false;
      setPulling(false);
    }

    return {
      notify,
      size: (row: GarmentWithOrder) => setDialog({ kind: "sizing", row }),
      give(rows: readonly GarmentWithOrder[], recut = false, newSizes?: string) {
        // Old notices go when the dialog opens, so `onGave` later shows its batch alone unless
        // another action has added one meanwhile.
        setNotices({});
        setDialog({ kind: "assign", rows, recut, newSizes });
      },
      takeOut: (row: GarmentWithOrder) =>
        pull(row, "could not take the garment out of the pool", { sent: undefined, pulled: row }),
      undoSend: (row: GarmentWithOrder) => pull(row, "could not undo the send to design", { sent: undefined }),
      toggle: (garmentId: string) => setSelection((current) => toggled(current, garmentId)),
    };
  }, [database, context]);

  const close = () => setDialog(undefined);
  const clearSelection = () => setSelection(new Set());

  return {
    ofRows,
    isPulling,
    dialog,
    close,
    notices,
    selection,
    clearSelection,
    onSent(row: GarmentWithOrder) {
      close();
      // Sending garment A again removes the notice that A was pulled. Sending B leaves it, as the
      // spread of `false` adds no key.
      ofRows.notify({ sent: row, ...(notices.pulled?.garment.id === row.garment.id && { pulled: undefined }) });
    },
    onGave(gave: WorkBatch) {
      close();
      clearSelection();
      ofRows.notify({ gave });
    },
  };
}

function toggled(ids: ReadonlySet<string>, id: string): ReadonlySet<string> {
  const next = new Set(ids);
  // `delete` returns false when the id was not there, and only then is it added. With a and b
  // selected, toggling a leaves b. The copy gives React a new reference to render on.
  if (!next.delete(id)) next.add(id);
  return next;
}
