import Stamp from "lucide-react/icons/stamp";
import { type FormEvent, useId } from "react";
import { formatOrderNumber } from "#shared/business/orders/order-number.ts";
import { money } from "#shared/utils/money.ts";
import { Button } from "#ui/components/Button.tsx";
import { Caption } from "#ui/components/Caption.tsx";
import { cn } from "#ui/components/cn.ts";
import {
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogNotices,
  DialogScrollBody,
  DialogTitle,
} from "#ui/components/dialog-parts.tsx";
import { Dialog } from "#ui/components/Dialog.tsx";
import { Latin } from "#ui/components/Latin.tsx";
import { MoneyRefusalScope } from "#ui/components/money-refusals.tsx";
import { Spinner } from "#ui/components/Spinner.tsx";
import { ArtisanArea } from "#ui/features/workshop/assign/ArtisanArea.tsx";
import { EarningsPreview } from "#ui/features/workshop/assign/EarningsPreview.tsx";
import { FirstArtisanPay, RedoReasonFields } from "#ui/features/workshop/assign/FaultPanels.tsx";
import { Panel } from "#ui/features/workshop/assign/Panel.tsx";
import { RateControls } from "#ui/features/workshop/assign/RateControls.tsx";
import { worthOf } from "#ui/features/workshop/assign/redo-form.ts";
import {
  type AssignDialogProps,
  type AssignModel,
  useAssignDialog,
} from "#ui/features/workshop/assign/useAssignDialog.ts";
import { titleKey } from "#ui/features/workshop/assign/wording.ts";
import { GarmentAndCustomer } from "#ui/features/workshop/GarmentName.tsx";
import { GoesTo } from "#ui/features/workshop/GoesTo.tsx";
import { PieceCountText } from "#ui/features/workshop/lane-pieces.tsx";
import { WithAmount } from "#ui/features/workshop/WithAmount.tsx";
import { WorkNoteField } from "#ui/features/workshop/WorkNoteField.tsx";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Gives garments to an artisan. It is open while it is rendered, and starts afresh for other garments. */
export function AssignDialog(props: AssignDialogProps) {
  return <OpenDialog key={props.target.rows.map(({ garment }) => garment.id).join(",")} {...props} />;
}

interface Props {
  readonly model: AssignModel;
}

