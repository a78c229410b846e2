/*
 * Shows the confirmations that follow a shelving or a hand-over, reading both from `acts` and
 * dismissing each by setting its state back to undefined. The two are checked separately, so both
 * can stand at once. The shelving notice names the garments and their bins, and offers an undo
 * while some entry of the batch is undoable.
 */
import Undo2 from "lucide-react/icons/undo-2";
import { Button } from "#ui/components/Button.tsx";
import { DoneNotice } from "#ui/components/DoneNotice.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { NoticeArea } from "#ui/components/Screen.tsx";
import { OrderNumber } from "#ui/features/order-actions/order-pieces.tsx";
import type { ShelvingBatch } from "#ui/features/shelves/useBinPicker.ts";
import { PieceCountText } from "#ui/features/workshop/lane-pieces.tsx";
import type { ShelfActions } from "#ui/screens/shelves/useShelfActions.ts";
import { useStrings } from "#ui/strings/language.tsx";

export function Notices({ acts }: { readonly acts: ShelfActions }) {
  const t = useStrings();
  const { justShelved, justHandedOver } = acts;
  return (
    <NoticeArea>
      {justShelved && <JustShelved batch={justShelved} acts={acts} />}
      {justHandedOver && (
        <DoneNotice onDismiss={() => acts.setJustHandedOver(undefined)}>
          {t.shelvesHandedOverConfirmation} <OrderNumber order={justHandedOver} className="font-title" />
        </DoneNotice>
      )}
    </NoticeArea>
  );
}

/**
 * A mixed batch shows both the undo button and the sentence about what undo leaves out, since each
 * `some` finds its entry. The whole batch goes to `acts.undo`, including the entries that are not
 * undoable.
 */
function JustShelved({ batch, acts }: { readonly batch: ShelvingBatch; readonly acts: ShelfActions }) {
  const t = useStrings();
  const { entries, mode } = batch;
  const [first] = entries;
  // An empty batch draws nothing, and after this check `first` is there for the text of a batch
  // with one entry.
  if (!first) return null;
  return (
    <DoneNotice
      onDismiss={() => acts.setJustShelved(undefined)}
      actions={
        <>
          {entries.some(({ undoable }) => undoable) && (
            <Button variant="outline" size="sm" onClick={() => void acts.undo(batch)}>
              <Undo2 className="mirrored" />
              {t.shelvesUndo}
            </Button>
          )}
          {entries.some(({ undoable }) => !undoable) && (
            <span className="text-xs text-muted-foreground">{t.shelvesUndoExcludesCompleted}</span>
          )}
        </>
      }
    >
      {mode === "move" ? t.shelvesMovedConfirmation : t.shelvesShelvedConfirmation}{" "}
      {entries.length === 1 ? (
        <OrderNumber order={first.row.order} garment={first.row.garment} />
      ) : (
        <PieceCountText rows={entries.map(({ row }) => row)} />
      )}
      {" — "}
      <Latin className="font-mono text-lg font-title">{entries.map(({ binLabel }) => binLabel).join(" · ")}</Latin>
    </DoneNotice>
  );
}
