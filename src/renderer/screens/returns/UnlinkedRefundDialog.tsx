import ShieldCheck from "lucide-react/icons/shield-check";
import { useEffect, useRef } from "react";
import type { UnlinkedRefundRecord } from "#shared/business/returns/return-record.ts";
import { Button } from "#ui/components/Button.tsx";
import { Field } from "#ui/components/Field.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { GoodsDialog } from "#ui/features/goods/GoodsDialog.tsx";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { ApproverFields } from "#ui/screens/returns/Approver.tsx";
import { sourceLabel } from "#ui/screens/returns/cart.ts";
import { DetailsForm } from "#ui/screens/returns/DetailsForm.tsx";
import { ScanBox } from "#ui/screens/returns/pieces.tsx";
import { PrintAgain, Recorded } from "#ui/screens/returns/Recorded.tsx";
import { SendingState } from "#ui/screens/returns/SendingState.tsx";
import { SentBefore } from "#ui/screens/returns/SentBefore.tsx";
import type { ReturnsShop } from "#ui/screens/returns/shop.ts";
import type { SlipPrinter } from "#ui/screens/returns/useSlipPrint.ts";
import { useUnlinkedRefund } from "#ui/screens/returns/useUnlinkedRefund.ts";
import { useActor } from "#ui/session/session-value.ts";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { paymentMethodLabel, pieceLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

type Model = ReturnType<typeof useUnlinkedRefund>;

/** Refunds goods whose sale is unknown. Head office records it; nothing is written here. */
export function UnlinkedRefundDialog({ shop, onClose }: { readonly shop: ReturnsShop; readonly onClose: () => void }) {
  const t = useStrings();
  const model = useUnlinkedRefund(shop);
  const { sending, primary, isBusy, printer } = model;
  const recorded = sending.phase === "recorded" ? sending.refund : undefined;
  const isDropped = sending.phase === "dropped";
  // A lost answer also takes the till offline for a while, and a disabled button cannot take the focus.
  const canRetry = isDropped && primary.isEnabled;
  return (
    <GoodsDialog
      title={t.urTitle}
      // In place of the other line, so that the form stays where it is when the connection goes or returns.
      description={recorded || shop.online ? t.urSub : <span className="text-warning">{t.urOffline}</span>}
      className="sm:max-w-200"
      isSaving={isBusy}
      error={model.approver.miss}
      onSubmit={() => !recorded && primary.isEnabled && primary.run()}
      onClose={onClose}
      // Below the piece, which whoever approves should see.
      notices={!recorded && (model.unanswered || model.isApproving) && <Approval model={model} />}
      footer={
        recorded ? (
          <>
            <PrintAgain printer={printer} onClick={() => printer.printRefund(recorded)} />
            <Button key="close" autoFocus onClick={onClose}>
              {t.retClose}
            </Button>
          </>
        ) : (
          <>
            <div className="grid basis-full not-has-[>:not(:empty)]:hidden">
              <SendingState
                isSaving={isBusy}
                isDropped={isDropped}
                refusal={sending.phase === "refused" ? sending.message : undefined}
              />
            </div>
            <Button variant="outline" disabled={isBusy} onClick={onClose}>
              {t.urCancel}
            </Button>
            {/* A new button takes the focus, which may be in a box that stays locked. */}
            <Button key={String(canRetry)} type="submit" autoFocus={canRetry} disabled={isBusy || !primary.isEnabled}>
              {primary.label}
            </Button>
          </>
        )
      }
    >
      {recorded ? <DoneSummary refund={recorded} printer={printer} /> : <Entry model={model} />}
    </GoodsDialog>
  );
}

/** Trying again sends the request as it was, so the form must go on showing just that. */
const isSent = ({ isBusy, sending }: Model): boolean => isBusy || sending.phase === "dropped";

function Entry({ model }: { readonly model: Model }) {
  const { details, isApproving } = model;
  if (!details) return <CodeField model={model} />;
  return <DetailsForm details={details} disabled={isSent(model) || isApproving} onChange={model.changeDetails} />;
}

function Approval({ model }: { readonly model: Model }) {
  const t = useStrings();
  const { name } = useActor()();
  const { details, isApproving, unanswered } = model;
  return (
    <>
      {details && unanswered && <SentBefore pieces={[{ ...unanswered, label: sourceLabel(details.piece) }]} />}
      {isApproving && (
        <div className="grid gap-near rounded-card border p-field">
          <p className="flex items-center gap-near font-label">
            <ShieldCheck className="size-4.5" />
            {fill(t.urAskApproval, { name })}
          </p>
          <ApproverFields form={model.approver} usernameLabel={t.urUsername} disabled={isSent(model)} />
        </div>
      )}
    </>
  );
}

function CodeField({ model: { scan, setCode } }: { readonly model: Model }) {
  const t = useStrings();
  const box = useRef<HTMLInputElement>(null);
  // After a miss, the next scan replaces the code.
  useEffect(() => {
    if (scan.failure) box.current?.select();
  }, [scan]);
  return (
    <Field label={t.urScanLabel} required error={scan.failure} reserveError>
      <ScanBox ref={box} aria-invalid={scan.failure !== undefined} value={scan.code} onValueChange={setCode} />
    </Field>
  );
}

function DoneSummary({ refund, printer }: { readonly refund: UnlinkedRefundRecord; readonly printer: SlipPrinter }) {
  const t = useStrings();
  const { goods, method } = refund;
  return (
    <Recorded reference={refund.referenceNumber} printer={printer}>
      <li>
        {fillNodes(t.urDoneMoney, {
          amt: <MoneyText money={refund.amount} className="text-xl *:first:font-figure" />,
          method: paymentMethodLabel(method, t),
        })}
        {method === "cash" && <p className="text-muted-foreground">{t.urDoneCash}</p>}
      </li>
      <li>
        {fillNodes(refund.disposition === "restock" ? t.urDoneRestock : t.urDoneDamaged, {
          q: <QuantityText quantity={goods.quantity} unit={goods.unit} />,
          piece: <bdi>{pieceLabel(goods)}</bdi>,
        })}
      </li>
      <li>{fill(t.urApprovedBy, { name: refund.approverName })}</li>
    </Recorded>
  );
}