function OpenDialog(props: AssignDialogProps) {
  const t = useStrings();
  const model = useAssignDialog(props);
  const { target, offer, isSaving, block } = model;
  const blockId = useId();
  const [row, ...otherRows] = target.rows;
  const count = <PieceCountText rows={target.rows} />;
  const [order, ...otherOrders] = new Map(target.rows.map((row) => [row.order.id, row.order])).values();
  // A redo asks much more. The dialog is wide before anybody is picked, so that nothing moves under the pointer.
  const isWide = Boolean(offer.singleFault?.others.length);

  function submit(event: FormEvent) {
    event.preventDefault();
    // React bubbles events out of a portal, into a form that the dialog may be rendered in.
    event.stopPropagation();
    model.confirm();
  }

  return (
    <Dialog open isBusy={isSaving} onOpenChange={() => props.onClose()}>
      <DialogContent className={cn("mt-4 max-h-[calc(100dvh-2rem)]", isWide ? "sm:max-w-220" : "sm:max-w-136")}>
        <form noValidate className="contents" onSubmit={submit}>
          <DialogHeader className="pb-tight">
            <DialogTitle>{t[titleKey(target, offer)]}</DialogTitle>
            <DialogDescription>
              {row && otherRows.length === 0 ? (
                <GarmentAndCustomer {...row}>
                  {" · "}
                  {count}
                </GarmentAndCustomer>
              ) : (
                <>
                  {order && otherOrders.length === 0 && (
                    <>
                      <Latin>{formatOrderNumber(order)}</Latin> · <bdi>{order.customerName}</bdi> ·{" "}
                    </>
                  )}
                  {count}
                </>
              )}
            </DialogDescription>
          </DialogHeader>
          <DialogScrollBody
            className={cn("grid items-start gap-group has-[:focus-visible]:scroll-pb-28", isWide && "grid-cols-2")}
          >
            <MoneyRefusalScope refusals={model.refusals}>
              <Choosing model={model} />
              <Paying key={model.artisan?.id} model={model} />
            </MoneyRefusalScope>
          </DialogScrollBody>
          <DialogNotices error={model.error}>
            <div>
              {/* The button itself names whoever gets a fault. */}
              {!offer.isFault && <GoesTo name={model.artisan?.name} />}
              <p id={blockId} role="status" className="text-xs font-label text-destructive">
                {block}
              </p>
            </div>
          </DialogNotices>
          <DialogFooter>
            <Button variant="outline" disabled={isSaving} onClick={props.onClose}>
              {t.cancel}
            </Button>
            <Button type="submit" disabled={!model.canConfirm} aria-describedby={block && blockId}>
              {isSaving ? <Spinner /> : <Stamp />}
              <ConfirmLabel model={model} />
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}

function Choosing({ model }: Props) {
  const t = useStrings();
  const { target, offer } = model;
  return (
    <div className="grid gap-group">
      {target.mode === "reassign" && target.rows[0]?.garment.designerName && (
        // Keeps its place, so that the artisans stay where they are when one is pressed.
        <p className={cn(model.pay.isHeld && "invisible")}>
          {offer.kind === "cutting" ? t.designOutgoingEarnsNothingMaster : t.designOutgoingEarnsNothing}
        </p>
      )}
      {model.asksForFault && (
        <WorkNoteField
          // It can appear after the dialog has opened, when the fault has been read.
          autoFocus
          label={t.faultFixQ}
          hint={t.faultFixHint}
          value={model.faultNote}
          onValueChange={model.setFaultNote}
          disabled={model.isSaving}
        />
      )}
      <ArtisanArea model={model} />
      {model.isRedo && (
        <RedoReasonFields
          makerName={offer.singleFault?.makerName ?? ""}
          form={model.redoForm}
          onChange={model.setRedoForm}
          disabled={model.isSaving}
        />
      )}
    </div>
  );
}

function Paying({ model }: Props) {
  const t = useStrings();
  const { artisan, pay, currencyCode, faultyStep, isSaving, maySetRate } = model;
  if (!artisan || !pay.mode || !currencyCode) return null;
  const { name } = artisan;
  if (pay.isHeld) return <NothingToAgree text={fill(t.designHeldNotice, { name })} />;
  if (model.isFix) {
    const hint = worthOf(faultyStep) > 0 && fill(t.faultBonusHint, { name });
    return <NothingToAgree text={t.designFaultFixNotice} hint={hint} />;
  }
  if (model.isTrialChange) return <NothingToAgree text={t.trialUnpaid} />;
  return (
    <div className="grid gap-group">
      {pay.garments.length > 0 && (
        <Panel isBoxed heading={t.designEarnsHeading}>
          <RateControls
            mode={pay.mode}
            garments={pay.garments}
            currencyCode={currencyCode}
            maySetRate={maySetRate}
            isLocked={isSaving || !maySetRate}
            form={model.payForm}
            onChange={model.setPayForm}
          />
          {pay.mode === "salary" ? (
            <p>{t.designNoCommission}</p>
          ) : (
            <EarningsPreview pay={pay} currencyCode={currencyCode} />
          )}
        </Panel>
      )}
      {model.isRedo && faultyStep && (
        <FirstArtisanPay
          step={faultyStep}
          currencyCode={currencyCode}
          mayCorrect={model.mayCorrect}
          form={model.redoForm}
          onChange={model.setRedoForm}
          disabled={isSaving}
        />
      )}
    </div>
  );
}

const NothingToAgree = ({ text, hint }: { readonly text: string; readonly hint?: string | false }) => (
  <Panel isBoxed heading={useStrings().designEarnsHeading}>
    <p>{text}</p>
    {hint && <Caption>{hint}</Caption>}
  </Panel>
);

function ConfirmLabel({ model: { offer, artisan, isFix, payChoice, currencyCode } }: Props) {
  const t = useStrings();
  if (!offer.isFault || !artisan) return t.designConfirmGive;
  const { name } = artisan;
  if (isFix) return fill(t.faultConfirmBack, { name });
  if (payChoice.kind !== "deduct" || !currencyCode) return fill(t.faultConfirmGive, { name });
  return (
    <WithAmount
      text={fill<"name">(t.faultConfirmDeduct as string, { name })}
      amount={money(payChoice.amount, currencyCode)}
    />
  );
}
