/*
 * Asks the user to confirm that an artisan's step on one garment is finished, and shows what the
 * step earns before anything is written. The preview is read from the database when the dialog
 * opens, and confirming is possible once it has arrived as an open step that has a price. The
 * confirmed write carries that same preview along as `seen`. After the write the garment is read
 * again and handed to the caller, which decides what comes next and closes the dialog.
 */
import { useEffect, useState } from "react";
import { log } from "#bridge/page/client.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import { toAppError } from "#shared/errors.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import { ConfirmDialog } from "#ui/components/ConfirmDialog.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { completeStep, type CompletionPreview, previewDesignerCompletion } from "#ui/db/workshop/finish-step.ts";
import { findGarment } from "#ui/db/workshop/read-garment.ts";
import type { GarmentWithOrder } from "#ui/db/workshop/with-orders.ts";
import { Notice } from "#ui/features/order-actions/order-pieces.tsx";
import { GarmentAndCustomer } from "#ui/features/workshop/GarmentName.tsx";
import { useStepRun } from "#ui/screens/designers/useStepRun.ts";
import { errorText, renderError } from "#ui/strings/errors.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { dayText } from "#ui/utils/brand-dates.ts";

interface FinishStepDialogProps {
  readonly row: GarmentWithOrder;
  /** The garment will wait for its trial. Otherwise the step is a cut. */
  readonly forTrial: boolean;
  readonly brand: Brand;
  readonly onClose: () => void;
  /** With the garment as it now stands, if it could be read. The caller closes the dialog. */
  readonly onFinished: (fresh: GarmentWithOrder | undefined) => void;
}

/**
 * "gone" is a read that worked but found no step to finish, while a read that broke keeps its
 * error in `failure`. Both object forms are told apart by their keys.
 */
type Preview = CompletionPreview | "loading" | "gone" | { readonly failure: unknown };

export function FinishStepDialog({
  row: { garment, order },
  forTrial,
  brand,
  onClose,
  onFinished,
}: FinishStepDialogProps) {
  const t = useStrings();
  const { database } = useBoot();
  const preview = usePreview(garment.id);
  // Stays undefined while loading, when the step is gone and when the read failed, so `canConfirm`
  // below is false in all three cases.
  const openStep = typeof preview === "object" && "assignmentId" in preview ? preview : undefined;
  const step = useStepRun({ failed: "could not finish the step", needsAttention: "finishing a step needs attention" });

  async function report() {
    // The step is written, so a failed read must not be shown as its failure.
    const fresh = await findGarment(database, garment.id).catch((error: unknown) => {
      log.warn("orders", "could not read the garment after finishing its step", { code: toAppError(error).code });
      return undefined;
    });
    // A failed read arrives here as undefined and is passed on as such. The order is the one the
    // dialog was opened with; it is not read again.
    onFinished(fresh && { garment: fresh, order });
  }

  async function confirm() {
    await step.run((context) => completeStep(database, garment.id, context, { seen: openStep }), report);
    // The answer is false after a success as well as after a refusal, because closing is left to
    // the caller through `onFinished`.
    return false;
  }

  return (
    <ConfirmDialog
      title={forTrial ? t.trialCompleteTitle : t.designCuttingDoneTitle}
      body={<GarmentAndCustomer garment={garment} order={order} />}
      action={forTrial ? t.trialCompleteReady : t.designCuttingDone}
      canConfirm={step.isReady && openStep !== undefined && !openStep.unpriced}
      isBusy={step.isBusy}
      error={step.error}
      onClose={onClose}
      onConfirm={confirm}
    >
      {forTrial ? (
        <p>{fill(t.trialCompleteBody, { date: garment.trialDate ? dayText(garment.trialDate, brand) : "" })}</p>
      ) : (
        <p>
          <bdi className="font-title">{garment.designerName}</bdi> {t.designCuttingDoneBody}
        </p>
      )}
      <div aria-live="polite">
        <Earning preview={preview} />
      </div>
      {!forTrial && <p className="text-xs text-muted-foreground">{t.designFinishStepNext}</p>}
    </ConfirmDialog>
  );
}

function Earning({ preview }: { readonly preview: Preview }) {
  const t = useStrings();
  // Both string states have to be ruled out before the `in` test below, which throws a TypeError
  // on a string.
  if (preview === "loading") return <p className="text-muted-foreground">{t.loading}</p>;
  if (preview === "gone") return <Notice tone="warning">{t.designFinishStepGone}</Notice>;
  if ("failure" in preview) return <Notice tone="warning">{errorText(renderError(preview.failure, t))}</Notice>;
  // Asked before the commission, because an unpriced step blocks the confirm button, while a
  // priced step without commission can still be finished.
  if (preview.unpriced) return <Notice tone="warning">{t.designFinishStepUnpriced}</Notice>;
  if (!preview.commission) return <p className="text-muted-foreground">{t.designNoCommission}</p>;
  return (
    <p className="flex items-baseline gap-field rounded-card border bg-muted px-field py-near">
      {t.designFinishStepEarns} <MoneyText money={preview.commission} className="text-lg" />
    </p>
  );
}

function usePreview(garmentId: string): Preview {
  const { database } = useBoot();
  const [preview, setPreview] = useState<Preview>("loading");
  useEffect(() => {
    // Each run of the effect has its own flag, which its cleanup turns off. An answer that comes
    // after the dialog has closed, or after the garment has changed, is then dropped and cannot
    // overwrite a newer one.
    let isWanted = true;
    previewDesignerCompletion(database, garmentId).then(
      (answer) => isWanted && setPreview(answer ?? "gone"),
      (failure: unknown) => {
        if (!isWanted) return;
        log.warn("orders", "could not preview a finished step", { code: toAppError(failure).code });
        // The whole error is kept in the state, so that `Earning` can word it in the user's
        // language; the log gets its code alone.
        setPreview({ failure });
      },
    );
    return () => {
      isWanted = false;
    };
  }, [database, garmentId]);
  return preview;
}
