/*
 * Draws the steps of recording a trial: first the outcome, then either the changes an artisan must
 * make or the settling of a garment that fits. State, permissions and writes come from the one
 * model of useTrialDialog, which the pieces here receive and read; they hold no state of their
 * own. Choosing an outcome makes it the next step, and the last step ends in sending, shelving or
 * handing over. The bin picker and the hand-over dialog open beside the step dialog, not in place
 * of it.
 */
import { isHeldByCutter } from "#shared/business/workshop/garment-status.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { Button } from "#ui/components/Button.tsx";
import { Choice } from "#ui/components/Choice.tsx";
import { Field, FieldGroup } from "#ui/components/Field.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { RadioGroup } from "#ui/components/RadioGroup.tsx";
import { StepDialog } from "#ui/components/StepDialog.tsx";
import { BinPickerDialog } from "#ui/features/shelves/BinPickerDialog.tsx";
import { HandOverDialog } from "#ui/features/shelves/HandOverDialog.tsx";
import { OwedNotice } from "#ui/features/shelves/OwedNotice.tsx";
import { TrialDatePicker, type TrialDialogProps } from "#ui/features/trials/trial-pieces.tsx";
import { type TrialChoice, type TrialModel, useTrialDialog } from "#ui/features/trials/useTrialDialog.ts";
import { GarmentAndCustomer } from "#ui/features/workshop/GarmentName.tsx";
import { GoesTo } from "#ui/features/workshop/GoesTo.tsx";
import { WorkNoteField } from "#ui/features/workshop/WorkNoteField.tsx";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayText } from "#ui/utils/brand-dates.ts";

/** Records how a trial went, and sends the garment on. Render it to open it. */
export function TrialDialog(props: TrialDialogProps) {
  const { garment, order, brand, onClose } = props;
  const t = useStrings();
  // Called here, above the steps and the two extra dialogs, so the note, the artisan and the date
  // survive moving between them.
  const model = useTrialDialog(props);
  const { step, rack } = model;

  // The step dialog stays mounted while a bin is chosen, so closing the picker returns to the same
  // step. The hand-over dialog opens after the trial has been stored, which is why closing it and
  // finishing it both end in afterHandOver: there is no step left to go back to.
  return (
    <>
      <StepDialog
        step={step}
        title={t.trialRecord}
        description={
          <GarmentAndCustomer garment={garment} order={order}>
            {garment.trialDate && " · "}
            {garment.trialDate &&
              fillNodes(t.trialOnDate, { date: <Latin>{dayText(garment.trialDate, brand)}</Latin> })}
          </GarmentAndCustomer>
        }
        isBusy={model.isSaving}
        error={model.error}
        notices={step === "artisan" && <WhoAndWhat model={model} />}
        onClose={onClose}
        buttons={
          <>
            <Button
              variant="outline"
              disabled={model.isSaving}
              onClick={() => (step === "choose" ? onClose() : model.goTo("choose"))}
            >
              {step === "choose" ? t.trialCancel : t.trialBack}
            </Button>
            {model.isAwaiting && <ActButtons model={model} />}
          </>
        }
      >
        <Step model={model} />
      </StepDialog>
      {model.isShelving && rack && (
        <BinPickerDialog
          target={{ rows: [{ garment, order }], mode: "shelve" }}
          {...{ rack, brand }}
          shelveWith={model.shelveWith}
          onDone={model.onShelved}
          onClose={() => model.setShelving(false)}
        />
      )}
      {model.isHandingOver && (
        <HandOverDialog
          {...{ order, brand }}
          garmentId={garment.id}
          othersStay
          onHandedOver={() => void model.afterHandOver()}
          onClose={() => void model.afterHandOver()}
        />
      )}
    </>
  );
}

interface ModelProps {
  readonly model: TrialModel;
}

function Step({ model }: ModelProps) {
  const t = useStrings();
  // Judged before the step. ActButtons is left out on the same condition, so for a garment that is
  // not awaiting a trial the footer keeps just its first button.
  if (!model.isAwaiting) return <p>{t.trialRefusedNotAwaiting}</p>;
  if (model.step === "choose") return <Outcomes model={model} />;
  if (model.step === "artisan") return <Changes model={model} />;
  // Left over are fits and done_here, which share this view. The note belongs to done_here alone,
  // and what is owed is shown to those who may hand over.
  return (
    <>
      {model.step === "done_here" && <Note model={model} label={t.trialNoteQ} hint={t.trialNoteHint} />}
      <p>{t.trialFitsText}</p>
      {model.may.deliver && <OwedNotice view={model.view} brand={model.brand} disabled={model.isSaving} />}
    </>
  );
}

/** Each has a key, so that a second Enter on "Continue" does not land on "Hand over now". */
function ActButtons({ model }: ModelProps) {
  const t = useStrings();
  const { step, choice, may } = model;
  // The outcome is also the name of the step it leads to, so goTo(choice) opens the right one. The
  // check inside onClick narrows the type; the button is already disabled without a choice.
  if (step === "choose") {
    return (
      <Button key="continue" disabled={!choice} onClick={() => choice && model.goTo(choice)}>
        {t.trialContinue}
      </Button>
    );
  }
  if (step === "artisan") {
    return (
      <Button key="send" disabled={!model.canSend} onClick={() => model.send()}>
        {t.trialSend}
      </Button>
    );
  }
  // Both ways of settling depend on canSettle, and the shelf also needs its rack loaded. Someone
  // who may do both sees the shelf as the secondary button; someone who may only shelve sees it as
  // the default one. With neither right no button is drawn here.
  return (
    <>
      {may.shelve && (
        <Button
          key="shelve"
          variant={may.deliver ? "secondary" : "default"}
          disabled={!model.canSettle || !model.rack}
          onClick={() => model.setShelving(true)}
        >
          {t.trialPutOnShelf}
        </Button>
      )}
      {may.deliver && (
        <Button key="hand-over" disabled={!model.canSettle} onClick={() => model.handOver()}>
          {t.trialHandOver}
        </Button>
      )}
    </>
  );
}

