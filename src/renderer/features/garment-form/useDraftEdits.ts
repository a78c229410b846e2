import type { DraftGarment, GarmentEntry } from "#shared/collections/order-draft/order-draft.blocks.ts";
import type { OrderDraft } from "#shared/collections/order-draft/order-draft.schema.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { clearDraftCloth, type ClothChoice, setDraftCloth, withClothChoice } from "#ui/db/orders/draft-cloth.ts";
import { setEntry, updateGarment, withEditedEntry, withLineChanged } from "#ui/db/orders/draft-garments.ts";
import { usePendingEdits } from "#ui/hooks/usePendingEdits.ts";

type LineChange = (garment: DraftGarment) => DraftGarment;

interface DraftEdits {
  /** The stored draft with the edits that are still being written. Render, check and total this one. */
  readonly draft: OrderDraft | null | undefined;
  readonly setEntry: (lineId: string, entry: GarmentEntry) => void;
  readonly changeGarment: (lineId: string, change: LineChange) => void;
  readonly chooseCloth: (lineId: string, choice: ClothChoice | undefined) => void;
}

/**
 * The garment form's edits on a draft. Each is shown in the same frame and written at once, so any later read or write
 * of the draft sees it. A failed edit is reverted and passed to `onFailure`, with a message for the log.
 */
export function useDraftEdits(
  stored: OrderDraft | null | undefined,
  onFailure: (failure: unknown, logMessage: string) => void,
): DraftEdits {
  const { database } = useBoot();
  const [draft, showUntilWritten] = usePendingEdits(stored);

  function edit(lineId: string, change: LineChange, write: (draftId: string) => Promise<unknown>, logMessage: string) {
    if (!draft) return;
    const { id } = draft;
    showUntilWritten(
      (shown) => (shown?.id === id ? withLineChanged(shown, lineId, change) : shown),
      write(id).catch((failure: unknown) => onFailure(failure, logMessage)),
    );
  }

  return {
    draft,
    setEntry: (lineId, entry) =>
      edit(
        lineId,
        (garment) => withEditedEntry(garment, entry),
        (id) => setEntry(database, id, lineId, entry),
        "a garment value could not be saved",
      ),
    changeGarment: (lineId, change) =>
      edit(lineId, change, (id) => updateGarment(database, id, lineId, change), "a garment could not be changed"),
    chooseCloth: (lineId, choice) =>
      edit(
        lineId,
        (garment) => withClothChoice(garment, choice),
        (id) => (choice ? setDraftCloth(database, id, lineId, choice) : clearDraftCloth(database, id, lineId)),
        "a garment cloth could not be saved",
      ),
  };
}
