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
import { Spinner } from "#ui/components/Spinner.tsx";
import { GoodsDialog } from "#ui/features/goods/GoodsDialog.tsx";
import { ApproverFields, useApproverForm } from "#ui/screens/returns/Approver.tsx";
import type { Approver, Cart } from "#ui/screens/returns/useReturnCart.ts";
import { fill, fillNodes } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";

/** Asks why goods are taken after their window, and who allows it. */
export function LatePanel({ cart }: { readonly cart: Cart }) {
  const t = useStrings();
  const warnings = cart.breaches.map(({ kind, daysSince: d, windowDays: w }) =>
    fill(kind === "return" ? t.retPastWarnReturn : t.retPastWarnExchange, { d, w }),
  );
  return (
    <Alert variant="warning" role="group">
      <TriangleAlert />
      <div className="grid gap-near">
        <div role="status" className="font-title">
          {[...new Set(warnings)].map((warning) => (
            <p key={warning}>{warning}</p>
          ))}
        </div>
        <Field label={t.retOverrideLabel} hint={t.retOverrideHint}>
          <Input
            placeholder={t.retOverridePh}
            maxLength={MAX_STOCK_NOTE_LENGTH}
            value={cart.override.reason}
            onValueChange={cart.setOverrideReason}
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
  const { approver } = cart.override;
  const reason = cart.override.reason.trim();
  if (cart.mayTakeLate) {
    return (
      <p className="flex items-center gap-near">
        <Check className="size-4 text-success" />
        {t.retLateYouCan}
      </p>
    );
  }
  if (approver) return <Badge variant="success">{fill(t.retLateApprovedBy, approver)}</Badge>;
  return (
    <div className="flex items-center gap-field">
      <Button
        variant="outline"
        size="sm"
        aria-describedby={hintId}
        disabled={!reason || cart.confirmation !== undefined}
        onClick={() => setAsking(true)}
      >
        <Lock />
        {t.retLateAsk}
      </Button>
      <p id={hintId} className="text-xs text-muted-foreground">
        {t.retLateAskHint}
      </p>
      {isAsking && (
        <LateApprovalDialog reason={reason} onApproved={cart.setLateApprover} onClose={() => setAsking(false)} />
      )}
    </div>
  );
}

interface LateApprovalDialogProps {
  readonly reason: string;
  readonly onApproved: (approver: Approver) => void;
  readonly onClose: () => void;
}

function LateApprovalDialog({ reason, onApproved, onClose }: LateApprovalDialogProps) {
  const t = useStrings();
  const form = useApproverForm("inventory.return_late", { cannot: t.retLateCannot, credentials: t.retLateCredentials });

  async function approve() {
    const approver = await form.verify();
    if (!approver) return;
    onApproved(approver);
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
      <p className="wrap-anywhere">{fillNodes(t.retLateReasonIs, { r: <bdi className="font-title">{reason}</bdi> })}</p>
      <ApproverFields form={form} usernameLabel={t.retLateUsername} disabled={form.isChecking} />
    </GoodsDialog>
  );
}
