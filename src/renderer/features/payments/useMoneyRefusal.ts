import { useTillRefusal } from "#ui/features/fiscal/fiscal-hooks.ts";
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
