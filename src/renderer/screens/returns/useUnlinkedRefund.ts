import { useState } from "react";
import { resolveDefaultPaymentMethod } from "#shared/business/payments/payment-method.ts";
import type { UnlinkedRefundRecord } from "#shared/business/returns/return-record.ts";
import { money } from "#shared/utils/money.ts";
import { useBoot } from "#ui/boot/boot-value.ts";
import {
  sendUnlinkedRefund,
  unansweredRefundLike,
  type UnlinkedRefundBody,
  unlinkedRefundBody,
} from "#ui/db/returns/sending.ts";
import { useApproverForm } from "#ui/screens/returns/Approver.tsx";
import { dispositionOf, needsNote } from "#ui/screens/returns/cart.ts";
import { returnRefusal } from "#ui/screens/returns/refusals.ts";
import type { ReturnsShop } from "#ui/screens/returns/shop.ts";
import { pieceForCode, priceProblem, type RefundDetails, refundTotal } from "#ui/screens/returns/unlinked-form.ts";
import { useSlipPrint } from "#ui/screens/returns/useSlipPrint.ts";
import { useActor, useSession } from "#ui/session/session-value.ts";
import { fill } from "#ui/strings/fill.ts";
import { useStrings } from "#ui/strings/language.tsx";
import { formatMoney } from "#ui/utils/amounts.ts";

type SendState =
  | { readonly phase: "idle" | "saving" }
  | { readonly phase: "dropped"; readonly body: UnlinkedRefundBody }
  | { readonly phase: "refused"; readonly message: string }
  | { readonly phase: "recorded"; readonly refund: UnlinkedRefundRecord };

interface PrimaryAction {
  readonly label: string;
  readonly isEnabled: boolean;
  readonly run: () => unknown;
}

/** The steps of a refund without a ticket: the code, the details, an approver where one is needed, the record. */
export function useUnlinkedRefund({ brand, catalogue, online }: ReturnsShop) {
  const t = useStrings();
  const { database } = useBoot();
  const actor = useActor();
  const mayApproveSelf = useSession().can("inventory.unlinked_refund");
  const printer = useSlipPrint(brand);
  const approver = useApproverForm("inventory.unlinked_refund", { cannot: t.urCannot, credentials: t.urCredentials });
  const [scan, setScan] = useState<{ readonly code: string; readonly failure?: string }>({ code: "" });
  const [details, setDetails] = useState<RefundDetails>();
  const [isApproving, setApproving] = useState(false);
  const [sending, setSending] = useState<SendState>({ phase: "idle" });

  function lookUp(): void {
    if (!catalogue) return;
    const piece = pieceForCode(scan.code, catalogue);
    if (typeof piece === "string") {
      setScan({ ...scan, failure: piece === "unknown" ? t.retUnknownCode : t.urNotOnSale });
      return;
    }
    const method = resolveDefaultPaymentMethod(brand);
    setDetails({ piece, quantity: 1, unitPrice: piece.price.amount, note: "", method });
  }

  async function send(body: UnlinkedRefundBody): Promise<void> {
    setSending({ phase: "saving" });
    const outcome = await sendUnlinkedRefund(database, body);
    if (outcome.kind === "recorded") {
      setSending({ phase: "recorded", refund: outcome.answer.refund });
      printer.printRefund(outcome.answer.refund);
    } else if (outcome.kind === "dropped") setSending({ phase: "dropped", body });
    else {
      setSending({ phase: "refused", message: returnRefusal(outcome.error, t, "unlinked").message });
      setApproving(false);
    }
  }

  /** The request that is sent for these details, if they were sent before without an answer. */
  function unansweredFor({ piece, quantity, unitPrice = 0, method }: RefundDetails): UnlinkedRefundBody | undefined {
    const price = money(unitPrice, brand.currencyCode);
    return unansweredRefundLike({ variantId: piece.variant.id, quantity, unitPrice: price, method });
  }

  async function record({ piece, unitPrice, reason, note, disposition, ...rest }: RefundDetails): Promise<void> {
    const approverId = (isApproving ? await approver.verify() : actor())?.userId;
    if (!approverId || !reason || !unitPrice) return;
    const refund = {
      ...rest,
      recordedById: actor().userId,
      approverId,
      variantId: piece.variant.id,
      unitPrice: money(unitPrice, brand.currencyCode),
      reason,
      disposition: dispositionOf({ reason, disposition }),
      ...(note.trim() && { note: note.trim() }),
    };
    await send(unlinkedRefundBody(refund));
  }

  function primaryAction(): PrimaryAction {
    if (sending.phase === "dropped") return { label: t.retTryAgain, isEnabled: online, run: () => send(sending.body) };
    if (!details) return { label: t.urContinue, isEnabled: Boolean(catalogue && scan.code.trim()), run: lookUp };
    const isEnabled = online && Boolean(details.reason) && !priceProblem(details) && !needsNote(details);
    const amt = priceProblem(details) ? "" : formatMoney(refundTotal(details));
    const run = () => record(details);
    if (isApproving) {
      return { label: fill(t.urApproveAndRefund, { amt }), isEnabled: isEnabled && approver.isComplete, run };
    }
    if (mayApproveSelf) return { label: fill(t.urRefundAndRecord, { amt }), isEnabled, run };
    return { label: t.urAskForApproval, isEnabled, run: () => setApproving(true) };
  }

  return {
    scan,
    setCode: (code: string) => setScan({ code }),
    details,
    unanswered: details && sending.phase === "idle" ? unansweredFor(details) : undefined,
    changeDetails: (change: Partial<RefundDetails>) => setDetails((current) => current && { ...current, ...change }),
    isApproving,
    approver,
    sending,
    isBusy: approver.isChecking || sending.phase === "saving",
    primary: primaryAction(),
    printer,
  };
}
