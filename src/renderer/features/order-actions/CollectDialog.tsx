/*
 * Connects the general payment dialog to an order that already exists. The order view supplies the
 * bill, the money received and the balance, and useBalanceDeclaration decides whether the FBR
 * badge and fee appear. When the user confirms, collect passes the tenders to actions.collect and
 * then hands a partial result back to PaymentDialog, shows an error, or announces the change and
 * closes.
 */
import { useState } from "react";
import { orderBill } from "#shared/business/orders/order-bill.ts";
import { countPieces } from "#shared/business/orders/order-rules.ts";
import { resolveDefaultPaymentMethod } from "#shared/business/payments/payment-method.ts";
import type { Brand } from "#shared/collections/brand/brand.schema.ts";
import type { Money } from "#shared/utils/money.ts";
import { lacksPayments, type OrderView } from "#ui/db/orders/order-view.ts";
import type { TenderRow } from "#ui/db/payments/outcome.ts";
import { useBalanceDeclaration } from "#ui/features/fiscal/fiscal-hooks.ts";
import type { OrderActions } from "#ui/features/order-actions/useOrderActions.ts";
import { showChangeDue } from "#ui/features/payments/change-due.tsx";
import { PaymentDialog } from "#ui/features/payments/PaymentDialog.tsx";
import { useMoneyRefusal } from "#ui/features/payments/useMoneyRefusal.ts";
import { useIsTillRevoked } from "#ui/hooks/frame.ts";
import { useStrings } from "#ui/strings/language.tsx";

interface CollectDialogProps {
  readonly view: OrderView;
  readonly brand: Brand;
  readonly actions: Pick<OrderActions, "saving" | "collect">;
  readonly open: boolean;
  readonly confirmText?: string | undefined;
  readonly onClose: () => void;
  /** Every tender was recorded. */
  readonly onCollected?: () => void;
}

/** The payment dialog for an order that exists. A refusal or a partial save stays in it. */
export function CollectDialog({ view, brand, actions, open, confirmText, onClose, onCollected }: CollectDialogProps) {
  const t = useStrings();
  const { order, garments, totals } = view;
  const declaration = useBalanceDeclaration(view);
  const [error, setError] = useState<string>();
  // Clears the message of a closed dialog during render, so that it does not reappear at the next
  // opening. The check for error keeps this from setting state on every render without end.
  if (!open && error) setError(undefined);

  async function collect(tenders: readonly TenderRow[], change: Money | undefined) {
    setError(undefined);
    const result = await actions.collect(order.id, tenders);
    // The partial result goes back to PaymentDialog, and neither onClose nor onCollected runs,
    // because not every tender was recorded.
    if (result.kind === "partial") return result.partial;
    if (result.kind === "failed") setError(result.message);
    else {
      // The change is shown apart from the dialog, which closes next, so it can still be read
      // afterwards.
      showChangeDue(change, order.customerName, t);
      onClose();
      onCollected?.();
    }
    return undefined;
  }

  // Cancelled garments do not count as pieces, and the warning about arriving payments is held
  // back while saving.
  return (
    <PaymentDialog
      mode="collect"
      open={open}
      onOpenChange={onClose}
      summary={{
        customerName: order.customerName,
        pieces: countPieces(garments.filter(({ status }) => status !== "cancelled")),
        bill: orderBill(view),
        amountPaid: totals.computedMoneyReceived.amount,
        cashRounding: totals.computedCashRounding.amount,
      }}
      balanceDue={totals.computedBalanceDue.amount}
      currencyCode={brand.currencyCode}
      refusal={useMoneyRefusal("payment.record")}
      isRevoked={useIsTillRevoked()}
      defaultMethod={resolveDefaultPaymentMethod(brand)}
      fbrTier3={declaration.isDeclared}
      hasFbrFee={declaration.hasFee}
      cashRounding={brand.cashRounding}
      confirmText={confirmText}
      saving={actions.saving}
      warning={!actions.saving && lacksPayments(view) ? t.paymentsArriving : undefined}
      error={error}
      onConfirm={collect}
    />
  );
}
