/*
 * Lets the user pick another day for a garment's trial, or none, and writes the choice through
 * moveTrialDate. The picked day lives in local state that starts at the agreed day; the picker and
 * the button that clears it both change that state, and nothing is stored until save. Saving goes
 * through useTrialWrite, which supplies the busy flag and the error shown in the dialog, and a
 * successful write closes it.
 */
import { useState } from "react";
import { toast } from "sonner";
import { expectedTrialDay, promisedDateFor } from "#shared/business/workshop/trials.ts";
import { trialDateProblem } from "#shared/utils/business-date.ts";
import { Button } from "#ui/components/Button.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { StepDialog } from "#ui/components/StepDialog.tsx";
import { moveTrialDate } from "#ui/db/trials/record-trial.ts";
import { TrialDatePicker, type TrialDialogProps, useTrialWrite } from "#ui/features/trials/trial-pieces.tsx";
import { GarmentAndCustomer } from "#ui/features/workshop/GarmentName.tsx";
import { fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayText } from "#ui/utils/brand-dates.ts";

/** Moves or removes a garment's trial date. Render it to open it. */
export function ChangeTrialDateDialog({ garment, order, brand, onClose }: TrialDialogProps) {
  const t = useStrings();
  const write = useTrialWrite();
  const agreedDay = expectedTrialDay(garment);
  // Takes the agreed day at the first render only. The comparison with agreedDay further down
  // keeps the save button off while nothing has changed.
  const [day, setDay] = useState(agreedDay);
  const readyDate = promisedDateFor(garment, order);
  // A trial day that clashes with the promised day turns save off and puts the reason under the
  // field, so the write is not attempted.
  const isAfterReady = trialDateProblem(day, readyDate) !== undefined;

  // No day is undefined here but null for the writer. Going from 2030-01-10 to none makes day
  // undefined, which differs from agreedDay, so save is enabled and passes null.
  const save = () =>
    write.run(
      "could not move the trial date",
      (database, context) => moveTrialDate(database, garment.id, day ?? null, context),
      () => {
        // Reached only after an accepted write; a refusal leaves the dialog open with its sentence
        // and the picked day intact.
        toast.success(t.trialDateSaved);
        onClose();
      },
    );

  return (
    <StepDialog
      title={t.trialChangeDateTitle}
      description={
        <>
          <GarmentAndCustomer garment={garment} order={order} />
          {readyDate && fillNodes(t.trialChangeDateHint, { date: <Latin>{dayText(readyDate, brand)}</Latin> })}
        </>
      }
      isBusy={write.isBusy}
      error={write.error}
      onClose={onClose}
      buttons={
        <>
          <Button variant="outline" disabled={write.isBusy} onClick={() => onClose()}>
            {t.cancel}
          </Button>
          <Button disabled={write.isBusy || isAfterReady || day === agreedDay} onClick={save}>
            {t.trialChangeDateSave}
          </Button>
        </>
      }
    >
      <Field label={t.trialGarmentLabel} error={isAfterReady ? t.trialAfterReady : undefined} reserveError>
        <TrialDatePicker brand={brand} value={day} onChange={setDay} disabled={write.isBusy} />
      </Field>
      <div className="flex min-h-button items-center">
        {day ? (
          <Button variant="outline" disabled={write.isBusy} onClick={() => setDay(undefined)}>
            {t.trialNone}
          </Button>
        ) : (
          <p role="status">{t.trialNone}</p>
        )}
      </div>
    </StepDialog>
  );
}
