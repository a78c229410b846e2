/*
 * Asks for confirmation, and for a note if there is one, before a garment is taken back from its
 * artisan. `useStepRun` supplies the context for the write and holds the busy state and the error
 * that the dialog shows. After a success the caller closes the dialog; after a refusal it stays
 * open with its note, ready for another try.
 */
import { useState } from "react";
import { MAX_LONG_TEXT_LENGTH } from "#shared/constants/field-limits.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Textarea } from "#ui/components/Input.tsx";
import { takeBackFromDesigner } from "#ui/db/workshop/take-back.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";
import { GarmentAndCustomer } from "#ui/features/workshop/GarmentName.tsx";
import { useStepRun } from "#ui/screens/designers/useStepRun.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface TakeBackDialogProps {
  readonly row: GarmentWithOrder;
  readonly onClose: () => void;
  /** The caller closes the dialog. */
  readonly onTookBack: () => void;
}

export function TakeBackDialog({ row: { garment, order }, onClose, onTookBack }: TakeBackDialogProps) {
  const t = useStrings();
  const { database } = useBoot();
  // Kept as typed, including spaces at the ends. It lives as long as the dialog, so a refused
  // write does not lose it.
  const [note, setNote] = useState("");
  const step = useStepRun({
    failed: "could not take the garment back",
    needsAttention: "taking a garment back needs attention",
  });

  async function confirm() {
    // `seen` is the garment as the dialog showed it. If another till has passed it on or finished
    // it meanwhile, the write is refused as a conflict, and the newer state is not cancelled.
    await step.run(
      (context) => takeBackFromDesigner(database, garment.id, context, { notes: note, seen: garment }),
      onTookBack,
    );
    // False in every case, since a success is closed by the caller and a refusal must leave the
    // dialog open.
    return false;
  }

  return (
    <ConfirmDialog
      title={t.designTakeBackTitle}
      body={<GarmentAndCustomer garment={garment} order={order} />}
      action={t.designTakeBackConfirm}
      cancelLabel={t.designTakeBackKeep}
      variant="destructive"
      canConfirm={step.isReady}
      isBusy={step.isBusy}
      error={step.error}
      onClose={onClose}
      onConfirm={confirm}
    >
      <div>
        <p>
          {t.designTakeBackBody} <bdi className="font-title">{garment.designerName}</bdi>
        </p>
        <p>{t.designTakeBackLosesCommission}</p>
      </div>
      <Field label={t.designTakeBackNote} hint={t.designTakeBackNoteHint}>
        <Textarea
          rows={2}
          maxLength={MAX_LONG_TEXT_LENGTH}
          value={note}
          disabled={step.isBusy}
          onChange={(event) => setNote(event.currentTarget.value)}
        />
      </Field>
    </ConfirmDialog>
  );
}
