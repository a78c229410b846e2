/*
 * Holds the state of the trial dialog and turns the user's choices into one of three writes: the
 * garment fits, it was put right on the spot, or it goes to an artisan for changes. The returned
 * model carries the state, the flags that enable the buttons, and the actions. The first two
 * outcomes end in a shelf or a hand-over and share settle; changes go through send. A hand-over
 * takes two stages, the trial first and its own dialog after, while a shelf is passed along with
 * the trial.
 */
import { useState } from "react";
import { toast } from "sonner";
import { trialLimitFor } from "#shared/business/workshop/business-line-workflow.ts";
import {
  canOfferNextTrial,
  isAwaitingTrial,
  promisedDateFor,
  trialChangeRolesFor,
  trialChangesCount,
} from "#shared/business/workshop/trials.ts";
import type { User } from "#shared/collections/user/user.schema.ts";
import { type BusinessDate, trialDateProblem } from "#shared/utils/business-date.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import {
  type AfterTrial,
  recordTrialChanges,
  recordTrialDoneHere,
  recordTrialFits,
} from "#ui/db/trials/record-trial.ts";
import { findGarment } from "#ui/db/workshop/read-garment.ts";
import { useShelfRack } from "#ui/features/shelves/useShelfRack.ts";
import { type TrialDialogProps, type TrialOperation, useTrialWrite } from "#ui/features/trials/trial-pieces.tsx";
import { useOrderView } from "#ui/hooks/orders.ts";
import { useAssignableRoster } from "#ui/hooks/workshop.ts";
import { useSession } from "#ui/session/session-value.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

export type TrialChoice = "fits" | "done_here" | "artisan";

/**
 * Taken from the hook itself, so a field added to the returned object reaches the dialog's pieces
 * without a second list.
 */
export type TrialModel = ReturnType<typeof useTrialDialog>;

export function useTrialDialog({ garment, order, brand, onClose }: TrialDialogProps) {
  const t = useStrings();
  const { can } = useSession();
  const { database } = useBoot();
  const write = useTrialWrite();
  const roster = useAssignableRoster();
  const [step, setStep] = useState<"choose" | TrialChoice>("choose");
  const [isShelving, setShelving] = useState(false);
  const [isHandingOver, setHandingOver] = useState(false);
  const [choice, setChoice] = useState<TrialChoice>();
  const [note, setNote] = useState("");
  const [artisanId, setArtisanId] = useState<string>();
  const [nextDate, setNextDate] = useState<BusinessDate>();

  const workflow = brand.businessLineWorkflow;
  const line = order.businessLine;
  const roles: readonly string[] = trialChangeRolesFor(workflow, line);
  // The default lets a roster that has not loaded give empty lists.
  const allowed = (entries: readonly { readonly user: User }[] = []) =>
    entries.map(({ user }) => user).filter(({ role }) => roles.includes(role));
  const tailors = allowed(roster?.hand);
  const cutters = allowed(roster?.master);
  const offersNext = canOfferNextTrial(garment, workflow, line);
  // A day picked earlier is dropped when no next trial can be offered, so neither the date check
  // nor the write sees it.
  const nextTrialDate = offersNext ? nextDate : undefined;
  const isAfterReady = trialDateProblem(nextTrialDate, promisedDateFor(garment, order)) !== undefined;
  const hasNote = note.trim() !== "";
  // Whoever leaves meanwhile is no longer chosen.
  const artisan = [...tailors, ...cutters].find(({ id }) => id === artisanId);
  // Includes the change being recorded now: with 2 counted so far, this is 3. Where the workflow
  // gives no limit, max falls back to the same 3.
  const count = trialChangesCount(garment.trials) + 1;

  // Takes where the garment goes next and returns the operation to run. Only the hand-over and the
  // shelf use it, so whatever is not done_here is a fit; done_here also carries the note.
  const settle =
    (next: AfterTrial): TrialOperation =>
    (database, context) =>
      choice === "done_here"
        ? recordTrialDoneHere(database, garment.id, note, next, context)
        : recordTrialFits(database, garment.id, next, context);

  function finish(notice: string) {
    toast.success(notice);
    onClose();
  }

  return {
    garment,
    brand,
    step,
    isShelving,
    setShelving,
    isHandingOver,
    choice,
    setChoice,
    note,
    setNote,
    hasNote,
    artisan,
    setArtisanId,
    nextDate,
    setNextDate,
    isAfterReady,
    /** Given when no further trial can be offered. */
    limit: offersNext ? undefined : { count, max: trialLimitFor(workflow, line) ?? count },
    artisans: roster && { tailors, cutters },
    rack: useShelfRack(),
    view: useOrderView(order.id),
    isAwaiting: isAwaitingTrial(garment, workflow, line),
    may: { shelve: can("work.shelve"), deliver: can("work.deliver"), assign: can("work.assign") },
    isSaving: write.isBusy,
    error: write.error,
    canSettle: !write.isBusy && (choice !== "done_here" || hasNote),
    canSend: !write.isBusy && artisan !== undefined && hasNote && !isAfterReady,

    // An error belongs to the step that caused it, so it is cleared before moving.
    goTo(next: typeof step) {
      write.forgetError();
      setStep(next);
    },

    // The hand-over dialog opens once the trial is accepted. After a refusal it stays shut and the
    // step dialog shows the reason.
    handOver: () =>
      write.run("could not record the trial before the hand-over", settle({ kind: "hand_over" }), () =>
        setHandingOver(true),
      ),
    /** Other garments of the order can have been handed over without this one. */
    async afterHandOver() {
      // Read afresh, since the garment in the props predates the hand-over. A garment still at
      // ready_for_delivery, or not found, gets the ready words.
      const isHandedOver = (await findGarment(database, garment.id))?.status === "delivered";
      finish(isHandedOver ? t.trialToastHanded : t.trialToastReady);
    },

    // The picker shows refusals itself, so they are returned to it instead of being put in error.
    shelveWith: (_garmentId: string, shelfId: string) => write.refusalOf(settle({ kind: "shelf", shelfId })),
    onShelved: () => finish(t.trialToastShelved),

    send() {
      // The button is already disabled without an artisan; this check narrows the type, and the id
      // and name are then fixed for both the write and the toast.
      if (!artisan) return;
      const { id, name } = artisan;
      write.run(
        "could not send the garment for trial changes",
        (database, context) =>
          recordTrialChanges(database, garment.id, { note, artisanId: id, nextTrialDate }, context),
        () => finish(fill(t.trialToastSent, { name })),
      );
    },
  };
}
