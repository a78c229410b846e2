import Check from "lucide-react/icons/check";
import Lock from "lucide-react/icons/lock";
import TriangleAlert from "lucide-react/icons/triangle-alert";
import { useId, useState } from "react";
import { MAX_STOCK_NOTE_LENGTH } from "#shared/constants/stock.ts";
import { Alert } from "#ui/components/Alert.tsx";
import { Badge } from "#ui/components/Badge.tsx";
import { Button } from "#ui/components/Button.tsx";
import { Field } from "#ui/components/Field.tsx";
import { Input } from "#ui/components/Input.tsx";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { Row, Rows } from "#ui/components/Row.tsx";
import { Spinner } from "#ui/components/Spinner.tsx";
import { GoodsDialog } from "#ui/features/goods/GoodsDialog.tsx";
import { QuantityText } from "#ui/features/goods/QuantityText.tsx";
import { ApproverFields, useApproverForm } from "#ui/screens/returns/Approver.tsx";
import type { Cart } from "#ui/screens/returns/useReturnCart.ts";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { pieceLabel } from "#ui/strings/labels.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Asks why goods are taken after their window, and who allows it. */
export function LatePanel({ cart }: { readonly cart: Cart }) {
  const t = useStrings();
  const warnings = cart.breaches.map(({ kind, daysSince: d, windowDays: w }) =>
    fill(kind === "return" ? t.retPastWarnReturn : t.retPastWarnExchange, { d, w }),
  );
  return (
    <Alert variant="warning" role="group" data-missing={!cart.lateReason.trim() || undefined}>
      <TriangleAlert />
      <div className="grid gap-near">
        <div role="status" className="font-title">
          {[...new Set(warnings)].map((warning) => (
            <p key={warning}>{warning}</p>
          ))}
        </div>
        <Field label={t.retOverrideLabel} required hint={t.retOverrideHint}>
          <Input
            placeholder={t.retOverridePh}
            maxLength={MAX_STOCK_NOTE_LENGTH}
            value={cart.lateReason}
            onValueChange={cart.setLateReason}
          />
        </Field>
        <LateApproval cart={cart} />
      </div>
    </Alert>
  );
}

function LateApproval({ cart }: { readonly cart: Cart }) {
  const t = useStrings();
  const hintId = useId();
  const [isAsking, setAsking] = useState(false);
  const { lateApprover } = cart;
  if (cart.mayTakeLate) {
    return (
      <p className="flex items-center gap-near">
        <Check className="size-4 text-success" />
        {t.retLateYouCan}
      </p>
    );
  }
  if (lateApprover) return <Badge variant="success">{fill(t.retLateApprovedBy, lateApprover)}</Badge>;
  return (
    <div data-missing className="flex items-center gap-field">
      <Button
        variant="outline"
        size="sm"
        aria-describedby={hintId}
        disabled={!cart.lateReason.trim() || cart.confirmation !== undefined}
        onClick={() => setAsking(true)}
      >
        <Lock />
        {t.retLateAsk}
      </Button>
      <p id={hintId} className="text-xs text-muted-foreground">
        {t.retLateAskHint}
      </p>
      {isAsking && <LateApprovalDialog cart={cart} onClose={() => setAsking(false)} />}
    </div>
  );
}

function LateApprovalDialog({ cart, onClose }: { readonly cart: Cart; readonly onClose: () => void }) {
  const t = useStrings();
  const { lateTerms } = cart;
  const form = useApproverForm("inventory.return_late", { cannot: t.retLateCannot, credentials: t.retLateCredentials });

  async function approve() {
    const approver = await form.verify();
    if (!approver) return;
    cart.approveLate(approver, lateTerms);
    onClose();
  }

  return (
    <GoodsDialog
      title={t.retLateTitle}
      description={t.retLateSub}
      className="sm:max-w-120"
      isSaving={form.isChecking}
      error={form.miss}
      onSubmit={() => void approve()}
      onClose={onClose}
      footer={
        <>
          <Button variant="outline" disabled={form.isChecking} onClick={onClose}>
            {t.urCancel}
          </Button>
          <Button type="submit" disabled={form.isChecking || !form.isComplete}>
            {form.isChecking && <Spinner />}
            {t.retLateApprove}
          </Button>
        </>
      }
    >
      <Rows>
        {lateTerms.goods.map(({ line, quantity }) => (
          <Row
            key={line.orderDetailId}
            label={<bdi>{pieceLabel(line)}</bdi>}
            value={<QuantityText quantity={quantity} unit={line.unit} />}
          />
        ))}
        <Row strong label={t.retKickerRefund} value={<MoneyText money={lateTerms.refund} />} />
      </Rows>
      <p className="wrap-anywhere">
        {fillNodes(t.retLateReasonIs, { r: <bdi className="font-title">{cart.lateReason.trim()}</bdi> })}
      </p>
      <ApproverFields form={form} usernameLabel={t.retLateUsername} disabled={form.isChecking} />
    </GoodsDialog>
  );
}
