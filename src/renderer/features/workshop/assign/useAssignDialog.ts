import { useState } from "react";
import { log } from "#bridge/page/client.ts";
import { latestTrialEntry } from "#shared/business/workshop/trials.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { MAX_REASON_LENGTH } from "#shared/constants/field-limits.ts";
import { toAppError } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { useMoneyRefusals } from "#ui/components/money-refusals.tsx";
import type { Acting } from "#ui/db/acting.ts";
import { assignDesigner, type FaultHandOver } from "#ui/db/workshop/assign.ts";
import { type FaultContext, readFaultContext } from "#ui/db/workshop/previews.ts";
import { type AssignTarget, offerFor, possibleFaultRow, type RosterGroup } from "#ui/features/workshop/assign/offer.ts";
import { EMPTY_PAY_FORM, rateObstacle } from "#ui/features/workshop/assign/pay-form.ts";
import { EMPTY_REDO_FORM, payChoiceOf, reasonObstacle, worthOf } from "#ui/features/workshop/assign/redo-form.ts";
import { useAssignBatch } from "#ui/features/workshop/assign/useAssignBatch.ts";
import { useKeyedResult } from "#ui/features/workshop/assign/useKeyedResult.ts";
import { usePayTerms } from "#ui/features/workshop/assign/usePayTerms.ts";
import { redoReasonText } from "#ui/features/workshop/redo-reason.ts";
import type { WorkBatch } from "#ui/features/workshop/work-batch.ts";
import { useActing } from "#ui/hooks/useActing.ts";
import { useSession } from "#ui/session/session-value.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import type { StringKey } from "#ui/strings/string-table.ts";

export interface AssignDialogProps {
  readonly target: AssignTarget;
  /** The rosters to offer, in this order. */
  readonly groups: readonly RosterGroup[];
  readonly brand: Brand | null | undefined;
  readonly onClose: () => void;
  /** The opener closes the dialog. */
  readonly onGave: (batch: WorkBatch) => void;
}

export type AssignModel = ReturnType<typeof useAssignDialog>;