/**
 * The values are those of TrialChoice, which the cast in Outcomes relies on. label and hint are
 * keys into the strings, looked up at render so that they follow the language.
 */
const OUTCOMES = [
  { value: "fits", label: "trialFits", hint: "trialFitsHint" },
  { value: "done_here", label: "trialDoneHere", hint: "trialDoneHereHint" },
  { value: "artisan", label: "trialByArtisan", hint: "trialByArtisanHint" },
] as const;

function Outcomes({ model: { choice, setChoice, may } }: ModelProps) {
  const t = useStrings();
  // An artisan can be chosen only with the right to assign work, so without it two of the three
  // cards remain. The fallback for a missing choice keeps the group controlled from the first
  // render.
  return (
    <FieldGroup label={t.trialAskOutcome} required>
      <RadioGroup
        aria-label={t.trialAskOutcome}
        value={choice ?? ""}
        onValueChange={(value) => setChoice(value as TrialChoice)}
      >
        {OUTCOMES.filter(({ value }) => value !== "artisan" || may.assign).map(({ value, label, hint }) => (
          <Choice key={value} kind="radio" value={value} checked={value === choice} label={t[label]} detail={t[hint]} />
        ))}
      </RadioGroup>
    </FieldGroup>
  );
}

/**
 * One note serves done_here and artisan alike: text typed in one of these steps is still there in
 * the other, under a different question.
 */
const Note = ({ model, ...texts }: ModelProps & { readonly label: string; readonly hint: string }) => (
  <WorkNoteField {...texts} required value={model.note} onValueChange={model.setNote} disabled={model.isSaving} />
);

function Changes({ model }: ModelProps) {
  const t = useStrings();
  // limit is set when no further trial can be offered. Its line then takes the place of the date
  // field, since a next date would not be used.
  const { brand, limit, isAfterReady } = model;
  return (
    <>
      <Artisans model={model} />
      <Note model={model} label={t.trialArtisanNoteQ} hint={t.trialArtisanNoteHint} />
      {limit ? (
        <p>{fill(t.trialLimitLine, limit)}</p>
      ) : (
        <div className="grid gap-tight">
          <Field label={t.trialNextDate} error={isAfterReady ? t.trialAfterReady : undefined}>
            <TrialDatePicker
              brand={brand}
              value={model.nextDate}
              onChange={model.setNextDate}
              disabled={model.isSaving}
            />
          </Field>
          {!isAfterReady && <p className="text-xs text-muted-foreground">{t.trialNextHint}</p>}
        </div>
      )}
      <p className="font-label">{t.trialUnpaid}</p>
    </>
  );
}

/** Who gets the garment, and what is still missing. */
function WhoAndWhat({ model: { artisan, hasNote } }: ModelProps) {
  // Names one missing thing at a time: the artisan first, then the note. With both present the
  // paragraph is empty but stays in the page, so the status region is there when its text changes.
  const t = useStrings();
  return (
    <div>
      <GoesTo name={artisan?.name} />
      <p role="status" className="text-xs text-muted-foreground">
        {!artisan ? t.designChooseAny : !hasNote && t.faultNeedFixNote}
      </p>
    </div>
  );
}

function Artisans({ model: { artisans, garment, artisan, setArtisanId, nextDate, isSaving } }: ModelProps) {
  const t = useStrings();
  // No artisans object means the roster is still loading; two empty lists mean it has loaded and
  // nobody fits the roles. The two must stay apart, or the empty message would show during
  // loading.
  if (!artisans) return <p className="text-muted-foreground">{t.loading}</p>;
  const { tailors, cutters } = artisans;
  if (tailors.length + cutters.length === 0) return <p>{t.trialNoArtisans}</p>;

  // The person who made the garment is marked on their card. While a cutter holds it, designerId
  // is not taken as the maker and no card is marked.
  const makerId = isHeldByCutter(garment) ? undefined : garment.designerId;
  // The tick follows the artisan found in the current roster, not the stored id, so somebody who
  // has left the roster loses it.
  const cardsOf = (people: readonly User[]) => (
    <div className="grid grid-cols-2 gap-near">
      {people.map(({ id, name }) => (
        <Choice
          key={id}
          kind="radio"
          value={id}
          checked={id === artisan?.id}
          disabled={isSaving}
          label={name}
          detail={id === makerId ? t.trialMadeIt : undefined}
        />
      ))}
    </div>
  );
  // One radio group spans both lists, so picking a cutter unpicks a tailor.
  return (
    <RadioGroup
      aria-label={t.trialByArtisan}
      value={artisan?.id ?? ""}
      onValueChange={(id) => setArtisanId(id as string)}
    >
      {/* The two are one question, so it is marked as required once. */}
      {tailors.length > 0 && (
        <FieldGroup label={t.trialKarigars} required>
          {cardsOf(tailors)}
        </FieldGroup>
      )}
      {cutters.length > 0 && (
        <FieldGroup label={t.trialMaster} required={tailors.length === 0}>
          {cardsOf(cutters)}
          <p className="text-xs text-muted-foreground">{nextDate ? t.trialMasterNoteAgain : t.trialMasterNote}</p>
        </FieldGroup>
      )}
    </RadioGroup>
  );
}
