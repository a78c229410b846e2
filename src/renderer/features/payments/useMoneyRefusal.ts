import type { OrderView } from "#ui/db/orders/order-view.ts";
import { useTillRefusal } from "#ui/features/fiscal/fiscal-hooks.ts";
import { hasSomethingToPay } from "#ui/features/order-actions/offers.ts";
import { useSession } from "#ui/session/session-value.ts";
import { useStrings } from "#ui/strings/language.tsx";

const WITHOUT_RIGHT = {
  "payment.record": "paymentNoCapability",
  "payment.refund": "paymentRefundNoCapability",
  "payment.void": "paymentVoidNoCapability",
} as const;

/**
 * Why this person cannot do this at this till, and whom to ask. Everything that moves a customer's money shows it in place
 * of its button, because nobody may take or return what cannot be recorded.
 */
export function useMoneyRefusal(capability: keyof typeof WITHOUT_RIGHT): string | undefined {
  const t = useStrings();
  const tillRefusal = useTillRefusal();
  return useSession().can(capability) ? tillRefusal : t[WITHOUT_RIGHT[capability]];
}

/** Why this person cannot settle here what the customer or the shop still owes on an order. */
export function useOwedRefusal(view: Pick<OrderView, "order" | "totals">): string | undefined {
  const paymentRefusal = useMoneyRefusal("payment.record");
  const refundRefusal = useMoneyRefusal("payment.refund");
  if (hasSomethingToPay(view)) return paymentRefusal;
  return view.totals.computedOverpaidAmount.amount > 0 ? refundRefusal : undefined;
}
