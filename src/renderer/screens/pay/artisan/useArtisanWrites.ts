/*
 * Holds which dialog is open on an artisan's record and performs the writes that its dialogs and
 * buttons ask for. Each confirmation goes through one wrapper, which clears the last message, does
 * the database work and then reports success. Busy state and error come from a single shared write
 * hook, so they belong to whichever write ran last, and opening or closing a dialog forgets the
 * error.
 */
import { useState } from "react";
import type { DesignerAssignment } from "#shared/collections/designer-assignment/designer-assignment.schema.ts";
import type { DesignerPayCorrection } from "#shared/collections/designer-pay-correction/designer-pay-correction.schema.ts";
import type { DesignerPayment } from "#shared/collections/designer-payment/designer-payment.schema.ts";
import { MAX_REASON_LENGTH } from "#shared/constants/field-limits.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import type { Acting } from "#ui/db/acting.ts";
import { newClientId } from "#ui/db/ids.ts";
import { cancelPayCorrection, type PayCorrectionInput, recordPayCorrection } from "#ui/db/pay/correct-pay.ts";
import { voidPayout } from "#ui/db/pay/pay-out.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";
import { redoReasonText } from "#ui/features/workshop/redo-reason.ts";
import { useWrite } from "#ui/hooks/useWrite.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { Strings } from "#ui/strings/string-table.ts";

export interface CorrectionTarget {
  readonly spell: DesignerAssignment;
  /** Missing while its order has not arrived. */
  readonly subject: GarmentWithOrder | null | undefined;
  /** Set when the correction decides the pay for a step that this other spell fixed or repeated. */
  readonly redo?: DesignerAssignment;
}

/**
 * One union in one state value, so that at most one dialog is open and it always carries the row
 * it is about.
 */
type OpenDialog =
  | { readonly kind: "correct"; readonly target: CorrectionTarget }
  | { readonly kind: "withdraw"; readonly correction: DesignerPayCorrection }
  | { readonly kind: "void"; readonly payout: DesignerPayment };

export type ArtisanWrites = ReturnType<typeof useArtisanWrites>;

/** `onDone` gets what to say about the last write, and nothing once the next one begins. */
export function useArtisanWrites(context: Acting, onDone: (message?: string) => void) {
  const t = useStrings();
  const { database } = useBoot();
  const { isBusy, error, run, forgetError } = useWrite("artisan");
  const [dialog, setDialog] = useState<OpenDialog>();

  // The error is shared by all dialogs. Without forgetting it here, a failed void would still show
  // its error in a correction opened next. The done message is left alone, so closing a dialog
  // after a successful write does not wipe what was just reported.
  function show(next: OpenDialog | undefined) {
    forgetError();
    setDialog(next);
  }

  // The message is sent only after the work resolves. If the work throws, the second call is
  // skipped, the error reaches the write hook, and the old message is already gone.
  const write = (failureLog: string, message: string, work: () => Promise<unknown>) =>
    run(failureLog, async () => {
      onDone();
      await work();
      onDone(message);
    });

  return {
    dialog,
    dialogProps: { saving: isBusy, error, onClose: () => show(undefined) },
    // Opening starts something new, so the message about the previous write is cleared first.
    open(next: OpenDialog) {
      onDone();
      show(next);
    },
    confirmCorrection: (input: PayCorrectionInput) =>
      write("could not record the pay correction", t.designCorrectDone, () =>
        recordPayCorrection(database, input, context),
      ),
    // Needs no dialog: the reason is composed from the redo instead of typed. A failure therefore
    // has no dialog to appear in and must be shown by the screen itself.
    confirmKeep(spell: DesignerAssignment, redo: DesignerAssignment) {
      // Keeping the pay is stored as a correction of 0. It changes no sum, but its link to the
      // redo records that the step has been decided. The id is made anew on each call, so calling
      // twice describes two separate corrections.
      const input: PayCorrectionInput = {
        clientDesignerPayCorrectionId: newClientId(),
        spellId: spell.id,
        type: "kept",
        amount: 0,
        reason: decisionReason(spell, redo, t),
        redoAssignmentId: redo.id,
      };
      const message = fill(t.faultKeptDone, { name: spell.designerName });
      return write("could not keep the pay on a redone step", message, () =>
        recordPayCorrection(database, input, context),
      );
    },
    confirmWithdraw: ({ id }: DesignerPayCorrection, reason: string) =>
      write("could not withdraw the pay correction", t.designCorrectionWithdrawDone, () =>
        cancelPayCorrection(database, id, reason, context),
      ),
    confirmVoid: ({ id, designerName }: DesignerPayment, reason: string) =>
      write("could not void the payout", fill(t.payoutVoidDone, { name: designerName }), () =>
        voidPayout(database, id, reason, context),
      ),
  };
}

/** Cut to length, because a redo's note may be longer than a reason. */
export const decisionReason = (spell: DesignerAssignment, redo: DesignerAssignment, t: Strings): string =>
  fill(redo.redoOfAssignmentId === spell.id ? t.faultDecisionReason : t.payTwiceReason, {
    name: redo.designerName,
    reason: redoReasonText(redo.redoReason, redo.redoNote, spell.designerName, t),
  }).slice(0, MAX_REASON_LENGTH);