export function useAssignDialog({ target: opened, groups, brand, onGave }: AssignDialogProps) {
  const t = useStrings();
  const { database } = useBoot();
  const { can } = useSession();
  const context = useActing();
  // Live rows would change under the dialog while it gives them away.
  const [shown] = useState(opened);
  const [pickedId, setPickedId] = useState<string>();
  const [payForm, setPayForm] = useState(EMPTY_PAY_FORM);
  const emptyRedoForm = { ...EMPTY_REDO_FORM, deduct: shown.newSizes === undefined };
  const [redoForm, setRedoForm] = useState(emptyRedoForm);
  const [typedNote, setFaultNote] = useState<string>();
  const refusals = useMoneyRefusals();
  const assigning = useAssignBatch();

  const fault = useFaultContext(shown, context);
  const target = fault?.fault === "cut" ? { ...shown, recut: true } : shown;
  const offer = offerFor(target, groups, brand ?? undefined, fault);
  const { singleFault } = offer;
  const chosenId = pickedId ?? singleFault?.maker?.user.id;
  const artisan = offer.candidates.find(({ user }) => user.id === chosenId)?.user;
  const isByAnother = Boolean(singleFault && artisan && artisan !== singleFault.maker?.user);
  const isFix = offer.isFault && !isByAnother;
  const asksForFault = offer.isFault && offer.candidates.length > 0;
  const faultNote = typedNote ?? [fault?.note, shown.newSizes].filter(Boolean).join("\n");
  // A redo that is passed on keeps its reason, and what was decided about the first artisan's pay.
  const isRedo = isByAnother && !fault?.isRedoUnderWay;

  const pay = usePayTerms(target, artisan, isFix ? undefined : payForm, context);
  const isTrialChange =
    target.rows.every(({ garment }) => latestTrialEntry(garment.trials)?.outcome === "changes") &&
    (pay.lines?.every(({ terms }) => terms?.trialChange) ?? true);
  const maySetRate = can("work.set_rate");
  const mayCorrect = can("designer_pay.correct");
  const payChoice = payChoiceOf(redoForm, isRedo ? worthOf(fault?.step) : 0, mayCorrect);

  function termsObstacle(): StringKey | undefined {
    if (pay.mode && !isFix && !isTrialChange && !pay.isHeld)
      return rateObstacle(payForm, pay.mode, maySetRate, pay.fresh);
    return pay.fresh === "failed" ? "designPreviewFailed" : undefined;
  }
  const blocks: readonly (StringKey | false | undefined)[] = [
    isRedo && reasonObstacle(redoForm),
    termsObstacle(),
    payChoice.kind === "invalid" && "faultFixAmount",
    refusals.anyRefused && (pay.mode === "commission" && !isRedo ? "designRateInvalid" : "moneyRefusedBeforeSave"),
  ];
  const block = blocks.find(Boolean);
  const canConfirm = !assigning.isSaving && !offer.isReadingFault && pay.fresh !== undefined && !block;

  function faultHandOver(name: string, clientDesignerPayCorrectionId: string): FaultHandOver {
    const { reason, note } = redoForm;
    const common = { recut: Boolean(target.recut), note: faultNote };
    if (!isRedo || !reason) return common;
    // The note box is hidden for the other reasons, so any text left in it is ignored.
    const redo = { reason, ...(reason === "other" && { note }) };
    if (payChoice.kind === "undecided") return { ...common, redo };
    const why = redoReasonText(reason, note, singleFault?.makerName ?? "", t);
    const payDecision = {
      clientDesignerPayCorrectionId,
      ...(payChoice.kind === "deduct" && { deduct: payChoice.amount }),
      reason: fill(t.faultDecisionReason, { name, reason: why }).slice(0, MAX_REASON_LENGTH),
    };
    return { ...common, redo, payDecision };
  }

  function confirm() {
    if (!canConfirm || !artisan || !context) return;
    const { id, name } = artisan;
    void assigning.give(
      target.rows,
      ({ garment }, at, payDecisionId) =>
        assignDesigner(database, garment.id, id, context, {
          oneOff: pay.oneOffs[at],
          fault: faultHandOver(name, payDecisionId),
          seen: garment,
        }),
      (rows) => onGave({ kind: "gave", artisanName: name, rows, skipped: target.rows.length - rows.length }),
    );
  }

  function pick(id: string) {
    if (id === chosenId) return;
    setPickedId(id);
    setPayForm(EMPTY_PAY_FORM);
    setRedoForm(emptyRedoForm);
  }

  return {
    target,
    offer,
    artisan,
    pick,
    currencyCode: context?.currencyCode,
    isRedo,
    isFix,
    isTrialChange,
    asksForFault,
    faultNote,
    setFaultNote,
    faultyStep: fault?.step,
    redoForm,
    setRedoForm,
    mayCorrect,
    payChoice,
    pay,
    payForm,
    setPayForm,
    maySetRate,
    refusals,
    block: block ? t[block] : undefined,
    isSaving: assigning.isSaving,
    error: assigning.error,
    canConfirm,
    confirm,
  };
}

/** When the read fails, only the maker is offered. */
function useFaultContext(target: AssignTarget, context: Acting | undefined): FaultContext | undefined {
  const { database } = useBoot();
  const garmentId = possibleFaultRow(target)?.garment.id;
  const read = (id: string, by: Acting) =>
    readFaultContext(database, id, by).catch((error: unknown): FaultContext => {
      log.warn("orders", "could not read the fault on a garment", { code: toAppError(error).code });
      return { kind: "same_only" };
    });
  return useKeyedResult(garmentId ?? "", garmentId && context ? () => read(garmentId, context) : undefined)?.value;
}
