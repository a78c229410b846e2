import type { DesignerPayment } from "#shared/collections/designer-payment/designer-payment.schema.ts";
import { MoneyText } from "#ui/components/MoneyText.tsx";
import { CancelDialog, type WritingDialog } from "#ui/screens/pay/dialog-frames.tsx";
import { PayoutNumber } from "#ui/screens/pay/PayoutTable.tsx";
import { useStrings } from "#ui/strings/language.tsx";

export function VoidPayoutDialog({ payout, ...dialog }: WritingDialog<string> & { readonly payout: DesignerPayment }) {
  const t = useStrings();
  return (
    <CancelDialog
      {...dialog}
      title={t.payoutVoidTitle}
      body={t.payoutVoidWarning}
      reasonLabel={t.payoutVoidReason}
      reasonId="void-payout-reason"
      keepLabel={t.payoutVoidKeep}
      action={t.payoutVoidConfirm}
    >
      <PayoutNumber payout={payout} /> — <bdi>{payout.designerName}</bdi> — <MoneyText money={payout.amount} />
    </CancelDialog>
  );
}
